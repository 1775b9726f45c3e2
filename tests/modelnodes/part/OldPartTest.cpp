// Parts and bodies as older versions stored them.

#include "host/framework/model/PartObjects.h"
#include "host/runtime/RSeMigration.h"
#include "tests/support/OldPart.h"
#include "tests/support/Settings.h"

#include <gtest/gtest.h>

namespace {

// Does not check that there is one, so the part must have a body node.
PMxBodyNode& BodyIn(const PMxPartNode& part) { return *FindChild<PMxBodyNode>(part).GetTarget(); }

// Draws in a fresh view. A box has six faces of two triangles each and so gives 12.
std::size_t Triangles(Document& document) {
  RecordedView view(document);
  std::size_t count = 0;
  for (const GRxPrimitive& faces : view.Frame(GRxPrimitive::Triangles)) count += faces.indices.size() / 3;
  return count;
}

class OldVersionsTest : public SettingsTest {};

TEST_F(OldVersionsTest, OfBodiesHaveWhatTheyKnew) {
  for (const std::uint16_t version : {0, 3, 4, 5, 6, 7}) {
    SCOPED_TRACE(version);
    OldDocument old;
    old.StoreBody(version);
    Document loaded(old.part.Save());
    PMxPartNode& part = Part(loaded).Node();
    PMxBodyNode& body = BodyIn(part);
    EXPECT_EQ(body.GetPartNode(), &part);
    // The id is stored from version 6 on; bodies from before load with -1.
    EXPECT_EQ(body.GetPassivatedBodyId(), version >= 6 ? 77 : -1);
    std::vector<std::uint32_t> ids;
    body.GetNodeIds(ids);
    EXPECT_EQ(ids, std::vector{old.box.GetNodeId()});
    // Has to be asked before anything is drawn, as drawing may fill the list.
    EXPECT_EQ(body.IsDisplayListValid(), version > 4) << "the oldest are filled anew";
    // Filling the list anew takes the live body, so the oldest are active at once. From version 5
    // on the stored triangles serve and the node stays passive.
    EXPECT_EQ(body.IsActive(), version <= 4);
    EXPECT_EQ(Triangles(loaded), 12u);
    body.Activate();
    EXPECT_TRUE(body.ActivatedEntitiesAreOK());
  }
}

// Also today's, when a face lacks the triangles that are saved.
TEST_F(OldVersionsTest, OfBodiesAreFilledAnewWhereTheModellerIsAndElseStayAsStored) {
  OldDocument old, lacking;
  old.StoreBody(0);
  // Makes the triangles now, so that they can be taken from one face before the document is saved.
  lacking.part.Node().ReFacetBeforeSaving();
  auto* face = RSe::Cast<TGxBodyDLEntity>(lacking.box.GetBodyDL()->GetBuilder()->GetFaceList()->GetItem(0).GetTarget());
  // Empties every level of the first face. The other five faces keep two triangles each, which
  // makes the 10 expected below.
  for (std::int32_t level = 0; level < face->Size(); ++level)
    if (face->ItemAt(level)) face->RemoveAt(level, true);

  for (const auto& [stored, triangles] : {std::pair(old.part.Save(), 12u), std::pair(lacking.document.Save(), 10u)}) {
    // Loads, saves and loads again, so the count has to last beyond the first loading.
    const auto expect = [&stored](std::size_t shown) {
      Document loaded(stored);
      EXPECT_EQ(Triangles(loaded), shown);
      Document again(loaded.Save());
      EXPECT_EQ(Triangles(again), shown);
    };
    expect(12);
    // With a viewer the gap is not filled: the second document keeps its 10 triangles, while the
    // first shows the 12 it was stored with.
    machine.viewer = true;
    expect(triangles);
    machine.viewer = false;
    // Takes effect by existing and ends with the round, so that the next one can begin with the
    // modeller present.
    const PMxBodyNode::Extra noModeller(true);
    expect(triangles);
  }
}

// They know faces and edges by their places in the body until they are activated.
class BodiesWithPlaces : public OldVersionsTest {
 protected:
  static RSeBytes Stored() {
    OldDocument old;
    old.StorePlaces();
    // Version 5 keeps its stored list when loaded, so the places last until the body is activated.
    old.StoreBody(5);
    return old.part.Save();
  }

  // Activates the body and checks that each live face has its item in the display list and exactly
  // its own edges in the index.
  static void ExpectWhole(PMxBodyNode& body) {
    body.Activate();
    EXPECT_TRUE(body.GetBodyDL()->IsConsistent());
    for (const MIxFACE& face : mix::get_all_faces(body.GetModelerBody())) {
      EXPECT_TRUE(body.GetBodyDL()->GetEntityItem({face, 0}));
      std::vector<MIxEDGE> edges = body.FaceEdges().EdgesOf(face);
      // Compares without regard to order, which the index does not share with the modeller.
      EXPECT_TRUE(std::ranges::is_permutation(edges, mix::get_all_edges(face)));
    }
  }
  static void ExpectWhole(const RSeBytes& stored) {
    Document loaded(stored);
    ExpectWhole(BodyIn(Part(loaded).Node()));
  }

  // Declared ahead of body, which refers to a node inside it.
  Document document{Stored()};
  PMxBodyNode& body = BodyIn(Part(document).Node());
};

TEST_F(BodiesWithPlaces, FindTheirEntities) { ExpectWhole(body); }

TEST_F(BodiesWithPlaces, FindThemAfterTheyWereSavedAgain) {
  const RSeBytes untouched = document.Save();  // as by a program without the modeller
  // Tries one saving by the document, then a second on top of it, then one by the part.
  ExpectWhole(untouched);
  ExpectWhole(Document(untouched).Save());
  ExpectWhole(Part(document).Save());
  // Asked after the part's save, when the passive pairs must hold ids in place of places.
  EXPECT_FALSE(MIxDualCurrency::IsPlace(body.FaceEdges().Passive().All().front().first)) << "others expect ids";
}

TEST_F(BodiesWithPlaces, ResolveIdentitiesThatWereTakenBefore) {
  // The face, the body and the edges are all taken while the node is passive, and must lead to the
  // live ones after activation.
  const auto* item = RSe::Cast<TGxBodyDLEntity>(body.GetBodyDL()->GetBuilder()->GetFaceList()->GetItem(4).GetTarget());
  const MIxDualCurrency face = item->GetEntity();
  MIxSynchronizedDualCurrency whole = body.Currency();
  std::vector<MIxSynchronizedDualCurrency> edges;
  body.GetEdgeList(face, edges);
  ASSERT_EQ(edges.size(), 4u);

  const MIxFACE live = body.ActivateFace(face);
  // The item was the fifth in the display list, and its place leads to the fifth face of the body.
  EXPECT_EQ(live, mix::get_all_faces(body.GetModelerBody())[4]);
  EXPECT_EQ(body.ActivateFace(face), live) << "now that the others have ids";
  EXPECT_EQ(whole.GetEntity(), body.GetModelerBody());
  const std::vector<MIxEDGE> around = mix::get_all_edges(live);
  for (MIxSynchronizedDualCurrency& edge : edges) EXPECT_EQ(std::ranges::count(around, edge.GetEntity()), 1);
  std::vector<MIxDualCurrency> passive;
  // Now the other way round: a live face gives passive edges, and each of them activates to one of
  // the same four.
  body.GetPassivatedEdgeList({live, 0}, passive);
  ASSERT_EQ(passive.size(), 4u);
  for (const MIxDualCurrency& edge : passive) EXPECT_EQ(std::ranges::count(around, body.ActivateEdge(edge)), 1);
}

TEST_F(OldVersionsTest, OfPartsGiveTheirBodyANode) {
  RSeRecordingMigrator bodies(u"FindsBodies"), centres(u"KWxCreateCOGNodeMigrator");
  // Ties the recorder to version 3 of parts, which is why the check below finds it queued for
  // versions up to 3 and no later one.
  RSe::TieMigrator(u"PMxPartNode", 3, bodies.Name());
  for (std::uint16_t version = 0; version <= 7; ++version) {
    SCOPED_TRACE(version);
    OldDocument old;
    old.part.Node().SetMaterial(GRxMaterial(GRxColor(1, 0, 0, 1)));
    old.StorePart(version);
    // Takes the first face of the box with its edge, as an example to look up after loading.
    const auto [face, edge] = *old.IdsOf(old.box).begin();
    // The migrators outlive the round, so what they recorded for the last version has to go.
    bodies.queued.clear();
    centres.queued.clear();

    Document loaded(old.document.Save());
    PMxPartNode& part = Part(loaded).Node();
    EXPECT_EQ(part.GetFaceMaterial().GetColor(), GRxColor(1, 0, 0, 1));
    EXPECT_EQ(part.GetChildren().size(), 1u);
    PMxBodyNode& body = BodyIn(part);
    EXPECT_EQ(body.GetPartNode(), &part);
    EXPECT_FALSE(body.IsActive());
    EXPECT_EQ(Triangles(loaded), 12u);
    // Version 1 numbers faces differently: face 7 is found under 4 * 7 + 1 = 29.
    EXPECT_EQ(body.FaceEdges().Passive().Of(version == 1 ? 4 * face + 1 : face).size(), 4u);

    using Queue = std::vector<RSeRef<RSeIDed>>;
    // The queue has to hold the loaded part itself, not merely some entry.
    EXPECT_EQ(bodies.queued, version <= 3 ? Queue{&part} : Queue());
    EXPECT_EQ(centres.queued, version <= 5 ? Queue{&part} : Queue());
  }
}

TEST_F(OldVersionsTest, OfSeveralPartsEachKeepTheirOwnBody) {
  OldDocument old;
  // A torus has one face and a box six, so the face counts below tell which body went to which
  // part.
  old.AddPart(mix::make_torus(old.document.Partition(), 2, 1));
  old.StorePart(2);
  Document loaded(old.document.Save());
  std::vector<std::int32_t> faces;
  for (const PMxPartNode* part : ChildrenOf<PMxPartNode>(*loaded.SceneRoot().GetTarget()))
    for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*part))
      faces.push_back(body->GetBodyDL()->GetBuilder()->GetFaceList()->Size());
  EXPECT_EQ(faces, (std::vector{6, 1}));
}

TEST_F(OldVersionsTest, OfSeveralPartsCannotShareABody) {
  OldDocument old;
  old.AddPart(mix::make_torus(old.document.Partition(), 2, 1));
  old.StorePart(2);
  // Runs for each part and writes the box's list every time, so two parts claim the same body.
  StoreAs<PMxPartNode>(old.document, 2, [&](const PMxPartNode& part, RSeStream& stream) {
    Write(stream, *old.box.GetBodyDL(), old.IdsOf(old.box), part.GetFaceMaterial());
  });
  const RSeBytes stored = old.document.Save();
  // Saving is done above, outside the check, so it is the loading that has to throw.
  EXPECT_THROW(Document loaded(stored), UTxException);
}

TEST_F(OldVersionsTest, OfPartsHoldTheOutlinesOfTheirFeatures) {
  for (const std::uint16_t version : {3, 4}) {
    SCOPED_TRACE(version);
    OldDocument old;
    PMxPartNode& node = old.part.Node();
    RDxFeature* feature = RSe::New<RDxFeature>(old.document.Model());
    const auto add = [&](std::uint32_t id, RDxFeature* subject) {
      node.AddFeatureOutline(subject, id,
                             RSe::New<PMxSingleFeatureOutline>(&node, RSeRef<KWxComponentNode>(&node), subject,
                                                               PMxFeatureOutline::Flange));
    };
    add(1, feature);
    // The second outline has no feature, so only its id identifies it.
    add(2, nullptr);
    old.StorePart(version);

    Document loaded(old.document.Save());
    PMxPartNode& part = Part(loaded).Node();
    PMxFeatureOutline* outline = part.GetFeatureOutline(1u);
    ASSERT_TRUE(outline);
    EXPECT_EQ(part.GetFeatureOutline(RSeRef<RDxNode>(outline->GetFeature())), outline);
    // Version 3 finds the outline without a feature under a null one, version 4 finds nothing
    // there.
    EXPECT_EQ(part.GetFeatureOutline(RSeRef<RDxNode>()), version == 3 ? part.GetFeatureOutline(2u) : nullptr);
  }
}

}  // namespace
