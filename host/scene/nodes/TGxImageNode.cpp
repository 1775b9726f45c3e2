/*
 * Shows a provider's image as a flat rectangle in the node's own xy plane. Rendering, picking and
 * bounding all use the same rectangle, from the origin right by the width and down by the height,
 * and place it by the context's net transform. Picking only finds the point that was met and hands
 * it to OnSelect, where a derived class decides what it means.
 */
#include "host/scene/nodes/TGxImageNode.h"

#include "host/graphics/images/GRxImageProvider.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/lists/TGxPickRegion.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <array>

// The provider is not among the fields, so a node read from a stream draws nothing until it is
// given one.
RSE_REGISTER_FIELDS(TGxImageNode, TGxSceneNode, RSeField(&Self::m_width), RSeField(&Self::m_height),
                    RSeField(&Self::m_matrix), RSeField(&Self::m_transparencyMode))

TGxImageNode::TGxImageNode() = default;
TGxImageNode::TGxImageNode(const RSeStream* stream) : TGxSceneNode(stream) {}
TGxImageNode::TGxImageNode(const TGxImageNode& other) : TGxSceneNode(other) { *this = other; }
// Defined here, where GRxImageProvider is a complete type. The header only declares it, and the
// unique_ptr could not delete it there.
TGxImageNode::~TGxImageNode() = default;

TGxImageNode& TGxImageNode::operator=(const TGxImageNode& other) {
  // The provider stays with its owner: this node keeps the one it had, since two nodes cannot own
  // the same.
  TGxSceneNode::operator=(other);
  m_width = other.m_width;
  m_height = other.m_height;
  m_matrix = other.m_matrix;
  m_transparencyMode = other.m_transparencyMode;
  return *this;
}

void TGxImageNode::SetImageProvider(GRxImageProvider* provider) {
  // Resetting to the pointer already held would delete the provider and keep a dangling pointer to
  // it.
  if (provider == m_provider.get()) return;
  m_provider.reset(provider);
  NotifyChanges(Appearance);
}

// Sketches ask their children without pushing them.
BBox TGxImageNode::BoundingBox(TGxSceneContext* context) {
  // Puts the node on the path only if it is not there yet. Otherwise its matrix would be missing
  // from the net transform, or count twice.
  const TGxVisitedNode placed(context && context->Path().Top().GetTarget() != this ? context : nullptr, this);
  // A picture 4 wide and 3 high reaches from (0, -3, 0) to (4, 0, 0).
  const BBox picture({0, -m_height, 0}, {m_width, 0, 0});
  return context ? picture.TransformedBy(context->NetXform()) : picture;
}

void TGxImageNode::Render(TGxRenderContext* context) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  GRxImage* image = m_provider ? m_provider->GetImage() : nullptr;
  if (!graphics || !image) return;

  const auto width = static_cast<float>(m_width), height = static_cast<float>(m_height);
  // Counterclockwise from the lower left, in step with the texture coordinates. The two triangles
  // share the diagonal from corner 0 to corner 2.
  const std::array<GRxPoint3f, 4> corners{{{0, -height, 0}, {width, -height, 0}, {width, 0, 0}, {0, 0, 0}}};
  const std::array<GRxTexCoord2, 4> texCoords{{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
  const std::array<GRxVector3f, 4> normals{{{0, 0, 1}, {0, 0, 1}, {0, 0, 1}, {0, 0, 1}}};
  constexpr std::array<std::uint32_t, 6> triangles{0, 1, 2, 0, 2, 3};

  GRxDrawTarget* target = graphics->GetDrawTarget();
  const GRxPushedState state(target);
  target->SetModelingMatrix(context->NetXform());
  // The picture shows from behind as well.
  target->SetFaceCulling(GRxCulling::Off);
  target->EnableLighting(GetLightingPreference());
  target->SetColor({1, 1, 1, 1});
  // Mode 1 alone turns transparency on.
  target->EnableTransparency(m_transparencyMode == 1);
  target->EnableTexture(true, image, false);
  target->DrawIndexedMesh(corners, triangles, normals, {}, texCoords);
}

void TGxImageNode::Select(TGxSelectionContextBase* context) {
  const std::optional<TGxPickRegion> region = context ? TGxPickRegion::Of(*context, context->NetXform()) : std::nullopt;
  if (!region) return;
  const OlGePoint3d lowerLeft(0, -m_height, 0), lowerRight(m_width, -m_height, 0), upperRight(m_width, 0, 0);
  TGxPickRegion::Hit hit;
  const bool meetsLowerHalf = region->HitTriangle(lowerLeft, lowerRight, upperRight, hit);
  // The other half of the same split that Render draws. The empty point is the origin, which is
  // the upper left corner.
  if (!meetsLowerHalf && !region->HitTriangle(lowerLeft, upperRight, {}, hit)) return;
  // The region is met in the node's frame, so the point has to be carried to world space.
  OlGePoint3d point = context->NetXform() * hit.point;
  OnSelect(context, point);
}
