#pragma once

#include "framework/attributes/BoolAttr.h"

class TGxSceneNode;

// What model nodes look for on the way down to them.

// Shows or hides all construction surfaces below its node.
class KWTG_API KWxCnstrSurfaceVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
  RSE_CLASS(KWxCnstrSurfaceVisAttribute)
 public:
  using BoolAttr::BoolAttr;
};

// Shows or hides all weldments of a scene.
class KWTG_API KWxGlobalWeldVisibilityAttribute : public BoolAttr<TGxAttribute> {
  RSE_CLASS(KWxGlobalWeldVisibilityAttribute)
 public:
  using BoolAttr::BoolAttr;
  virtual void SetVisible(bool visible) { SetVisibility(visible); }
  virtual bool IsVisible() { return GetVisibility(); }
};

// Shows another node in place of the one at the end of its occurrence path.
class KWTG_API AMxNodeOverrideAttribute : public TGxOccSpecAttribute {
  RSE_CLASS(AMxNodeOverrideAttribute)
 public:
  explicit AMxNodeOverrideAttribute(RSeRef<TGxSceneNode> node) : m_node(node) {}
  explicit AMxNodeOverrideAttribute(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  // `surrogate`: the node that stands in for the other one, if there is such a node.
  RSeRef<TGxSceneNode> GetOverrideNode(bool surrogate) const;

 private:
  RSeRef<TGxSceneNode> m_node;
};
