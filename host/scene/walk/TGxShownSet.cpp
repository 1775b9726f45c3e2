/*
 * Keeps an entry for each occurrence that is shown, with its box, place, drawing key and section.
 * Compile, Adopt and OnBoxChanged fill it through Show and then Place, which stores the box and
 * lists the entry as changed and, where needed, as asked at every pick. Draws report back through
 * OnDrawn and OnNothingDrawn, which may correct the box or set the entry idle. Entries that go,
 * and the first failure of a box, wait for EndUpdate.
 */
#include "host/scene/walk/TGxShownSet.h"

#include "host/geometry/OlGeStretch.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <algorithm>
#include <cstring>

namespace {

using Role = TGxSceneNode::ESceneRole;

bool CutsItself(const TGxSceneNode& node) {
  const TGxSceneNode::ENodeType type = node.NodeType();
  return type == TGxSceneNode::Body || type == TGxSceneNode::CustomBody || type == TGxSceneNode::MeshBody ||
         type == TGxSceneNode::CustomGraphicsGroup;
}

}  // namespace

void TGxShown::ForgetDrawing() {
  way = NotAtAll;
  list = caps = 0;
  hasSettledLevel = followsCamera = isOutOfTime = false;
  recording = nullptr;
  drawing = nullptr;
}

// --- Changes of the occurrences --------------------------------------------------------------------------------------

void TGxShownSet::Compile(TGxOccurrence& occurrence, TGxCompileContext& context, bool hasOnlyMoved) {
  TGxSceneNode& node = *occurrence.node;
  const Role role = node.SceneRole();
  const TGxSceneSliceCapAttr* slice = role == Role::Instance ? nullptr : context.SliceAttribute();
  if (slice && (!slice->GetSlicingMode() || node.IsSlicingIgnored())) slice = nullptr;
  // Only a first proposal: Compile may switch it on or off, and the state it leaves decides below
  // whether the slice applies.
  m_view.SectionState(slice && CutsItself(node) ? TGxGraphicsContext::SlicingOn : 0);
  node.Compile(&context);
  if (!occurrence.node) return;
  if (!(m_view.SectionState() & TGxGraphicsContext::SlicingOn)) slice = nullptr;
  m_view.SectionState(0);

  // The box of an instance is that of what it instances, which has its own.
  const std::size_t failures = m_failures;
  const BBox box = role == Role::Instance ? BBox() : AskForBox(node, context);
  // The calls into the node may have taken it away, so this is tested again before node is used.
  if (!occurrence.node) return;
  if (role != Role::Content && box.IsEmpty() && !node.Has2DComponent()) {
    const bool isListed = occurrence.isToProbe;
    // OnGone clears isToProbe, hence the copy taken before. Without it, an occurrence compiled
    // twice before it is probed would be listed twice.
    OnGone(occurrence);
    occurrence.isToProbe = true;
    if (!isListed) m_toProbe.push_back(&occurrence);
    return;
  }

  TGxShown& shown = Show(occurrence, context, context.GetShape(), hasOnlyMoved);
  shown.isPlacedByView = TakePlacedByView();
  shown.section = slice ? m_sections.Of(*slice, context) : nullptr;
  shown.isSliced = slice;
  shown.isIdle = m_failures != failures;
  // Last, because Place works out isEverywhere from isIdle and isPlacedByView.
  Place(shown, box);
}

// Shows an occurrence without asking for its box. Placed with an empty one it counts as
// everywhere, until OnDrawn asks for the box after its first draw; an instance is not asked.
void TGxShownSet::Adopt(TGxOccurrence& occurrence, TGxSceneContext& context) {
  TGxShown& shown = Show(occurrence, context, nullptr, false);
  shown.isBoxToCheck = occurrence.node->SceneRole() != Role::Instance;
  Place(shown, {});
}

void TGxShownSet::OnBoxChanged(TGxOccurrence& occurrence, TGxCompileContext& context) {
  if (occurrence.node->SceneRole() == Role::Instance) return;
  const BBox box = AskForBox(*occurrence.node, context);
  if (!occurrence.node || (!occurrence.shown && box.IsEmpty())) return;
  TGxShown& shown = occurrence.shown ? *occurrence.shown : Show(occurrence, context, nullptr, false);
  // An idle entry gets another chance: without its old drawing it has to be realized anew.
  if (std::exchange(shown.isIdle, false)) shown.drawing = nullptr;
  // Added to what is known, not replaced: the draw may have found a screen-placed item that the
  // box alone does not reveal.
  shown.isPlacedByView |= TakePlacedByView();
  shown.picksNothing = false;
  Place(shown, box);
}

void TGxShownSet::OnLevelsDropped(TGxOccurrence& occurrence, std::span<const std::int32_t> levels) {
  if (occurrence.shown && occurrence.shown->drawing) occurrence.shown->drawing->Drop(levels);
}

void TGxShownSet::OnGone(TGxOccurrence& occurrence) {
  occurrence.isToProbe = false;
  if (!occurrence.shown) return;
  TGxShown& shown = *std::exchange(occurrence.shown, nullptr);
  m_boxes.Set(shown.number, {});
  m_hasLost |= std::exchange(shown.isInView, false);
  shown.occurrence = nullptr;
  shown.ForgetDrawing();
  shown.section = nullptr;
  // isChanged and isAskedAlways stay as they are, since those lists may still hold the entry.
  // AskedAtEveryPick drops it once isEverywhere is false.
  shown.isSliced = shown.isEverywhere = shown.isPlacedByView = false;
  m_pool.GiveBack(shown);
}

void TGxShownSet::EndUpdate() {
  // Before the rethrow, so that a failed box does not keep entries from being recycled. The
  // exchange makes the failure come up once.
  m_pool.Recycle();
  if (m_failure) std::rethrow_exception(std::exchange(m_failure, nullptr));
}

// A body that cannot be filled fails here first. It is left out, and the others are shown.
BBox TGxShownSet::AskForBox(TGxSceneNode& node, TGxSceneContext& context) {
  // The answer is dropped on purpose: this clears what earlier nodes have met, so that the next
  // call tells about this node alone.
  TakePlacedByView();
  try {
    return node.BoundingBox(&context);
  } catch (...) {
    // Only the first failure is kept for EndUpdate. The count lets Compile see that its own node
    // failed.
    if (!m_failure) m_failure = std::current_exception();
    ++m_failures;
    return {};
  }
}

TGxShown& TGxShownSet::Show(TGxOccurrence& occurrence, const TGxSceneContext& context, const void* shape,
                            bool hasOnlyMoved) {
  // How deep a body stands decides whether it may be tessellated anew.
  const TGxSharedDrawings::Key key{shape ? shape : occurrence.node,
                                   context.Attributes().DrawingKey() + occurrence.depth};
  // A mere move keeps changedIn, provided the key is the same too. The drawing then survives only
  // if it suits other places; otherwise it was made for the old one.
  const bool looksAsBefore = hasOnlyMoved && occurrence.shown && occurrence.shown->key == key;
  if (!occurrence.shown) occurrence.shown = &m_pool.Take();
  occurrence.isToProbe = false;

  TGxShown& shown = *occurrence.shown;
  shown.occurrence = &occurrence;
  shown.key = key;
  shown.place = context.NetXform();
  shown.stretch = OlGeMostStretch(shown.place);
  shown.isStretched = shown.stretch != 1;
  if (!looksAsBefore) shown.changedIn = m_update;
  if (!looksAsBefore || (shown.drawing && !shown.drawing->suitsOtherPlaces)) shown.drawing = nullptr;
  shown.isMovementCurrent = shown.isIdle = shown.picksNothing = false;
  shown.isBoxToCheck = !looksAsBefore;
  return shown;
}

void TGxShownSet::Place(TGxShown& shown, const BBox& box) {
  m_boxes.Set(shown.number, box);
  // Read back, as the index may keep the box in another form than it was given.
  const BBox& kept = BoxOf(shown);
  shown.centre = kept.IsEmpty() ? shown.place * OlGePoint3d() : kept.Center();
  // Capped so that it fits a float: a half diagonal of 1e200 becomes 1e30, one of 5 stays 5.
  shown.radius = static_cast<float>(std::min(kept.Diagonal() / 2, 1e30));
  shown.isEverywhere =
      !shown.isIdle && (kept.IsEmpty() || shown.isPlacedByView || shown.occurrence->node->Has2DComponent());
  shown.hasSettledLevel = false;
  shown.sortedFor = 0;
  // The flag tells that the entry is on the list, so several changes before TakeChanged list it
  // once.
  if (!std::exchange(shown.isChanged, true)) m_changed.push_back(&shown);
  if (shown.isEverywhere && !std::exchange(shown.isAskedAlways, true)) m_askedAlways.push_back(&shown);
}

// Whether any item that was bounded or drawn since the last call has a size or a place on the screen.
bool TGxShownSet::TakePlacedByView() {
  constexpr std::uint32_t placing = 1u << TGxPrimitiveAttrType::NonScalable | 1u << TGxPrimitiveAttrType::ScreenSpace;
  return m_view.GetPrimAttrCtx()->TakeTypesMet() & placing;
}

// --- What a draw has found out ---------------------------------------------------------------------------------------

// Some nodes are built by their first draw.
void TGxShownSet::OnDrawn(TGxShown& shown, TGxSceneContext& context) {
  // Taken before the early return, or the types met in this draw would be put down to the next
  // entry.
  const bool isPlacedByView = TakePlacedByView();
  TGxSceneNode* node = shown.occurrence->node;
  if (!node || !std::exchange(shown.isBoxToCheck, false)) return;
  // The copy matters: BoxOf refers to the stored box, which Place is about to overwrite.
  if (isPlacedByView && !std::exchange(shown.isPlacedByView, true)) Place(shown, BBox(BoxOf(shown)));
  const BBox box = TGxBoxIndex::Sound(node->BoundingBox(&context));
  // Bit by bit against the stored box, hence Sound above. Empty boxes count as equal whatever they
  // contain.
  const bool isSame = box.IsEmpty() ? BoxOf(shown).IsEmpty() : std::memcmp(&box, &BoxOf(shown), sizeof box) == 0;
  if (!isSame && shown.occurrence->node) node->NotifyBoxChanged();
}

// From another side it may draw, if it has a box or is known to be somewhere on the screen.
void TGxShownSet::OnNothingDrawn(TGxShown& shown, bool hasSaidNothingHere) {
  const TGxSceneNode* node = shown.occurrence->node;
  const bool isAnywhere = !BoxOf(shown).IsEmpty() || shown.isPlacedByView || (node && node->Has2DComponent());
  // With a box or a place on the screen the entry stays in play, unless the node itself has said
  // that there is nothing here.
  if (isAnywhere && !hasSaidNothingHere) return;
  // Stays so until Show or OnBoxChanged clears it; with isEverywhere gone, AskedAtEveryPick drops
  // the entry as well.
  shown.isIdle = true;
  shown.isEverywhere = false;
  m_hasLost |= std::exchange(shown.isInView, false);
}

// --- Lists -----------------------------------------------------------------------------------------------------------

std::vector<TGxShown*> TGxShownSet::TakeChanged() {
  for (TGxShown* shown : m_changed) shown->isChanged = false;
  return std::exchange(m_changed, {});
}

const std::vector<TGxShown*>& TGxShownSet::AskedAtEveryPick() {
  std::erase_if(m_askedAlways, [](TGxShown* shown) {
    // Set while filtering, so that flag and list agree and Place can list the entry again later.
    shown->isAskedAlways = shown->isEverywhere && !shown->picksNothing;
    return !shown->isAskedAlways;
  });
  // The last in the tree comes first, as among boxes at one distance in a pick.
  const auto isAbove = [](const TGxShown* a, const TGxShown* b) { return b->occurrence->IsBefore(*a->occurrence); };
  if (!std::ranges::is_sorted(m_askedAlways, isAbove)) std::ranges::sort(m_askedAlways, isAbove);
  return m_askedAlways;
}
