// Parts and bodies as older versions stored them.

#include "bodydl/TGxBodyDLEntity.h"
#include "framework/Children.h"
#include "framework/PMxFeatureOutline.h"
#include "host/framework/ModelObjects.h"
#include "host/modeler/mix.h"
#include "host/runtime/RSeMigration.h"
#include "tests/support/OldVersion.h"
#include "tests/support/Part.h"
#include "tests/support/Settings.h"

#include <gtest/gtest.h>

namespace {

// The fold over the comma operator saves from left to right, so the order of the arguments is the
// order in the stream.
template <class... M>
void Write(RSeStream& stream, const M&... values) {
  (RSeCodec<M>::Save(values, stream), ...);
}

// A document that is to be saved in an older version.
class OldDocument : public ShownPart {
 public:
  // The writer given to StoreAs runs during Save, not here, and captures this; the OldDocument
  // must therefore live until it has been saved. The fields follow the version: the subtype comes
  // with 4, and with 6 a number, 77, which the tests look for after loading.
  void StoreBody(std::uint16_t version) {
    StoreAs<PMxBodyNode>(document, version, [this, version](const PMxBodyNode& stored, RSeStream& stream) {
      auto& body = const_cast<PMxBodyNode&>(stored);
      Write(stream, body.GetPartNode(), body.GetNodeId(), body.GetFlags(), body.GetBody());
      WriteContent(body, stream);
      if (version >= 4) Write(stream, body.GetSubType());
      if (version >= 6) Write(stream, std::int32_t{77});
    });
  }

  // Part::Add puts the new body below the first part, so its node is moved over to the second one.
  // Each part then has one body, which the writer for versions up to 3 counts on.
  void AddPart(const MIxBODY& modelerBody) {
    auto* another = RSe::New<PMxPartNode>(document.Graphics(), RSe::New<RDxPart>(document.Model()));
    document.SceneRoot()->AddChild(another);
    PMxBodyNode& node = part.Add(modelerBody);
    part.Node().RemoveChild(&node);
    another->AddChild(&node);
  }

  // Up to version 3 the part's node holds the body itself.
  void StorePart(std::uint16_t version) {
    // The outlines of features move between the records: below version 3 they are not written, in
    // 3 and 4 the part writes them after its material, and from 5 on the component does, in its
    // own version 2.
    StoreAs<KWxComponentNode>(document, version >= 5 ? 2 : 0,
                              [version](const KWxComponentNode& part, RSeStream& stream) {
                                Write(stream, part.GetLogicalComponent());
                                if (version >= 5) Write(stream, part.FeatureOutlines());
                              });
    StoreAs<PMxPartNode>(document, version, [this, version](const PMxPartNode& part, RSeStream& stream) {
      // The content goes straight into the part's record, without a node around it. The result of
      // FindChild is dereferenced unchecked, so each part needs a body before saving.
      if (version <= 3) WriteContent(*FindChild<PMxBodyNode>(part).GetTarget(), stream);
      Write(stream, part.GetFaceMaterial());
      if (version == 3 || version == 4) Write(stream, part.FeatureOutlines());
    });
    for (PMxPartNode* node : ChildrenOf<PMxPartNode>(*document.SceneRoot().GetTarget())) {
      node->ReFacetBeforeSaving();
      if (version > 3) continue;
      // Up to version 3 the part has already written the body, so the body nodes are made
      // transient and stay out of the file. Otherwise the body would be stored twice.
      for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*node)) body->Placement()->storage = RSe::Transient;
    }
  }

  // Entities are known by their places in the body.
  void StorePlaces() {
    // IdOf reads this flag while the writers run, so it holds for everything saved later, whether
    // StoreBody was called before or after.
    m_hasPlaces = true;
    StoreAs<TGxBodyDLEntity>(document, 1, [this](const TGxBodyDLEntity& entity, RSeStream& stream) {
      Write(stream, IdOf(entity.GetEntity().GetEntity()), entity.GetUserData());
    });
    StoreAs<TGxBodyDLBuilder>(document, 1, [](const TGxBodyDLBuilder& builder, RSeStream& stream) {
      constexpr std::uint16_t c_aspects = 7;
      const RSeRef<TGxDisplayList> none, top(builder.GetDisplayList()), faces(builder.GetFaceList()),
          edges(builder.GetEdgeList()), vertices(builder.GetVertexList());
      Write(stream, top, c_aspects, faces, edges, vertices, none, none, builder.GetLODs(), 0.0, 3.0);
    });
  }

  // One pair for each edge of each face. An edge between two faces appears once under either of
  // them, so a box gives 6 * 4 = 24 pairs.
  FaceEdgeIndex::PassiveIds IdsOf(PMxBodyNode& body) const {
    FaceEdgeIndex::PassiveIds ids;
    for (const MIxFACE& face : mix::get_all_faces(body.GetModelerBody()))
      for (const MIxEDGE& edge : mix::get_all_edges(face)) ids.emplace(IdOf(face), IdOf(edge));
    return ids;
  }

 private:
  // Without places this is the modeler's own id. With them it is the index in the list of all
  // faces or edges of the owning body, shifted by two bits, with 1 in the low bits for a face and
  // 3 for an edge. The third face becomes 2 << 2 | 1 = 9, the third edge 2 << 2 | 3 = 11, so the
  // two kinds cannot collide.
  std::int32_t IdOf(const MIxENTITY& entity) const {
    if (!m_hasPlaces) return MIxDualCurrency(entity, MIxDualCurrency::c_anyType).GetId();
    const MIxENTITY body = mix::find_owning_entity(entity);
    const auto placeIn = [&](const auto& all) { return std::ranges::find(all, entity) - all.begin(); };
    return static_cast<std::int32_t>(mix::is_FACE(entity) ? placeIn(mix::get_all_faces(body)) << 2 | 1
                                                          : placeIn(mix::get_all_edges(body)) << 2 | 3);
  }
  // Body and part records both embed this pair, the display list first and then the ids, so the
  // order is kept in one place.
  void WriteContent(PMxBodyNode& body, RSeStream& stream) const { Write(stream, *body.GetBodyDL(), IdsOf(body)); }

  bool m_hasPlaces = false;
};

PMxBodyNode& BodyIn(const PMxPartNode& part) { return *FindChild<PMxBodyNode>(part).GetTarget(); }

// Counts what a frame really draws, three indices to a triangle. A box gives 6 * 2 = 12.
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
    // Versions before 6 did not store the number, so -1 stands for a missing one.
    EXPECT_EQ(body.GetPassivatedBodyId(), version >= 6 ? 77 : -1);
    std::vector<std::uint32_t> ids;
    body.GetNodeIds(ids);
    EXPECT_EQ(ids, std::vector{old.box.GetNodeId()});
    EXPECT_EQ(body.IsDisplayListValid(), version > 4) << "the oldest are filled anew";
    // Filling the display list anew takes the modeler's body, so versions up to 4 come up active.
    // Later ones show what was stored and stay passive until Activate.
    EXPECT_EQ(body.IsActive(), version <= 4);
    EXPECT_EQ(Triangles(loaded), 12u);
    body.Activate();
    EXPECT_TRUE(body.ActivatedEntitiesAreOK());
  }
}

TEST_F(OldVersionsTest, OfBodiesStayAsStoredInTheViewer) {
  OldDocument old;
  old.StoreBody(0);
  // Saved before the viewer setting is switched on, so that it affects loading alone.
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
  // Activation has to match the stored places with the modeler's entities. Each face must then
  // lead to its item, and to the same edges that the modeler names, in whatever order.
  body.Activate();
  EXPECT_TRUE(body.GetBodyDL()->IsConsistent());
  for (const MIxFACE& face : mix::get_all_faces(body.GetModelerBody())) {
    EXPECT_TRUE(body.GetBodyDL()->GetEntityItem({face, 0}));
    std::vector<MIxEDGE> edges = body.FaceEdges().EdgesOf(face);
    EXPECT_TRUE(std::ranges::is_permutation(edges, mix::get_all_edges(face)));
  }
}

TEST_F(OldVersionsTest, OfPartsGiveTheirBodyANode) {
  // These migrators record what is queued for them instead of working on it. The first is tied to
  // version 3 of the part node by the test itself; the second goes by a name that the loading code
  // uses.
  RSeRecordingMigrator bodies(u"FindsBodies"), centres(u"KWxCreateCOGNodeMigrator");
  RSe::TieMigrator(u"PMxPartNode", 3, bodies.Name());
  for (std::uint16_t version = 0; version <= 7; ++version) {
    SCOPED_TRACE(version);
    OldDocument old;
    old.part.Node().SetMaterial(GRxMaterial(GRxColor(1, 0, 0, 1)));
    old.StorePart(version);
    const auto [face, edge] = *old.IdsOf(old.box).begin();
    // Both recorders serve all eight versions, so what an earlier round left must go before the
    // next load.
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
    // A face of a box has four edges, hence four pairs. In version 1 the ids come back in the form
    // of places, 4 * id + 1: face 5 is looked up as 21.
    EXPECT_EQ(body.FaceEdges().Passive().count(version == 1 ? 4 * face + 1 : face), 4u);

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
  // The box has six faces and the torus one, so swapped or merged bodies would show in this list.
  EXPECT_EQ(faces, (std::vector{6, 1}));
}

TEST_F(OldVersionsTest, OfSeveralPartsCannotShareABody) {
  OldDocument old;
  old.AddPart(mix::make_torus(old.document.Partition(), 2, 1));
  old.StorePart(2);
  // Now both parts write the content of the first box, so two parts claim the same entities.
  StoreAs<PMxPartNode>(old.document, 2, [&](const PMxPartNode& part, RSeStream& stream) {
    Write(stream, *old.box.GetBodyDL(), old.IdsOf(old.box), part.GetFaceMaterial());
  });
  // Saving stays outside the expectation, so the exception can come from loading alone.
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
    // An outline without a feature can be found by its number but has no feature to be looked up
    // by.
    add(2, nullptr);
    old.StorePart(version);

    Document loaded(old.document.Save());
    PMxPartNode& part = Part(loaded).Node();
    PMxFeatureOutline* outline = part.GetFeatureOutline(1u);
    ASSERT_TRUE(outline);
    EXPECT_EQ(part.GetFeatureOutline(RSeRef<RDxNode>(outline->GetFeature())), outline);
    // Looking up a null feature tells the two versions apart: in 3 it leads to the outline stored
    // without one, in 4 to nothing.
    EXPECT_EQ(part.GetFeatureOutline(RSeRef<RDxNode>()), version == 3 ? part.GetFeatureOutline(2u) : nullptr);
  }
}

}  // namespace
