/*
 * Writes down calls with the state they leave, then lets the base class handle the primitives as
 * usual.
 */
#include "host/graphics/targets/GRxRecordingTarget.h"

// The pointers lead into calls: the next recorded call may move its elements and leave them
// dangling.
std::vector<const GRxCall*> GRxRecordingTarget::Find(std::string_view operation) const {
  std::vector<const GRxCall*> found;
  for (const GRxCall& call : calls) {
    if (call.operation == operation) found.push_back(&call);
  }
  return found;
}

void GRxRecordingTarget::Record(const char* operation, std::string arguments) {
  calls.push_back({operation, std::move(arguments), CurrentState(), CurrentView(), PushDepth(), OpenList(), {}});
}

// Needs the entry that Record() has just added, so an operation must be noted before it draws.
void GRxRecordingTarget::Draw(const GRxPrimitive& primitive) {
  GRxPrimitive kept = primitive;
  kept.Keep();
  calls.back().primitives.push_back(kept);
  GRxStateTarget::Draw(kept);
}
