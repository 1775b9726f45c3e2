/*
 * Defines one global reference to a part node, initially unset.
 */
#include "modelnodes/part/PMxPartNode.h"

RSeRef<PMxPartNode> s_part;
