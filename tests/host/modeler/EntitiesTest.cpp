/*
 * Checks how bodies and their faces, edges, vertices and coedges are identified: by handles that
 * belong to one partition, and by numbers that survive storing and copying. The first tests cover
 * queries, stale handles, refused input and editing with set_hole. Then come the currencies, which
 * switch between a live entity and its number. The StoredBodies fixture builds a partition inside
 * a database, and its tests send that through saving, cloning, an older format and deliberate
 * damage, comparing the outcome by ids and boxes.
 */
#include "FacetedBody.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/modeler/bodies/MIxEntityTag.h"
#include "host/modeler/bodies/MIxShape.h"
#include "host/modeler/bodies/RSeSolidEntityWrapper.h"
#include "host/modeler/bodies/TSxENTITY.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"

#include <set>

namespace {

std::vector<std::int32_t> IdsOf(const MIxENTITY& body) {
  // Lists the body, then its faces, edges and vertices, and last the first coedge of each edge.
  // The order is fixed, so the lists of two bodies can be compared entry by entry.
  std::vector<std::int32_t> ids{MIxDualCurrency(body, 255).GetId()};
  const auto add = [&](const auto& entities) {
    for (const MIxENTITY& entity : entities) ids.push_back(MIxDualCurrency(entity, 255).GetId());
  };
  add(mix::get_all_faces(body));
  add(mix::get_all_edges(body));
  add(mix::get_all_vertices(body));
  for (const MIxEDGE& edge : mix::get_all_edges(body)) add(std::vector{mix::get_first_coedge(edge)});
  return ids;
}

TEST(Entities, KnowTheirKindAndOwner) {
  MIxPartition partition;
  const MIxBODY plate = MakePlate(&partition, {});
  // The six sides of the box come first, so index 6 is the wall of the hole.
  const MIxFACE hole = mix::get_all_faces(plate).at(6);
  const MIxEDGE circle = mix::get_all_edges(hole).at(0);
  const MIxVERTEX seam = mix::get_start_vertex(circle);
  const MIxCOEDGE use = mix::get_first_coedge(circle);
  const MIxENTITY all[] = {plate, hole, circle, seam, use};
  // The order matches that of the entities above, so each test must say yes on the diagonal only.
  bool (*const kinds[])(const MIxENTITY&) = {mix::is_BODY, mix::is_FACE, mix::is_EDGE, mix::is_VERTEX, mix::is_COEDGE};
  for (int i = 0; i < 5; ++i) {
    for (int k = 0; k < 5; ++k) EXPECT_EQ(kinds[k](all[i]), i == k);
    EXPECT_EQ(mix::find_owning_entity(all[i]), plate);
    EXPECT_EQ(mix::PartitionOf(all[i]).GetTarget(), &partition);
  }
  // Converting to the wrong kind gives a null handle, not a handle that fails later.
  EXPECT_TRUE(MIxEDGE(MIxENTITY(hole)).IsNULL());
  EXPECT_EQ(MIxFACE(MIxENTITY(hole)), hole);
  EXPECT_EQ(mix::get_edge(use), circle);
  // A full circle begins and ends at the same vertex.
  EXPECT_EQ(mix::get_end_vertex(circle), seam);
  // The box has 12 edges and the hole adds two circles. One of them lies on face 0, which
  // therefore has 5.
  EXPECT_EQ(mix::get_all_edges(plate).size(), 14);
  EXPECT_EQ(mix::get_all_edges(mix::get_all_faces(plate)[0]).size(), 5);
  EXPECT_EQ(mix::get_all_vertices(mix::get_all_faces(plate)[2]).size(), 4);

  std::set<std::int32_t> ids;
  // Numbers are unique across all kinds of entity, not just within one.
  for (std::int32_t id : IdsOf(plate)) EXPECT_TRUE(id > 0 && ids.insert(id).second);
}

TEST(Entities, StaleHandlesFindNothing) {
  MIxFACE face;
  MIxBODY body;
  {
    MIxPartition partition;
    body = mix::make_box(&partition, {1, 2, 3});
    const MIxFACE inDeleted = mix::get_all_faces(body).front();
    const MIxEDGE edge = mix::get_all_edges(body).front();
    // Deleting one face takes the whole body with it, so the handles of the body and its edge go
    // stale as well.
    mix::delete_entity(inDeleted);
    EXPECT_TRUE(partition.GetBodies().empty());
    // A null handle and stale ones must behave alike: queries answer with false, empty, null or
    // zero.
    for (const MIxENTITY& entity : {MIxENTITY(), MIxENTITY(body), MIxENTITY(inDeleted), MIxENTITY(edge)}) {
      EXPECT_FALSE(mix::is_BODY(entity) || mix::is_FACE(entity) || mix::is_EDGE(entity));
      EXPECT_TRUE(mix::get_all_faces(entity).empty() && mix::get_all_edges(entity).empty());
      EXPECT_TRUE(mix::get_entity_box(entity).IsEmpty());
      EXPECT_TRUE(mix::find_owning_entity(entity).IsNULL());
      EXPECT_TRUE(mix::get_first_coedge(entity).IsNULL());
      EXPECT_EQ(mix::face_normal(entity, {}).length(), 0);
      EXPECT_FALSE(mix::is_PlanarFace(entity) || mix::is_LinearEdge(entity));
    }
    // Unlike a handle of the wrong kind, a stale one survives conversion, so it can still be
    // looked up in a list of old faces.
    EXPECT_EQ(MIxFACE(MIxENTITY(inDeleted)), inDeleted) << "still a key";
    body = mix::make_box(&partition, {1, 1, 1});
    face = mix::get_all_faces(body).front();
    EXPECT_NE(face, inDeleted);
    EXPECT_FALSE(mix::is_FACE(inDeleted));
  }
  EXPECT_FALSE(mix::is_FACE(face));
  // The handle outlives its partition and must find that out without touching freed memory.
  EXPECT_EQ(mix::PartitionOf(face).GetTarget(), nullptr);
  MIxPartition next;
  mix::make_box(&next, {1, 1, 1});
  EXPECT_FALSE(mix::is_FACE(face)) << "a new partition is not mistaken for an old one";
}

TEST(Entities, ImpossibleBodiesAreRefused) {
  MIxPartition partition;
  OlGeMatrix3d scaled = OlGeMatrix3d::scaling(2);
  const std::vector<OlGePoint3d> points{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  // There are four points, so index 4 is one too many. The second list gives the same quad twice,
  // and the third has too few corners for even one.
  const std::uint32_t beyond[] = {0, 1, 2, 4}, twice[] = {0, 1, 2, 3, 0, 1, 2, 3}, three[] = {0, 1, 2};
  const MIxBODY refused[] = {mix::make_box(&partition, {1, 0, 1}),
                             mix::make_box(&partition, {1, std::nan(""), 1}),
                             mix::make_box(&partition, {1, 1, 1}, scaled),
                             mix::make_cone(&partition, 1, -1, 1),
                             mix::make_torus(&partition, 1, 2),
                             mix::make_quads(&partition, points, beyond),
                             mix::make_quads(&partition, points, twice),
                             mix::make_quads(&partition, points, three),
                             mix::make_box(nullptr, {1, 1, 1})};
  // The difference of the addresses is the index in the array, which tells the refused cases
  // apart.
  for (const MIxBODY& body : refused) EXPECT_TRUE(body.IsNULL()) << &body - refused;
  // A refused body must not leave a half-made one behind.
  EXPECT_TRUE(partition.GetBodies().empty());

  const MIxBODY empty = mix::make_empty(&partition);
  // A body without a lump is valid, and differs from the null handle of a refused one.
  EXPECT_TRUE(mix::is_BODY(empty) && mix::get_lump(empty).IsNULL());
  EXPECT_FALSE(mix::get_lump(mix::make_box(&partition, {1, 1, 1})).IsNULL());
}

TEST(SetHole, TellsWhatChanged) {
  MIxPartition partition;
  const MIxBODY box = mix::make_box(&partition, {10, 8, 2});
  const std::vector<MIxFACE> sides = mix::get_all_faces(box);
  const std::vector<std::int32_t> ids = IdsOf(box);
  // The first two sides are those that the hole pierces, so they are what changes when it comes,
  // grows or goes.
  const std::vector<MIxFACE> ends{sides[0], sides[1]};

  const mix::FaceChanges drilled = mix::set_hole(box, 1);
  ASSERT_EQ(drilled.added.size(), 1);
  const MIxFACE hole = drilled.added[0];
  EXPECT_TRUE(mix::is_CylindricalFace(hole));
  EXPECT_EQ(drilled.modified, ends);
  EXPECT_EQ(drilled.all.size(), 7);
  EXPECT_TRUE(drilled.deleted.empty());

  const mix::FaceChanges resized = mix::set_hole(box, 2);
  // A new radius keeps the face of the hole and its handle. The hole is reported as modified, not
  // as deleted and added.
  EXPECT_EQ(resized.modified, (std::vector<MIxFACE>{sides[0], sides[1], hole}));
  EXPECT_TRUE(resized.added.empty() && resized.deleted.empty());
  EXPECT_EQ(mix::get_all_faces(box).back(), hole);

  // The box is 8 wide, so a radius of 4 would reach its sides. The refusal reports no faces at all
  // and leaves the earlier hole as it was.
  EXPECT_TRUE(mix::set_hole(box, 4).all.empty()) << "too wide";
  EXPECT_EQ(mix::get_all_faces(box).size(), 7);

  // A radius of 0 removes the hole, and the remaining entities keep the ids they had before it was
  // drilled.
  const mix::FaceChanges filled = mix::set_hole(box, 0);
  EXPECT_EQ(filled.deleted, std::vector<MIxFACE>{hole});
  EXPECT_EQ(filled.modified, ends);
  EXPECT_FALSE(mix::is_FACE(hole));
  EXPECT_EQ(filled.all, sides);
  EXPECT_EQ(IdsOf(box), ids);
  // 10 * 8 * 2 = 160, so the openings are closed again.
  EXPECT_NEAR(VolumeOfClosed(Facet(box, {}).faces), 160, 1e-9);

  EXPECT_NE(mix::set_hole(box, 1).added, std::vector<MIxFACE>{hole}) << "handles are never used twice";
  EXPECT_TRUE(mix::set_hole(mix::make_cone(&partition, 1, 1, 1), 0.5).all.empty());
}

TEST(Identities, ActivateAndPassivate) {
  MIxPartition partition, other;
  const MIxBODY box = mix::make_box(&partition, {1, 1, 1});
  const MIxEDGE edge = mix::get_all_edges(box)[3];
  MIxDualCurrency active(edge, 255);
  const std::int32_t id = active.GetId();
  // Built from type and number alone, without an entity behind it.
  const MIxDualCurrency passive(1, id);
  // The edge was passed in with 255, yet the type comes back as 1.
  EXPECT_TRUE(active.IsActive() && !active.IsNULL() && active.Type() == 1);
  // Equality looks at the number. Neither being active nor a type of 255 against 1 makes a
  // difference.
  EXPECT_TRUE(active == passive && passive == MIxDualCurrency(255, id));
  EXPECT_FALSE(active < passive && passive < active);
  for (std::int32_t bound : {1, 7, 1000}) {
    const std::int32_t hash = MIxDualCurrency::Hash(active, bound);
    // Equal keys have to share a bucket, or a passive key would not find what was filed under an
    // active one. A bound of 1 leaves only 0.
    EXPECT_TRUE(hash >= 0 && hash < bound && hash == MIxDualCurrency::Hash(passive, bound));
  }

  // Only the partition that owns the entity can passivate it; another one changes nothing.
  active.Passivate(&other);
  EXPECT_TRUE(active.IsActive());
  active.Passivate(&partition);
  EXPECT_FALSE(active.IsActive());
  EXPECT_EQ(active.Type(), 1);
  EXPECT_TRUE(active.Activate(nullptr).IsNULL());
  // The number might exist in another partition, so activating against the wrong one must give
  // null, not some entity found there.
  EXPECT_TRUE(active.Activate(&other).IsNULL());
  EXPECT_EQ(active.Activate(&partition), edge);
  EXPECT_EQ(MIxEntityTag(&partition, edge).GetNumber(), id);
  EXPECT_EQ(MIxEntityTag(&partition, id).GetEntity(), edge);
  EXPECT_TRUE(MIxDualCurrency().IsNULL());

  // Supplies the body and a switch, so the currency can be seen to follow both.
  struct Node : MIxDualCurrencySynchronizer {
    MIxBODY body;
    bool active = true;
    MIxBODY Body() override { return body; }
    bool IsActive() override { return active; }
    void* BodyNode() override { return this; }
  } node;
  node.body = box;
  MIxSynchronizedDualCurrency following(passive, &node, 3);
  // The currency was made from a passive one and finds its entity through the body of the node.
  EXPECT_EQ(following.GetEntity(), edge);
  node.active = false;
  EXPECT_FALSE(following.IsActive());
  // Switching the node off makes the currency inactive but does not detach it.
  EXPECT_EQ(following.BodyNode(), &node);

  mix::delete_entity(box);
  // An active node is not enough: the entity is gone, so the currency stays inactive.
  node.active = true;
  EXPECT_FALSE(following.IsActive());
  EXPECT_TRUE(MIxEntityTag(&partition, id).GetEntity().IsNULL());
}

// A document with one body of each kind, some edited.
class StoredBodies : public testing::Test {
 protected:
  StoredBodies() {
    segment = database.CreateSegment(u"Bodies");
    partition = RSe::New<MIxPartition>(segment);
    segment->AddRoot(partition);
    for (const SampleBody& sample : AllSampleBodies()) sample.make(partition, OlGeMatrix3d::translation({1, 2, 3}));
    // The deleted box has used up ids. The next free number therefore cannot be guessed from the
    // bodies that remain and has to be stored.
    mix::delete_entity(mix::make_box(partition, {1, 1, 1}));
    mix::set_hole(partition->GetBodies()[0], 2);
    mix::set_edge_flags(TSxEDGE(mix::get_all_edges(partition->GetBodies()[6])[5]), TSxEDGE::Creased);
    mix::make_empty(partition);
    ThreadsOn(*partition).resize(2);
    ThreadsOn(*partition).back().pitch = 0.8;
  }

  static std::vector<NMxThreadData>& ThreadsOn(const MIxPartition& partition) {
    // Gives a reference into the shape, so the same function serves to fill the threads and to
    // read them back.
    return MIxFound(partition.GetBodies()[1]).shape->threads[17];
  }

  void ExpectSame(const MIxPartition& copy, double pitch = 0.8) const {
    // Without threads the pitch counts as 0, which is what data of the first version must give.
    EXPECT_EQ(ThreadsOn(copy).empty() ? 0 : ThreadsOn(copy).back().pitch, pitch);
    const std::vector<MIxBODY> bodies = partition->GetBodies(), copies = copy.GetBodies();
    ASSERT_EQ(copies.size(), bodies.size());
    for (std::size_t i = 0; i < bodies.size(); ++i) {
      EXPECT_EQ(IdsOf(copies[i]), IdsOf(bodies[i]));
      // Numbers are the same in the copy, but handles are not, since they belong to another
      // partition.
      EXPECT_NE(copies[i], bodies[i]);
      const BBox box = mix::get_entity_box(bodies[i]), same = mix::get_entity_box(copies[i]);
      // A distance of exactly 0 allows for no rounding on the way through the stream.
      EXPECT_TRUE(box.min.distanceTo(same.min) == 0 && box.max.distanceTo(same.max) == 0);
    }
    const std::vector<MIxEDGE> edges = mix::get_all_edges(copies[6]);
    // The neighbouring edge shows that the flag came back on one edge and was not spread over all.
    EXPECT_TRUE(TSxEDGE(edges[5]).is_creased() && !TSxEDGE(edges[4]).is_creased());
  }

  RSeDatabase database;
  // Owned by the database, as is the partition, so these pointers hold only while the fixture
  // lives.
  RSeSegment* segment;
  MIxPartition* partition;
};

TEST_F(StoredBodies, ComeBackWithTheirIds) {
  const MIxFACE face = mix::get_all_faces(partition->GetBodies()[1]).back();
  // Becomes the second root, after the partition that the fixture added, and is fetched as Root(2)
  // below.
  segment->AddRoot(RSe::New<RSeSolidEntityWrapper>(segment, face, 17, 1, 0));
  const RSeBytes bytes = database.Save();
  RSeDatabase loaded;
  ASSERT_FALSE(loaded.Restore(bytes).IsError());
  RSeSegment* again = loaded.FindSegment(u"Bodies");
  auto* copy = static_cast<MIxPartition*>(again->Root(1).GetTarget());
  ExpectSame(*copy);
  auto* wrapper = static_cast<RSeSolidEntityWrapper*>(again->Root(2).GetTarget());
  EXPECT_EQ(wrapper->GetNodeId(), 17);
  // The wrapper must point to the face in the loaded partition, not to the one that it was made
  // from.
  EXPECT_EQ(wrapper->GetEntity(), mix::get_all_faces(copy->GetBodies()[1]).back());

  // New ids go on where the old ones ended.
  const MIxBODY next = mix::make_box(copy, {1, 1, 1});
  // Both partitions now make the same box. Equal ids show that the stored counter went on from the
  // same number, with the deleted box taken into account.
  EXPECT_EQ(IdsOf(next), IdsOf(mix::make_box(partition, {1, 1, 1})));
}

TEST_F(StoredBodies, AreCopiedWithTheirIds) {
  RSeCloneCommander commander;
  // Copies into the same segment, so original and copy live side by side with equal ids.
  const std::vector<RSeVMeta*> copies = commander.Copy({partition}, segment);
  ASSERT_EQ(copies.size(), 1);
  ExpectSame(*static_cast<MIxPartition*>(copies[0]));
}

TEST_F(StoredBodies, OfTheFirstVersionHadNoThreads) {
  // Registers a writer for version 0 in place of the current one, so it has to come before Save.
  // What it writes, and in which order, is the old format: next id, number of bodies, then ids and
  // recipe of each body, without threads.
  database.StoreAs(RSeMeta<MIxPartition>::Get(), 0, [](const void* object, RSeStream& stream) {
    const std::vector<MIxBODY> bodies = static_cast<const MIxPartition*>(object)->GetBodies();
    stream.Write(std::int32_t{10'000});  // the next id
    stream.Write(static_cast<std::uint32_t>(bodies.size()));
    for (const MIxBODY& body : bodies) {
      const MIxShape& shape = *MIxFound(body).shape;
      stream.Write(shape.blockStart, MIxShape::c_blocks);
      shape.Recipe().Save(stream);
    }
  });
  RSeDatabase loaded;
  ASSERT_FALSE(loaded.Restore(database.Save()).IsError());
  ExpectSame(*static_cast<MIxPartition*>(loaded.FindSegment(u"Bodies")->Root(1).GetTarget()), 0);
}

// Whatever byte is changed, loading either throws or gives bodies that can be faceted.
TEST_F(StoredBodies, DamageIsNoticed) {
  RSeMetaContext context;
  RSeStream written(context);
  // Writes the partition alone, so each damaged byte hits its data and not that of the surrounding
  // database.
  RSeMeta<MIxPartition>::Get()->_Save(partition, written);
  const RSeBytes bytes = written.TakeBytes();
  // Accepts the facets and drops them. Faceting is wanted only because it makes the loaded
  // geometry do its work.
  struct : mix::MixTriMesh {
    bool OnCounts(std::int32_t, std::int32_t, std::int32_t) override { return true; }
    std::int32_t OnPoint(std::int32_t index, const OlGePoint3d&, const OlGeVector3d&, const OlGePoint2d&) override {
      return index;
    }
    void OnIndex(std::int32_t, std::int32_t, std::int32_t) override {}
    void OnEdge(const MIxEDGE&, std::int32_t, std::int32_t, std::int32_t, std::int32_t) override {}
    void OnBeginFace(const MIxFACE&) override {}
    void OnEndFace() override {}
  } nowhere;
  std::int32_t refused = 0;
  for (std::size_t at = 0; at < bytes.size(); at += 5) {
    std::vector<std::uint8_t> damaged(bytes.data(), bytes.data() + bytes.size());
    // Flips all eight bits, so the byte is certain to differ: 0x12 becomes 0xed. Every fifth byte
    // is tried, each in a fresh copy.
    damaged[at] ^= 0xff;
    RSeStream stream(damaged, context);
    MIxPartition loaded;
    try {
      RSeMeta<MIxPartition>::Get()->_Load(&loaded, stream);
      for (const MIxBODY& body : loaded.GetBodies()) mix::MIxFACET(&nowhere).compute(mix::get_all_faces(body));
    } catch (const UTxException& error) {
      // Damage may be reported in this one way only. An exception of another type is not caught
      // here and fails the test.
      EXPECT_EQ(error.Code(), UTxException::c_badStoredData);
      ++refused;
    }
  }
  // If no change were ever refused, the loop would not have tried the refusing path at all.
  EXPECT_GT(refused, 0);
}

}  // namespace
