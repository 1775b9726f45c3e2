/*
 * Gives display list items their attributes, drawing, box and picking, and leaves the geometry to
 * the overrides of OnDraw, ComputeBox and OnQualify. Draw, BoundingBox and Qualify share a
 * pattern: open a scope on the attribute context, bring the item's attributes into force, and only
 * then ask the geometry. Lists take the same path as leaves, but visibility, selectability and
 * multiple passes are dealt with at leaves. DrawInContext is for an item drawn on its own, and
 * first enters the lists above it.
 */
#include "host/scene/lists/TGxDisplayListItem.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxGeometryResource.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <algorithm>
#include <array>
#include <optional>

// The stream holds a plain box whether or not the item has one, so its layout does not vary. An
// item without one writes an empty box.
template <>
struct RSeCodec<Seldom<BBox>> : RSeCodecSteps {
  static void Save(const Seldom<BBox>& box, RSeStream& stream) { RSeCodec<BBox>::Save(*box, stream); }
  static void Load(Seldom<BBox>& box, RSeStream& stream) {
    BBox stored;
    RSeCodec<BBox>::Load(stored, stream);
    // Edit is called for a real box only, so that items without one stay unset after loading.
    if (!stored.IsEmpty()) box.Edit() = stored;
  }
};

RSE_REGISTER_FIELDS(TGxDisplayListItem, RSeIDed, RSeField(&Self::m_id).Named(u"Id"),
                    RSeField(&Self::m_flags).Named(u"Flags"), RSeField(&Self::m_attributes), RSeField(&Self::m_proxy),
                    RSeField(&Self::m_box))

TGxDisplayListItem::TGxDisplayListItem(const TGxDisplayListItem& other)
    : RSeIDed(other),
      m_id(other.m_id),
      m_flags(other.m_flags),
      m_attributes(other.m_attributes),
      m_proxy(other.m_proxy),
      m_box(other.m_box) {}

// --- Attributes ------------------------------------------------------------------------------------------------------

SmartPtr<TGxPrimAttrStack> TGxDisplayListItem::GetAttributes(bool create) {
  // The stack is made on first need, in the item's segment. Callers that do not ask for creation
  // must expect null.
  if (!m_attributes && create) m_attributes = RSe::New<TGxPrimAttrStack>(this);
  return m_attributes;
}

SmartPtr<TGxPrimitiveAttr> TGxDisplayListItem::FindAttribute(std::int32_t type) const {
  return m_attributes ? m_attributes->Find(type) : nullptr;
}

// Asks for creation, so a mark can be set on an item that has no attributes yet.
void TGxDisplayListItem::MarkAttributes() { GetAttributes(true)->Mark(); }

void TGxDisplayListItem::PushAttribute(SmartPtr<TGxPrimitiveAttr> attribute) {
  GetAttributes(true)->Push(std::move(attribute));
}

const OlGeMatrix3d* TGxDisplayListItem::OwnTransform() {
  const TGxDisplayList* list = AsList();
  return list ? list->GetTransform() : nullptr;
}

// The target may be null, as an attribute context can exist without a graphics context.
static GRxDrawTarget* TargetOf(const TGxPrimAttrCtx& attributes) {
  TGxGraphicsContext* graphics = attributes.GraphicsContext();
  return graphics ? graphics->GetDrawTarget() : nullptr;
}

void TGxDisplayListItem::ApplyAttributes(TGxPrimAttrCtx* attributes) {
  if (attributes && m_attributes) m_attributes->Apply(TargetOf(*attributes), attributes);
}

void TGxDisplayListItem::UnApplyAttributes(TGxPrimAttrCtx* attributes) {
  if (attributes && m_attributes) m_attributes->UnApply(TargetOf(*attributes), attributes);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void TGxDisplayListItem::Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  // Either argument can stand in for the other: a graphics context brings its attribute context,
  // and an attribute context its graphics context. With neither, nothing is drawn.
  if (!attributes && graphics) attributes = graphics->GetPrimAttrCtx();
  if (!graphics && attributes) graphics = attributes->GraphicsContext();
  if (!graphics) return;

  GRxDrawTarget* target = graphics->GetDrawTarget();
  // Declared before the scope, so it is destroyed after it, when the item's attributes have
  // already been left.
  const Held running = attributes->BeginDraw(graphics);
  TGxPrimAttrCtx::Scope scope(*attributes, target);
  EnterAttributes(scope);
  // A list is passed on without a look at visibility. That is decided at each leaf, where the
  // attributes of the levels above and its own are in force together.
  if (AsList()) OnDraw(graphics, attributes);
  else if (attributes->IsVisible()) DrawLeaf(graphics, attributes, target);
}

// As in a program that lacks the class which gives decals their pictures: such a pass would paint the face white.
static bool LacksItsPicture(const TGxPrimAttrStack& pass) {
  const SmartPtr<TGxPrimitiveAttr> texture = pass.Find(TGxPrimitiveAttrType::Texture);
  auto* decal = RSe::Cast<TGxDecalTexturePrimAttr>(texture.get());
  return decal && !decal->GetImage();
}

void TGxDisplayListItem::DrawLeaf(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxDrawTarget* target) {
  // With PlainFirst and the passes A, empty, B the item is drawn three times: plain, with A, with
  // B. In another mode the same passes give A, plain, B, since an empty pass adds nothing to what
  // is in force.
  const auto* passes = RSe::Cast<TGxMultiPassPrimAttr>(attributes->Find(TGxPrimitiveAttrType::MultiPass));
  const bool plainFirst = passes && passes->GetMode() == TGxMultiPassPrimAttr::PlainFirst;
  if (!passes || plainFirst) OnDraw(graphics, attributes);
  for (std::int32_t i = 0; passes && i < passes->Size(); ++i) {
    const TGxPrimAttrStack* pass = passes->At(i).get();
    if (!pass || (plainFirst && pass->IsEmpty()) || LacksItsPicture(*pass)) continue;
    // The scope lies inside the loop, so that one pass's attributes do not reach the next.
    TGxPrimAttrCtx::Scope scope(*attributes, target);
    scope.Apply(pass);
    OnDraw(graphics, attributes);
  }
}

void TGxDisplayListItem::OnDraw(TGxGraphicsContext*, TGxPrimAttrCtx*) {}

// Brings the attributes of a list and all above it into force, outermost first, and places the target in the list.
static void EnterLists(TGxDisplayList* list, TGxPrimAttrCtx::Scope& scope, GRxDrawTarget& target) {
  if (!list) return;
  // The parent comes before the list itself, because attributes entered later are the inner ones.
  // The recursion ends at the list without a parent.
  EnterLists(list->GetParent().GetTarget(), scope, target);
  list->EnterAttributes(scope);
  // The list's transform is multiplied on the right of what its parents left: for B inside A the
  // matrix becomes start * A * B.
  if (const OlGeMatrix3d* transform = list->GetTransform())
    target.SetModelingMatrix(target.GetModelingMatrix() * *transform);
}

void TGxDisplayListItem::DrawInContext(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, void*) {
  if (!attributes && graphics) attributes = graphics->GetPrimAttrCtx();
  if (!graphics && attributes) graphics = attributes->GraphicsContext();
  if (!graphics) return;

  GRxDrawTarget* target = graphics->GetDrawTarget();
  // Saved before EnterLists multiplies the transforms of the lists into it. Otherwise they would
  // stay in the target for whatever is drawn next.
  const GRxPushedState placed(target, GRxState::ModelingMatrix);
  const Held running = attributes->BeginDraw(graphics);
  TGxPrimAttrCtx::Scope scope(*attributes, target);
  EnterLists(m_parent.GetTarget(), scope, *target);
  // Draw adds the item's own attributes in a scope within this one, so here only the lists above
  // are entered.
  Draw(graphics, attributes);
}

// --- Box and pick ----------------------------------------------------------------------------------------------------

BBox TGxDisplayListItem::BoundingBox(TGxDLContext* context) {
  using Type = TGxPrimitiveAttrType;
  static constexpr std::int32_t c_placing[] = {Type::Billboard, Type::NonScalable, Type::ScreenSpace};
  // One bit for each attribute type that can change the size or place of the item.
  constexpr std::uint32_t c_sizing = 1u << Type::Billboard | 1u << Type::NonScalable | 1u << Type::ScreenSpace |
                                     1u << Type::TextStyleManager | 1u << Type::WorkplaneLabel;
  TGxPrimAttrCtx* inForce = context ? context->GetPrimAttrCtx() : nullptr;
  const bool hasSizing = m_attributes && m_attributes->Contains(c_sizing);
  // The short way, when no such attribute is on the item and no node attributes are in force. A
  // stored box wins over a computed one, here and below.
  if (!hasSizing && !(inForce && inForce->HasNodeAttributes())) return m_box->IsEmpty() ? ComputeBox(context) : *m_box;

  std::optional<TGxPrimAttrCtx> own;
  // Without a context an empty one is made, which lives in the optional to the end of the method.
  if (!inForce) inForce = &own.emplace();
  std::array<const TGxPrimitiveAttr*, std::size(c_placing)> outer;
  // What is in force outside must be noted before the item's own attributes are entered, as it
  // cannot be told apart afterwards.
  std::ranges::transform(c_placing, outer.begin(), [&](std::int32_t type) { return inForce->Find(type); });
  TGxPrimAttrCtx::Scope scope(*inForce, nullptr);
  EnterAttributes(scope);
  TGxDLContext within(context ? context->GetGraphicsContext() : nullptr, inForce);
  // Computed with the inner context, so that ComputeBox sees the item's own attributes too.
  BBox box = m_box->IsEmpty() ? ComputeBox(&within) : *m_box;
  for (std::size_t i = 0; i < outer.size(); ++i) {
    const TGxPrimitiveAttr* winner = inForce->Find(c_placing[i]);
    // An unchanged winner comes from outside the item and is not applied to its box. A changed one
    // was brought by the item and adjusts the box. With no winner the cast yields null and the box
    // stays as it is.
    if (const auto* placement = winner == outer[i] ? nullptr : dynamic_cast<const TGxPlacement*>(winner))
      box = placement->LastingBox(box, OwnTransform());
  }
  return box;
}

void TGxDisplayListItem::SetBoundingBox(const BBox& box) {
  // An empty box removes the stored one, and BoundingBox computes again from then on.
  if (box.IsEmpty()) m_box = {};
  else m_box.Edit() = box;
}

BBox TGxDisplayListItem::ComputeBox(TGxDLContext*) { return {}; }

bool TGxDisplayListItem::OnQualify(TGxDLSelectionContext*, OlGePoint3d&) { return false; }

bool TGxDisplayListItem::Qualify(TGxDLSelectionContext* context, OlGePoint3d& hit) {
  if (!context) return false;
  TGxPrimAttrCtx& attributes = context->Attributes();
  TGxPrimAttrCtx::Scope scope(attributes, nullptr);
  TGxDLSelectionContext::Frame frame(*context);
  context->EnterItem(*this, scope, frame);

  if (!AsList()) {
    // Asked after EnterItem, so that the leaf's own attributes count. A leaf that is hidden or
    // switched off is turned down before its geometry is tested.
    const auto* selectable = RSe::Cast<TGxSelectablePrimAttr>(attributes.Find(TGxPrimitiveAttrType::Selectable));
    if ((selectable && !selectable->IsOn()) || !attributes.IsVisible()) return false;
  }
  if (!OnQualify(context, hit)) return false;
  // Lists are not reported, only the leaves that were hit.
  if (!AsList()) context->Met(*this, hit);
  // Converted after Met, which therefore gets the point as OnQualify left it, while the caller
  // gets it in the coordinates outside the item.
  frame.ToOutside(hit);
  return true;
}

// --- The rest --------------------------------------------------------------------------------------------------------

void TGxDisplayListItem::ReleaseCachedGeometry(GRxGeometryResourceList* resources) {
  if (resources) resources->Release(this);
}

void TGxDisplayListItem::AddToDump(CStringArray& lines) {
  lines.Add(GetMeta()->Name());
  TGxFieldsToDump(*this, lines);
  if (m_attributes) m_attributes->AddToDump(lines);
  if (m_proxy) m_proxy->AddToDump(lines);
}

void TGxDisplayListItem::AddToXML(TGxXMLContext* xml) const {
  // The level is a named object so that it lasts to the end of the method, and fields, attributes
  // and proxy are written while it is open.
  const auto level = xml->Level(u"item", GetMeta()->Name());
  TGxFieldsToXML(*this, *xml);
  if (m_attributes) m_attributes->AddToXML(xml);
  if (m_proxy) m_proxy->AddToXML(xml);
}

void TGxDisplayListItem::Dump_Attributes(RSeDumpAttrs& attrs) {
  RSeIDed::Dump_Attributes(attrs);
  // The base class adds its attributes first, and the named fields of the item follow.
  TGxForEachNamedField(*this, [&](const WString& name, const WString& text) { attrs.AddAttr(name, text); });
}
