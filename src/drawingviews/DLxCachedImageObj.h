#pragma once

#include "framework/core/Export.h"
#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxColor.h"
#include "host/runtime/RSeRef.h"
#include "host/runtime/RSeVMeta.h"

#include <optional>

class DLxHLRViewNode;
class TGxPersistentImage;
class TGxRenderContext;
class TGxSceneNode;
struct CRect;
struct OlGeMatrix3d;

// A picture that stands in for a piece of a drawing, as while that is dragged. Never stored. Copies share the picture,
// which stays until one of them invalidates it.
class KWTG_API DLxCachedImageObj : public RSeIDed {
  RSE_CLASS(DLxCachedImageObj)
 public:
  explicit DLxCachedImageObj(RSeRef<TGxSceneNode> node) : m_node(node) {}

  void SetBoundingBox(const BBox& box) { m_bbox = box; }                         // what the picture covers
  void SetBackGroundColor(const GRxColor& color) { m_backgroundColor = color; }  // is see-through; else the sheet's
  void SetImageFile(const char16_t* path) { m_pImageFile = path; }  // in place of the node; the text stays the caller's

  bool GenerateImageCache(TGxRenderContext* context);  // false when there is no valid picture afterwards
  void GenerateImageCache(TGxRenderContext& context, DLxHLRViewNode& view, const OlGeMatrix3d& transform,
                          const BBox& box);
  bool HasCachedImage() const;
  void DrawCachedImage(TGxRenderContext* context);
  void InvalidateCachedImage();

 private:
  TGxPersistentImage& CreateCachedImage();
  GRxColor GetBackgroundColor();
  BBox PadBoundingBox() const;
  static CRect CalculateRectUsingPreferCachedImageResolution(const BBox& box);
  bool OnRender(TGxRenderContext& context);

  RSeRef<TGxSceneNode> m_node;
  RSeRef<TGxPersistentImage> m_image;
  BBox m_bbox;
  std::optional<GRxColor> m_backgroundColor;
  const char16_t* m_pImageFile = nullptr;
};
