/*
 * Draws, picks and loads a picture that lies in a planar sketch. Drawing, picking and rebuilding
 * go to the hook first and then to the base class. A loaded node passes its container item and its
 * size through the setters once more, because reading the fields alone tells the hook nothing.
 */
#include "sketchnodes/sketch/SCxImageNode.h"

#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "host/framework/model/SketchObjects.h"
#include "host/framework/services/IFxPreventPaintingUtil.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

// Older versions have a field in the middle that now is the base's.
template <>
struct RSeRow<SCxImageNode> {
  using Parent = TGxImageNode;
  using N = SCxImageNode;
  static constexpr UTxLiteralStr name = u"SCxImageNode";
  static constexpr std::uint16_t version = 3;
  static constexpr std::tuple fields{RSeField(&N::m_picture), RSeField(&N::m_sketch),
                                     RSeField(&N::m_containerItem).NotCloned(), RSeField(&N::m_isImageFile),
                                     RSeField(&N::m_nodeId).NotCloned()};
  static constexpr auto LoadMigrate = &N::LoadMigrate;
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
  static constexpr auto PostClone = &N::InitializeCloned;
};
RSE_REGISTER(SCxImageNode)
KWTG_HOOK(SCxImageNode, c_pExtra)

SCxImageNode::SCxImageNode(RSeRef<RDxPlanarSketch> sketch, RSeRef<RDxPicture> picture)
    : m_sketch(sketch), m_picture(picture) {
  Initialize(picture);
}

SCxImageNode::~SCxImageNode() { Terminate(); }

RSeRef<SCxImageNode> SCxImageNode::BuildSceneNode(RSeRef<RDxPicture> picture, FWxSceneDoc* document, bool addsToScene) {
  return c_pExtra->BuildSceneNode(picture, document, addsToScene);
}

void SCxImageNode::SetCntrItem(std::uint32_t id) {
  // Stored before the hook is called, so that GetCntrItemID already gives the new id there.
  m_containerItem = id;
  c_pExtra->SetCntrItem(this, id);
}

void SCxImageNode::Render(TGxRenderContext* context) {
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if ((!m_isImageFile && !m_containerItem) || !graphics) return;
  if (graphics->IsRenderStyleOn(TGxRenderStyle::NoSketchImages)) return;
  c_pExtra->Render(this, context);
  TGxImageNode::Render(context);
}

void SCxImageNode::Select(TGxSelectionContextBase* context) {
  c_pExtra->Select(this, context);
  TGxImageNode::Select(context);
}

// Unlike Select, this ends with the hook; the base class is not called.
void SCxImageNode::OnSelect(TGxSelectionContextBase* context, OlGePoint3d& point) {
  c_pExtra->OnSelect(this, context, point);
}

void SCxImageNode::Invalidate(bool deep, std::int32_t code) {
  if (code == Rebuild) c_pExtra->BuildDisplayList(this, nullptr);
  TGxImageNode::Invalidate(deep, code);
}

// --- Documents -------------------------------------------------------------------------------------------------------

void SCxImageNode::LoadMigrate(RSeStream& stream) {
  // The fields are read one by one in their stored order, since the transparency flag lies between
  // two of them. Version 0 ends with that flag, version 1 adds m_isImageFile and version 2
  // m_nodeId; what is not read keeps its initial false or 0.
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  bool isTransparent;
  stream.Read(m_picture);
  stream.Read(m_sketch);
  stream.Read(m_containerItem);
  stream.Read(isTransparent);
  SetTransparencyMode(isTransparent ? 1 : 0);
  if (stored >= 1) stream.Read(m_isImageFile);
  if (stored >= 2) stream.Read(m_nodeId);
}

void SCxImageNode::RestorePicture() {
  // Each value is set to what it already is, for the sake of what the setters do besides storing
  // it.
  SetCntrItem(m_containerItem);
  SetWidth(GetWidth());
  SetHeight(GetHeight());
}

UTxResult SCxImageNode::PostRestore(RSeMetaContext&) {
  Initialize(m_picture);
  // Held until the function returns, and so during all of RestorePicture.
  const PaintingHold held;
  RestorePicture();
  return {};
}

UTxResult SCxImageNode::PostRestoreMigrate(RSeMetaContext&) {
  Initialize(m_picture);
  RestorePicture();
  // The queue is that of the picture's segment, not of the node's own.
  QueueForNodeId(this, RSe::SegmentOf(m_picture));
  return {};
}
