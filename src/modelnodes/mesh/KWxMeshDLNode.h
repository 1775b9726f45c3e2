#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"

// Graphics of a client whose indexed meshes are drawn in the colours of the part that they belong to.
class KWTG_API KWxMeshDLNode : public TGxCustomGraphicsGroupDLNode {
  RSE_CLASS(KWxMeshDLNode)
 public:
  KWxMeshDLNode() = default;
  explicit KWxMeshDLNode(const RSeStream* stream) : TGxCustomGraphicsGroupDLNode(stream) {}

  void Compile(TGxCompileContext* context) override;
  bool IsVisible(TGxSceneContext* context) override;
  void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;
};
