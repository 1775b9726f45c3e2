#pragma once

#include "host/runtime/RSeNew.h"

#include <utility>

// Places a node of a test's own class in a segment. It is never stored, so it may pass for its base.
template <class Node, class... A>
Node* NewUnstored(RSeSegment* segment, A&&... arguments) {
  return new (RSeMeta<typename Node::RSeClass>::Get(), segment) Node(std::forward<A>(arguments)...);
}
