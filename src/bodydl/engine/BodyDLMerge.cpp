/*
 * Turns the items that faces and edges have at one level of detail into fewer items, grouped by
 * appearance. GroupByLook walks the changed entities of a list and hands each finished group to a
 * callback. RunCoalesceAction passes callbacks that copy the geometry into new merged items, while
 * CollectItems passes ones that gather references to the items in place. Both write into the level
 * lists they are given, and a null list skips that kind. Ids are added in the same order as the
 * geometry, so that a part of a merged item can be traced back to its entity.
 */
#include "bodydl/engine/BodyDLMerge.h"

#include "bodydl/engine/BodyDLEngine.h"
#include "host/framework/styles/PMxMultiColorStylePrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListCoalescedItem.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/view/TGxDebugPreferences.h"
#include "host/scene/view/TGxDisplayPreferences.h"

#include <algorithm>
#include <unordered_map>

namespace {

using Type = TGxPrimitiveAttrType;

// Faces, and edges, that agree in these types of attributes look alike. Type 1 is the application's.
constexpr std::int32_t c_faceLook[] = {Type::ColorMaterial, Type::Texture,    Type::ColorStyle, 1,
                                       Type::FaceCulling,   Type::Visibility, Type::MultiPass};
constexpr std::int32_t c_edgeLook[] = {Type::ColorMaterial, Type::Visibility, Type::LineStyle};
using Look = std::span<const std::int32_t>;

// Of several attributes of one type the one with the highest priority shows, and the last of those.
TGxPrimitiveAttr* Shown(const TGxPrimAttrStack* stack, std::int32_t type) {
  // The comparison with >= lets a later attribute replace an equal one: with priorities 5, 7, 7
  // the third is returned. A null stack, or one without the type, gives null.
  TGxPrimitiveAttr* shown = nullptr;
  for (std::int32_t i = 0; stack && i < stack->Size(); ++i) {
    TGxPrimitiveAttr* attribute = stack->At(i).get();
    if (attribute->GetPrimitiveType() == type && (!shown || attribute->GetPriority() >= shown->GetPriority()))
      shown = attribute;
  }
  return shown;
}

// Hashes and compares stacks, which may be null, by how they look.
struct ByLook {
  Look look;

  // Must agree with the comparison below: a null stack and one that has none of these types both
  // give 0 and also compare equal. Priorities are left out of the hash, which costs at most a
  // collision.
  std::size_t operator()(const TGxPrimAttrStack* stack) const {
    std::size_t hash = 0;
    if (!stack) return hash;
    for (const std::int32_t type : look)
      if (TGxPrimitiveAttr* shown = Shown(stack, type)) hash = hash * 31 + shown->Hash();
    return hash;
  }

  // Priorities count too: they decide whether the body's own look takes their place.
  bool operator()(const TGxPrimAttrStack* a, const TGxPrimAttrStack* b) const {
    // Two stacks may differ in types outside the look and still be equal here. When both lack a
    // type, the two null pointers match; when only one has it, they differ.
    return a == b || std::ranges::all_of(look, [&](std::int32_t type) {
             TGxPrimitiveAttr *first = Shown(a, type), *second = Shown(b, type);
             return first == second ||
                    (first && second && first->GetPriority() == second->GetPriority() && *first == *second);
           });
  }
};

// What one entity brings along.
template <class Item>
struct Piece {
  BodyEntity* entity;
  Item* item;
};

// The items of entities that look alike, in one batch.
template <class Item>
struct Group {
  // The stack of the first entity in the group, standing for all of them. Holding it also keeps
  // alive the raw pointer that GroupByLook uses as a map key.
  SmartPtr<TGxPrimAttrStack> look;
  std::uint32_t batch;
  std::vector<Piece<Item>> pieces;
};

// Calls `take(group)` for what has to be merged of a list, in the order in which the groups begin.
template <class Item, class Take>
void GroupByLook(const BodyDLEngine& engine, TGxDisplayList* entities, std::int32_t level, Look look, Take take) {
  std::vector<Group<Item>> groups;  // of the batch at work
  // The look is passed twice because one ByLook hashes and the other compares.
  std::unordered_map<const TGxPrimAttrStack*, std::size_t, ByLook, ByLook> positions(0, ByLook{look}, ByLook{look});
  // Hands over the groups, then starts afresh. The positions index into the groups, so the two
  // have to be emptied together.
  const auto endBatch = [&] {
    std::ranges::for_each(groups, take);
    positions.clear();
    groups.clear();
  };
  const bool isBatched = engine.Levels().IsBatched(level);
  engine.Batches().ForEachChanged(entities, level, [&](BodyEntity& entity) {
    auto* item = dynamic_cast<Item*>(entity.ItemAt(level));
    // Entities without an item of this kind, or with an empty one, are left out, so the code that
    // gets the groups can rely on at least one point per piece.
    if (!item || item->GetPoints().empty()) return;
    const std::uint32_t batch = isBatched ? entity.GetBatch() : 0;
    // A change of batch closes the groups so far, so look-alikes in batches 3 and 4 end up in
    // separate groups. On a level without batches the number stays 0 and this does not happen.
    if (!groups.empty() && groups.back().batch != batch) endBatch();

    const SmartPtr<TGxPrimAttrStack> own = entity.GetAttributes();
    const bool staysAlone = own && own->Contains(1u << Type::NeverMerge);
    // Looks A, B, A give the positions 0, 1, 0, so the third entity joins the first group. One
    // that stays alone gets a new group without an entry in the map, so no later entity can find
    // it and join.
    const std::size_t at = staysAlone ? groups.size() : positions.try_emplace(own.get(), groups.size()).first->second;
    if (at == groups.size()) groups.push_back({own, batch, {}});
    groups[at].pieces.push_back({&entity, item});
  });
  // No further entity follows the last batch to close it.
  endBatch();
}

template <class Item>
std::vector<Item*> ItemsOf(const std::vector<Piece<Item>>& pieces) {
  std::vector<Item*> items(pieces.size());
  std::ranges::transform(pieces, items.begin(), &Piece<Item>::item);
  return items;
}

GRxDisplayListMeshIds IdsOf(const BodyDLEngine& engine, const Piece<TGxDisplayListMesh>& piece) {
  return {.entityId = engine.MeshIdOf(*piece.entity),
          .pointCount = static_cast<std::uint32_t>(piece.item->GetPoints().size()),
          .indexCount = static_cast<std::uint32_t>(piece.item->GetConnectivity().size()),
          .geometryType = piece.entity->GetGeomType()};
}

GRxDisplayListMeshIds IdsOf(const BodyDLEngine& engine, const Piece<TGxDisplayListPolyLine>& piece) {
  const auto points = static_cast<std::uint32_t>(piece.item->GetPoints().size());
  // Counts two indices per segment: 4 points make 3 segments and 6 indices. With no points the
  // unsigned result would wrap around, which the filter in GroupByLook rules out.
  return {.entityId = engine.MeshIdOf(*piece.entity),
          .pointCount = points,
          .indexCount = 2 * points - 2,
          .geometryType = piece.entity->GetGeomType()};
}

bool IsSmall(const TGxDisplayListMesh& mesh) {
  // The limit itself is excluded: with a limit of 100, a mesh of 99 points is small and one of 100
  // is not.
  return std::ssize(mesh.GetPoints()) < DisplayPreferences().GetMeshCoalesceOptions();
}

// The second argument may be a mesh or a collected item; both merging ways use this to keep meshes
// with different texture sets apart.
bool HasSameTextureSets(const TGxDisplayListMesh& a, const auto& b) {
  return a.GetSetCount() == b.GetSetCount() && a.GetTransientSetCount() == b.GetTransientSetCount();
}

// The list of a group of faces in its level.
TGxDisplayList* AddGroup(TGxDisplayList& level, const Group<TGxDisplayListMesh>& group) {
  auto* list = RSe::New<TGxDisplayList>(&level);
  list->SetAttributes(group.look);
  level.Add(list, group.batch);
  return list;
}

// A face that stays its entity's. It may have been here before, and then knows its ids.
void Refer(TGxDisplayList& group, const BodyDLEngine& engine, const Piece<TGxDisplayListMesh>& piece) {
  group.AddRemoteItem(piece.item);
  if (piece.item->GetIds().empty()) piece.item->AddIds(IdsOf(engine, piece), true);
}

void MergeFaces(const BodyDLEngine& engine, TGxDisplayList& level, const Group<TGxDisplayListMesh>& group,
                bool shares) {
  TGxDisplayList* list = AddGroup(level, group);
  std::vector<Piece<TGxDisplayListMesh>> small, others;
  std::int32_t points = 0, indices = 0;
  for (const auto& piece : group.pieces) {
    // The first small mesh decides which texture sets the merged one has. If small meshes have 1,
    // 2 and 1 sets, the first and third are merged and the second is only referred to.
    const bool joins = IsSmall(*piece.item) && (small.empty() || HasSameTextureSets(*piece.item, *small.front().item));
    (joins ? small : others).push_back(piece);
    if (!joins) continue;
    points += static_cast<std::int32_t>(piece.item->GetPoints().size());
    indices += static_cast<std::int32_t>(piece.item->GetConnectivity().size());
  }
  if (!small.empty()) {
    auto* merged = RSe::New<TGxDisplayListMesh>(&level);
    // The totals cover just the pieces that join, as the others never enter this mesh.
    if (TGxDebugPreferences::GetOkToCoalesce()) merged->SetCounts(points, indices);
    merged->SetEnableSilhouettes(false);
    for (const auto& piece : small) {
      // The flag is true as long as nothing has been copied in. Ids have to be added once per
      // piece in this same order: pieces of 10 and 6 points take up points 0 to 9 and 10 to 15.
      merged->CoalesceMesh(*piece.item, merged->GetPoints().empty());
      merged->AddIds(IdsOf(engine, piece), false);
      if (piece.item->GetEnableSilhouettes()) merged->SetEnableSilhouettes(true);
    }
    merged->Trim();
    // Comes after the last append and the trim, because the pieces become slices of these arrays,
    // which therefore must have their final form.
    if (shares) merged->ShareArraysWith(ItemsOf(small));
    list->Add(merged);
  }
  for (const auto& piece : others) Refer(*list, engine, piece);
}

void MergeEdges(const BodyDLEngine& engine, TGxDisplayList& level, const Group<TGxDisplayListPolyLine>& group,
                bool shares) {
  // Edges need no list per group: the whole group becomes one line set, whatever the sizes, and
  // carries the look itself.
  auto* merged = RSe::New<TGxDisplayListPolyLineSet>(&level);
  std::size_t points = 0;
  for (const auto& piece : group.pieces) points += piece.item->GetPoints().size();
  if (TGxDebugPreferences::GetOkToCoalesce())
    merged->SetCounts(static_cast<std::int32_t>(points), static_cast<std::int32_t>(group.pieces.size()));
  for (const auto& piece : group.pieces) {
    merged->AddPolyline(piece.item->GetPoints());
    merged->AddIds(IdsOf(engine, piece));
  }
  merged->Trim();
  if (shares) merged->SharePointsWith(ItemsOf(group.pieces));
  merged->SetAttributes(group.look);
  level.Add(merged, group.batch);
}

}  // namespace

void RunCoalesceAction(BodyDLEngine& engine, std::int32_t level, TGxDisplayList* faces, TGxDisplayList* edges) {
  // Only on batched levels do the entities' own items give up their arrays for slices of the
  // merged ones; elsewhere both copies exist side by side.
  const bool shares = engine.Levels().IsBatched(level);
  if (faces)
    GroupByLook<TGxDisplayListMesh>(engine, engine.GetFaceList(), level, c_faceLook,
                                    [&](const auto& group) { MergeFaces(engine, *faces, group, shares); });
  if (edges)
    GroupByLook<TGxDisplayListPolyLine>(engine, engine.GetEdgeList(), level, c_edgeLook,
                                        [&](const auto& group) { MergeEdges(engine, *edges, group, shares); });
}

// --- Merging by reference --------------------------------------------------------------------------------------------

bool HasDecals(TGxDisplayListItem& item) {
  const auto passes = item.FindAttribute(Type::MultiPass);
  if (!passes) return false;
  const auto& multiPass = static_cast<const TGxMultiPassPrimAttr&>(*passes);
  for (std::int32_t i = 0; i < multiPass.Size(); ++i) {
    // A pass may have no stack, which counts as having no texture.
    const auto texture = multiPass.At(i) ? multiPass.At(i)->Find(Type::Texture) : SmartPtr<TGxPrimitiveAttr>();
    // Compares the exact type, so a class derived from the decal texture does not count.
    if (texture && texture->GetMeta() == RSeMeta<TGxDecalTexturePrimAttr>::Get()) return true;
  }
  return false;
}

namespace {

// A group without a colour has the body's.
bool HasSeveralColors(const TGxDisplayList& group, const TGxDisplayList* body) {
  // The group's own colour goes first; the body is asked only when there is none, and may be null.
  SmartPtr<TGxPrimitiveAttr> color = group.FindAttribute(Type::ColorMaterial);
  if (!color && body) color = body->FindAttribute(Type::ColorMaterial);
  return RSe::Cast<PMxMultiColorStylePrimAttr>(color.get()) != nullptr;
}

void CollectFaces(const BodyDLEngine& engine, TGxDisplayList& level, const Group<TGxDisplayListMesh>& group,
                  bool mustBeOne) {
  TGxDisplayList* list = AddGroup(level, group);
  TGxDisplayListCoalescedItem* collected = nullptr;
  for (const auto& piece : group.pieces) {
    TGxDisplayListMesh& mesh = *piece.item;
    mesh.InitializeCachedGeometry();
    const bool isIndexed = !mesh.GetConnectivity().empty();
    // The first small mesh fixes the texture sets and whether the item is indexed. Large meshes
    // and those that do not match are referred to singly in the group's list.
    if (!IsSmall(mesh) ||
        (collected && (!HasSameTextureSets(mesh, *collected) || isIndexed != collected->IsIndexed()))) {
      Refer(*list, engine, piece);
      continue;
    }
    if (!collected) {
      collected = RSe::New<TGxDisplayListCoalescedItem>(&level);
      collected->SetUp(TGxDisplayListCoalescedItem::Faces);
      collected->SetSetCounts(mesh.GetSetCount(), mesh.GetTransientSetCount());
      collected->SetIndexed(isIndexed);
      // Put in front, so the collected item precedes meshes that were referred to before the first
      // small one came, the same order as in MergeFaces.
      list->AddFront(collected);
    }
    collected->AddRemoteItem(&mesh);
    collected->AddIds(IdsOf(engine, piece));
    if (mesh.GetEnableSilhouettes()) collected->SetEnableSilhouettes(true);
  }
  // Waits until all members are in. References alone suffice for an indexed group with neither
  // decals nor several colours, unless the caller demands one mesh.
  if (collected &&
      (mustBeOne || !collected->IsIndexed() || HasDecals(*list) || HasSeveralColors(*list, engine.GetFaceList())))
    collected->CoalesceFaceItems();
}

void CollectEdges(const BodyDLEngine& engine, TGxDisplayList& level, const Group<TGxDisplayListPolyLine>& group) {
  // All edges of the group go into one item, with no limit on size and no fallback to single
  // references.
  auto* collected = RSe::New<TGxDisplayListCoalescedItem>(&level);
  collected->SetUp(TGxDisplayListCoalescedItem::Edges);
  collected->SetAttributes(group.look);
  for (const auto& piece : group.pieces) {
    collected->AddRemoteItem(piece.item);
    collected->AddIds(IdsOf(engine, piece));
  }
  level.Add(collected);
}

}  // namespace

void CollectItems(BodyDLEngine& engine, std::int32_t level, TGxDisplayList* faces, TGxDisplayList* edges) {
  // Settled once for all groups: decals found on the coalesced face list as a whole, or an
  // analysis being drawn, make every group with collected faces merge them. The list is null
  // before the first merging.
  const bool mustBeOne = engine.HasAspect(BodyDLEngine::AnalysisAspect) ||
                         (engine.GetCoalescedFaceDL() && HasDecals(*engine.GetCoalescedFaceDL()));
  if (faces)
    GroupByLook<TGxDisplayListMesh>(engine, engine.GetFaceList(), level, c_faceLook,
                                    [&](const auto& group) { CollectFaces(engine, *faces, group, mustBeOne); });
  if (edges)
    GroupByLook<TGxDisplayListPolyLine>(engine, engine.GetEdgeList(), level, c_edgeLook,
                                        [&](const auto& group) { CollectEdges(engine, *edges, group); });
}
