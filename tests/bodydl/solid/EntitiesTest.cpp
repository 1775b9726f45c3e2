/*
 * Checks the entities that stand for the faces and edges of a body in its display list, from their
 * creation to their removal. Most tests use a box, whose 6 faces and 12 edges explain the counts
 * of 18. They cover the geometry type, questions answered from filled items, deletion, adding by
 * hand, and sharing between lists. Others passivate and activate entities, which unties them from
 * the modeller and binds them again, or visit them through actions and the spatial index.
 */
#include "bodydl/engine/PMxFaceProxy.h"
#include "bodydl/engine/TGxBodyDLAction.h"
#include "host/geometry/OlGeCurve3d.h"
#include "tests/support/BodyDL.h"
#include "tests/support/Settings.h"

#include <set>

namespace {

class EntitiesTest : public SettingsTest {};

MIxBODY Cylinder(const RSeRef<MIxPartition>& partition) { return mix::make_cone(partition, 1, 1, 2); }

}  // namespace

TEST_F(EntitiesTest, KnowWhatTheyAre) {
  using E = BodyEntity;
  // The shapes come from two makers. A cone with equal radii is a cylinder, and a torus with a
  // major radius of 0 is a ball. The steep cone narrows by 1 over a height of 0.5 and the slim one
  // by only 0.1 over 2, and they are expected to have different types although both are round.
  const struct {
    const char* what;
    std::function<MIxBODY(const RSeRef<MIxPartition>&)> make;
    std::vector<E::EGeomType> faces, edges;
  } cases[] = {
      {"cylinder", Cylinder, {E::CircCylFace, E::PlanarFace, E::PlanarFace}, {E::CircularEdge, E::CircularEdge}},
      {"steep cone",
       [](const auto& p) { return mix::make_cone(p, 2, 1, 0.5); },
       {E::CirConicalFace, E::PlanarFace, E::PlanarFace},
       {E::CircularEdge, E::CircularEdge}},
      {"slim cone",
       [](const auto& p) { return mix::make_cone(p, 1.1, 1, 2); },
       {E::EllipConicalFace, E::PlanarFace, E::PlanarFace},
       {E::CircularEdge, E::CircularEdge}},
      {"ball", [](const auto& p) { return mix::make_torus(p, 0, 1); }, {E::SphericalFace}, {}},
      {"ring", [](const auto& p) { return mix::make_torus(p, 3, 1); }, {E::ToroidalFace}, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ShownBody shown(c.make);
    std::vector<E::EGeomType> faces, edges;
    ForEachEntity(shown.builder.GetFaceList(), [&](BodyEntity& face) { faces.push_back(face.GetGeomType()); });
    ForEachEntity(shown.builder.GetEdgeList(), [&](BodyEntity& edge) { edges.push_back(edge.GetGeomType()); });
    // The vectors are compared in order, so the curved side has to come before the two flat ends.
    EXPECT_EQ(faces, c.faces);
    EXPECT_EQ(edges, c.edges);
    EXPECT_TRUE(shown.list.IsConsistent());
  }
}

TEST_F(EntitiesTest, TellTheirGeometryFromTheirItems) {
  ShownBody cylinder(Cylinder);
  const TGxBodyDLEntity* top = cylinder.Entity(mix::get_all_faces(cylinder.body)[2]);
  const TGxBodyDLEntity* rim = cylinder.Entity(mix::get_all_edges(cylinder.body)[0]);
  OlGeVector3d normal;
  bool isCircle = false;
  // The normal is taken from the entity's items, so there is no answer until a level has been
  // prepared.
  EXPECT_FALSE(top->GetFaceNormal(nullptr, {0, 0, 2}, normal)) << "nothing is filled yet";
  cylinder.Prepare();
  EXPECT_TRUE(top->GetFaceNormal(nullptr, {0, 0, 2}, normal));
  EXPECT_TRUE(normal.isEqualTo(OlGeVector3d::kZAxis));
  EXPECT_TRUE(rim->IsFullCircle(isCircle));
  EXPECT_TRUE(isCircle);
  OlGePoint3d center;
  ASSERT_TRUE(rim->GetCircleCenter(center));
  // Only the distance from the axis is checked, because the test does not care which of the two
  // rims this is.
  EXPECT_NEAR(std::hypot(center.x, center.y), 0, 1e-5);
  // Each question is answered only for the matching kind: a circle has no sphere centre, and a
  // flat face has no circle centre.
  EXPECT_FALSE(rim->GetSphereCenter(center));
  EXPECT_FALSE(top->GetCircleCenter(center));

  ShownBody ball([](const auto& p) { return mix::make_torus(p, 0, 1); });
  ball.Prepare();
  ASSERT_TRUE(ball.Entity(mix::get_all_faces(ball.body)[0])->GetSphereCenter(center));
  // The ball touches the ground at the origin, so with a radius of 1 its centre is 1 above it.
  EXPECT_LT(center.distanceTo({0, 0, 1}), 1e-5);

  ShownBody box;
  box.Prepare();
  const TGxBodyDLEntity* edge = box.Entity(mix::get_all_edges(box.body)[0]);
  EXPECT_FALSE(edge->IsFullCircle(isCircle));
  // The variable still holds true from the rim, so this shows that the call also writes its answer
  // when it fails.
  EXPECT_FALSE(isCircle);
  OlGeLineSeg3d line;
  EXPECT_TRUE(edge->MakeLine(line));
  const MIxEDGE live = mix::get_all_edges(box.body)[0];
  // The length is asked of the modeller, as a measure that does not come from the display items.
  const double length =
      mix::get_position(mix::get_start_vertex(live)).distanceTo(mix::get_position(mix::get_end_vertex(live)));
  EXPECT_NEAR(line.startPoint().distanceTo(line.endPoint()), length, 1e-6);
  EXPECT_FALSE(rim->MakeLine(line));
}

TEST_F(EntitiesTest, GoAndAreForgotten) {
  ShownBody box;
  box.Prepare();
  const std::vector<MIxFACE> faces = mix::get_all_faces(box.body);
  box.list.DeleteFace(faces[0], false);
  // Deleting a face a second time must do nothing.
  box.list.DeleteFace(faces[0], false);
  box.list.DeleteFace(faces[1], true);
  // This face was deleted with its place kept, and deleting it again without that wish must not
  // give the place up.
  box.list.DeleteFace(faces[1], false);
  // Of 18 entities one is gone entirely and one has left its place behind, so 17 remain.
  // Compacting drops the empty place and leaves 16.
  EXPECT_EQ(box.builder.GetEntityMap()->Size(), 17) << "a kept place";
  box.builder.Compact();
  EXPECT_EQ(box.builder.GetEntityMap()->Size(), 16);
  EXPECT_EQ(box.Entity(faces[0]), nullptr);
  EXPECT_EQ(box.Entity(faces[1]), nullptr);
  // The entity map and the display lists are compacted separately, and only now is the face list
  // expected to be down to 4.
  box.list.CompactLists();
  EXPECT_EQ(box.builder.GetFaceList()->Size(), 4);
  EXPECT_TRUE(box.list.IsConsistent());
  box.list.ClearAll();
  EXPECT_TRUE(box.list.GetBoundingBox().IsEmpty());
  EXPECT_TRUE(box.list.IsConsistent());
}

TEST_F(EntitiesTest, MayBeAddedBeforeTheirBodyIsNamed) {
  ShownBody box;
  const auto sizeAfter = [&](TGxBodyDisplayList& list) {
    // The faces are added before the body is named. In a fresh list they must survive the naming,
    // which gives 6. In the second call a body has been named before, so naming one discards what
    // was there, and 0 remain until the list is cleared.
    for (const MIxFACE& face : mix::get_all_faces(box.body)) list.AddFace(face, nullptr, 0, false);
    list.SetBody(box.body);
    return list.GetBuilder()->GetFaceList()->Size();
  };
  TGxBodyDisplayList list;
  EXPECT_EQ(sizeAfter(list), 6);
  EXPECT_EQ(sizeAfter(list), 0) << "another body, another content";
  list.ClearAll();
  EXPECT_EQ(sizeAfter(list), 6);
}

// Who fills a list face by face brings shared edges twice.
TEST_F(EntitiesTest, AreCompleteWithOneLineForEachEdgeThoughEachFaceBringsItsEdges) {
  // Every edge of a box borders two faces, so the loop adds 24 edges, of which 12 must remain.
  ShownBody box;
  box.list.ClearAll();
  for (const MIxFACE& face : mix::get_all_faces(box.body)) {
    box.list.AddFace(face, nullptr, 0, false);
    for (const MIxEDGE& edge : mix::get_all_edges(face)) box.list.AddEdge(edge, nullptr, 0, true);
  }
  const std::int32_t level = box.Prepare();
  EXPECT_EQ(box.ItemsAt(level), 6 + 12);
  // A duplicate without lines of its own would keep the level from being complete.
  EXPECT_TRUE(box.builder.IsLODComplete(level));
}

TEST_F(EntitiesTest, BelongToBodiesByTheirProxies) {
  Document part;
  const MIxBODY first = mix::make_box(part.Partition(), {1, 1, 1});
  const MIxBODY second = mix::make_box(part.Partition(), {1, 1, 1}, OlGeMatrix3d::translation({5, 0, 0}));
  TGxBodyDisplayList all, shown;
  std::uint32_t id = 0;
  for (const MIxBODY& body : {first, second}) {
    ++id;
    // Each entity gets a proxy of its own that carries the id of the body. The lambda reads the id
    // when it is called, so the id has to be raised before the loops below.
    const auto proxy = [&] {
      auto* made = RSe::New<PMxFaceProxy>(nullptr, std::vector<NMxFeatureId>{{id, 0}});
      made->SetBodyId(id);
      return made;
    };
    for (const MIxFACE& face : mix::get_all_faces(body)) all.AddFace(face, proxy(), 0, false);
    for (const MIxEDGE& edge : mix::get_all_edges(body)) all.AddEdge(edge, proxy(), 0, true);
  }
  std::vector<TGxBodyDLEntity*> found;
  EXPECT_TRUE(all.GetDLEntities(2, found));
  // Both bodies together have 36 entities, and only the 18 of the second may be found.
  EXPECT_EQ(found.size(), 18u);
  found.clear();
  EXPECT_FALSE(all.GetDLEntities(3, found));

  // One of the bodies shown by another list, without copies.
  const std::uint32_t ids[] = {2, 1};
  // No entity belongs to body 3, so nothing is borrowed and the box stays empty.
  all.GetBuilder()->AddAsRemoteFacesEdges(3, ids, *shown.GetBuilder());
  EXPECT_TRUE(shown.GetBoundingBox().IsEmpty());
  all.GetBuilder()->AddAsRemoteFacesEdges(2, ids, *shown.GetBuilder());
  // The second box begins at 5 and the first lies around the origin, so this minimum shows that
  // only the second was borrowed.
  EXPECT_EQ(shown.GetBoundingBox().min.x, 5);
  EXPECT_TRUE(shown.IsConsistent());

  // Whatever becomes of that one, the first keeps its items and finds its entities.
  const std::int32_t level = all.GetBuilder()->AddLevel({0.01, 0, 0});
  all.GetBuilder()->PopulateLevelOfDetail(level);
  ASSERT_TRUE(all.GetBuilder()->IsLODComplete(level));
  // The borrower fills nothing itself. Its level gets the same number as in the first list, and
  // the shared entities already have their items there.
  EXPECT_EQ(shown.GetBuilder()->AddLevel({0.01, 0, 0}), level);
  EXPECT_TRUE(shown.GetBuilder()->CheckCompleteness(level));
  // From here on the borrower is invalidated, passivated and finally cleared. None of this may
  // reach the entities that it merely refers to, so the first list has to stay active and
  // consistent.
  shown.GetBuilder()->InvalidateAll();
  shown.InvalidateEntity(MIxDualCurrency(mix::get_all_faces(second).front(), MIxDualCurrency::c_anyType));
  EXPECT_TRUE(shown.Passivate(part.Partition()));
  all.GetBuilder()->CheckActivate();
  EXPECT_TRUE(all.GetBuilder()->IsActive());
  shown.ClearAll();
  EXPECT_TRUE(shown.GetBoundingBox().IsEmpty());
  EXPECT_TRUE(all.IsConsistent());
}

TEST_F(EntitiesTest, AreBoundToTheModellerAndSetFree) {
  ShownBody box;
  const MIxFACE face = mix::get_all_faces(box.body).front();
  TGxBodyDLEntity* entity = box.Entity(face);
  // The passive id is noted now because it is the handle by which the entity can be found once it
  // is no longer bound.
  const std::int32_t id = entity->GetPassiveId();
  EXPECT_TRUE(entity->IsActive()) << "asking changes nothing";

  EXPECT_TRUE(box.list.Passivate(box.part.Partition()));
  EXPECT_FALSE(box.builder.IsActive() || entity->IsActive());
  EXPECT_EQ(box.list.GetEntityItem({0, id}), entity);
  EXPECT_TRUE(box.list.IsConsistent());

  // A single entity is bound here. The builder as a whole stays inactive even after checking,
  // since the other 17 are still passive.
  EXPECT_TRUE(box.builder.Activate({0, id}, box.part.Partition()));
  EXPECT_TRUE(entity->IsActive());
  box.builder.CheckActivate();
  EXPECT_FALSE(box.builder.IsActive());
  EXPECT_TRUE(box.list.Activate(box.part.Partition()));
  EXPECT_TRUE(box.builder.IsActive() && box.builder.EntityTypesAreOK());
  // Binding again must reuse the same object, so pointers to entities stay valid through the whole
  // cycle.
  EXPECT_EQ(box.Entity(face), entity);
  EXPECT_TRUE(box.list.IsConsistent());

  Document other;
  // A refused request must leave everything bound, which the next line checks.
  EXPECT_FALSE(box.list.Passivate(other.Partition())) << "not its partition";
  EXPECT_TRUE(box.builder.IsActive());
}

TEST_F(EntitiesTest, AreVisitedAllOrWhereTheyLie) {
  struct Collector : TGxBodyDLEntityAction {
    // A set takes an entity once however often it is visited, so the counts below are of different
    // entities.
    void OnEntity(TGxBodyDLEntity* entity) override { entities.insert(entity); }
    void OnCoalescedFacesList(TGxDisplayListLOD*) override { ++lists; }
    std::set<TGxBodyDLEntity*> entities;
    int lists = 0;
  };
  ShownBody box;
  box.Prepare();
  Collector all, one, merged, near, none;
  all.Apply(box.builder.GetDisplayList());
  EXPECT_EQ(all.entities.size(), 18u);
  one.Apply(box.Entity(mix::get_all_edges(box.body).front()));
  EXPECT_EQ(one.entities.size(), 1u);
  merged.Apply(box.builder.GetCoalescedFaceDL());
  EXPECT_EQ(merged.lists, 1);

  // Down through the middle: bottom and top.
  near.Apply(box.builder.GetSpatialDB(), OlGeLineSeg3d({1.5, 1, 5}, {1.5, 1, -5}), 0.1);
  const std::vector<MIxFACE> faces = mix::get_all_faces(box.body);
  // The line passes at least 1 away from the four sides and from every edge, far more than the
  // reach of 0.1.
  EXPECT_EQ(near.entities, (std::set{box.Entity(faces[0]), box.Entity(faces[1])}));
  // Without an index there is nothing to visit, and the call must simply return.
  none.Apply(static_cast<CRTree*>(nullptr), OlGeLineSeg3d({1.5, 1, 5}, {1.5, 1, -5}), 0.1);
  EXPECT_TRUE(none.entities.empty());
}

TEST(SpatialIndexOfABody, HoldsTheSameWheneverItIsFirstAskedFor) {
  // The index is first asked for before a face is added, while that face is there, or after it has
  // gone. It must end up with the same content in all three cases.
  for (const int askedAt : {0, 1, 2}) {
    ShownBody box;
    // The side of a wide cylinder in the same partition reaches to about -9, far outside the box,
    // so it is easy to tell whether the bounds include it.
    const MIxFACE beside = mix::get_all_faces(mix::make_cone(box.part.Partition(), 9, 9, 2)).front();
    const BBox alone = box.list.GetBoundingBox();
    if (askedAt == 0) box.builder.GetSpatialDB();
    box.list.AddFace(beside, nullptr, 0, false);
    const BBox both = box.list.GetBoundingBox();
    EXPECT_LT(both.min.x, -8);
    if (askedAt == 1) {
      EXPECT_EQ(box.builder.GetSpatialDB()->Box().min, both.min);
    }
    box.list.DeleteFace(beside, false);
    // The bounds must shrink back when the face goes, not just grow when one comes.
    EXPECT_EQ(box.list.GetBoundingBox().min, alone.min);
    EXPECT_EQ(box.builder.GetSpatialDB()->ItemCount(), 18);
    EXPECT_TRUE(box.list.IsConsistent());
    box.list.ClearAll();
    EXPECT_TRUE(box.list.GetBoundingBox().IsEmpty());
  }
}
