#pragma once

#include "framework/attributes/BoolAttr.h"
#include "framework/core/Observing.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/scene/nodes/TGxSpatialDLNode.h"

// Shows the graphics of one view-like model object. The hook builds its display list and places it.
class KWTG_API CAxViewNode : public Observing<CAxViewNode, TGxSpatialDLNode> {
  RSE_CLASS(CAxViewNode)
 public:
  class Extra;

  CAxViewNode() = default;
  explicit CAxViewNode(const RSeStream* stream) : Observing(stream) {}
  ~CAxViewNode() override;

  // For the hook. None of them tells the scene: it is asking when it has the hook set the matrix.
  const RSeRef<RSeIDed>& Model() const { return m_model; }
  void SetModel(RSeRef<RSeIDed> model) { m_model = model; }
  void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }
  bool HookFlag() const { return m_hookFlag; }  // stored for the hook, which alone knows what it means
  void SetHookFlag(bool on) { m_hookFlag = on; }

  // The next invalidation only has the hook update the nodes below, unless the node is as it was loaded.
  void SetUpdatePending(bool pending) { m_isUpdatePending = pending; }

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;  // without graphics a square of 5 by 5
  void Invalidate(bool deep, std::int32_t code) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;
  bool IsVisible(TGxSceneContext* context) override;

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;

  void Load(RSeStream& stream);

  RSeRef<RSeIDed> m_model;
  OlGeMatrix3d m_matrix;
  bool m_isUpdatePending = false;
  bool m_isAsLoaded = false;  // until the display list is built anew
  bool m_hookFlag = false;
};

class KWTG_API CAxViewNode::Extra : public HookChain<CAxViewNode::Extra, CAxViewNode::c_pExtra> {
 public:
  virtual void SetMatrix(CAxViewNode*) {}
  virtual void UpdateViewCache(CAxViewNode*, RSeRef<RSeIDed>) {}
  virtual void OnInitialize(CAxViewNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(CAxViewNode*, RSeRef<RSeIDed>) {}
  virtual bool OnEvent(CAxViewNode*, const RSeEvent*) { return false; }
  virtual void Erased(CAxViewNode*, void*) {}
  virtual void UpdateNodes(CAxViewNode*) {}
  virtual void BuildDisplayList(CAxViewNode*, TGxGraphicsContext*) {}
  virtual void SetSelector(CAxViewNode*) {}
  virtual bool IsTessaly() const { return false; }
};

// Shows or hides all view nodes below its node.
class KWTG_API CAxViewNodeVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
  RSE_CLASS(CAxViewNodeVisAttribute)
 public:
  using BoolAttr::BoolAttr;
};
