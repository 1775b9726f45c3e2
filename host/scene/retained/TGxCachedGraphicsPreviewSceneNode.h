#pragma once

#include "host/scene/retained/TGxCacheItems.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <map>
#include <optional>

// A whole document as its cache shows it, in one node: what follows the pointer while a component is being placed. It
// draws and picks only as the last node on the context's path, since the instance above it hands both on as well.
class TGxCachedGraphicsPreviewSceneNode : public TGxSceneNode {
  RSE_CLASS(TGxCachedGraphicsPreviewSceneNode)
 public:
  TGxCachedGraphicsPreviewSceneNode() = default;
  explicit TGxCachedGraphicsPreviewSceneNode(const RSeStream* stream) : TGxSceneNode(stream) {}

  // An item's occurrence is its key up to "_", without a last id 0. It stands under the matrices that were given for
  // the beginnings of that path, the empty one included.
  void AddItem(const TGxCacheItem& item);
  void ApplyTransform(const UFRxPassiveOccPath& path, const OlGeMatrix3d& matrix);
  void ResetBoxIfNecessary();  // tells the views what those two have changed

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  bool IsCachedNode() const override { return true; }

 private:
  struct Shown {
    UFRxPassiveOccPath occurrence;
    std::shared_ptr<const TGxCacheLeaf> leaf;
    OlGeMatrix3d place = {};  // in this node's frame
  };
  const std::vector<Shown>& Placed();

  std::vector<Shown> m_shown;
  std::map<UFRxPassiveOccPath, OlGeMatrix3d> m_transforms;
  std::optional<BBox> m_box;  // none: the places are to be worked out anew
};
