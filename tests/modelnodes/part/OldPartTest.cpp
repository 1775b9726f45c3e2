// Parts and bodies as older versions stored them.

#include "host/framework/model/PartObjects.h"
#include "host/runtime/RSeMigration.h"
#include "tests/support/OldPart.h"
#include "tests/support/Settings.h"

#include <gtest/gtest.h>

namespace {

PMxBodyNode& BodyIn(const PMxPartNode& part) { return *FindChild<PMxBodyNode>(part).GetTarget(); }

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
    EXPECT_EQ(body.GetPassivatedBodyId(), version >= 6 ? 77 : -1);
    std::vector<std::uint32_t> ids;
    body.GetNodeIds(ids);
    EXPECT_EQ(ids, std::vector{old.box.GetNodeId()});
    EXPECT_EQ(body.IsDisplayListValid(), version > 4) << "the oldest are filled anew";
    EXPECT_EQ(body.IsActive(), version <= 4);
    EXPECT_EQ(Triangles(loaded), 12u);
    body.Activate();
    EXPECT_TRUE(body.ActivatedEntitiesAreOK());
  }
}

TEST_F(OldVersionsTest, OfBodiesStayAsStoredInTheViewer) {
  OldDocument old;
  old.StoreBody(0);
  const RSeBytes stored = old.part.Save();
  machine.viewer = true;
  Document loaded(stored);
  EXPECT_FALSE(BodyIn(Part(loaded).Node()).IsActive());
  EXPECT_EQ(Triangles(loaded), 12u);
}

TEST_F(OldVersionsTest, OfBodiesFindTheirEntitiesByPlaces) {
  OldDocument old;
  old.StorePlaces();
  old.StoreBody(5);
  Document loaded(old.part.Save());
  PMxBodyNode& body = BodyIn(Part(loaded).Node());
  body.Activate();
  EXPECT_TRUE(body.GetBodyDL()->IsConsistent());
  for (const MIxFACE& face : mix::get_all_faces(body.GetModelerBody())) {
    EXPECT_TRUE(body.GetBodyDL()->GetEntityItem({face, 0}));
    std::vector<MIxEDGE> edges = body.FaceEdges().EdgesOf(face);
    EXPECT_TRUE(std::ranges::is_permutation(edges, mix::get_all_edges(face)));
  }
}

TEST_F(OldVersionsTest, OfPartsGiveTheirBodyANode) {
  RSeRecordingMigrator bodies(u"FindsBodies"), centres(u"KWxCreateCOGNodeMigrator");
  RSe::TieMigrator(u"PMxPartNode", 3, bodies.Name());
  for (std::uint16_t version = 0; version <= 7; ++version) {
    SCOPED_TRACE(version);
    OldDocument old;
    old.part.Node().SetMaterial(GRxMaterial(GRxColor(1, 0, 0, 1)));
    old.StorePart(version);
    const auto [face, edge] = *old.IdsOf(old.box).begin();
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
    EXPECT_EQ(body.FaceEdges().Passive().Of(version == 1 ? 4 * face + 1 : face).size(), 4u);

    using Queue = std::vector<RSeRef<RSeIDed>>;
    EXPECT_EQ(bodies.queued, version <= 3 ? Queue{&part} : Queue());
    EXPECT_EQ(centres.queued, version <= 5 ? Queue{&part} : Queue());
  }
}

TEST_F(OldVersionsTest, OfSeveralPartsEachKeepTheirOwnBody) {
  OldDocument old;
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
  StoreAs<PMxPartNode>(old.document, 2, [&](const PMxPartNode& part, RSeStream& stream) {
    Write(stream, *old.box.GetBodyDL(), old.IdsOf(old.box), part.GetFaceMaterial());
  });
  const RSeBytes stored = old.document.Save();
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
    add(2, nullptr);
    old.StorePart(version);

    Document loaded(old.document.Save());
    PMxPartNode& part = Part(loaded).Node();
    PMxFeatureOutline* outline = part.GetFeatureOutline(1u);
    ASSERT_TRUE(outline);
    EXPECT_EQ(part.GetFeatureOutline(RSeRef<RDxNode>(outline->GetFeature())), outline);
    EXPECT_EQ(part.GetFeatureOutline(RSeRef<RDxNode>()), version == 3 ? part.GetFeatureOutline(2u) : nullptr);
  }
}

}  // namespace
