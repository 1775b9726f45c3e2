// A program that hides its names and has a modeller of its own, which knows what is threaded.
#include "host/framework/model/NMxThreadUtil.h"
#include "modelnodes/part/PMxBodyNode.h"

bool NMxThreadUtil::GetThreadData(std::int32_t, const MIxFACE&, NMxThreadData*) { return true; }

int main() { return !PMxBodyNode::GetThreadData(0, {}, nullptr, false); }
