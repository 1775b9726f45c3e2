#pragma once

#include "framework/attributes/BoolAttr.h"

class TGxSceneNode;

// What model nodes look for on the way down to them.

// Shows or hides all construction surfaces below its node.
class KWTG_API KWxCnstrSurfaceVisAttribute : public BoolAttr<TGxOccSpecAttribute> {
  RSE_CLASS(KWxCnstrSurfaceVisAttribute)
 public:
  using BoolAttr::BoolAttr;
  std::uint64_t DrawingKey() const override { return 0; }
};

// Shows or hides all weldments of a scene.
class KWTG_API KWxGlobalWeldVisibilityAttribute : public BoolAttr<TGxAttribute> {
  RSE_CLASS(KWxGlobalWeldVisibilityAttribute)
 public:
  using BoolAttr::BoolAttr;
  virtual void SetVisible(bool visible) { SetVisibility(visible); }
  virtual bool IsVisible() { return GetVisibility(); }
};

// What body nodes know of an AMxNodeOverrideAttribute: another node shows in place of the one at the end of its path.
class KWTG_API NodeOverride {
 public:
  static const NodeOverride* Of(const TGxAttribute& attribute);  // null for any other attribute

  // `surrogate`: the node that stands in for the other one, if there is such a node.
  virtual RSeRef<TGxSceneNode> GetOverrideNode(bool surrogate) const = 0;

 protected:
  ~NodeOverride() = default;
};
