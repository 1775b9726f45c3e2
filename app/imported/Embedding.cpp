/*
 * Ties picture nodes to OLE client items of the document. A node refers to its item by id, and
 * ItemOf looks it up anew for each use. Embed adds the item, connects the caller's object, makes
 * the node and has UpdateEmbedded store a first picture; Disconnect later takes only the object
 * away. The hooks bind nodes to items again after a restore or a copy. BarChart is such an object,
 * which paints itself with filled rectangles.
 */
#include "app/imported/Embedding.h"

#include "annotations/imported/KWxOleImageNode.h"
#include "host/framework/documents/FWxOleUtil.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxImageProvider.h"
#include "host/platform/ImageFile.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxSelection.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"

namespace {

FWxOleClientItem* ItemOf(KWxOleImageNode* node) {
  return FWxOleUtil::FindItem(RSe::DatabaseOf(node), node->GetItemId());
}

class : KWxOleImageNode::Extra {
  void PostRestore(KWxOleImageNode* node, RSeMetaContext& context) override {
    Extra::PostRestore(node, context);
    // The base version is named on purpose: the override below reads the item's id, and the lookup
    // may find no item here.
    Extra::SetCntrItem(node, ItemOf(node));
  }
  // A copy is an item of its own, with the source's picture.
  void PostClone(KWxOleImageNode* clone, KWxOleImageNode* source, RSeCloneCommander*) override {
    RSeDatabase* document = RSe::DatabaseOf(clone);
    const FWxOleClientItem* original = ItemOf(source);
    if (!document || !original) return;
    FWxOleClientItem& item = FWxOleUtil::AddItem(*document);
    item.SetPicture(original->Picture());
    item.SetPosition(original->Position());
    SetCntrItem(clone, &item);
  }
  // The item must not be null, as its id is read at once.
  void SetCntrItem(KWxOleImageNode* node, FWxOleClientItem* item) override {
    Extra::SetCntrItem(node, item);
    Init(node, item->Id());
    GiveProvider(*node);
  }
  bool IsValidItem(KWxOleImageNode* node) override { return ItemOf(node) != nullptr; }
  void SetItemPosition(KWxOleImageNode* node, const CRect& position) override {
    if (FWxOleClientItem* item = ItemOf(node)) item->SetPosition(position);
  }
  // A picture has no item: the hit's path ends at its node.
  void OnSelect(KWxOleImageNode*, TGxSelectionContextBase* pick, OlGePoint3d& point) override {
    pick->TakeHit(new TGxSelection({}, point));
  }
} s_embeddings;

}  // namespace

KWxOleImageNode& Embed(TGxGroupNode& parent, IViewObject& object, const BBox& frame) {
  RSeDatabase& document = *RSe::DatabaseOf(&parent);
  FWxOleClientItem& item = FWxOleUtil::AddItem(document);
  // Connected before UpdateEmbedded runs, so that the object can draw the first picture.
  FWxOleUtil::SetViewObject(document, item.Id(), &object);

  auto* node = RSe::New<KWxOleImageNode>(&parent);
  node->SetWidth(frame.max.x - frame.min.x);
  node->SetHeight(frame.max.y - frame.min.y);
  node->SetCntrItem(&item);
  // The node's origin goes to the upper left corner: a frame from (1, 2) to (5, 4) gives a size of
  // 4 by 2 and the origin (1, 4).
  node->SetMatrix(OlGeMatrix3d::translation({frame.min.x, frame.max.y, frame.min.z}));
  UpdateEmbedded(*node);
  parent.AddChild(node);
  return *node;
}

void UpdateEmbedded(KWxOleImageNode& node) {
  FWxOleClientItem* item = ItemOf(&node);
  GRxImageProvider* provider = node.GetImageProvider();
  if (!item || !provider) return;
  // Has to precede GetImage, or the picture from before the change could be stored again. If no
  // valid image comes, the item keeps its last picture.
  provider->Invalidate(true);
  if (GRxImage* image = provider->GetImage(); image && image->IsValid())
    item->SetPicture(PngOf(image->GetWidth(), image->GetHeight(), image->GetPixels()));
  node.Invalidate(false, TGxSceneNode::Appearance);
}

void Disconnect(KWxOleImageNode& node) {
  if (RSeDatabase* document = RSe::DatabaseOf(&node)) FWxOleUtil::SetViewObject(*document, node.GetItemId(), nullptr);
}

// An unknown interface sets the result to null, as COM requires. No reference is counted, because
// the caller owns the chart.
HRESULT BarChart::QueryInterface(const IID& id, void** object) {
  if (!object) return E_POINTER;
  *object = id == IID_IViewObject || id == IID_IUnknown ? static_cast<IViewObject*>(this) : nullptr;
  return *object ? S_OK : E_NOINTERFACE;
}

HRESULT BarChart::Draw(std::uint32_t, std::int32_t, void*, void*, HDC, HDC output, const RECT* bounds, const RECT*,
                       void*, std::uintptr_t) {
  constexpr std::uint32_t c_ground = 0xf6eee8, c_grid = 0xc0b8b0, c_bar = 0xb06a28;
  if (!bounds) return E_POINTER;
  const CRect whole(*bounds);
  const auto fill = [&](const CRect& part, std::uint32_t color) { return FillRect(output, &part, color); };
  // Leaves 8 % free at both ends, with y growing downwards: for a bottom of 100 and a height of
  // 100, shares 0, 0.5 and 1 lie at 92, 50 and 8.
  const auto levelOf = [&](double share) { return whole.bottom - (0.08 + 0.84 * share) * whole.Height(); };
  if (!fill(whole, c_ground)) return E_FAIL;

  // The extra 1 leaves room at the sides and avoids a division by zero without bars. Three bars in
  // a width of 400 stand at 100, 200 and 300.
  const double pitch = whole.Width() / (static_cast<double>(bars.size()) + 1);
  for (const double share : {0.0, 0.25, 0.5, 0.75, 1.0})
    fill({whole.left + pitch / 2, levelOf(share), whole.right - pitch / 2, levelOf(share) + 2}, c_grid);
  double middle = whole.left;
  for (const double share : bars) {
    middle += pitch;
    fill({middle - pitch / 3, levelOf(share), middle + pitch / 3, levelOf(0)}, c_bar);
  }
  return S_OK;
}
