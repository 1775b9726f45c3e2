/*
 * Draws meshes of bodies, features and clients into recording or software targets and checks the
 * primitives that come out: their colours, textures, roles, visibility and cuts. The tests on the
 * fixture start from its part with one cube, change a node or an attribute, take a frame from the
 * view and compare what it holds. CutIn sums a frame into cap area and outline length for the
 * slicing tests, and AddClientCube supplies meshes that have no model behind them.
 */
#include "app/mesh/Scanner.h"
#include "bodydl/analysis/TGxClientGraphicsTexturePrimAttr.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/modeler/meshes/MIxMeshData.h"
#include "host/platform/CWnd.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/nodes/TGxSpatialDLNode.h"
#include "host/scene/view/FWxColorScheme.h"
#include "modelnodes/mesh/KWxMeshDLNode.h"
#include "modelnodes/mesh/TGxMeshDLNode.h"
#include "tests/modelnodes/mesh/MeshFixture.h"
#include "tests/support/CachedEditTarget.h"
#include "tests/support/Colors.h"

namespace {

using Mesh = TGxDisplayListIndexedMesh;
using Role = PMxPartRoleAttr;

TEST_F(MeshTest, HasFacetColorsAndSharpEdgesUnlessColouredAsOneFeature) {
  part.SetColor(c_green);
  const GRxPrimitive drawn = Triangles();
  EXPECT_EQ(drawn.colors.size(), 12u);
  // Corners 6 to 11 are triangles 2 and 3, the top of the cube. Its points are shared with the
  // side faces, so a plain upward normal shows that nothing is averaged across a sharp edge.
  for (std::size_t corner = 6; corner < 12; ++corner)
    EXPECT_EQ(drawn.normals[drawn.indices[corner]], GRxVector3f(0, 0, 1));
  // Twelve edges of length 2 make 24; a diagonal on each of the six faces would add about 17.
  EXPECT_DOUBLE_EQ(LengthOf(view.Frame(GRxPrimitive::Lines).at(0)), 24);  // no diagonals
  EXPECT_TRUE(feature.HasDifferentFacetColor());

  // Coloured as one, the feature drops its facet colours, and as its own colour is empty the green
  // of the part shows.
  feature.SetColor({}, true);
  EXPECT_TRUE(Triangles().colors.empty());
  EXPECT_EQ(Triangles().state->material.GetColor(), c_green);

  // The attribute is edited in place, so each change is followed by Refresh. A path in it brings
  // the twelve facet colours back, and ShouldIgnore takes them away again.
  const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(part.Node());
  look->PersistentPath().LocalPath().Push(&part.Node());  // the colour of one occurrence
  Refresh();
  EXPECT_EQ(Triangles().colors.size(), 12u);
  look->SetAttrLevel(PMxPartDrawAttr::ShouldIgnore);
  Refresh();
  EXPECT_TRUE(Triangles().colors.empty());
}

TEST_F(MeshTest, DrawnByItselfItHasTheColourOfTheLastDrawUnderThatOfAHighlight) {
  part.SetColor(c_green);
  // Needed for its effect, not its result: without a highlight, the direct Draw below is expected
  // in the green that this frame left behind.
  Triangles();
  TGxPrimAttrCtx* attributes = view.context.GetPrimAttrCtx();
  TGxColorMaterialPrimAttr highlight(c_blue, 0);
  for (const bool isLit : {false, true}) {
    TGxPrimAttrCtx::Scope scope(*attributes, &view.target);
    if (isLit) scope.Apply(highlight);
    // Cleared after the highlight is applied, so that the one primitive counted below comes from
    // Draw.
    view.target.calls.clear();
    feature.Draw(&view.context, attributes, nullptr);
    std::vector<GRxPrimitive> drawn;
    for (const GRxCall& call : view.target.calls)
      drawn.insert(drawn.end(), call.primitives.begin(), call.primitives.end());
    ASSERT_EQ(drawn.size(), 1u);
    EXPECT_EQ(drawn[0].state->material.GetColor(), isLit ? c_blue : c_green);
  }
}

// Two triangles on four points: twice over, there are as many facets as points; thrice, more.
TEST(MeshColors, StayThoseOfFacetsWhateverTheNumberOfPoints) {
  // With two layers there are four colours, four triangles and four points, so counting cannot
  // tell the two bindings apart. All layers lie in the same place with the same colours, so it
  // does not matter which of them wins a pixel.
  for (const std::size_t layers : {1, 2, 3}) {
    std::vector<std::uint32_t> indices;
    std::vector<GRxColor> colors;
    for (std::size_t i = 0; i < layers; ++i) {
      indices.insert(indices.end(), {0, 1, 2, 0, 2, 3});
      colors.insert(colors.end(), {GRxColor(1, 0, 0, 1), c_green});
    }
    Mesh mesh;
    mesh.SetPoints(std::vector<GRxPoint3f>{{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}});
    mesh.SetIndices(indices);
    mesh.SetColors(colors);
    mesh.SetColorBinding(Mesh::PerFacet);
    GRxDisplay display({0, 0, 16, 16});
    GRxSoftwareTarget target(&display);
    TGxGraphicsContext view(&target);
    view.GetCamera().SetPositionTargetUpVector({0, 0, 5}, {}, {0, 1, 0});
    view.GetCamera().Fit(BBox({-1, -1, -1}, {1, 1, 1}), 1);
    target.SetCamera(view.GetCamera());
    target.EnableLighting(false);
    target.Clear(GRxBuffer::ColorAndDepth);
    mesh.Draw(&view, nullptr);
    // Rows of pixels run downwards while y points up. Pixel (10, 10) of 16 by 16 is therefore
    // right of and below the middle, in the first triangle, and (5, 5) is left of and above it, in
    // the second.
    EXPECT_EQ(target.GetPixel(10, 10), GRxColor(1, 0, 0, 1)) << layers;
    EXPECT_EQ(target.GetPixel(5, 5), c_green) << layers;
  }
}

TEST_F(MeshTest, TheFirstItemWithoutFacetColorsEndsThePass) {
  const auto add = [&](std::size_t colors) {
    auto* mesh = RSe::New<Mesh>(&cube, Mesh::MeshBodyTriangles);
    // Fifteen indices are five triangles, so five colours fit one to a facet and four do not.
    mesh->SetIndices(std::vector<std::uint32_t>(15));
    mesh->SetColors(std::vector<GRxColor>(colors));
    cube.Add(mesh, -1);
    return mesh;
  };
  const Mesh *fits = add(5), *odd = add(4), *later = add(5);
  Triangles();
  // Drawing itself switches the binding of an item whose colours match its triangles. The pass
  // stops at the item with four, so the third stays PerPoint although its count would fit.
  EXPECT_EQ(fits->GetColorBinding(), Mesh::PerFacet);
  EXPECT_EQ(odd->GetColorBinding(), Mesh::PerPoint);
  EXPECT_EQ(later->GetColorBinding(), Mesh::PerPoint);
}

TEST_F(MeshTest, BodiesAndClientMeshesFollowTheirRoleEachInTheirOwnWay) {
  part.SetColor(c_green);
  // The two percentages differ so that the table below can tell them apart: 0.3 comes from this
  // one, 0.2 from the next.
  preferences.SetInactiveComponentShadedOpqPercent(30);
  preferences.SetBackgroundOpaquePercentage(20);
  preferences.SetBackgroundDisplayStyle(0x200000, true);
  preferences.SetActiveDisplayStyle(0x100000, true);
  preferences.SetActiveAlternateEdgeColor({0, 0, 1, 1});
  auto* client = RSe::New<KWxMeshDLNode>(document.Graphics());
  for (const std::int32_t style : {Mesh::Triangles, Mesh::LineMesh}) {
    auto* mesh = RSe::New<Mesh>(client, style);
    mesh->SetPoints(CubeScan().points);
    mesh->SetIndices(std::vector<std::uint32_t>{0, 1, 2});
    client->GetDisplayList()->Add(mesh);
  }
  part.Node().AddChild(client);
  const auto role = PushAttr<Role>(part.Node());

  // The value 1 goes with the undimmed active role. In the background a body takes 0.3, the
  // setting for inactive components, but a client's mesh takes 0.2; when enabled but inactive, the
  // client's mesh is not dimmed at all. Role 7 is none of the three before it and falls back to
  // the default material and black lines.
  const struct {
    std::int32_t role;
    GRxColor faces;
    float ofBody, ofClient;
    GRxColor clientLines;
  } cases[] = {{Role::Active, c_green, 1, 1, {0, 0, 1, 1}},
               {Role::EnabledInactive, c_green, 0.3f, 1, CurrentScheme().GetEnabledInactiveComponentColor()},
               {Role::Background, CurrentScheme().GetBackgroundComponentColor(), 0.3f, 0.2f,
                CurrentScheme().GetBackgroundComponentColor()},
               {7, GRxMaterial().GetColor(), 1, 1, {0, 0, 0, 1}}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.role);
    role->SetRole(expected.role);
    Refresh();
    const std::vector<GRxPrimitive> shown = view.Frame();
    EXPECT_EQ(shown.size(), 4u);
    for (const GRxPrimitive& drawn : shown) {
      // The client's two meshes have three indices each, while the cube has 36 for its triangles
      // and more than three for its edges.
      const bool isClients = drawn.indices.size() <= 3;
      if (drawn.kind == GRxPrimitive::Triangles) {
        EXPECT_EQ(drawn.state->material.GetColor().green, expected.faces.green);
        EXPECT_FLOAT_EQ(drawn.state->material.GetTransparency(), isClients ? expected.ofClient : expected.ofBody);
      } else if (isClients) {
        EXPECT_EQ(drawn.state->color, expected.clientLines);
      }
    }
    // The colours of a role belong to the drawing and must not stay behind as attributes of the
    // client's own item.
    EXPECT_FALSE(client->GetDisplayList()->GetItem(0)->GetAttributes());
  }
  client->Destroy(false);
  // Role 7, still in force, left the body at 1, so the 0.6 can come from this attribute alone.
  PushAttr<KWxBodyTransparencyAttr>(cube, TGxAttributePriority(1), 0.6f);
  EXPECT_FLOAT_EQ(Triangles().state->material.GetTransparency(), 0.6f);
}

// The map of the mesh or that of its list, unless the mesh has another texture.
TEST_F(MeshTest, TheColorMapOfAClientIsAsOpaqueAsThePartButNotTintedByIt) {
  part.SetColor({0, 1, 0, 0.5f});
  // Makes the client's mesh the first one with triangles in a frame.
  cube.SetVisible(false, nullptr);
  auto* client = RSe::New<KWxMeshDLNode>(document.Graphics());
  part.Node().AddChild(client);
  const auto addMap = [&](TGxDisplayListItem& item) {
    const RSeRef<TGxClientGrColorMapper> map = RSe::New<TGxClientGrColorMapper>(document.Graphics());
    item.PushAttribute(RSe::New<TGxClientGraphicsTexturePrimAttr>(&item, map, 1));
  };
  const auto shown = [&] {
    Refresh();
    return Triangles().state->material;
  };
  auto* mesh = RSe::New<Mesh>(client);
  mesh->SetPoints(CubeScan().points);
  mesh->SetIndices(CubeScan().triangles);
  client->GetDisplayList()->Add(mesh);
  EXPECT_EQ(shown().GetColor().green, 1);
  EXPECT_EQ(shown().GetColor().red, 0);
  // Under a colour map the part's green is dropped but its opacity of 0.5 is kept, so the whole
  // material must equal a default one with that transparency.
  GRxMaterial neutral;
  neutral.SetTransparency(0.5f);
  addMap(*mesh);
  EXPECT_EQ(shown(), neutral);
  // Takes the map off the mesh, so that the next result has to come from the map of the list.
  mesh->SetAttributes(nullptr);
  addMap(*client->GetDisplayList().GetTarget());
  EXPECT_EQ(shown(), neutral);
  // The mesh's own texture goes before the map of its list, and the part tints it again, which
  // brings red back to 0.
  mesh->PushAttribute(RSe::New<TGxTexturePrimAttr>(mesh, 1));
  EXPECT_EQ(shown().GetColor().red, 0);
}

TEST_F(MeshTest, NodesOfListsNeedAContextAndAViewToDraw) {
  TGxRenderContext withoutView;
  const std::initializer_list<TGxDisplayListNode*> nodes = {
      &cube, RSe::New<KWxMeshDLNode>(document.Graphics()), RSe::New<TGxSpatialDLNode>(document.Graphics()),
      RSe::New<TGxCustomGraphicsGroupDLNode>(document.Graphics())};
  // Nothing is compared: the test passes if each node gets through a null context, one without a
  // view and a null selection.
  for (TGxDisplayListNode* node : nodes) {
    node->OnRender(nullptr, nullptr);
    node->OnRender(&withoutView, nullptr);
    node->OnSelect(nullptr, node->GetDisplayList().GetTarget(), nullptr);
  }
}

TEST_F(MeshTest, HidingTakesJustWhatIsBelow) {
  // The feature now has two bodies, its folder three, and a second folder holds the fourth. Hiding
  // the cube, the feature or the folder must leave 3, 2 or 1.
  folder.Add(feature, CubeScan());
  folder.Import(CubeScan());
  MeshFolder(document).Import(CubeScan());
  const auto shownWithout = [&](auto& node) {
    node.SetVisible(false, nullptr);
    EXPECT_FALSE(node.IsVisible());
    const std::size_t shown = view.Frame(GRxPrimitive::Triangles).size();
    node.SetVisible(true, nullptr);
    EXPECT_EQ(view.Frame(GRxPrimitive::Triangles).size(), 4u);
    return shown;
  };
  EXPECT_EQ(shownWithout(cube), 3u);
  EXPECT_EQ(shownWithout(feature), 2u);
  EXPECT_EQ(shownWithout(folder.Node()), 1u);
  // The same case without an attribute stack: visibility must not depend on having one.
  feature.SetAttributeStack(nullptr);
  EXPECT_EQ(shownWithout(feature), 2u);

  cube.SetVisible(false, nullptr);
  view.target.calls.clear();
  // Drawn directly and not by the view's walk, the folder must still leave out the hidden cube,
  // which is one of its three bodies.
  folder.Node().Draw(&view.context, view.context.GetPrimAttrCtx(), nullptr);
  EXPECT_EQ(view.target.Find("DrawIndexedMesh").size(), 2u);
}

TEST_F(MeshTest, OneListServesAllCamerasAndInstancesAndFollowsTheViewsStyles) {
  document.SceneRoot()->AddChild(
      RSe::New<TGxInstanceNode>(document.Graphics(), OlGeMatrix3d::translation({0.5, 0, 0}), &part.Node()));
  document.SceneRoot()->AddChild(
      RSe::New<TGxInstanceNode>(document.Graphics(), OlGeMatrix3d::translation({0, 0.5, 0}), &part.Node()));
  EXPECT_EQ(view.Frame(GRxPrimitive::Triangles).size(), 3u);
  EXPECT_EQ(view.target.Find("DrawMovedList").size(), 1u);
  view.context.GetCamera().SetPositionTargetUpVector({-9, -16, 11}, {1, 1, 1}, {0, 0, 1});
  view.context.GetCamera().Fit(view.walk.Bounds(), 2);
  // The part and its two instances give three sets of triangles and three of edges. The camera has
  // moved, yet nothing new may be recorded: the existing lists are replayed.
  EXPECT_EQ(view.Frame().size(), 6u);
  EXPECT_FALSE(view.HasRecorded());

  view.context.SetRenderStyle(TGxRenderStyle::Faces, false);
  EXPECT_TRUE(view.Frame(GRxPrimitive::Triangles).empty());
  EXPECT_EQ(view.Frame(GRxPrimitive::Lines).size(), 3u);
}

TEST_F(MeshTest, ATransientRealizationAloneHasSilhouettes) {
  view.context.SetRenderStyle(TGxRenderStyle::Silhouettes, true);
  view.target.SetCamera(view.context.GetCamera());
  cube.IgnoreEdge(true);
  PushAttr<Role>(cube, Role::Background);
  for (const bool isTransient : {true, false}) {
    TGxRenderContext render(&view.context);
    render.Push(&cube);
    TGxRealizationContext context(&render);
    context.IsTransient(isTransient);
    // The first call settles the level alone. It turns the action into Realize and records
    // nothing; drawing waits for the call that asks to populate.
    context.SetRealizeAction(TGxRealizationContext::EnsureLevel);
    view.target.calls.clear();
    cube.RealizeNode(&context);
    EXPECT_TRUE(context.GetRealizeAction() == TGxRealizationContext::Realize && context.GetActiveLOD() == 0);
    EXPECT_FALSE(view.HasRecorded());

    context.SetRealizeAction(TGxRealizationContext::EnsureAndPopulate);
    cube.RealizeNode(&context);
    // The additional line set holds the silhouettes. They depend on the direction of view, so they
    // would be wrong in a lasting list that is replayed for other cameras.
    EXPECT_EQ(view.target.Find("DrawLineSet").size(), isTransient ? 2u : 1u);
    EXPECT_EQ(context.IsLODNode(), !isTransient);
    EXPECT_EQ(context.ComponentRole(), Role::Background);
    EXPECT_EQ(context.DisplayMode(), TGxRealizationContext::DisplaysWithoutEdges);
  }
}

// --- Textures --------------------------------------------------------------------------------------------------------

TEST_F(MeshTest, TheFeaturesTextureStandsInPlaceOfThoseOfItems) {
  const int before = MeshTextureCount();
  TGxMeshGroupNode& group = folder.Node();
  // Paths that cannot be loaded give -1 and use up no number, as the first real picture still gets
  // 0. Each PictureFile is deleted at the end of its statement, so the picture has to be read
  // within the call.
  EXPECT_EQ(group.PushTextureImage(u""), -1);
  EXPECT_EQ(group.PushTextureImage(u"/nowhere/none.png"), -1);
  EXPECT_EQ(group.PushTextureImage(PictureFile(10).Path()), 0);
  EXPECT_EQ(group.PushTextureImage(PictureFile(20).Path()), 1);
  EXPECT_TRUE(!group.GetTextureImage(-1) && !group.GetTextureImage(2));

  cube.ClearDisplayList();
  // Image 0 exists, -1 is none and 5 lies beyond the two images, so the last two meshes are drawn
  // without a texture.
  for (const std::int32_t image : {0, -1, 5}) {
    auto* mesh = RSe::New<Mesh>(&cube, Mesh::MeshBodyTriangles);
    mesh->SetPoints(CubeScan().points);
    mesh->SetIndices(CubeScan().triangles);
    mesh->SetColors(CubeScan().colors);
    cube.Add(mesh, image);
  }
  const auto redsIn = [](RecordedView& shown) {
    std::vector<int> reds;
    for (const GRxPrimitive& drawn : shown.Frame(GRxPrimitive::Triangles)) reds.push_back(RedOfTexture(drawn));
    return reds;
  };
  // The braces list three values, whereas the parentheses make three copies of 20, the red of
  // image 1.
  const std::vector<int> ofItems{10, -1, -1}, ofFeature(3, 20);
  for (const std::int32_t image : {-1, 1, 1, -1}) {
    SCOPED_TRACE(image);
    feature.SetTextureImageId(image);
    // Saved after the change but before a frame shows it, so the loaded copy proves that the
    // number is stored without the help of drawing.
    Document savedBeforeItShows(document.Save());
    Refresh();
    EXPECT_EQ(redsIn(view), image < 0 ? ofItems : ofFeature);
    RecordedView viewOfLoaded(savedBeforeItShows);
    EXPECT_EQ(redsIn(viewOfLoaded), image < 0 ? ofItems : ofFeature);
  }
  // The documents loaded in the loop are gone by now and must have left no textures behind.
  EXPECT_EQ(MeshTextureCount(), before + 2);
  cube.Terminate();
  EXPECT_EQ(MeshTextureCount(), before);
}

TEST_F(MeshTest, ATextureOutlivesTheBodyThatRegisteredIt) {
  DeleteMeshes(feature);
  TGxMeshBodyNode& first = folder.Import(ScanSheet(2, 2, 0.1, 2), PictureFile(30).Path());
  Triangles();
  folder.Add(*first.GetParent().GetTarget(), ScanSheet(2, 2, 0.2, 2));
  Triangles();
  // Deletes the body whose import brought the picture. The second body belongs to the same feature
  // and still needs it.
  DeleteMeshes(first);
  Refresh();
  const GRxPrimitive drawn = Triangles();
  EXPECT_EQ(RedOfTexture(drawn), 30);
  // Two by two squares have three by three points, so index 8 is the last corner.
  EXPECT_EQ(drawn.texCoords[8], (GRxTexCoord2{1, 1}));
}

TEST_F(MeshTest, OnePictureServesEachMeshInItsOwnWay) {
  const PictureFile picture(35);
  for (const std::int32_t mode : {GRxImage::Clamped, GRxImage::Repeated}) {
    const TGxMeshBodyNode& sheet = folder.Import(ScanSheet(2, 2, 0.1, 2), picture.Path());
    // If both imports of the file shared one image, the second call would overwrite the mode of
    // the first and both meshes would read Repeated.
    folder.Node().GetTextureImage(sheet.GetParent()->GetTextureImageId())->SetCoordinateMode(mode, mode);
  }
  std::vector<std::int32_t> modes;
  for (const GRxPrimitive& drawn : view.Frame(GRxPrimitive::Triangles))
    if (drawn.state->texture) modes.push_back(drawn.state->texture->addressU);
  EXPECT_EQ(modes, (std::vector<std::int32_t>{GRxImage::Clamped, GRxImage::Repeated}));
}

// --- Cuts ------------------------------------------------------------------------------------------------------------

struct Cut {
  double caps = 0, outline = 0;
};
// Triangles without colours are taken for caps, so a mesh measured here needs a colour for each
// facet, or its own faces would be counted. Caps are drawn once for each side, told apart by their
// culling; the two areas must agree, and one of them is returned.
Cut CutIn(RecordedView& view) {
  Cut cut;
  double fromWithin = 0;
  // This frame is thrown away, so what is measured is a repeated drawing of an unchanged scene.
  view.Frame();
  for (const GRxPrimitive& drawn : view.Frame()) {
    if (drawn.kind == GRxPrimitive::Lines) cut.outline += LengthOf(drawn);
    else if (drawn.colors.empty())
      (drawn.state->faceCulling == GRxCulling::HidesFrontFaces ? fromWithin : cut.caps) += AreaOf(drawn);
  }
  EXPECT_EQ(fromWithin, cut.caps);
  return cut;
}

TEST_F(MeshTest, ACutShowsItsOutlineAndCapsWhatCloses) {
  const auto without = [](Scan scan, std::ptrdiff_t face) {
    // Index 999 lies beyond the points, so the face drops out while the count of triangles still
    // matches that of the colours.
    std::fill_n(scan.triangles.begin() + 6 * face, 6, 999);
    return scan;
  };
  const auto both = [](Scan scan, const Scan& other) {
    // Counts on a first scan of eight points, and on twelve triangles in each scan for the 24
    // colours.
    for (const std::uint32_t index : other.triangles) scan.triangles.push_back(index + 8);
    scan.points.insert(scan.points.end(), other.points.begin(), other.points.end());
    scan.colors.resize(24);
    return scan;
  };
  const auto insideOut = [](Scan scan) {
    // Swapping two corners reverses the winding and with it the side that a triangle faces.
    for (std::size_t i = 0; i < scan.triangles.size(); i += 3) std::swap(scan.triangles[i], scan.triangles[i + 1]);
    return scan;
  };
  const auto withOneTurned = [](Scan scan) {
    std::swap(scan.triangles[12], scan.triangles[13]);  // of the front
    return scan;
  };
  const auto withOneTwice = [](Scan scan) {
    // Repeats triangle 4 and adds a 13th colour for it; with twelve, the colours would no longer
    // match the triangles.
    for (std::size_t i = 12; i < 15; ++i) scan.triangles.push_back(scan.triangles[i]);
    scan.colors.resize(13);
    return scan;
  };
  Scan cracked = CubeScan(), bore = CubeScan(), withCollapsed = CubeScan();
  withCollapsed.triangles.insert(withCollapsed.triangles.end(), {1, 1, 1});
  withCollapsed.colors.resize(13);
  // Each corner gets a point of its own, so the front shares none with its neighbours. The gap of
  // 0.002 keeps area and length within the tolerance of 0.01.
  for (std::size_t i = 12; i < 18; ++i) {  // the front stands off
    GRxPoint3f point = cracked.points[cracked.triangles[i]];
    point.y -= 0.002f;
    cracked.triangles[i] = static_cast<std::uint32_t>(cracked.points.size());
    cracked.points.push_back(point);
  }
  // Halves the cube in x and y into a column from 0.5 to 1.5. Mirroring y alone reverses the
  // winding, so the walls face inwards like those of a hole.
  for (GRxPoint3f& point : bore.points) point = {0.5f + point.x / 2, 1.5f - point.y / 2, point.z};

  // At height 0.7 the cube gives area 4 and length 8. A bore takes 1 from the area and adds 4 to
  // the length, and a missing wall takes away 2, or 1 in the bore. An open contour gets no cap,
  // nor does the cube around an open bore, but a closed cube beside an open one keeps its cap. A
  // closed body turned inside out is still capped, while one that is also open at the top counts
  // as the wall of a hole.
  const struct {
    const char* name;
    Scan scan;
    double caps, outline;
  } cases[] = {{"closed", CubeScan(), 4, 8},
               {"open elsewhere", without(CubeScan(), 1), 4, 8},
               {"open at the cut", without(CubeScan(), 2), 0, 6},
               {"cracked", cracked, 4, 8},
               {"inside out", insideOut(withCollapsed), 4, 8},
               {"one triangle twice", withOneTwice(CubeScan()), 4, 8},
               {"one triangle inside out", withOneTurned(CubeScan()), 4, 8},
               {"all but one inside out", insideOut(withOneTurned(CubeScan())), 4, 8},
               {"with a bore, one triangle inside out", both(CubeScan(), withOneTurned(bore)), 3, 12},
               {"the wall of an open bore", insideOut(without(CubeScan(), 1)), 0, 8},
               {"one of two closes", both(CubeScan(), without(CubeScan(-3), 2)), 4, 14},
               {"with a bore", both(CubeScan(), bore), 3, 12},
               {"with an open bore", both(CubeScan(), without(bore, 2)), 0, 11}};
  CutAt(0.7);
  for (const auto& expected : cases) {
    // No Refresh follows: a new scan must reach the next frame by itself.
    ScanBodyOf(cube)->SetScan(expected.scan);
    const Cut cut = CutIn(view);
    EXPECT_NEAR(cut.caps, expected.caps, 0.01) << expected.name;
    EXPECT_NEAR(cut.outline, expected.outline, 0.01) << expected.name;
  }
}

TEST_F(MeshTest, WhoCutsItAndHow) {
  const auto section = CutAt(0.7);
  section->SetSlicingMode(TGxSceneSliceCapAttr::CutByEither);
  // This leaves x above 0.5 and z above 0.7, with caps of 1.5 by 2 and 1.3 by 2. The side where
  // they meet lies inside the body and is not outlined, hence 1.5 + 2 + 1.5 = 5 and 1.3 + 2 + 1.3
  // = 4.6.
  section->SetPlane(1, OlGePlane({0.5, 0, 0}, OlGeVector3d::kXAxis));
  EXPECT_NEAR(CutIn(view).caps, 1.5 * 2 + 1.3 * 2, 1e-4);
  EXPECT_NEAR(CutIn(view).outline, 5 + 4.6, 1e-4);
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);

  view.context.UsingGPUCapping(true);
  Refresh();
  EXPECT_EQ(CutIn(view).caps, 0);
  EXPECT_NEAR(CutIn(view).outline, 8, 1e-5);
  view.context.UsingGPUCapping(false);

  // The set of interfaces is shared by the whole process, so the service has to be put back before
  // other tests run.
  RSe::StaticInterfaceSet()->Remove(UTxGuidForIFxMeshUtil);
  EXPECT_EQ(view.Frame().size(), 1u);  // the sliced triangles alone
  RSe::StaticInterfaceSet()->Add(UTxGuidForIFxMeshUtil, &FWxMeshUtil::Get());

  cube.SetAllowSlicing(false);
  // A plane at height 5 would take the whole cube away, so two primitives prove that the ban on
  // slicing holds. The section's priority of 2000 then overrides the ban.
  section->SetPlane(0, OlGePlane({0, 0, 5}, OlGeVector3d::kZAxis));
  Refresh();
  EXPECT_EQ(view.Frame().size(), 2u);  // whole, with its edges
  section->SetPriority(2000);
  Refresh();
  EXPECT_TRUE(view.Frame().empty());
}

// --- Meshes without a model ------------------------------------------------------------------------------------------

KWxMeshDLNode& AddClientCube(TGxGroupNode& parent) {
  auto* node = RSe::New<KWxMeshDLNode>(&parent);
  auto* mesh = RSe::New<Mesh>(node);
  mesh->SetPoints(CubeScan().points);
  mesh->SetIndices(CubeScan().triangles);
  mesh->SetColors(CubeScan().colors);
  mesh->SetColorBinding(Mesh::PerFacet);
  node->GetDisplayList()->Add(mesh);
  parent.AddChild(node);
  return *node;
}

TEST_F(MeshTest, AClientsMeshIsCappedInThePartsColorAndShownInItsViewsOnly) {
  DeleteMeshes(folder.Node());
  part.SetColor(c_green);
  KWxMeshDLNode& client = AddClientCube(part.Node());
  // Moves the cube to between -2 and 0. Were the transform ignored, it would lie wholly above the
  // cut and have no cap.
  client.GetDisplayList()->SetTransform(OlGeMatrix3d::translation({0, 0, -2}));
  CutAt(-0.7);
  EXPECT_NEAR(CutIn(view).caps, 4, 1e-5);
  EXPECT_EQ(view.Frame().at(0).state->material.GetColor(), c_green);

  const HWND frame = AddWindow({0, 0, 9, 9});
  client.SetVisibleViews({frame});
  EXPECT_TRUE(view.Frame().empty());
  TGxRenderContext context(&view.context);
  context.Push(&part.Node());
  context.Push(&client);
  view.target.calls.clear();
  client.Render(&context);
  for (const GRxCall& call : view.target.calls) EXPECT_TRUE(call.primitives.empty()) << "drawn by itself";
}

TEST(MeshOfClient, InTheEditContextOnly) {
  Document assembly(IFxDocument::Assembly), component;
  assembly.Graphics()->AddRoot(RSe::New<TGxGroupNode>(assembly.Graphics()));
  Part part(component);
  AddClientCube(part.Node()).SetOnlyInEditContext(true);
  AddClientCube(*assembly.SceneRoot().GetTarget()).SetOnlyInEditContext(true);
  auto* instance = RSe::New<TGxInstanceNode>(assembly.Graphics(), OlGeMatrix3d(), &part.Node());
  assembly.SceneRoot()->AddChild(instance);
  const auto shownIn = [](Document& document) {
    RecordedView view(document);
    const std::size_t drawn = view.Frame().size();
    const OlGeVector3d away = OlGeVector3d(-10, 16, -11).normalize();
    TGxSelectionContextBase pick(&view.context);
    // Starts 20 back from the middle of the bounds and aims through it. Picking must find as many
    // meshes as were drawn.
    pick.PickPoint(view.walk.Bounds().Center() - away * 20);
    pick.PickDirection(away);
    view.walk.Select(&pick);
    EXPECT_EQ(pick.Hits().size(), drawn);
    return drawn;
  };
  EXPECT_EQ(shownIn(component), 1u);
  // The assembly shows its own mesh but not the part's, until the edit target names the path
  // through the instance.
  EXPECT_EQ(shownIn(assembly), 1u);
  TGxScenePath edited;
  edited.Push(instance);
  edited.Push(&part.Node());
  PushAttr<TGxEditTargetAttr>(*assembly.SceneRoot().GetTarget(), edited);
  EXPECT_EQ(shownIn(assembly), 2u);
  // The root keeps the attribute pushed above, yet an empty live path brings the count back to 1:
  // the cached target goes first.
  for (const TGxScenePath& live : {edited, TGxScenePath()}) {
    const CachedEditTarget cached(*assembly.SceneRoot().GetTarget(), live);
    EXPECT_EQ(RecordedView(assembly).Frame().size(), live.Empty() ? 1u : 2u);
  }
}

TEST(MeshDLNode, ShowsWhatIsSoundOfItsDataAndLeavesNothingBehind) {
  Document document;
  const std::size_t empty = document.Save().size();
  // Ten coordinates are three points and one number left over. Seven indices are a sound triangle,
  // one that names the absent point 3, and one index left over.
  auto* node =
      RSe::New<TGxMeshDLNode>(document.Graphics(), MIxMeshData({0, 0, 0, 3, 0, 0, 0, 4, 0, 7}, {0, 1, 2, 0, 1, 3, 2}));
  document.SceneRoot()->AddChild(node);
  node->SetColor(c_green);
  EXPECT_TRUE(node->BoundingBox(nullptr).IsEmpty());

  Document loaded(document.Save());
  for (Document* shown : {&document, &loaded}) {
    RecordedView view(*shown);
    EXPECT_EQ(view.walk.Bounds().max, OlGePoint3d(3, 4, 0));
    const std::vector<GRxPrimitive> drawn = view.Frame();
    ASSERT_EQ(drawn.size(), 2u);
    EXPECT_EQ(drawn[0].colors[0], c_green);
    // The unsound triangle keeps its place with six equal indices, so its edges have no length.
    EXPECT_EQ(std::vector(drawn[1].indices.begin(), drawn[1].indices.end()),
              (std::vector<std::uint32_t>{0, 1, 1, 2, 2, 0, 3, 3, 3, 3, 3, 3}));
  }
  node->Destroy(false);
  EXPECT_EQ(document.Save().size(), empty);
}

}  // namespace
