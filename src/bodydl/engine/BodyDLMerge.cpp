#include "bodydl/engine/BodyDLMerge.h"

#include "bodydl/engine/BodyDLEngine.h"
#include "bodydl/engine/BodyDLWalk.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListCoalescedItem.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/view/TGxDebugPreferences.h"
#include "host/scene/view/TGxDisplayPreferences.h"

namespace {

using Type = TGxPrimitiveAttrType;

// Faces, and edges, that agree in these types of attributes look alike. Type 1 is the application's.
constexpr std::int32_t c_faceLook[] = {Type::ColorMaterial, Type::Texture,    Type::ColorStyle, 1,
                                       Type::FaceCulling,   Type::Visibility, Type::MultiPass};
constexpr std::int32_t c_edgeLook[] = {Type::ColorMaterial, Type::Visibility, Type::LineStyle};
using Look = std::span<const std::int32_t>;

// Of several attributes of one type the one with the highest priority shows, and the last of those.
TGxPrimitiveAttr* Shown(const SmartPtr<TGxPrimAttrStack>& stack, std::int32_t type) {
  TGxPrimitiveAttr* shown = nullptr;
  for (std::int32_t i = 0; stack && i < stack->Size(); ++i) {
    TGxPrimitiveAttr* attribute = stack->At(i).get();
    if (attribute->GetPrimitiveType() == type && (!shown || attribute->GetPriority() >= shown->GetPriority()))
      shown = attribute;
  }
  return shown;
}

// Priorities count too: they decide whether the body's own look takes their place.
bool LookAlike(const SmartPtr<TGxPrimAttrStack>& a, const SmartPtr<TGxPrimAttrStack>& b, Look look) {
  if (a == b) return true;
  return std::all_of(look.begin(), look.end(), [&](std::int32_t type) {
    TGxPrimitiveAttr *first = Shown(a, type), *second = Shown(b, type);
    return first == second || (first && second && first->GetPriority() == second->GetPriority() && *first == *second);
  });
}

// What one entity brings along.
template <class Item>
struct Piece {
  BodyEntity* entity;
  Item* item;
};

// The items of entities that look alike.
template <class Item>
struct Group {
  SmartPtr<TGxPrimAttrStack> look;
  bool isClosed;  // the one entity in it never merges
  std::vector<Piece<Item>> pieces;
};

template <class Item>
std::vector<Group<Item>> GroupByLook(TGxDisplayList* entities, std::int32_t level, Look look) {
  std::vector<Group<Item>> groups;
  ForEachEntity(entities, [&](BodyEntity& entity) {
    auto* item = dynamic_cast<Item*>(entity.ItemAt(level));
    if (!item || item->GetPoints().empty()) return;
    const SmartPtr<TGxPrimAttrStack> own = entity.GetAttributes();
    const bool isClosed = own && own->Contains(1u << Type::NeverMerge);
    auto group = std::find_if(groups.begin(), groups.end(), [&](const Group<Item>& other) {
      return !isClosed && !other.isClosed && LookAlike(other.look, own, look);
    });
    if (group == groups.end()) group = groups.insert(group, {own, isClosed, {}});
    group->pieces.push_back({&entity, item});
  });
  return groups;
}

GRxDisplayListMeshIds IdsOf(const BodyDLEngine& engine, const Piece<TGxDisplayListMesh>& piece) {
  return {.entityId = engine.MeshIdOf(*piece.entity),
          .pointCount = static_cast<std::uint32_t>(piece.item->GetPoints().size()),
          .indexCount = static_cast<std::uint32_t>(piece.item->GetConnectivity().size()),
          .geometryType = piece.entity->GetGeomType()};
}

GRxDisplayListMeshIds IdsOf(const BodyDLEngine& engine, const Piece<TGxDisplayListPolyLine>& piece) {
  const auto points = static_cast<std::uint32_t>(piece.item->GetPoints().size());
  return {.entityId = engine.MeshIdOf(*piece.entity),
          .pointCount = points,
          .indexCount = 2 * points - 2,
          .geometryType = piece.entity->GetGeomType()};
}

bool IsSmall(const TGxDisplayListMesh& mesh) {
  return std::ssize(mesh.GetPoints()) < TGxDisplayPreferences::GetDisplayPreferences()->GetMeshCoalesceOptions();
}

bool HasSameTextureSets(const TGxDisplayListMesh& a, const auto& b) {
  return a.GetSetCount() == b.GetSetCount() && a.GetTransientSetCount() == b.GetTransientSetCount();
}

// The list of a group of faces in its level.
TGxDisplayList* AddGroup(TGxDisplayList& level, const SmartPtr<TGxPrimAttrStack>& look) {
  auto* list = RSe::New<TGxDisplayList>(&level);
  list->SetAttributes(look);
  level.Add(list);
  return list;
}

// A face that stays its entity's. It may have been here before, and then knows its ids.
void Refer(TGxDisplayList& group, const BodyDLEngine& engine, const Piece<TGxDisplayListMesh>& piece) {
  group.AddRemoteItem(piece.item);
  if (piece.item->GetIds().empty()) piece.item->AddIds(IdsOf(engine, piece), true);
}

void MergeFaces(const BodyDLEngine& engine, TGxDisplayList& level, const Group<TGxDisplayListMesh>& group) {
  TGxDisplayList* list = AddGroup(level, group.look);
  std::vector<Piece<TGxDisplayListMesh>> small, others;
  std::int32_t points = 0, indices = 0;
  for (const auto& piece : group.pieces) {
    const bool joins = IsSmall(*piece.item) && (small.empty() || HasSameTextureSets(*piece.item, *small.front().item));
    (joins ? small : others).push_back(piece);
    if (!joins) continue;
    points += static_cast<std::int32_t>(piece.item->GetPoints().size());
    indices += static_cast<std::int32_t>(piece.item->GetConnectivity().size());
  }
  if (!small.empty()) {
    auto* merged = RSe::New<TGxDisplayListMesh>(&level);
    if (TGxDebugPreferences::GetOkToCoalesce()) merged->SetCounts(points, indices);
    merged->SetEnableSilhouettes(false);
    for (const auto& piece : small) {
      merged->CoalesceMesh(*piece.item, merged->GetPoints().empty());
      merged->AddIds(IdsOf(engine, piece), false);
      if (piece.item->GetEnableSilhouettes()) merged->SetEnableSilhouettes(true);
    }
    merged->Trim();
    list->Add(merged);
  }
  for (const auto& piece : others) Refer(*list, engine, piece);
}

void MergeEdges(const BodyDLEngine& engine, TGxDisplayList& level, const Group<TGxDisplayListPolyLine>& group) {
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
  merged->SetAttributes(group.look);
  level.Add(merged);
}

}  // namespace

void RunCoalesceAction(BodyDLEngine& engine, std::int32_t level, TGxDisplayList* faces, TGxDisplayList* edges) {
  if (faces)
    for (const auto& group : GroupByLook<TGxDisplayListMesh>(engine.GetFaceList(), level, c_faceLook))
      MergeFaces(engine, *faces, group);
  if (edges)
    for (const auto& group : GroupByLook<TGxDisplayListPolyLine>(engine.GetEdgeList(), level, c_edgeLook))
      MergeEdges(engine, *edges, group);
}

// --- Merging by reference --------------------------------------------------------------------------------------------

bool HasDecals(TGxDisplayListItem& item) {
  const auto passes = item.FindAttribute(Type::MultiPass);
  if (!passes) return false;
  const auto& multiPass = static_cast<const TGxMultiPassPrimAttr&>(*passes);
  for (std::int32_t i = 0; i < multiPass.Size(); ++i) {
    const auto texture = multiPass.At(i) ? multiPass.At(i)->Find(Type::Texture) : SmartPtr<TGxPrimitiveAttr>();
    if (texture && texture->GetMeta() == RSeMeta<TGxDecalTexturePrimAttr>::Get()) return true;
  }
  return false;
}

namespace {

bool HasSeveralColors(const SmartPtr<TGxPrimAttrStack>& look) {
  static const RSeMetaType* type = RSeMetaType::Get(u"PMxMultiColorStylePrimAttr");
  const auto color = look ? look->Find(Type::ColorMaterial) : SmartPtr<TGxPrimitiveAttr>();
  return type && color && type->IsMetaBaseOf(color->GetMeta());
}

void CollectFaces(const BodyDLEngine& engine, TGxDisplayList& level, const Group<TGxDisplayListMesh>& group,
                  bool mustBeOne) {
  TGxDisplayList* list = AddGroup(level, group.look);
  TGxDisplayListCoalescedItem* collected = nullptr;
  for (const auto& piece : group.pieces) {
    TGxDisplayListMesh& mesh = *piece.item;
    mesh.InitializeCachedGeometry();
    const bool isIndexed = !mesh.GetConnectivity().empty();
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
      list->AddFront(collected);
    }
    collected->AddRemoteItem(&mesh);
    collected->AddIds(IdsOf(engine, piece));
    if (mesh.GetEnableSilhouettes()) collected->SetEnableSilhouettes(true);
  }
  if (collected && (mustBeOne || !collected->IsIndexed() || HasDecals(*list) || HasSeveralColors(group.look)))
    collected->CoalesceFaceItems();
}

}  // namespace

void CollectItems(BodyDLEngine& engine, std::int32_t level, TGxDisplayList* faces, TGxDisplayList* edges) {
  const bool mustBeOne = engine.HasAspect(BodyDLEngine::AnalysisAspect) ||
                         (engine.GetCoalescedFaceDL() && HasDecals(*engine.GetCoalescedFaceDL()));
  if (faces)
    for (const auto& group : GroupByLook<TGxDisplayListMesh>(engine.GetFaceList(), level, c_faceLook))
      CollectFaces(engine, *faces, group, mustBeOne);
  if (!edges) return;
  for (const auto& group : GroupByLook<TGxDisplayListPolyLine>(engine.GetEdgeList(), level, c_edgeLook)) {
    auto* collected = RSe::New<TGxDisplayListCoalescedItem>(edges);
    collected->SetUp(TGxDisplayListCoalescedItem::Edges);
    collected->SetAttributes(group.look);
    for (const auto& piece : group.pieces) {
      collected->AddRemoteItem(piece.item);
      collected->AddIds(IdsOf(engine, piece));
    }
    edges->Add(collected);
  }
}
