#pragma once

#include "bodydl/tspline/TGxTSBodyDisplayList.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/scene/nodes/TGxSceneNode.h"

class RDxBody;
class TGxGraphicsContext;

// How opaque a T-spline body is: 1 for a solid look. The application may make all of them more see-through.
class KWTG_API TGxTSplineBodyTranslucencyAttr : public KWxBodyTransparencyAttr {
  RSE_CLASS(TGxTSplineBodyTranslucencyAttr)
 public:
  using KWxBodyTransparencyAttr::KWxBodyTransparencyAttr;
  float GetTransparency() override;
};

// Shows a T-spline body at a place of its own. Never stored: whoever shows the body makes it anew.
class KWTG_API TGxTSBodyDLNode : public TGxSceneNode {
  RSE_CLASS(TGxTSBodyDLNode)
 public:
  // The mode is the modeller's for tessellation. A whole body in preview is one mesh while the user's setting makes
  // previews coarser. Vertices show when they have a weight, or with display points.
  TGxTSBodyDLNode(const TSxBODY& body, bool faceterMode, bool wholeBodyInPreview, bool displayPoints,
                  const TGxTSBodyDLBuilder::VertexWeights& weights);
  TGxTSBodyDLNode(const RSeRef<RDxBody>& body, bool faceterMode);  // follows the model's body when it is rebuilt
  explicit TGxTSBodyDLNode(const RSeStream* stream) : TGxSceneNode(stream), m_bodyDL(stream) {}

  TGxTSBodyDisplayList* GetTSBodyDisplayList() { return &m_bodyDL; }
  void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }

  // The colour scheme's. With back-face materials, which the application switches for all bodies that come, the inner
  // side has a colour of its own.
  static bool bUseBackFaceMaterial;
  void SetFaceColors();
  void SetTranslucent(float opacity);
  void SetDisplayPoints(bool display);

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase*) override {}  // picked by whoever shows it
  BBox BoundingBox(TGxSceneContext* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_matrix; }
  const std::type_info& GetTypeId() const override { return typeid(TGxTSBodyDLNode); }
  void RealizeNode(TGxRealizationContext* context) override;
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

 protected:
  virtual void PopulateBodyDL(const TSxBODY& body);
  void PopulateBodyDLFromFaces(const std::vector<TSxFACE>& faces);

  // Before and after the body is drawn: the first has the view ask for meshes that the analyses' handlers have treated,
  // the second draws the faces once more for each analysis and ends that. Other attributes are passed over.
  using Attributes = std::vector<SmartPtr<TGxAttribute>>;
  void BeginAnalysisHandling(TGxGraphicsContext* view, const Attributes& analyses);
  void EndAnalysisHandling(TGxRenderContext* context, const Attributes& analyses);

  TGxTSBodyDisplayList m_bodyDL;

 private:
  void SetDefaultLook();
  TSxBODY LiveBody() const;

  RSeRef<RDxBody> m_body;  // may be empty
  OlGeMatrix3d m_matrix;
  bool m_wholeBodyInPreview = false;
};
