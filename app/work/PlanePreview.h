#pragma once

#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

class KWxComponentNode;
class KWxTransientWorkplaneNode;

// Shows a plane on a flat face of a part while it lives, as when the user is about to sketch there; nothing on any
// other face. It is never saved.
class PlanePreview {
 public:
  PlanePreview(KWxComponentNode& part, const MIxFACE& face);
  ~PlanePreview();
  PlanePreview(const PlanePreview&) = delete;
  PlanePreview& operator=(const PlanePreview&) = delete;

 private:
  RSeRef<KWxTransientWorkplaneNode> m_node;
};
