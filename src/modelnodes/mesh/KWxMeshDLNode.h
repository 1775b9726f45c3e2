#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"

class TGxGraphicsContext;

// Graphics of a client whose indexed meshes are drawn in the colours of the part that they belong to.
class KWTG_API KWxMeshDLNode : public TGxCustomGraphicsGroupDLNode {
  RSE_CLASS(KWxMeshDLNode)
 public:
  KWxMeshDLNode() = default;
  explicit KWxMeshDLNode(const RSeStream* stream) : TGxCustomGraphicsGroupDLNode(stream) {}

  void Compile(TGxCompileContext* context) override;
  void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;

 private:
  bool IsShownIn(const TGxGraphicsContext& view) const;
};
