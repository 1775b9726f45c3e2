/*
 * Finds the nodes of parts, assemblies and bodies in a database and copies out the faces, edges,
 * meshes and lines that their display lists hold. An entity leads to its body node through NodeOf,
 * and a tolerance leads to a stored level of detail through LevelFor. From there either ItemOf
 * reads one face or edge, or an accumulating action walks the whole display list of the body. A
 * cribbed level has to be populated before its items are read, which ItemOf and FilledLevelFor see
 * to. Callers get valid tolerances from GetTolerances first, since a tolerance that matches no
 * level finds no item.
 */
#include "modelnodes/PMxPartNodeFacetUtil.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "bodydl/engine/TGxBodyDLAction.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "framework/core/IsA.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <ranges>
#include <utility>

using Util = PMxPartNodeFacetUtil;

// --- Nodes -----------------------------------------------------------------------------------------------------------

static RSeSegment* GraphicsOf(const RSeDatabase& database, bool ofMultiBodySegment) {
  // The part segment goes before the assembly segment. The multi-body segment is the last resort,
  // or the only choice when the flag is set.
  if (!ofMultiBodySegment)
    for (const char16_t* name : {u"PmGraphicsSegment", u"AmGraphicsSegment"})
      if (RSeSegment* segment = database.FindSegment(name)) return segment;
  return database.FindSegment(u"MbGraphicsSegment");
}

KWxComponentNode* Util::GetComponentNode(RSeDatabase* database, bool ofMultiBodySegment) {
  const RSeSegment* segment = database ? GraphicsOf(*database, ofMultiBodySegment) : nullptr;
  auto* root = segment ? RSe::Cast<TGxGroupNode>(segment->Root(1).GetTarget()) : nullptr;
  if (!root) return nullptr;
  // The first root may be the component itself. If it is a plain group, the second root is tried
  // as a part, and then the children of the group; the second root is not consulted for the
  // multi-body segment.
  if (auto* component = RSe::Cast<KWxComponentNode>(root)) return component;
  auto* second = ofMultiBodySegment ? nullptr : RSe::Cast<PMxPartNode>(segment->Root(2).GetTarget());
  return second ? second : FindChild<PMxPartNode>(*root).GetTarget();
}

PMxPartNode* Util::GetPartNode(RSeDatabase* database, std::uint32_t) {
  const RSeSegment* segment = database ? database->FindSegment(u"PmGraphicsSegment") : nullptr;
  const auto* root = segment ? RSe::Cast<TGxGroupNode>(segment->Root(1).GetTarget()) : nullptr;
  if (!root) return nullptr;
  auto parts = ChildrenOf<PMxPartNode>(*root);
  // With several part nodes below the root the last one is taken.
  return parts.empty() ? nullptr : parts.back();
}

static PMxBodyNode* FindInWeldsAndSimulations(const AMxAssmNode& assembly, const MIxBODY& body) {
  for (const AMxComponentInstanceNode* instance : ChildrenOf<AMxComponentInstanceNode>(assembly)) {
    // Other instances are passed over, so a body of an ordinary component is not found here. The
    // check for a target comes before the component is used.
    if (!IsA<KWxWeldbeadInstanceNode, KWxSimulationInstanceNode>(*instance) ||
        !instance->GetComponentNode().HasTarget())
      continue;
    if (PMxBodyNode* found = instance->GetComponentNode()->GetBodyNode(body, false).GetTarget()) return found;
  }
  return nullptr;
}

PMxBodyNode* Util::FindBodyNode(RSeSegment* segment, MIxBODY body, bool onlyMultiBodySegment) {
  KWxComponentNode* component = segment ? GetComponentNode(segment->GetDatabase(), onlyMultiBodySegment) : nullptr;
  if (!component) return nullptr;
  // Activated before the lookup, so that the bodies are asked of an active component.
  component->Activate();
  PMxBodyNode* found = component->GetBodyNode(body, false).GetTarget();
  if (const auto* assembly = RSe::Cast<AMxAssmNode>(component); assembly && !found)
    found = FindInWeldsAndSimulations(*assembly, body);
  // The second call sets the flag, which makes this same line return at once there, so the
  // recursion goes one level deep at most.
  return found || onlyMultiBodySegment ? found : FindBodyNode(segment, body, true);
}

// --- Entities --------------------------------------------------------------------------------------------------------

namespace {

bool Is(const Util::Entity& entity, MIxKind kind) { return entity.Type() == static_cast<std::int32_t>(kind); }

// Null without. Whoever names a live entity gets a live node.
PMxBodyNode* NodeOf(const Util::Entity& entity) {
  auto* node = static_cast<PMxBodyNode*>(entity.BodyNode());
  // The qualified name calls the check of the base class, not one that the derived entity class
  // may define.
  if (node && entity.MIxDualCurrency::IsActive()) node->Activate();
  return node;
}

TGxBodyDLBuilder& BuilderOf(PMxBodyNode& node) { return *node.GetBodyDL()->GetBuilder(); }

// Visits the entities of one node, and passes over the kinds that a derived class does not ask for.
class AccumAction : public TGxBodyDLAction {
 public:
  // The walk calls OnFace, OnEdge and OnVertex, whose empty bodies here let a derived class
  // override just the kind it wants.
  void Gather(PMxBodyNode& node) { Apply(BuilderOf(node).GetDisplayList()); }
  void OnFace(TGxBodyDLEntity*) override {}
  void OnEdge(TGxBodyDLEntity*) override {}
  void OnVertex(TGxBodyDLEntity*) override {}
};

class EntityAccumAction : public AccumAction {
 public:
  EntityAccumAction(PMxBodyNode& node, std::vector<Util::Entity>& found) : m_node(node), m_found(found) {}

 protected:
  void Add(const TGxBodyDLEntity& item) {
    // Each entity carries the synchronizer of its node and the passivation version of the builder
    // at this moment.
    m_found.emplace_back(item.GetEntity(), m_node.DualCurrencySynchronizer(),
                         BuilderOf(m_node).GetPassivationVersion());
  }

 private:
  PMxBodyNode& m_node;
  // The vector of the caller, so results are added behind what it already holds.
  std::vector<Util::Entity>& m_found;
};

struct FaceAccumAction : EntityAccumAction {
  using EntityAccumAction::EntityAccumAction;
  void OnFace(TGxBodyDLEntity* face) override { Add(*face); }
};

struct EdgeAccumAction : EntityAccumAction {
  using EntityAccumAction::EntityAccumAction;
  void OnEdge(TGxBodyDLEntity* edge) override { Add(*edge); }
};

}  // namespace

void Util::GetBodies(PMxPartNode* part, bool onlyNormalUse, bool onlySolids, std::vector<Entity>& bodies) {
  // Cleared first, so a null part leaves an empty list and not an old one.
  bodies.clear();
  std::vector<RSeRef<PMxBodyNode>> nodes;
  if (part) part->GetBodyNodes(nodes);
  for (const RSeRef<PMxBodyNode>& node : nodes)
    if ((!onlyNormalUse || node->GetUse() == FBx::Normal) && (!onlySolids || node->GetType() == FBx::Solid))
      bodies.push_back(node->Currency());
}

void Util::GetBodyFaces(Entity& body, std::vector<Entity>& faces) {
  if (PMxBodyNode* node = NodeOf(body)) FaceAccumAction(*node, faces).Gather(*node);
}

void Util::GetBodyEdges(Entity& body, std::vector<Entity>& edges) {
  if (PMxBodyNode* node = NodeOf(body)) EdgeAccumAction(*node, edges).Gather(*node);
}

void Util::GetFaceEdges(Entity& face, std::vector<Entity>& edges) {
  if (PMxBodyNode* node = NodeOf(face)) node->GetEdgeList(face, edges);
}

void Util::GetBoundingBox(Entity body, BBox& box) {
  // Without a node the box keeps the value that the caller gave it.
  if (PMxBodyNode* node = NodeOf(body)) box = node->GetBodyDL()->GetBoundingBox();
}

// --- Levels ----------------------------------------------------------------------------------------------------------

namespace {

struct Level {
  std::int32_t index;
  double tolerance;  // model units
};

// Those that are complete or can be filled without the modeller, the finest first.
std::vector<Level> UsableLevels(PMxBodyNode& node) {
  const TGxBodyDLBuilder& builder = BuilderOf(node);
  // Levels store tolerances relative to the size of the body. With a diagonal of 200 a relative
  // 0.01 becomes 2 model units.
  const double diagonal = node.GetBodyDL()->GetBoundingBox().Diagonal();
  std::vector<Level> usable;
  for (std::int32_t i = 0; i < builder.Levels().GetNumLevels(); ++i) {
    std::int32_t level = -1;
    const double relative = builder.Levels().GetIthSmallest(i, level);
    // The level stays -1 when there is no i-th smallest, and then no later one is asked for.
    if (level < 0) break;
    // The order of the loop is what puts the finest level first, and LevelFor and GetTolerances
    // both rely on it.
    if (builder.IsLODComplete(level) || builder.IsCribbedLevel(level)) usable.push_back({level, relative * diagonal});
  }
  return usable;
}

// -1 without.
std::int32_t LevelFor(PMxBodyNode& node, double tolerance) {
  // Tolerances have been multiplied by the diagonal, so they are compared within a band and not
  // for equality. A request for 2.0 accepts levels from 1.998 to 2.002, and the finest in the band
  // wins.
  constexpr double c_band = 0.001;
  for (const Level& level : UsableLevels(node))
    if (level.tolerance > 0 && level.tolerance >= (1 - c_band) * tolerance &&
        level.tolerance <= (1 + c_band) * tolerance)
      return level.index;
  return -1;
}

std::int32_t FilledLevelFor(PMxBodyNode& node, double tolerance) {
  const std::int32_t level = LevelFor(node, tolerance);
  // Populates the level for the whole body, as the walk over the faces that follows only reads
  // what is there.
  if (BuilderOf(node).IsCribbedLevel(level)) BuilderOf(node).PopulateLevelOfDetail(level);
  return level;
}

// The mesh of a face or the line of an edge; null without.
template <class Item>
const Item* ItemOf(PMxBodyNode& node, const MIxDualCurrency& identity, double tolerance) {
  TGxBodyDLEntity* entity = node.GetBodyDL()->GetEntityItem(identity);
  const std::int32_t level = LevelFor(node, tolerance);
  if (!entity || level < 0) return nullptr;
  // Fills this one entity and not the whole body, and must run before ItemAt reads the level.
  if (BuilderOf(node).IsCribbedLevel(level)) BuilderOf(node).PopulateLevelOfDetail(entity, level, false);
  // The cast gives null when the item at this level is not of the wanted kind.
  return RSe::Cast<Item>(entity->ItemAt(level));
}

// The meshes of faces, one after the other.
struct FacetAccumAction : AccumAction {
  std::int32_t level = -1;
  Util::Points points;
  Util::Normals normals;
  Util::Numbers connectivity, counts;
  Util::TexCoords texCoords;

  void Add(const TGxDisplayListMesh* mesh) {
    if (!mesh) return;
    // Taken before the points are added: it is the number of points of the earlier faces. If those
    // have 4 points, the indices 0, 1, 2 of the next face become 4, 5, 6.
    const auto base = static_cast<std::uint32_t>(points.size());
    points.insert(points.end(), mesh->GetPoints().begin(), mesh->GetPoints().end());
    normals.insert(normals.end(), mesh->GetNormals().begin(), mesh->GetNormals().end());
    for (const std::uint32_t index : mesh->GetConnectivity()) connectivity.push_back(base + index);
    // Counts indices, not points or triangles. A face without a mesh returned above and adds no
    // count.
    counts.push_back(static_cast<std::uint32_t>(mesh->GetConnectivity().size()));

    if (const auto own = mesh->GetTextureCoordinates(); own && !own->empty()) {
      // Pads for earlier faces that had no coordinates. With 4 points before and 3 here, four
      // default entries come first and the list ends at 7.
      texCoords.resize(base);
      texCoords.insert(texCoords.end(), own->begin(), own->end());
    }
    // Keeps one coordinate for each point once any face has them. If a face of 5 points without
    // coordinates follows those 7, the list grows to 12. While no face has any, the list stays
    // empty.
    if (!texCoords.empty()) texCoords.resize(points.size());
  }

  void OnFace(TGxBodyDLEntity* face) override { Add(RSe::Cast<TGxDisplayListMesh>(face->ItemAt(level))); }

  void AddBody(PMxBodyNode& node, std::int32_t atLevel) {
    // Set before the walk, because OnFace reads the level from this field.
    level = atLevel;
    Gather(node);
  }
};

// The lines of edges, one after the other.
struct EdgeStrokeAccum : AccumAction {
  EdgeStrokeAccum(Util::Points& points, Util::Numbers& counts) : points(points), counts(counts) {}

  std::int32_t level = -1;
  // References to the vectors of the caller, who has to clear them first if old content must go.
  Util::Points& points;
  Util::Numbers& counts;

  void Add(const TGxDisplayListPolyLine* line) {
    if (!line) return;
    points.insert(points.end(), line->GetPoints().begin(), line->GetPoints().end());
    counts.push_back(static_cast<std::uint32_t>(line->GetPoints().size()));
  }

  void OnEdge(TGxBodyDLEntity* edge) override { Add(RSe::Cast<TGxDisplayListPolyLine>(edge->ItemAt(level))); }
};

FacetAccumAction FacetsOf(const Util::Entity& entity, double tolerance) {
  // An entity that is neither face nor body, or has no node, gives back empty lists.
  FacetAccumAction facets;
  PMxBodyNode* node = NodeOf(entity);
  if (node && Is(entity, MIxKind::Face)) facets.Add(ItemOf<TGxDisplayListMesh>(*node, entity, tolerance));
  if (node && Is(entity, MIxKind::Body)) facets.AddBody(*node, FilledLevelFor(*node, tolerance));
  return facets;
}

}  // namespace

void Util::GetTolerances(Entity body, std::vector<double>& tolerances) {
  if (PMxBodyNode* node = NodeOf(body))
    for (const Level& level : UsableLevels(*node)) tolerances.push_back(level.tolerance);
}

// --- Geometry --------------------------------------------------------------------------------------------------------

void Util::GetFacets(Entity& entity, double tolerance, Points& points, Normals& normals, Numbers& connectivity) {
  TexCoords texCoords;
  // The shorter overloads pass through the longer ones, so the work is done in one place and the
  // extra lists are dropped.
  GetFacets(entity, tolerance, points, normals, connectivity, texCoords);
}

void Util::GetFacets(Entity& entity, double tolerance, Points& points, Normals& normals, Numbers& connectivity,
                     TexCoords& texCoords) {
  Numbers counts;
  GetFacets(entity, tolerance, points, normals, connectivity, texCoords, counts);
}

void Util::GetFacets(Entity& entity, double tolerance, Points& points, Normals& normals, Numbers& connectivity,
                     TexCoords& texCoords, Numbers& counts) {
  FacetAccumAction facets = FacetsOf(entity, tolerance);
  // Moving replaces what the caller's vectors held, so a failed search leaves them empty.
  points = std::move(facets.points);
  normals = std::move(facets.normals);
  connectivity = std::move(facets.connectivity);
  texCoords = std::move(facets.texCoords);
  counts = std::move(facets.counts);
}

void Util::GetBodyFacets(Entity& body, std::int32_t level, Points& points, Normals& normals, Numbers& connectivity) {
  FacetAccumAction facets;
  // Takes a level index and uses it as it is: no tolerance is matched, and a cribbed level is not
  // populated here.
  if (PMxBodyNode* node = NodeOf(body); node && Is(body, MIxKind::Body)) facets.AddBody(*node, level);
  points = std::move(facets.points);
  normals = std::move(facets.normals);
  connectivity = std::move(facets.connectivity);
}

void Util::GetEdgeStrokes(Entity& entity, double tolerance, Points& points, Numbers& counts) {
  using Line = TGxDisplayListPolyLine;
  // Cleared before the node is looked up, so that an entity without a node gives empty lists.
  points.clear();
  counts.clear();
  PMxBodyNode* node = NodeOf(entity);
  if (!node) return;
  EdgeStrokeAccum strokes(points, counts);
  if (Is(entity, MIxKind::Edge)) {
    strokes.Add(ItemOf<Line>(*node, entity, tolerance));
  } else if (Is(entity, MIxKind::Face)) {
    std::vector<MIxDualCurrency> edges;
    node->GetEdgeList(entity, edges);
    // Each edge is looked up and filled on its own. An edge without a line adds neither points nor
    // a count, so counts can be shorter than the edge list.
    for (const MIxDualCurrency& edge : edges) strokes.Add(ItemOf<Line>(*node, edge, tolerance));
  } else if (Is(entity, MIxKind::Body)) {
    strokes.level = LevelFor(*node, tolerance);  // as far as it is filled
    strokes.Gather(*node);
  }
}

void Util::GetTextureCoords(Entity& entity, double tolerance, std::int32_t set, TexCoords& texCoords) {
  texCoords.clear();
  if (Is(entity, MIxKind::Body)) {
    // A body takes the coordinates gathered with its facets, and the set number plays no part; it
    // matters for a face only.
    texCoords = FacetsOf(entity, tolerance).texCoords;
  } else if (PMxBodyNode* node = NodeOf(entity); node && Is(entity, MIxKind::Face)) {
    const auto* mesh = ItemOf<TGxDisplayListMesh>(*node, entity, tolerance);
    // A missing mesh is treated like a missing set, and the result stays empty.
    if (const auto own = mesh ? mesh->GetTextureCoordinates(set) : std::nullopt)
      texCoords.assign(own->begin(), own->end());
  }
}

// --- Colours ---------------------------------------------------------------------------------------------------------

const GRxMaterial* Util::GetPartColor(PMxPartNode* part) {
  const SmartPtr<PMxPartDrawAttr> look = part ? FindAttr<PMxPartDrawAttr>(*part) : nullptr;
  return look ? &look->GetPartMaterialCache() : nullptr;
}

float Util::GetPartColor(PMxPartNode* part, std::uint32_t which, float& red, float& green, float& blue) {
  const GRxMaterial* material = GetPartColor(part);
  if (!material) return -1;
  // The colour references are left untouched here, as they are when there is no material. Being
  // unsigned, a negative number passed in becomes a large one and also ends up here.
  if (which > GRxMaterial::Specular) return material->GetShininess();
  const GRxColor& color = material->GetColor(static_cast<std::int32_t>(which));
  red = color.red;
  green = color.green;
  blue = color.blue;
  return color.alpha;
}
