/*
 * Checks how T-spline bodies become display list entities, levels of detail, draw calls and pick
 * hits. The TSplines fixture owns a flat sheet, a list with its builder, and a view that draws
 * into a recording target. Tests set flags or weights, call Fill to add the body's entities, then
 * mostly Prepare to ensure and populate a level for the view, and read back entities or recorded
 * calls. Later tests build a TGxTSBodyDLNode, which fills a list of its own, and render it with
 * analysis styles, cuts or translucency.
 */
#include "tests/support/Settings.h"

#include "app/model/Document.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/tspline/TGxTSBodyDLNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/ModelObjects.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "host/utility/Held.h"

namespace {

using Type = TGxPrimitiveAttrType;

// A sheet of 3 by 2 cells over the plane z = 0, raised in the middle if wanted.
MIxBODY MakeSheet(const RSeRef<MIxPartition>& partition, double height) {
  // The sheet has 4 by 3 points, so 12 vertices, 6 faces and 17 edges: 9 along x and 8 along y.
  // Several tests rely on these counts and on the numbering by rows.
  std::vector<OlGePoint3d> points;
  std::vector<std::uint32_t> corners;
  for (std::uint32_t j = 0; j <= 2; ++j)
    for (std::uint32_t i = 0; i <= 3; ++i) {
      // Only the middle row is raised, which makes a ridge that runs along x and is bent along y.
      points.push_back({double(i), double(j), j == 1 ? height : 0});
      const std::uint32_t corner = 4 * j + i;
      // Points of the last column and row start no cell. Corners go round the cell: i = 1, j = 1
      // gives corner 5 and the quad 5, 6, 10, 9.
      if (i < 3 && j < 2) corners.insert(corners.end(), {corner, corner + 1, corner + 5, corner + 4});
    }
  return mix::make_quads(partition, points, corners);
}

class TSplines : public SettingsTest {
 protected:
  TSplines() { Look({1.5, 1, 0}); }

  void Look(const OlGePoint3d& at) {
    // The camera stands 10 above the point and looks straight down. The field is 8 by 6 units on a
    // display of 400 by 300, so one unit covers 50 pixels.
    view.GetCamera().SetPositionTargetUpVector(at + OlGeVector3d(0, 0, 10), at, OlGeVector3d::kYAxis);
    view.GetCamera().SetFieldOfView(-4, 4, -3, 3);
    view.GetCamera().SetDepthLimits(-1, -20);
    view.SetModelTolerance(0.02);
    // The recording target gets the same camera as the view, so both work with one projection.
    target.SetCamera(view.GetCamera());
  }

  TSxEDGE EdgeAt(const OlGePoint3d& middle) const {
    // Edges are told apart by the centre of their box. On the flat sheet the nearest two centres
    // are about 0.7 apart, so a distance of 0.1 cannot match two. An edge that is not found comes
    // back as a null TSxEDGE.
    for (const TSxEDGE& edge : body.get_all_edges())
      if (edge.get_entity_box(false, false).Center().distanceTo(middle) < 0.1) return edge;
    return {};
  }

  // Adds one call per face, edge and vertex of the current body. Tests that replace the body, flag
  // its edges or give weights do so before this call.
  void Fill() {
    for (const TSxFACE& face : body.get_all_faces()) list.AddFace(face, nullptr, 1, false);
    for (const TSxEDGE& edge : body.get_all_edges()) list.AddEdge(edge, nullptr, 2, false);
    for (const TSxVERTEX& vertex : body.get_all_vertices()) list.AddVertex(vertex, nullptr, 3, false);
  }
  // Ensures a level for the present view and then fills it, in that order because populating needs
  // the level's number. Tests compare the returned number to see whether a level was reused or
  // another one made.
  std::int32_t Prepare() {
    const std::int32_t level = builder.EnsureLevelOfDetail(&view);
    builder.PopulateLevelOfDetail(&view, level);
    EXPECT_TRUE(list.IsConsistent());
    return level;
  }

  // What a ray straight down finds.
  std::vector<TSxENTITY> PickAt(double x, double y) {
    // The ray starts at z = 10, above the sheet, and the aperture of 0.1 lets it hit edges and
    // vertices that are a little off. Hits are returned in the selector's order, as modeller
    // entities.
    TGxSelectionContextBase pick(&view);
    pick.PickPoint({x, y, 10});
    pick.Aperture(0.1);
    TGxDisplayListSelector selector;
    list.Select(&pick, &selector);
    std::vector<TSxENTITY> found;
    for (const TGxSelection& hit : selector.Hits())
      found.push_back(static_cast<TGxTSBodyDLEntity*>(hit.GetItem().GetTarget())->GetEntity());
    return found;
  }

  Document part;
  // The sheet is made in the partition of the document, so part has to be declared first. Likewise
  // list stands before builder, which is a reference to the builder that the list holds.
  TSxBODY body{MakeSheet(part.Partition(), 0)};
  GRxDisplay display{{0, 0, 400, 300}};
  GRxRecordingTarget target{&display};
  TGxGraphicsContext view{&target};
  TGxTSBodyDisplayList list;
  TGxTSBodyDLBuilder& builder = *list.GetBuilder();
};

TEST_F(TSplines, EdgesShowWhatTheyAre) {
  // The border edge and the one called both lie on y = 0, the rim of the sheet; the other four are
  // inside. A symmetry flag gives an edge a second entity: inside the sheet the first one is
  // hidden, on the rim it keeps the border colour.
  const TSxEDGE border = EdgeAt({0.5, 0, 0}), inner = EdgeAt({1, 0.5, 0}), crease = EdgeAt({2, 0.5, 0}),
                partial = EdgeAt({1, 1.5, 0}), symmetry = EdgeAt({1.5, 1, 0}), both = EdgeAt({2.5, 0, 0});
  mix::set_edge_flags(crease, TSxEDGE::Creased);
  mix::set_edge_flags(partial, TSxEDGE::PartlyCreased);
  mix::set_edge_flags(symmetry, TSxEDGE::OnSymmetryBorder);
  mix::set_edge_flags(both, TSxEDGE::OnSymmetryBorder);
  Fill();
  EXPECT_TRUE(list.IsConsistent());

  const FWxColorScheme& colors = CurrentScheme();
  const struct {
    TSxEDGE edge;
    std::vector<const GRxColor*> looks;  // of its entities; null: hidden or plain
    bool firstIsHidden;
  } cases[] = {
      {border, {&colors.GetTSplineEdgeColor()}, false},
      {inner, {nullptr}, false},
      {crease, {&colors.GetTSplineCreaseColor()}, false},
      {partial, {&colors.GetTSplinePartialCreaseColor()}, false},
      {symmetry, {nullptr, &colors.GetTSplineSymmetryEdgeColor()}, true},
      {both, {&colors.GetTSplineEdgeColor(), &colors.GetTSplineSymmetryEdgeColor()}, false},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    std::vector<TGxTSBodyDLEntity*> entities;
    builder.GetEntityMap()->Find(each.edge, entities);
    // Must stop the case on a mismatch, since the lines below index looks by entity and take the
    // front of the vector.
    ASSERT_EQ(entities.size(), each.looks.size());
    EXPECT_EQ(list.GetEntityItem(each.edge), entities.front());
    EXPECT_EQ(entities.front()->FindAttribute(Type::Visibility) != nullptr, each.firstIsHidden);
    for (std::size_t i = 0; i < entities.size(); ++i) {
      const auto look = entities[i]->FindAttribute(Type::ColorMaterial);
      ASSERT_EQ(look != nullptr, each.looks[i] != nullptr);
      // Colour and line style come as a pair: a marked entity has both and a plain one has
      // neither.
      EXPECT_EQ(look != nullptr, entities[i]->FindAttribute(Type::LineStyle) != nullptr);
      if (!look) continue;
      const GRxColor color = static_cast<TGxColorMaterialPrimAttr&>(*look).GetMaterial().GetColor();
      EXPECT_EQ(color.red, each.looks[i]->red);
      EXPECT_EQ(color.green, each.looks[i]->green);
    }
  }
}

TEST_F(TSplines, MarkedEdgesStandOutAtAnyZoom) {
  mix::set_edge_flags(EdgeAt({2, 0.5, 0}), TSxEDGE::Creased);
  mix::set_edge_flags(EdgeAt({1.5, 1, 0}), TSxEDGE::OnSymmetryBorder);
  Fill();
  list.DrawEdges(&view, view.GetPrimAttrCtx());
  // These count draw calls and not edges. Edges of one look share a call, so the 5 unmarked inner
  // edges make one plain call, and the 10 rim edges, the crease and the symmetry edge make three
  // wide ones.
  std::int32_t plain = 0, wide = 0;
  for (const GRxCall& call : target.calls) {
    if (call.primitives.empty()) continue;
    EXPECT_EQ(call.state->lineStyle.definition, 0) << "measured in pixels";
    ++(call.state->lineStyle.width >= 2 ? wide : plain);
  }
  EXPECT_EQ(plain, 1);
  EXPECT_EQ(wide, 3) << "border, crease, symmetry";
}

TEST_F(TSplines, AnEdgeOfTwoEntitiesHasOneLineThatEndsOnce) {
  const TSxEDGE symmetry = EdgeAt({1.5, 1, 0});
  mix::set_edge_flags(symmetry, TSxEDGE::OnSymmetryBorder);
  Fill();
  const std::int32_t level = Prepare();
  std::vector<TGxTSBodyDLEntity*> entities;
  builder.GetEntityMap()->Find(symmetry, entities);
  ASSERT_EQ(entities.size(), 2);
  // Both entities refer to the same line item, and the line itself leads back to the first entity.
  // The reference is kept to see below that invalidating the edge really deletes the item.
  const RSeRef<TGxDisplayListItem> line = entities[0]->ItemAt(level);
  ASSERT_TRUE(line.HasTarget());
  EXPECT_EQ(entities[1]->ItemAt(level), line.GetTarget());
  EXPECT_EQ(TGxTSBodyDLEntity::GetEntityItem(line.GetTarget()), entities[0]);

  builder.InvalidateEdge(symmetry);
  EXPECT_TRUE(line.IsTargetDeleted());
  // The level itself survives an invalidated edge; populating it again only makes the missing
  // line, and the second entity gets it too.
  EXPECT_EQ(Prepare(), level);
  EXPECT_NE(entities[1]->ItemAt(level), nullptr);

  // Once the whole level is gone, Prepare makes the shared line again, so that DeleteEdge has to
  // remove two entities with one item between them. The last Prepare checks that the list is still
  // consistent.
  builder.DeleteLevel(level);
  Prepare();
  list.DeleteEdge(symmetry);
  EXPECT_EQ(list.GetEntityItem(symmetry), nullptr);
  EXPECT_EQ(builder.GetUserData(symmetry), 0);
  Prepare();
}

TEST_F(TSplines, VerticesShowTheirWeights) {
  const std::vector<TSxVERTEX> vertices = body.get_all_vertices();
  // Only three of the twelve vertices get a weight. Weight 1 takes the heavy colour, 0 the light
  // one, and 0.5 the mean of both; the other nine vertices stay hidden.
  builder.SetVertexWeightVec({{vertices[0], 1}, {vertices[1], 0}, {vertices[2], 0.5}});
  Fill();
  const std::int32_t level = Prepare();
  const FWxColorScheme& colors = CurrentScheme();
  const float heavy = colors.GetTSplineWeightVertexColor().blue, light = colors.GetTSplineLightVertexColor().blue;
  const float expected[] = {heavy, light, (heavy + light) / 2};
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    const TGxTSBodyDLEntity& entity = *list.GetEntityItem(vertices[i]);
    // A cast to a reference throws if the item is not a point, so a wrong kind of item fails the
    // test at once.
    const auto& point = dynamic_cast<const TGxDisplayListPoint&>(*entity.ItemAt(level));
    EXPECT_EQ(point.GetPosition(), vertices[i].get_position(false));
    EXPECT_EQ(point.IsWeighted(), i < 3);
    EXPECT_EQ(entity.FindAttribute(Type::Visibility) == nullptr, i < 3);
    if (i >= 3) continue;
    const auto look = entity.FindAttribute(Type::ColorMaterial);
    EXPECT_NEAR(static_cast<TGxColorMaterialPrimAttr&>(*look).GetColor().blue, expected[i], 1e-6);
  }
}

TEST_F(TSplines, OneViewMakesOneLevel) {
  const MIxBODY ridge = MakeSheet(part.Partition(), 1);
  // The ridge replaces the flat sheet before Fill, because a bent surface needs more facets as the
  // tolerance shrinks.
  body = TSxBODY(ridge);
  Fill();
  const std::int32_t level = Prepare();
  EXPECT_TRUE(builder.IsLODComplete(level));
  const std::int32_t coarse = builder.NumberOfFacetsInLevel(level);
  const std::uint32_t count = builder.GetIncFacetCount(level);
  // With the view unchanged, a second Prepare must find the level complete: same number and same
  // facet count, so nothing was meshed twice.
  EXPECT_EQ(Prepare(), level);
  EXPECT_EQ(builder.GetIncFacetCount(level), count);

  // The tolerance falls from 0.02 to 0.0005, a fortieth. The first level is too coarse for that,
  // so another one is made with more than four times the facets.
  view.SetModelTolerance(0.0005);
  const std::int32_t finer = Prepare();
  EXPECT_NE(finer, level);
  EXPECT_GT(builder.NumberOfFacetsInLevel(finer), 4 * coarse);
  EXPECT_FALSE(builder.Levels().IsMustBeSaved(level));
}

TEST_F(TSplines, AFaceThatFailsLeavesTheRest) {
  const MIxBODY other = MakeSheet(part.Partition(), 1);
  const TSxFACE lost = TSxBODY(other).get_all_faces()[0];
  Fill();
  // The face is added while its body still exists. Deleting the body afterwards leaves an entity
  // whose face the modeller can no longer mesh.
  list.AddFace(lost, nullptr, 0, false);
  mix::delete_entity(other);

  const std::int32_t level = Prepare();
  // The failure marks the level as bogus, yet the lost face gets an empty mesh rather than none,
  // and the six good faces are meshed as usual.
  EXPECT_TRUE(builder.Levels().At(level)->isBogus);
  const auto* empty = dynamic_cast<TGxDisplayListMesh*>(list.GetEntityItem(lost)->ItemAt(level));
  EXPECT_TRUE(empty && empty->GetPoints().empty());
  for (const TSxFACE& face : body.get_all_faces())
    EXPECT_GT(static_cast<TGxDisplayListMesh*>(list.GetEntityItem(face)->ItemAt(level))->GetTriangleCount(), 0);
  EXPECT_EQ(Prepare(), level) << "another level would fail alike";

  list.DeleteFace(lost);
  EXPECT_EQ(list.GetEntityItem(lost), nullptr) << "also found when the modeller has forgotten it";
  EXPECT_TRUE(list.IsConsistent());
}

TEST_F(TSplines, PicksFindFacesEdgesAndVertices) {
  // Near an edge or vertex the ray may hit neighbouring entities as well, so those picks are
  // searched for the wanted one instead of compared as a whole.
  const auto has = [](const std::vector<TSxENTITY>& found, const TSxENTITY& wanted) {
    return std::find(found.begin(), found.end(), wanted) != found.end();
  };
  // Vertices without a weight are hidden by default, and the pick at (1, 1) needs vertex 5 to be
  // shown.
  builder.SetDisplayPoints(true);
  Fill();
  const std::vector<TSxFACE> faces = body.get_all_faces();
  // The middle of the first cell is 0.5 from its edges, well outside the aperture, so the face
  // must be the only hit. The point x = 5 further down is beyond the sheet, which ends at 3.
  EXPECT_EQ(PickAt(0.5, 0.5), std::vector<TSxENTITY>{faces[0]});
  EXPECT_TRUE(has(PickAt(1, 0.5), EdgeAt({1, 0.5, 0})));
  EXPECT_TRUE(has(PickAt(1, 1), body.get_all_vertices()[5]));
  EXPECT_TRUE(PickAt(5, 0.5).empty());

  TGxSelectionContextBase selection(&view);
  // The ray runs down at x = 1.5, through the second cell. It therefore misses faces[0], which
  // ends at x = 1, and meets faces[1] in the plane z = 0.
  TGxDLSelectionContext down(&selection, view.GetPrimAttrCtx(), {{1.5, 0.5, 10}, {1.5, 0.5, -10}}, {1.5, 0.5, 10}, 0.1);
  OlGePoint3d hit;
  EXPECT_FALSE(list.Qualify(faces[0], &down, hit));
  EXPECT_TRUE(list.Qualify(faces[1], &down, hit));
  EXPECT_LT(hit.distanceTo({1.5, 0.5, 0}), 1e-6);
}

TEST_F(TSplines, HandlersTreatTheMeshesOfTheirLevels) {
  struct : TGxTSBodyDLSpecialHandler {
    // The mesh arrives with its texture coordinates in channel 0 already made. The result is true
    // on each call, because the count is at least 1 after the increment.
    bool ProcessFaceMesh(TGxTSBodyDLEntity& entity, TGxDisplayListItem* item) override {
      const auto* mesh = dynamic_cast<TGxDisplayListMesh*>(item);
      EXPECT_TRUE(entity.IsFace() && mesh && mesh->GetTextureCoordinates(0));
      return ++count;
    }
    std::int32_t count = 0;
  } handler;
  // A slot that is out of range is refused with -1; an accepted one returns its own number.
  EXPECT_EQ(builder.SetSpecialHandler(8, &handler), -1);
  EXPECT_EQ(builder.SetSpecialHandler(-1, &handler), -1);
  EXPECT_EQ(builder.SetSpecialHandler(5, &handler), 5);
  EXPECT_EQ(builder.GetSpecialHandler(5), &handler);
  Fill();
  Prepare();
  EXPECT_EQ(handler.count, 0);
  // A handler in a slot does nothing by itself: it runs when the view's mask has the bit of that
  // slot, here 1 << 5. Hence no calls in the first Prepare and one for each of the 6 faces in this
  // one.
  view.SetSpecialHandlerMask(1 << 5);
  Prepare();
  EXPECT_EQ(handler.count, 6);

  const TSxFACE twice = body.get_all_faces()[0];
  // The same face now has two entities. Invalidating it by face drops the meshes of both, so the
  // handler runs twice more and reaches 8.
  list.AddFace(twice, nullptr, 0, false);
  builder.InvalidateFace(twice);
  Prepare();
  EXPECT_EQ(handler.count, 6 + 2) << "once for each of its entities";
}

TEST_F(TSplines, AnEnhancedLevelGetsEnhancedMeshes) {
  Fill();
  const std::int32_t level = builder.EnsureLevelOfDetail(&view);
  // The flag is set between ensuring and populating, because it decides which kind of mesh the
  // faces get when the level is filled.
  builder.GetLODs().At(level)->isEnhanced = true;
  EXPECT_EQ(Prepare(), level);
  EXPECT_TRUE(dynamic_cast<TGxDisplayListEnhancedMesh*>(list.GetEntityItem(body.get_all_faces()[0])->ItemAt(level)));
}

TEST_F(TSplines, BorrowedEntitiesMayEndWithoutAWord) {
  Fill();
  Prepare();
  std::vector<TGxTSBodyDLEntity*> lent;
  builder.GetDLEntities(0, lent);
  TGxTSBodyDisplayList borrower;
  // The borrower takes pointers to entities that the first list still owns. It gets no message
  // when one of them is deleted, so its lookups and drawing have to notice that by themselves.
  borrower.GetBuilder()->AddRemoteDLEntities(lent);
  const TSxFACE gone = body.get_all_faces()[0], kept = body.get_all_faces()[1];
  list.DeleteFace(gone);
  ASSERT_EQ(borrower.GetEntityItem(gone), nullptr);
  target.calls.clear();
  borrower.DrawFace(gone, &view, view.GetPrimAttrCtx());
  EXPECT_TRUE(target.Find("DrawIndexedMesh").empty());
  borrower.DrawFace(kept, &view, view.GetPrimAttrCtx());
  EXPECT_EQ(target.Find("DrawIndexedMesh").size(), 1);
  // Deleting from the borrower must end only the loan: a face already gone is accepted, and the
  // kept one still exists in the list that owns it.
  borrower.DeleteFace(gone);
  borrower.DeleteFace(kept);
  EXPECT_NE(list.GetEntityItem(kept), nullptr);
}

// --- The node --------------------------------------------------------------------------------------------------------

std::int32_t CountOf(TGxTSBodyDLNode& node) {
  // Counts faces, edges and vertices together, without asking for a level, and checks the list's
  // consistency on the way.
  std::vector<TGxTSBodyDLEntity*> entities;
  node.GetTSBodyDisplayList()->GetBuilder()->GetDLEntities(0, entities);
  EXPECT_TRUE(node.GetTSBodyDisplayList()->IsConsistent());
  return static_cast<std::int32_t>(entities.size());
}

TEST_F(TSplines, PreviewsMayShowTheBodyAsOneMesh) {
  constexpr std::int32_t c_all = 6 + 17 + 12;
  EXPECT_EQ(CountOf(*RSe::New<TGxTSBodyDLNode>(part.Graphics(), body, false, true, false,
                                               TGxTSBodyDLBuilder::VertexWeights())),
            c_all);
  // The same constructor arguments give 35 entities before this preference is set and a single one
  // afterwards, so the node reads it while it fills its list.
  preferences.FacetDegradeFactor(2);
  auto* whole =
      RSe::New<TGxTSBodyDLNode>(part.Graphics(), body, false, true, false, TGxTSBodyDLBuilder::VertexWeights());
  EXPECT_EQ(CountOf(*whole), 1);
  TGxTSBodyDLBuilder& shown = *whole->GetTSBodyDisplayList()->GetBuilder();
  const std::int32_t level = shown.EnsureLevelOfDetail(&view);
  shown.PopulateLevelOfDetail(level);
  // The single mesh still covers all 6 faces, at two triangles or more each.
  EXPECT_GE(shown.NumberOfFacetsInLevel(level), 12);
}

TEST_F(TSplines, ANodeFollowsTheBodyOfTheModel) {
  auto* model = RSe::New<RDxBody>(part.Model());
  model->SetBody(MIxBODY(body.GetEntity()));
  auto* node = RSe::New<TGxTSBodyDLNode>(part.Graphics(), model, false);
  EXPECT_EQ(CountOf(*node), 35);
  // A vertex with no entity would also read as not hidden, so the entity count is checked again
  // after the points are switched on: they were hidden before and not absent.
  const auto isHidden = [&] {
    const TGxTSBodyDLEntity* vertex = node->GetTSBodyDisplayList()->GetEntityItem(body.get_all_vertices()[5]);
    return vertex && vertex->FindAttribute(Type::Visibility);
  };
  EXPECT_TRUE(isHidden());
  node->SetDisplayPoints(true);
  EXPECT_FALSE(isHidden());
  EXPECT_EQ(CountOf(*node), 35);

  // The model loses its body first and the node is then told to rebuild. It must end with no
  // entities and an empty box instead of keeping the old shape.
  model->SetBody({});
  node->Invalidate(false, TGxSceneNode::Rebuild);
  EXPECT_EQ(CountOf(*node), 0);
  EXPECT_TRUE(node->BoundingBox(nullptr).IsEmpty());
}

// Fills its list in a way of its own.
class FirstFaceOnly : public TGxTSBodyDLNode {
 public:
  using TGxTSBodyDLNode::TGxTSBodyDLNode;

 protected:
  // One face brings its 4 edges along but no vertices, which gives the 1 + 4 entities counted
  // below. A base constructor cannot reach this override, as virtual calls made there stay in the
  // base class.
  void PopulateBodyDL(const TSxBODY& body) override { PopulateBodyDLFromFaces({body.get_all_faces()[0]}); }
};

TEST_F(TSplines, ADerivedNodeIsRebuiltFromNothingAndCountsAsItsBase) {
  auto* model = RSe::New<RDxBody>(part.Model());
  model->SetBody(MIxBODY(body.GetEntity()));
  FirstFaceOnly node(model, false);
  // Two rounds show that a rebuild clears the list first: if it only added, the second round would
  // count 10.
  for (std::int32_t round = 0; round < 2; ++round) {
    node.Invalidate(false, TGxSceneNode::Rebuild);
    EXPECT_EQ(CountOf(node), 1 + 4);
  }
  EXPECT_TRUE(node.GetTypeId() == typeid(TGxTSBodyDLNode));
}

TEST_F(TSplines, SomeActionsNeedNoView) {
  TGxTSBodyDLNode node(body, false, false, false, {});
  TGxRealizationContext context;
  // A level is set beforehand so that the query has something to overwrite. The node has no level
  // yet, and -1 says so.
  context.SetActiveLOD(3);
  context.SetRealizeAction(TGxRealizationContext::QueryLevel);
  node.RealizeNode(&context);
  EXPECT_EQ(context.GetActiveLOD(), -1);
}

TEST_F(TSplines, NothingHappensWithoutAContext) {
  TGxTSBodyDLNode node(body, false, false, false, {});
  TGxTSBodyDisplayList& shown = *node.GetTSBodyDisplayList();
  OlGePoint3d hit;
  node.Render(nullptr);
  node.RealizeNode(nullptr);
  shown.DrawFaces(nullptr, nullptr);
  EXPECT_FALSE(shown.DrawFace(body.get_all_faces()[0], nullptr, nullptr));
  EXPECT_FALSE(shown.Qualify(body.get_all_faces()[0], nullptr, hit));
  // None of the calls above may create a level, since without a context there is no view to make
  // it for.
  EXPECT_EQ(shown.GetBuilder()->GetLODs().GetNumLevels(), 0);
}

TEST_F(TSplines, ACutBodyKeepsTheColoursOfItsTwoSides) {
  // The switch is a static member, shared by all nodes, and has to be set before the node is
  // built.
  const Held backFaces(TGxTSBodyDLNode::bUseBackFaceMaterial, true);
  TGxTSBodyDLNode node(body, false, false, false, {});
  // The plane stands at x = 1.5, across the middle of the sheet, so the cut passes through the
  // body and leaves a part to draw.
  const OlGePlane plane({1.5, 0, 0}, OlGeVector3d::kXAxis);
  GRxSlicerCapper1Q1H3Q cut;
  cut.SetPlanes(GRxSlicerCapper::Half, {&plane, 1}, {});
  node.GetTSBodyDisplayList()->Draw(BodyDrawMask::Faces, &view, view.GetPrimAttrCtx(), &cut);
  std::vector<std::int32_t> cullings;
  for (const GRxCall& call : target.calls)
    if (!call.primitives.empty()) cullings.push_back(call.state->faceCulling);
  // The faces are drawn in two passes with different culling, one for each side, so each side can
  // have its own material even while a cutter is at work.
  EXPECT_EQ(cullings, (std::vector<std::int32_t>{1, 2}));

  TGxTSBodyDLNode restored(static_cast<const RSeStream*>(nullptr));
  restored.SetFaceColors();  // documents hold nothing of the body

  TGxTSBodyDLNode::bUseBackFaceMaterial = false;
  // Setting the colours again has to remove the two-pass attribute that the node got while the
  // switch was on.
  node.SetFaceColors();
  const SmartPtr<TGxPrimAttrStack> faces = node.GetTSBodyDisplayList()->GetAttributes(BodyGroup::Faces, true);
  EXPECT_FALSE(faces->Find(TGxPrimitiveAttrType::MultiPass)) << "one colour for both";
}

TEST_F(TSplines, TheOutlineOfACutIsNotBehindTheFaces) {
  Fill();
  const OlGePlane plane({1.5, 0, 0}, OlGeVector3d::kXAxis);
  GRxSlicerCapper1Q1H3Q cut;
  cut.SetPlanes(GRxSlicerCapper::Half, {&plane, 1}, {});
  list.Draw(BodyDrawMask::Faces | BodyDrawMask::SliceOutline, &view, view.GetPrimAttrCtx(), &cut);
  std::vector<std::int32_t> depths;
  for (const GRxCall& call : target.calls)
    if (!call.primitives.empty()) depths.push_back(call.state->depthPriority);
  // Faces and outline are drawn with the same depth priority, so neither is put behind the other.
  EXPECT_EQ(depths, (std::vector<std::int32_t>{3, 3}));
}

TEST_F(TSplines, SilhouettesAloneShowWhereTheSurfaceTurnsAway) {
  const TSxBODY ridge(MakeSheet(part.Partition(), 1));
  part.SceneRoot()->AddChild(
      RSe::New<TGxTSBodyDLNode>(part.Graphics(), ridge, false, false, false, TGxTSBodyDLBuilder::VertexWeights()));
  view.SetRenderStyle(TGxRenderStyle::SilhouettesOnly, true);
  const auto lines = [&](const OlGeVector3d& from) {
    // X serves as the up vector because it is square to both directions used here; y would be
    // almost parallel to the second one.
    view.GetCamera().SetPositionTargetUpVector(OlGePoint3d(1.5, 1, 0) + from, {1.5, 1, 0}, OlGeVector3d::kXAxis);
    target.calls.clear();
    // Only the camera differs between the two calls, so the scene is told to refresh its looks
    // before the next frame.
    part.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
    TGxSceneWalk(part.SceneRoot(), &view).Frame();
    EXPECT_TRUE(target.Find("DrawIndexedMesh").empty());
    return target.Find("DrawLineSet").size();
  };
  // From above, no part of the ridge is turned away, so there is no silhouette. Seen almost along
  // y, the far slope turns away behind the crest and lines appear.
  EXPECT_EQ(lines({0, 0, 10}), 0);
  EXPECT_GT(lines({0, 10, 1}), 0);
}

TEST_F(TSplines, CurvaturesColourTheBody) {
  const TSxBODY ridge(MakeSheet(part.Partition(), 1));  // straight one way, bent the other
  auto* node =
      RSe::New<TGxTSBodyDLNode>(part.Graphics(), ridge, false, false, false, TGxTSBodyDLBuilder::VertexWeights());
  part.SceneRoot()->AddChild(node);
  const RSeRef<TGxCurvatureAnalysisStyle> style = RSe::New<TGxCurvatureAnalysisStyle>(part.Graphics(), u"curvature");
  PushAttr<TGxAnalysisStyleAttribute>(*node, style, nullptr, TGxAnalysisSetup::Faces());
  TGxSceneWalk(part.SceneRoot(), &view).Frame();

  TGxTSBodyDLBuilder& shown = *node->GetTSBodyDisplayList()->GetBuilder();
  const std::int32_t level = shown.GetShownLevel();
  // The level remembers which handlers have treated its meshes, here just the one in the style's
  // slot.
  EXPECT_EQ(shown.GetSpecialHandlerMaskForLevel(level), 1 << style->GetSpecialHandlerSlot());
  const auto* mesh = dynamic_cast<TGxDisplayListMesh*>(shown.GetEntityItem(ridge.get_all_faces()[0])->ItemAt(level));
  const auto curvatures = mesh ? mesh->GetTextureCoordinates(TGxCurvatureAnalysisStyle::Principal) : std::nullopt;
  ASSERT_TRUE(curvatures && !curvatures->empty());
  float strongest = 0;
  for (const auto& [first, second] : *curvatures) {
    // Each point carries its two principal curvatures, the larger one first. The check after the
    // loop makes sure that they are not all near zero, since the ridge is bent along y.
    EXPECT_GE(first, second);
    strongest = std::max(strongest, first);
  }
  EXPECT_GT(strongest, 0.1f);
  // The node adds the style's bit for its own drawing only; if it stayed in the view, later bodies
  // would be treated by the handler too.
  EXPECT_EQ(view.GetSpecialHandlerMask(), 0);
}

TEST_F(TSplines, AnEditedBodyKeepsItsCurvaturesAndCanBePicked) {
  TGxCurvatureAnalysisStyle style(u"curvature");
  // With no node here to do it, the test itself puts the style's handler in its slot and sets the
  // matching bit in the view.
  builder.SetSpecialHandler(style.GetSpecialHandlerSlot(), style.GetTSplineSpecialHandler());
  view.SetSpecialHandlerMask(1 << style.GetSpecialHandlerSlot());
  Fill();
  Prepare();
  const std::vector<TSxFACE> faces = body.get_all_faces();
  // One face is removed and another loses its mesh. The pick must miss the first and still find
  // the second, although no Prepare came in between.
  list.DeleteFace(faces[0]);
  builder.InvalidateFace(faces[1]);
  EXPECT_TRUE(PickAt(0.5, 0.5).empty());
  EXPECT_EQ(PickAt(1.5, 0.5), std::vector<TSxENTITY>{faces[1]});

  // The coalesced list has an item for each level, and within it groups of meshes; the faces here
  // share the first group.
  TGxDisplayList* group = list.GetCoalescedFaceDL()->GetItem(Prepare())->AsList()->GetItem(0)->AsList();
  ASSERT_EQ(group->Size(), 1) << "the new mesh is merged with the old ones";
  const auto& merged = dynamic_cast<TGxDisplayListMesh&>(*group->GetItem(0).GetTarget());
  // The merged mesh keeps one id per remaining face, 5 in all. It also needs one curvature pair
  // per point, or the colours would belong to the wrong points.
  EXPECT_EQ(merged.GetIds().size(), faces.size() - 1);
  const auto curvatures = merged.GetTextureCoordinates(TGxCurvatureAnalysisStyle::Principal);
  EXPECT_TRUE(curvatures && curvatures->size() == merged.GetPoints().size());
}

TEST_F(TSplines, AStyleOfTheApplicationHasTheFacesDrawnAgain) {
  struct Magenta : TGxAnalysisStyle {
    using TGxAnalysisStyle::TGxAnalysisStyle;
    void OnApply(GRxDrawTarget* target) override { target->SetColor({1, 0, 1, 1}); }
  } own(u"own");
  TGxAnalysisStyle bare(u"bare");
  TGxCurvatureCombAnalysisStyle comb(u"comb");
  TGxCrossSectionAnalysisStyle sections(u"sections");
  // The number is how often the mesh is drawn. A style that overrides OnApply sets its own state
  // and so needs a second pass over the faces; the other three leave it at one.
  const std::pair<TGxAnalysisStyle*, std::size_t> cases[] = {{&own, 2}, {&bare, 1}, {&comb, 1}, {&sections, 1}};
  for (const auto& [style, draws] : cases) {
    // A new node for each case, so that the styles of earlier cases do not add passes.
    auto* node =
        RSe::New<TGxTSBodyDLNode>(part.Graphics(), body, false, false, false, TGxTSBodyDLBuilder::VertexWeights());
    PushAttr<TGxAnalysisStyleAttribute>(*node, style, nullptr, TGxAnalysisSetup::Faces());
    target.calls.clear();
    TGxRenderContext render(&view);
    render.Push(node);
    node->Render(&render);
    EXPECT_EQ(target.Find("DrawIndexedMesh").size(), draws) << ToUtf8(style->GetStyleName());
  }
}

TEST_F(TSplines, ALevelThatIsFilledBeforeItIsDrawnHasItsCurvatures) {
  auto* node =
      RSe::New<TGxTSBodyDLNode>(part.Graphics(), body, false, false, false, TGxTSBodyDLBuilder::VertexWeights());
  const RSeRef<TGxCurvatureAnalysisStyle> style = RSe::New<TGxCurvatureAnalysisStyle>(part.Graphics(), u"curvature");
  PushAttr<TGxAnalysisStyleAttribute>(*node, style, nullptr, TGxAnalysisSetup::Faces());
  TGxRenderContext render(&view);
  render.Push(node);
  TGxRealizationContext context(&render);
  // The level is ensured and filled through RealizeNode, with nothing drawn. The node has to take
  // its analysis style into account here as well, or the meshes would be made without curvatures.
  context.SetRealizeAction(TGxRealizationContext::EnsureAndPopulate);
  node->RealizeNode(&context);
  const TGxTSBodyDLEntity* face = node->GetTSBodyDisplayList()->GetEntityItem(body.get_all_faces()[0]);
  const auto* mesh = dynamic_cast<TGxDisplayListMesh*>(face->ItemAt(context.GetActiveLOD()));
  EXPECT_TRUE(mesh && mesh->GetTextureCoordinates(TGxCurvatureAnalysisStyle::Principal));
  EXPECT_EQ(view.GetSpecialHandlerMask(), 0);
}

TEST_F(TSplines, AnAnalysisTakesTheLevelThatThereIsAndGoesWithItsSetup) {
  constexpr FWxStyle::FWxStyleEditFlag c_noFlag{};
  auto* node =
      RSe::New<TGxTSBodyDLNode>(part.Graphics(), body, false, false, false, TGxTSBodyDLBuilder::VertexWeights());
  const auto meshesDrawn = [&] {
    target.calls.clear();
    TGxRenderContext render(&view);
    render.Push(node);
    node->Render(&render);
    return target.Find("DrawIndexedMesh").size();
  };
  // This first draw also makes the level that the analysis has to share later.
  EXPECT_EQ(meshesDrawn(), 1);

  const RSeRef<TGxAnalysisStyle> style = RSe::New<TGxDraftAnalysisStyle>(part.Graphics(), u"draft", c_noFlag, nullptr);
  const RSeRef<TGxAnalysisSetup> setup = RSe::New<TGxAnalysisSetup>(part.Graphics(), u"draft", c_noFlag, 1);
  style->SetMaxFacetLength(0.01);  // which the modeller cannot be told
  PushAttr<TGxAnalysisStyleAttribute>(*node, style, setup, TGxAnalysisSetup::Faces());
  // The body is drawn once as usual and once for the analysis. The number of levels stays at 1, so
  // the short facet length has not caused another meshing.
  EXPECT_EQ(meshesDrawn(), 2);
  EXPECT_EQ(node->GetTSBodyDisplayList()->GetBuilder()->GetLODs().GetNumLevels(), 1);

  // The style is still attached to the node; deleting its setup alone is enough to end the second
  // pass.
  setup->Delete();
  EXPECT_EQ(meshesDrawn(), 1);
}

TEST_F(TSplines, SeeThroughBodiesKeepTheirMaterials) {
  for (const bool hasBackFaces : {false, true}) {
    const Held backFaces(TGxTSBodyDLNode::bUseBackFaceMaterial, hasBackFaces);
    auto* node =
        RSe::New<TGxTSBodyDLNode>(part.Graphics(), body, false, false, false, TGxTSBodyDLBuilder::VertexWeights());
    node->SetFaceColors();  // again: nothing piles up
    const auto materials = [&] {
      // Gathers the face materials in either form: one from the plain stack, or one per pass when
      // there is a multi-pass attribute.
      const SmartPtr<TGxPrimAttrStack> faces = node->GetTSBodyDisplayList()->GetAttributes(BodyGroup::Faces, false);
      std::vector<SmartPtr<TGxPrimAttrStack>> stacks{faces};
      if (const auto passes = faces->Find(Type::MultiPass)) {
        const auto& multiPass = static_cast<const TGxMultiPassPrimAttr&>(*passes);
        stacks.clear();
        for (std::int32_t i = 0; i < multiPass.Size(); ++i) stacks.push_back(multiPass.At(i));
      }
      std::vector<GRxMaterial> found;
      for (const auto& stack : stacks)
        found.push_back(static_cast<TGxColorMaterialPrimAttr&>(*stack->Find(Type::ColorMaterial)).GetMaterial());
      return found;
    };
    const auto drawnOpacity = [&](float wanted) {
      node->SetTranslucent(wanted);
      target.calls.clear();
      TGxRenderContext render(&view);
      node->Render(&render);
      // The first recorded material tells what was really drawn. The value read here is 1 for an
      // opaque body, in spite of the name of the getter.
      return target.Find("SetMaterial").at(0)->state->material.GetTransparency();
    };
    const std::vector<GRxMaterial> opaque = materials();
    EXPECT_EQ(opaque.size(), hasBackFaces ? 2 : 1);
    EXPECT_EQ(drawnOpacity(1), 1);
    EXPECT_EQ(drawnOpacity(0.4f), 0.4f);
    // Translucency is applied while drawing. The stored materials must stay as they were, or going
    // back to opaque would not restore them.
    EXPECT_EQ(materials(), opaque);
  }
}

}  // namespace
