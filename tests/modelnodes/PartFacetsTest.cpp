/*
 * Checks what a part's facets, strokes, texture coordinates, nodes and colours look like to
 * callers of the facet utility. Most tests read a cylinder that was saved and loaded again, so the
 * numbers come from stored display lists while the body stays passive. They pick a level by its
 * exact tolerance, which Finest looks up, and Read then fills the vectors that the fixture shares.
 * The last tests look for bodies across segments and weld beads.
 */
#include "app/model/UserSettings.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/core/Children.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/modeler/bodies/mix.h"
#include "modelnodes/PMxPartNodeFacetUtil.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "tests/modelnodes/OtherBodiesFixture.h"

#include <numbers>
#include <numeric>

namespace {

using Util = PMxPartNodeFacetUtil;

// A cylinder of radius 1 and height 2, loaded.
class PartFacetsTest : public OtherBodiesTest {
 protected:
  // The order of these members matters, as each is initialized from the one before: the cylinder
  // must be in the part before the part is saved, and the document loaded before its body node can
  // be found.
  PMxBodyNode& made = part.Add(mix::make_cone(document.Partition(), 1, 1, 2));
  Document loaded{part.Save()};
  PMxBodyNode& node = *FindChild<PMxBodyNode>(Part(loaded).Node()).GetTarget();
  Util::Entity body = node.Currency();

  Util::Points points;
  Util::Normals normals;
  Util::Numbers indices, counts;
  Util::TexCoords texCoords;

  double Finest() {
    std::vector<double> tolerances;
    Util::GetTolerances(body, tolerances);
    EXPECT_TRUE(std::ranges::is_sorted(tolerances));
    // The tolerances are sorted upwards, so the first is the finest. A body without levels makes
    // at() throw instead of giving a wrong value.
    return tolerances.at(0);
  }
  void Read(Util::Entity& entity, double tolerance) {
    Util::GetFacets(entity, tolerance, points, normals, indices, texCoords, counts);
  }
};

TEST_F(PartFacetsTest, ALoadedPartEnclosesItsVolumeWithoutTheModeller) {
  Read(body, Finest());
  double volume = 0;
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    const auto at = [&](std::size_t k) { return OlGePoint3d(points.at(indices[i + k])) - OlGePoint3d(); };
    // Each triangle spans a tetrahedron with the origin, whose signed volume is a sixth of the
    // triple product. The parts outside cancel out, but only if all triangles wind the same way,
    // so a single flipped face would spoil the sum.
    volume += at(0).dotProduct(at(1).crossProduct(at(2))) / 6;
  }
  // The exact volume is pi * 1 * 1 * 2. The curved side has an area of 2 * pi * 1 * 2 = 4 * pi,
  // and multiplied by the tolerance that is the most the facets may miss; the flat ends add no
  // error.
  EXPECT_NEAR(volume, 2 * std::numbers::pi, 4 * std::numbers::pi * Finest());
  // One count for each face, the side and two ends, given in indices rather than triangles.
  EXPECT_EQ(counts.size(), 3u);
  EXPECT_EQ(std::accumulate(counts.begin(), counts.end(), std::size_t{0}), indices.size());
  EXPECT_EQ(normals.size(), points.size());
  EXPECT_FALSE(node.IsActive());
}

TEST_F(PartFacetsTest, OnlyTheToleranceOfALevelFindsIt) {
  for (const auto& [factor, finds] :
       {std::pair(1.0005, true), {1.002, false}, {0.9995, true}, {-1, false}, {INFINITY, false}}) {
    Read(body, factor * Finest());
    EXPECT_EQ(!points.empty(), finds) << factor;
  }
}

TEST_F(PartFacetsTest, ALevelThatSubdividesIsFilledForWhoeverReadsIt) {
  UserSettings settings;
  settings.SetRefinesLoadedParts(true);
  Document refinable;
  settings.ApplyTo(refinable);
  Part(refinable).Add(mix::make_cone(refinable.Partition(), 1, 1, 2));
  Document again(Part(refinable).Save());
  PMxBodyNode& passive = *FindChild<PMxBodyNode>(Part(again).Node()).GetTarget();
  body = passive.Currency();
  Read(body, Finest());
  const std::size_t stored = indices.size();

  RecordedView near(again);
  // The camera fits a patch of 0.02 on the rim, so close that the stored levels are too coarse and
  // the builder adds a subdivided one.
  near.context.GetCamera().Fit(BBox({0.98, 0, 1}, {1, 0.02, 1.02}), 4.0 / 3);
  TGxBodyDLBuilder& builder = *passive.GetBodyDL()->GetBuilder();
  near.Frame();
  ASSERT_TRUE(builder.IsCribbedLevel(builder.GetShownLevel()));
  builder.DeleteCribbedLODs();
  // The level exists again but has no content yet, so Finest now returns its tolerance rather than
  // that of a stored level.
  builder.EnsureLevelOfDetail(&near.context);  // there again, and empty

  std::vector<Util::Entity> edges;
  Util::GetBodyEdges(body, edges);
  // Strokes of the whole body do not fill the empty level, while asking for a single edge does.
  // This order shows both.
  Util::GetEdgeStrokes(body, Finest(), points, counts);
  EXPECT_TRUE(counts.empty());
  Util::GetEdgeStrokes(edges.at(0), Finest(), points, counts);
  EXPECT_EQ(counts.size(), 1u);
  Read(body, Finest());
  // More indices than before prove that the facets come from the subdivided level, and still the
  // body was not activated.
  EXPECT_GT(indices.size(), stored);
  EXPECT_FALSE(passive.IsActive());
}

TEST_F(PartFacetsTest, FacesAndEdgesAddUpToTheBody) {
  std::vector<Util::Entity> faces, edges;
  Util::GetBodyFaces(body, faces);
  Util::GetBodyEdges(body, edges);
  Util::Numbers ofFaces, ofEdges;
  for (Util::Entity& face : faces) {
    Read(face, Finest());
    // A single face yields a single count. These are collected in the order of GetBodyFaces, and
    // the whole body must later list the same numbers in the same order.
    ofFaces.push_back(counts.at(0));
    std::vector<Util::Entity> around;
    Util::GetFaceEdges(face, around);
    Util::GetEdgeStrokes(face, Finest(), points, counts);
    EXPECT_TRUE(!around.empty() && counts.size() == around.size());
    // A face is not accepted where a body is expected. The points left by the strokes above must
    // be cleared, not kept.
    Util::GetBodyFacets(face, 0, points, normals, indices);
    EXPECT_TRUE(points.empty());
  }
  for (Util::Entity& edge : edges) {
    Util::GetEdgeStrokes(edge, Finest(), points, counts);
    ofEdges.push_back(counts.at(0));
  }
  Read(body, Finest());
  EXPECT_EQ(counts, ofFaces);
  Util::GetEdgeStrokes(body, Finest(), points, counts);
  EXPECT_TRUE(!counts.empty() && counts == ofEdges);
}

TEST_F(PartFacetsTest, TextureCoordinatesStayWithTheirPoints) {
  std::vector<Util::Entity> faces;
  Util::GetBodyFaces(body, faces);
  Read(faces.at(0), Finest());
  // The body lists its points face by face, so this count is also the index at which the points of
  // the second face begin.
  const std::size_t before = points.size();
  TGxBodyDLEntity& second = *node.GetBodyDL()->GetEntityItem(faces.at(1));
  // The coordinates are set on the meshes of every level, so it does not matter which one the
  // tolerance selects.
  for (std::int32_t level = 0; level < second.Size(); ++level)
    if (auto* mesh = RSe::Cast<TGxDisplayListMesh>(second.ItemAt(level)))
      mesh->SetTextureCoordinates(Util::TexCoords(mesh->GetPoints().size(), {1, 1}));

  Read(body, Finest());
  ASSERT_EQ(texCoords.size(), points.size());
  // Of three faces only the second has coordinates. The others are filled up with zeros, so that
  // the last point of the first face and the last one of all give 0, and point and coordinate keep
  // the same index.
  EXPECT_EQ(texCoords[before - 1].u + texCoords.back().u, 0);
  EXPECT_EQ(texCoords[before].u, 1);
  Util::GetTextureCoords(faces[1], Finest(), 0, texCoords);
  EXPECT_FALSE(texCoords.empty());
  Util::GetTextureCoords(faces[1], Finest(), 5, texCoords);
  EXPECT_TRUE(texCoords.empty());
}

TEST_F(PartFacetsTest, FindsNodesBodiesAndColours) {
  EXPECT_EQ(Util::GetComponentNode(&document.Database(), false), &part.Node());
  EXPECT_EQ(Util::GetComponentNode(&document.Database(), true), nullptr);
  EXPECT_EQ(Util::GetPartNode(&document.Database(), 0), &part.Node());
  EXPECT_EQ(Util::FindBodyNode(document.Model(), made.GetModelerBody(), false), &made);

  const MIxBODY elsewhere = Cube();
  EXPECT_EQ(Util::FindBodyNode(document.Model(), elsewhere, false), nullptr);
  // The second segment holds another node for the same part. The body has no node in the first
  // one, so finding it shows that the search goes on to further segments.
  RSeSegment* second = document.Database().CreateSegment(u"MbGraphicsSegment");
  auto* other = RSe::New<PMxPartNode>(second, part.Node().GetPart());
  second->AddRoot(other);
  auto* surface = RSe::New<PMxBodyNode>(second, other, elsewhere);
  other->AddChild(surface);
  EXPECT_EQ(Util::FindBodyNode(document.Model(), elsewhere, false), surface);

  std::vector<Util::Entity> bodies;
  for (const auto& [use, type, count] : {std::tuple(false, false, 1u), {true, false, 0u}, {false, true, 0u}}) {
    Util::GetBodies(other, use, type, bodies);
    EXPECT_EQ(bodies.size(), count);
  }

  part.SetColor({0.25f, 0.5f, 0.75f, 1});
  // No colour component can be 9, so a value that was left alone can be told from one that was
  // written.
  float red = 9, green = 9, blue = 9;
  EXPECT_EQ(Util::GetPartColor(nullptr, 0, red, green, blue), -1);
  // The results differ: -1 without a node, 0 when the number finds no colour, and 1 when the three
  // components were filled in.
  EXPECT_EQ(Util::GetPartColor(&part.Node(), 4, red, green, blue), 0);
  EXPECT_EQ(red, 9);
  EXPECT_EQ(Util::GetPartColor(&part.Node(), 0, red, green, blue), 1);
  EXPECT_EQ(std::tuple(red, green, blue), std::tuple(0.25f, 0.5f, 0.75f));
}

TEST(PartFacets, TheBodyOfAWeldBeadIsFoundThroughItsInstance) {
  Document document(IFxDocument::Assembly);
  RSeSegment *graphics = document.Graphics(), *model = document.Model();
  auto* root = RSe::New<AMxAssmNode>(graphics, RSe::New<RDxAssembly>(model));
  graphics->AddRoot(root);
  auto* bead = RSe::New<KWxWeldbeadNode>(graphics, RSe::New<RDxWeldbead>(model));
  const MIxBODY body = mix::make_box(document.Partition(), {1, 1, 1});
  auto* node = RSe::New<PMxBodyNode>(graphics, RSeRef<PMxPartNode>(), body);
  bead->AddChild(node);
  auto* instance =
      RSe::New<KWxWeldbeadInstanceNode>(graphics, RSe::New<RDxComponentInstance>(model), nullptr, OlGeMatrix3d());
  instance->SetInstancedNode(bead);
  // The bead already has the body, but nothing below the root leads to it yet. Only the instance
  // added next makes it reachable.
  EXPECT_EQ(Util::FindBodyNode(model, body, false), nullptr);
  root->AddChild(instance);
  EXPECT_EQ(Util::FindBodyNode(model, body, false), node);
}

}  // namespace
