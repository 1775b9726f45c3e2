#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

// Show a catalog feature in a part. The application fills them; they cannot be picked.

class KWTG_API PMxCatalogFeatureNode : public TGxDisplayListNode {
  RSE_CLASS(PMxCatalogFeatureNode)
 public:
  PMxCatalogFeatureNode() = default;
  explicit PMxCatalogFeatureNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}

  void SetMatrix(const OlGeMatrix3d& matrix);
  void EnableRender(bool enable);  // its box stays

  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_matrix; }
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase*) override {}

 private:
  OlGeMatrix3d m_matrix;
  bool m_renders = true;
};

// Places its children.
class KWTG_API PMxCatalogIntermediateNode : public TGxGroupNode {
  RSE_CLASS(PMxCatalogIntermediateNode)
 public:
  PMxCatalogIntermediateNode() = default;
  explicit PMxCatalogIntermediateNode(const RSeStream* stream) : TGxGroupNode(stream) {}

  void SetMatrix(const OlGeMatrix3d& matrix);

  // Kept for the application; it moves nothing.
  const OlGeMatrix3d& GetComputedOffset() const { return m_computedOffset; }
  void SetComputedOffset(const OlGeMatrix3d& offset) { m_computedOffset = offset; }

  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_matrix; }
  BBox BoundingBox(TGxSceneContext*) override { return {}; }
  void Select(TGxSelectionContextBase*) override {}

 private:
  OlGeMatrix3d m_matrix, m_computedOffset;
};
