/*
 * Defines a part reference and emits a warning while compiling.
 */
#include "modelnodes/part/PMxPartNode.h"

#warning "Another project's own warnings do not stop it."

RSeRef<PMxPartNode> s_part;
