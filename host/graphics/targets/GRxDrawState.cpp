/*
 * Holds the work behind recorded drawing. ToDevice maps world space to pixels, Over lays the
 * settings that a list made itself on the view of the moment, and Keep lets a primitive outlive
 * the call that drew it.
 */
#include "host/graphics/targets/GRxDrawState.h"

#include <algorithm>
#include <cstring>
#include <limits>

OlGeMatrix3d GRxDrawView::ToDevice() const {
  const double halfWidth = viewport.Width() / 2.0, halfHeight = viewport.Height() / 2.0;
  // Takes -1..1 to the viewport: with left 100 and width 800, x = 0.5 lands on 0.5 * 400 + 500 =
  // 700. The minus turns y downwards.
  const OlGeMatrix3d toPixels{{{halfWidth, 0, 0, viewport.left + halfWidth},
                               {0, -halfHeight, 0, viewport.top + halfHeight},
                               {0, 0, 0.5, 0.5},
                               {0, 0, 0, 1}}};
  return toPixels * camera.GetProjectionMatrix() * camera.GetViewingMatrix();
}

GRxDrawView GRxDrawView::Over(const GRxDrawView& other, const OlGeMatrix3d* movement) const {
  GRxDrawView result = other;
  if (ownParts & Camera) result.camera = camera;
  if (ownParts & Viewport) result.viewport = viewport;
  if (ownParts & Clipping) result.isClipping = isClipping, result.clipRegion = clipRegion;
  // Slices before outerSlices were inherited, not set by the list: of three with outerSlices 1,
  // the last two are added.
  for (std::size_t i = outerSlices; ownParts & Slicing && i < slices.size(); ++i) {
    // Moves a copy, so the recorded slices stay as they were for the next drawing.
    Slice& slice = result.slices.emplace_back(slices[i]);
    for (OlGePlane& plane : slice.planes)
      if (movement) plane.transformBy(*movement);
  }
  if (ownParts & Lights) result.lights = lights;
  if (ownParts & DrawTo) result.drawTo = drawTo;
  result.ownParts |= ownParts;
  return result;
}

void GRxPrimitive::Keep() {
  if (bounds.IsEmpty() && !points.empty() && kind != Text) {  // which reaches beyond its point
    constexpr float c_far = std::numeric_limits<float>::max();
    GRxPoint3f low(c_far, c_far, c_far), high(-c_far, -c_far, -c_far);
    for (const GRxPoint3f& p : points) {  // of which some may be no numbers, and change nothing
      // The order of arguments matters: a comparison with NaN is false, and std::min then answers
      // its first argument.
      low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
      high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    // Fails if an axis had no usable number, and the bounds stay empty.
    if (low.x <= high.x && low.y <= high.y && low.z <= high.z) bounds = BBox(low, high);
  }
  if (arrays) return;
  struct Arrays {
    std::vector<GRxPoint3f> points;
    std::vector<std::uint32_t> indices;
    std::vector<GRxVector3f> normals;
    std::vector<GRxColor> colors;
    std::vector<GRxTexCoord2> texCoords;
    std::vector<CloudPoint> cloud;
  };
  const auto copy = std::make_shared<Arrays>();
  const auto keep = [](auto& from, auto& to) {
    to.assign(from.begin(), from.end());
    // Points the span at the copy, whose vectors must not grow afterwards.
    from = to;
  };
  keep(points, copy->points);
  keep(indices, copy->indices);
  keep(normals, copy->normals);
  keep(colors, copy->colors);
  keep(texCoords, copy->texCoords);
  keep(cloud, copy->cloud);
  arrays = copy;
}
