#pragma once

#include "framework/core/Export.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxSceneNode.h"

struct GRxColor;
class MIxMeshData;

// Shows bare mesh data in one colour, with the sides of all its triangles. It has no model, and cannot be picked.
class KWTG_API TGxMeshDLNode : public TGxSceneNode {
  RSE_CLASS(TGxMeshDLNode)
 public:
  explicit TGxMeshDLNode(const MIxMeshData& mesh);
  explicit TGxMeshDLNode(const RSeStream* stream) : TGxSceneNode(stream), m_displayList(stream) {}

  void SetColor(const GRxColor& color);  // tells no view

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase*) override {}
  BBox BoundingBox(TGxSceneContext* context) override;  // empty without a view
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_transform; }
  bool IsMatrixContextSensitive() const override { return false; }
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;
  void RealizeNode(TGxRealizationContext* context) override;

 protected:
  virtual void PopulateMeshDL(const MIxMeshData& mesh);

 private:
  void Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);

  TGxDisplayList m_displayList;  // the triangles, then their sides
  OlGeMatrix3d m_transform;
};
