/*
 * Draws an embedded object as an image and keeps the document's container informed through the
 * hook. Loading reads the item id and passes it to the hook's Init; PostRestore then has the hook
 * make an image provider from the node's size and transparency. The next BoundingBox reports that
 * provider to the hook, and Render draws the picture in the print passes that suit it. A clone
 * starts without a provider.
 */
#include "annotations/imported/KWxOleImageNode.h"

#include "annotations/imported/KWxOleImageProvider.h"
#include "annotations/sheet/ContextInterface.h"
#include "annotations/sheet/SheetMigration.h"
#include "framework/core/Registry.h"
#include "host/framework/documents/FWxOleUtil.h"
#include "host/framework/services/IFxFWOlInterop.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <cmath>

template <>
struct RSeRow<KWxOleImageNode> {
  using N = KWxOleImageNode;
  using Parent = TGxImageNode;
  static constexpr UTxLiteralStr name = u"KWxOleImageNode";
  // Version 1 had a transparency flag after the id. Save writes the id alone, so LoadMigrate reads
  // the flag from version 1 only.
  static constexpr std::uint16_t version = 2;
  static constexpr bool finishesNewer = true;
  static constexpr auto Save = &N::Save;
  static constexpr auto Load = &N::Load;
  static constexpr auto LoadMigrate = &N::LoadMigrate;
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostClone = &N::PostClone;
};
RSE_REGISTER(KWxOleImageNode)
KWTG_HOOK(KWxOleImageNode, c_pExtra)

static constexpr double c_itemUnits = 1000;  // in one unit of the model

// Tells which embedded object is being drawn. Lives on the stack for that draw.
class KWxOleLogicalCtxt : public GRxLogicalContext {
 public:
  explicit KWxOleLogicalCtxt(KWxOleImageNode* node) : m_pNode(node) {}

  WString GetName() override { return KWxOleImageNode::c_pExtra->GetLogicalName(m_pNode); }
  IUnknown* GetInterface() override { return KWxOleImageNode::c_pExtra->GetExtendedLogicalContext(m_pNode); }

 private:
  KWxOleImageNode* m_pNode;
};

KWxOleImageNode::~KWxOleImageNode() {
  if (GetImageProvider()) c_pExtra->RemoveImageProvider(this, GetImageProvider());
  // The service may be absent, as when no interop is registered, and then nobody is told.
  if (auto* interop = RSe::StaticService<IFxFWOlInterop>()) interop->OnDestroy(this);
}

void KWxOleImageNode::SetCntrItem(FWxOleClientItem* item) {
  if (item) c_pExtra->SetCntrItem(this, item);
}

bool KWxOleImageNode::IsDrawnIn(const TGxGraphicsContext& graphics) const {
  if (graphics.IsDrawingPrintPass(PrintPass4)) return true;
  const bool isFirst = graphics.IsDrawingPrintPass(PrintImages1), isLast = graphics.IsDrawingPrintPass(PrintImages2);
  // Exactly one of the two image passes must be on. In PrintImages1 alone isLast is false, so the
  // picture is drawn if IsPrintedLast is false; with both passes or neither it is left out.
  return isFirst != isLast && isLast == IsPrintedLast();
}

void KWxOleImageNode::Render(TGxRenderContext* context) {
  if (!c_pExtra->IsValidItem(this)) return;
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics || !IsDrawnIn(*graphics)) return;
  KWxOleLogicalCtxt subject(this);
  // Declared after subject, so it is destroyed first and never outlives the context it was given.
  const AppliedLogicalContext applied(graphics->GetDrawTarget(), subject);
  TGxImageNode::Render(context);
}

BBox KWxOleImageNode::BoundingBox(TGxSceneContext* context) {
  // Boxes are asked for repeatedly, so the flag keeps the hook from being told of the same
  // provider twice. It is set after the call, so a hook that throws is asked again next time.
  if (!m_bProviderAdded && GetImageProvider()) {
    c_pExtra->AddImageProvider(this, GetImageProvider());
    m_bProviderAdded = true;
  }
  return TGxImageNode::BoundingBox(context);
}

void KWxOleImageNode::SetMatrix(const OlGeMatrix3d& matrix) {
  TGxImageNode::SetMatrix(matrix);
  // Read after the base class has taken the new matrix. A corner at (2, 3) with width 1 and height
  // 0.5 gives left 2000, top 3000, right 3000 and bottom 2500; the bottom is the smaller number
  // because y runs upwards.
  const OlGePoint3d corner = Matrix(nullptr) * OlGePoint3d();
  const double left = c_itemUnits * corner.x, top = c_itemUnits * corner.y;
  c_pExtra->SetItemPosition(this, {left, top, left + c_itemUnits * GetWidth(), top - c_itemUnits * GetHeight()});
}

void KWxOleImageNode::OnSelect(TGxSelectionContextBase* context, OlGePoint3d& point) {
  if (c_pExtra->IsValidItem(this)) c_pExtra->OnSelect(this, context, point);
}

// --- Documents -------------------------------------------------------------------------------------------------------

void KWxOleImageNode::Save(RSeStream& stream) { c_pExtra->Save(this, stream); }

void KWxOleImageNode::Load(RSeStream& stream) {
  std::uint32_t itemId = 0;
  stream.Read(itemId);
  // The node does not store the id itself, so an Init that drops it loses it.
  c_pExtra->Init(this, itemId);
}

void KWxOleImageNode::LoadMigrate(RSeStream& stream) {
  Load(stream);
  // The flag follows the id in the stream, so Load has to run first.
  if (StoredVersionIn(stream) != 1) return;
  bool isTransparent = false;
  stream.Read(isTransparent);
  SetTransparencyMode(isTransparent ? 1 : 0);
}

UTxResult KWxOleImageNode::PostRestore(RSeMetaContext& context) {
  // The hook is about to give a new provider, which BoundingBox must report afresh.
  m_bProviderAdded = false;
  c_pExtra->PostRestore(this, context);
  return {};
}

UTxResult KWxOleImageNode::PostClone(KWxOleImageNode* source, RSeCloneCommander* commander) {
  // A provider keeps a pointer to the node it was made for, so the clone must not go on with one
  // that draws its source.
  SetImageProvider(nullptr);
  c_pExtra->PostClone(this, source, commander);
  return {};
}

// --- The default hook ------------------------------------------------------------------------------------------------

WString KWxOleImageNode::Extra::GetLogicalName(KWxOleImageNode* node) {
  RSeDatabase* document = RSe::DatabaseOf(node);
  if (!document) return u"Embedding";
  WString name;
  const std::int32_t count = document->NameCount();
  void* entry = document->NextName(true);
  // Each readable name overwrites the one before, so the last wins. A name that throws is passed
  // over, and if none is left the storage name made from the item id serves.
  for (std::int32_t i = 0; i < count; ++i, entry = document->NextName(false)) {
    try {
      document->NameOf(entry, name);
    } catch (UTxException& unreadable) {
      unreadable.SetHandled();
    }
  }
  return name.empty() ? FWxOleUtil::StorageName(node->m_itemId) : name;
}

void KWxOleImageNode::Extra::Save(KWxOleImageNode* node, RSeStream& stream) { stream.Write(node->m_itemId); }

// 0 for a length that no picture can have.
static std::int32_t PixelsAlong(double length) {
  constexpr double c_pixelsPerItemUnit = 0.03937007874015748;  // 100 to the inch
  constexpr double c_mostPixels = 16384;
  const double pixels = std::trunc(length * c_itemUnits) * c_pixelsPerItemUnit;
  // A length of 2.5 gives 2500 item units, then 98.4 and so 98 pixels. The range is tested before
  // the cast, which is undefined for a double too large for the integer; NaN fails the test and
  // gives 0.
  return pixels >= 1 && pixels <= c_mostPixels ? static_cast<std::int32_t>(pixels) : 0;
}

void KWxOleImageNode::Extra::GiveProvider(KWxOleImageNode& node) {
  auto* provider = new KWxOleImageProvider(&node);
  provider->SetSize(PixelsAlong(node.GetWidth()), PixelsAlong(node.GetHeight()));
  node.SetImageProvider(provider);
}
