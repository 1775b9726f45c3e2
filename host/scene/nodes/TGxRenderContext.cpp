/*
 * Finds the segment through the root of the current path.
 */
#include "host/scene/nodes/TGxRenderContext.h"

#include "host/runtime/RSeSegment.h"

RSeSegment* TGxRenderContext::Segment() const { return RSe::SegmentOf(Path().Root()); }
