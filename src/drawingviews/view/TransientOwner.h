#pragma once

#include "host/runtime/RSeNew.h"

// For what lies in a document's segment but is never saved with it, nor is anything that it makes for itself.
inline RSe::Owner TransientOwner(RSe::Owner place) {
  place.storage = RSe::Transient;
  return place;
}
