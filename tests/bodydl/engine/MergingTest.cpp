/*
 * Checks how the separate face and edge items of a body are merged into a few shared ones for a
 * level of detail. A test builds a ShownBody, may change preferences or push attributes, prepares
 * a level and then inspects the coalesced lists. The face list nests three deep, from level to
 * look to item, while a level of the edge list holds its items directly, one for a look.
 * Attributes have to be pushed before the level is prepared or built again, since the grouping is
 * worked out then.
 */
#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "host/framework/styles/PMxMultiColorStylePrimAttr.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListCoalescedItem.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "tests/support/BodyDL.h"
#include "tests/support/Settings.h"

namespace {

class MergingTest : public SettingsTest {
 protected:
  // The merged faces of a level, and its merged edges.
  static TGxDisplayList& Faces(const ShownBody& body, std::int32_t level) {
    // Neither pointer is checked on the way, so the level must have been prepared before this is
    // called.
    return *body.builder.GetCoalescedFaceDL()->GetItem(level)->AsList();
  }
  static TGxDisplayList& Edges(const ShownBody& body, std::int32_t level) {
    return *body.builder.GetCoalescedEdgeDL()->GetItem(level)->AsList();
  }
  static TGxDisplayListMesh& Mesh(TGxDisplayList& faces, std::int32_t group, std::int32_t item) {
    // A cast to a reference throws std::bad_cast if the item is of another kind, so a wrong item
    // fails the test here instead of being read as a mesh.
    return dynamic_cast<TGxDisplayListMesh&>(*faces.GetItem(group)->AsList()->GetItem(item).GetTarget());
  }
};

// Belongs to no application, so it may be of any type.
class Attribute : public TGxPrimitiveAttr {
 public:
  explicit Attribute(std::int32_t type) : m_type(type) {}
  std::int32_t GetPrimitiveType() override { return m_type; }

 private:
  std::int32_t m_type;
};

}  // namespace

TEST_F(MergingTest, ABodyOfOneLookIsDrawnInTwoCalls) {
  ShownBody box;
  const std::int32_t level = box.Prepare();
  TGxDisplayList& faces = Faces(box, level);
  ASSERT_EQ(faces.Size(), 1);
  TGxDisplayListMesh& merged = Mesh(faces, 0, 0);
  // Six faces of two triangles give 12. Corners are not shared between faces, so the points are 6
  // * 4 = 24 and not 8.
  EXPECT_EQ(merged.GetTriangleCount(), 12);
  EXPECT_EQ(merged.GetPoints().size(), 24u);
  EXPECT_EQ(merged.BoundingBox().max, OlGePoint3d(3, 2, 1));

  ASSERT_EQ(Edges(box, level).Size(), 1);
  const auto& lines = dynamic_cast<TGxDisplayListPolyLineSet&>(*Edges(box, level).GetItem(0).GetTarget());
  EXPECT_EQ(lines.Size(), 12);

  // Every piece leads back to its entity.
  std::int32_t i = 0;
  for (const MIxFACE& face : mix::get_all_faces(box.body)) {
    // A rectangular side has four points and two triangles, hence six indices. The ids are
    // compared by position, so the merge has to keep the order in which the modeller lists the
    // faces.
    const GRxDisplayListMeshIds expected{.entityId = static_cast<std::uint32_t>(box.Entity(face)->GetPassiveId()),
                                         .pointCount = 4,
                                         .indexCount = 6,
                                         .geometryType = BodyEntity::PlanarFace};
    EXPECT_EQ(merged.GetIds()[i++], expected);
  }
  EXPECT_EQ(lines.GetIds()[0].indexCount, 2u);
}

TEST_F(MergingTest, FacesAndEdgesHoldNoPointsBesideTheMergedOnes) {
  ShownBody box;
  const std::int32_t level = box.Prepare();
  // The second round looks at the state after one face was invalidated and filled again, when its
  // new points must also have moved into the merged item.
  for (int again = 0; again < 2; ++again) {
    const auto& lines = dynamic_cast<TGxDisplayListPolyLineSet&>(*Edges(box, level).GetItem(0).GetTarget());
    // Both start pointers are fetched anew in each round, because merging again can put the points
    // at another address.
    const GRxPoint3f* ofFace = Mesh(Faces(box, level), 0, 0).GetPoints().data();
    const GRxPoint3f* ofEdge = lines.GetPoints().data();
    // Entities are expected to lie in the merged array in the order of this visit. std::exchange
    // hands out the current start and moves on by one piece, so the third face must begin at point
    // 8 and the third edge at point 4.
    ForEachEntity(box.builder.GetDisplayList(), [&](BodyEntity& entity) {
      if (entity.IsFace())
        EXPECT_EQ(dynamic_cast<TGxDisplayListMesh&>(*entity.ItemAt(level)).GetPoints().data(),
                  std::exchange(ofFace, ofFace + 4));
      else
        EXPECT_EQ(dynamic_cast<TGxDisplayListPolyLine&>(*entity.ItemAt(level)).GetPoints().data(),
                  std::exchange(ofEdge, ofEdge + 2));
    });
    box.builder.InvalidateFace(box.Entity(mix::get_all_faces(box.body)[2])->GetEntity());
    box.Prepare();
  }
}

TEST_F(MergingTest, LooksStayApart) {
  using Type = TGxPrimitiveAttrType;
  // The objects are allocated once for the table, and each one is pushed in a single case.
  const auto color = [](float red) { return new TGxColorMaterialPrimAttr(GRxColor(red, 0, 0, 1), 1); };
  const struct {
    const char* what;
    TGxPrimitiveAttr *first, *second;
    // Faces 1 and 3 of the box get the attributes. Two different colours make 1 + 1 groups beside
    // the plain one, so 3, while two equal ones share a group, so 2. A face that cannot be
    // selected looks like the others and stays with them, which leaves 1.
    std::int32_t groups;  // with the four faces that have none
  } cases[] = {
      {"equal colours", color(1), color(1), 2},
      {"two colours", color(1), color(0.5), 3},
      {"a hidden face", new TGxVisibilityPrimAttr(false, 1), nullptr, 2},
      {"nothing that one sees", new TGxSelectablePrimAttr(false, 1), nullptr, 1},
      {"never merged", new Attribute(Type::NeverMerge), new Attribute(Type::NeverMerge), 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ShownBody box;
    const std::vector<MIxFACE> faces = mix::get_all_faces(box.body);
    if (c.first) box.list.GetAttributes(faces[1], true)->Push(c.first);
    if (c.second) box.list.GetAttributes(faces[3], true)->Push(c.second);
    EXPECT_EQ(Faces(box, box.Prepare()).Size(), c.groups);
  }
}

TEST_F(MergingTest, LargeFacesAreReferredTo) {
  ShownBody cylinder([](const auto& partition) { return mix::make_cone(partition, 1, 1, 2); });
  // From 30 points on, a face is expected to be kept as its own mesh instead of being copied. The
  // fine tolerance of 0.001 gives the side of the cylinder more than that, which the assertion
  // below makes sure of.
  preferences.SetMeshCoalesceOptions(30);
  const std::int32_t level = cylinder.Prepare(0.001);
  TGxDisplayList& faces = Faces(cylinder, level);
  ASSERT_EQ(faces.Size(), 1);
  const MIxFACE side = mix::get_all_faces(cylinder.body).front();
  TGxDisplayListMesh& own = dynamic_cast<TGxDisplayListMesh&>(*cylinder.Entity(side)->ItemAt(level));
  ASSERT_GE(own.GetPoints().size(), 30u);
  std::int32_t references = 0;
  // Addresses are compared, not contents: the group must hold the very mesh that belongs to the
  // entity, and hold it once.
  for (std::int32_t i = 0; i < faces.GetItem(0)->AsList()->Size(); ++i) references += &Mesh(faces, 0, i) == &own;
  EXPECT_EQ(references, 1);

  // The mesh that is referred to outlives the merged lists, so an id added to it at each merge
  // would pile up. After two more merges it must still have one.
  for (int again = 0; again < 2; ++again) {
    cylinder.list.InvalidateCoalesced();
    cylinder.Prepare(0.001);
  }
  EXPECT_EQ(own.GetIds().size(), 1u);
  EXPECT_TRUE(cylinder.list.IsConsistent());
}

TEST_F(MergingTest, CoarseLevelsAreWrapped) {
  // The level at 0.2 is coarser than this limit and gets a wrap, the one at 0.001 does not.
  preferences.SetMinIcosaWrapTolerance(0.05);
  ShownBody ball([](const auto& partition) { return mix::make_torus(partition, 0, 1); });
  ball.Prepare(0.001);
  const std::int32_t wrapped = ball.Prepare(0.2);
  TGxDisplayListMesh& wrap = Mesh(Faces(ball, wrapped), 0, 0);
  // The numbers fit a closed surface without holes: 36 triangles have 54 edges, and 20 - 54 + 36 =
  // 2.
  EXPECT_EQ(wrap.GetTriangleCount(), 36);
  ASSERT_EQ(wrap.GetPoints().size(), 20u);

  // It is closed and faces outwards: each edge is passed once in each direction.
  std::map<std::pair<std::uint32_t, std::uint32_t>, int> edges;
  const std::vector<std::uint32_t> corners = wrap.GetConnectivity().ToVector();
  for (std::size_t i = 0; i < corners.size(); ++i) {
    // The last corner of a triangle is followed by its first, so index 5 leads back to 3.
    const std::uint32_t next = corners[i % 3 == 2 ? i - 2 : i + 1];
    // Each passage counts 1, and 100 more if it goes from the lower to the higher index or 1000 if
    // it goes back. Only one passage each way gives 2 + 100 + 1000 = 1102; two in the same
    // direction would give 202 or 2002.
    ++edges[std::minmax(corners[i], next)];
    edges[std::minmax(corners[i], next)] += corners[i] < next ? 100 : 1000;
  }
  for (const auto& [edge, passes] : edges) EXPECT_EQ(passes, 1102) << edge.first << ' ' << edge.second;
  const OlGePoint3d centre = ball.list.GetBoundingBox().Center();
  for (std::size_t i = 0; i < corners.size(); i += 3) {
    const OlGePoint3d a(wrap.GetPoints()[corners[i]]), b(wrap.GetPoints()[corners[i + 1]]),
        c(wrap.GetPoints()[corners[i + 2]]);
    // The normal of the triangle must point away from the centre of the body, which catches a wrap
    // that is closed but turned inside out.
    EXPECT_GT((b - a).crossProduct(c - a).dotProduct(a - centre), 0);
  }

  // A box has too few triangles to be worth it.
  ShownBody box;
  box.Prepare(0.001);
  EXPECT_EQ(Mesh(Faces(box, box.Prepare(0.2)), 0, 0).GetTriangleCount(), 12);

  // Nobody wants to see the outline of a wrap.
  for (ShownBody* body : {&ball, &box}) {
    // Earlier calls are dropped, so that what is found below comes from this drawing alone.
    body->target.calls.clear();
    body->list.Draw(BodyDrawMask::Silhouettes, &body->view, body->view.GetPrimAttrCtx(), nullptr);
    // The ball must draw no lines, and the box, which was not wrapped, must draw some. The second
    // half shows that the first does not pass merely because nothing is drawn.
    EXPECT_EQ(body->target.Find("DrawLineSet").empty(), body == &ball);
  }
}

TEST_F(MergingTest, ItemsCanBeCollectedInsteadOfCopied) {
  ShownBody box;
  const std::int32_t level = box.Prepare();
  // Preparing has already merged the level by copying, so it is built once more to take up the
  // changed aspect.
  box.builder.SetAspect(BodyDLEngine::CoalescedItemsAspect, true);
  box.builder.BuildCoalescedDLs(level, true);
  const auto& faces =
      dynamic_cast<TGxDisplayListCoalescedItem&>(*Faces(box, level).GetItem(0)->AsList()->GetItem(0).GetTarget());
  EXPECT_EQ(faces.Size(), 6);
  EXPECT_EQ(faces.GetPointCount(), 24u);
  const auto& edges = dynamic_cast<TGxDisplayListCoalescedItem&>(*Edges(box, level).GetItem(0).GetTarget());
  EXPECT_EQ(edges.Size(), 12);
  EXPECT_TRUE(box.list.IsConsistent());

  // Only faces of several colours must become one item.
  const std::vector<MIxFACE> sides = mix::get_all_faces(box.body);
  // This gives three groups: side 0 with several colours, side 1 with a single one, and the four
  // sides without any. Only the first has to be one item.
  box.list.GetAttributes(sides[0], true)->Push(new PMxMultiColorStylePrimAttr(GRxColor(1, 0, 0, 1), 1));
  box.list.GetAttributes(sides[1], true)->Push(new TGxColorMaterialPrimAttr(GRxColor(1, 0, 0, 1), 1));
  box.builder.BuildCoalescedDLs(level, true);
  for (const std::int32_t group : {0, 1, 2}) {
    TGxDisplayListItem* collected = Faces(box, level).GetItem(group)->AsList()->GetItem(0).GetTarget();
    EXPECT_EQ(dynamic_cast<TGxDisplayListCoalescedItem&>(*collected).IsOneItem(), group == 0);
  }

  // Those without a colour have the body's.
  box.list.GetAttributes(BodyGroup::Faces, true)->Push(new PMxMultiColorStylePrimAttr(GRxColor(0, 1, 0, 1), 1));
  box.builder.BuildCoalescedDLs(level, true);
  // The colours of the body now reach the four plain sides, so group 2 becomes one item as well.
  // Side 1 has its own single colour, which takes precedence, and group 1 stays as it was.
  for (const std::int32_t group : {0, 1, 2}) {
    TGxDisplayListItem* collected = Faces(box, level).GetItem(group)->AsList()->GetItem(0).GetTarget();
    EXPECT_EQ(dynamic_cast<TGxDisplayListCoalescedItem&>(*collected).IsOneItem(), group != 1);
  }
}

TEST_F(MergingTest, CachedGeometryGoesWithTheMergedItems) {
  ShownBody box;
  // One edge of another colour splits the merged edges in two, so that a level has more than one
  // edge item to clean up after.
  box.list.GetAttributes(mix::get_all_edges(box.body)[0], true)
      ->Push(new TGxColorMaterialPrimAttr(GRxColor(1, 0, 0, 1), 1));
  const std::int32_t coarse = box.Prepare(0.1), fine = box.Prepare(0.001);
  GRxGeometryResourceList* faces = box.builder.CachedSourceMesh().FaceResources();
  GRxGeometryResourceList* edges = box.builder.CachedSourceMesh().EdgeResources();
  for (const std::int32_t level : {coarse, fine}) {
    // The entries are made by hand for the merged items of both levels, so the test does not
    // depend on anything being drawn.
    faces->EnsureList(level)->EnsureResource(&Mesh(Faces(box, level), 0, 0));
    for (const std::int32_t look : {0, 1})
      edges->EnsureList(level)->EnsureResource(Edges(box, level).GetItem(look).GetTarget());
  }

  // Deleting a level must take the resources of its merged items along, and must not touch those
  // of the other level.
  box.builder.DeleteLevel(fine);
  for (const GRxGeometryResourceList* resources : {faces, edges}) {
    EXPECT_FALSE(resources->GetChild(fine)->HasEntries());
    EXPECT_TRUE(resources->GetChild(coarse)->HasEntries());
  }
  GRxGeometryResourceList* path[] = {faces, nullptr, nullptr};
  // Started at the top of the face list, the cleanup has to reach the level that the deletion
  // above left alone.
  TGxBodyDLBuilder::CleanupGeometryResource(box.builder.GetCoalescedFaceDL(), path, 0);
  EXPECT_FALSE(faces->GetChild(coarse)->HasEntries());
}

TEST_F(MergingTest, AnotherListCanTakeTheMergedFaces) {
  ShownBody box;
  const std::int32_t level = box.Prepare();
  // The reference can still be asked after its target is gone, which a plain pointer could not.
  const RSeRef<TGxDisplayList> former(box.builder.GetCoalescedFaceDL());

  auto* list = RSe::New<TGxDisplayListLOD>(box.builder.TransientPlace());
  // The new list takes over the id of the one that it replaces.
  list->SetId(former->GetId());
  box.builder.SetCoalescedFaceDL(list, box.builder.GetCachedSourceMesh());
  EXPECT_TRUE(former.IsTargetDeleted());
  // The list that was set is empty, so the level must no longer count as merged, or the next build
  // would have no reason to fill it.
  EXPECT_FALSE(box.builder.GetLODs().IsCoalesced(level));

  box.builder.BuildCoalescedDLs(level);
  EXPECT_EQ(box.builder.GetCoalescedFaceDL(), list);
  EXPECT_EQ(Mesh(Faces(box, level), 0, 0).GetTriangleCount(), 12);
  EXPECT_TRUE(box.list.IsConsistent());
}
