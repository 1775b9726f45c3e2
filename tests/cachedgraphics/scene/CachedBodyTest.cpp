// The cached leaves of bodies: how they look and are closed beside live ones, and what they answer to each action.

#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/view/Canvas.h"
#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/System.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/part/ModelAttributes.h"
#include "tests/cachedgraphics/MetaFixture.h"
#include "tests/support/Colors.h"
#include "tests/support/Settings.h"

namespace {

using Realization = TGxRealizationContext;
using Section = TGxSceneSliceCapAttr;
using Style = TGxRenderStyle;
using View = TGxGraphicsContext;

// Flags hold a body's use in their lowest bit and its type from the next bit up, so the type is
// shifted by one. ReportRoleOpacityAndColor puts them together again in this way.
constexpr std::int32_t c_surface = FBx::Surface << 1;

// Hangs a section with two planes on the root, and the mode says how many of them cut. Plane 0
// keeps the side its normal points to: at y = 1 the part of the block above 1 stays, while at y =
// 9 the block, only 2 high, is gone altogether.
void Cut(TGxSceneNode& root, std::int32_t mode, double y = 1) {
  const auto section = PushAttr<Section>(root);
  section->SetSlicingMode(mode);
  section->SetPlane(0, OlGePlane({0, y, 0}, OlGeVector3d::kYAxis));
  section->SetPlane(1, OlGePlane({2, 0, 0}, -OlGeVector3d::kXAxis));
}

// A block of 3 by 2 by 1 below a root of its own, and below another its cached twin.
class Twins {
 public:
  enum EKind { Solid, Glass, Faded, WithRedFace, Surface, WithoutEdges, Mesh, MeshWithoutFront };

  // Builds the live body first, with whatever is peculiar to its kind, and only then takes the
  // shape of the cached leaf from it. Changes made to the live body after the shape is taken would
  // be missing from the twin.
  explicit Twins(EKind kind = Solid) {
    part.SetColor({0.9f, 0.6f, 0.2f, kind == Glass ? 0.4f : 1});
    const MIxBODY block = mix::make_box(document.Partition(), {3, 2, 1});
    if (kind == Mesh || kind == MeshWithoutFront) {
      Scan scan = ScanCasting(block, 0.5, 0);
      // Runs for MeshWithoutFront alone, since the kind is part of the loop's condition. Each step
      // of 3 indices is one triangle.
      for (std::size_t i = 0; kind == MeshWithoutFront && i < scan.triangles.size(); i += 3) {
        std::uint32_t* corner = &scan.triangles[i];
        // A triangle with its three corners below y = 0.1 belongs to the side that the views,
        // looking from y = -2, see first. Giving it the same corner twice leaves it without area,
        // while the number of indices stays as it was.
        if (std::all_of(corner, corner + 3, [&](std::uint32_t k) { return scan.points[k].y < 0.1f; }))
          corner[1] = corner[0];
      }
      live = &MeshFolder(document).Import(scan);
      leaf = New<KWxCachedGraphicsMeshBodyNode>(owner);
    } else {
      PMxBodyNode& node = part.Add(block);
      if (kind == Surface) node.SetType(FBx::Surface);
      // The fading is put on the body itself, not on a root, so it is there when the shape is
      // taken. The cached leaf is told its priority further down.
      if (kind == Faded) PushAttr<KWxBodyTransparencyAttr>(node, c_fadePriority, 0.4f);
      if (kind == WithRedFace) {
        // The display list is used at once and without a check, so the node has to be populated
        // before it is asked for.
        node.PopulateWhenNeeded();
        node.GetBodyDL()
            ->GetAttributes(mix::get_all_faces(block)[1], true)
            ->Push(RSe::New<TGxColorMaterialPrimAttr>(&node, c_red, 1));
      }
      if (kind == WithoutEdges) {
        node.PopulateWhenNeeded();
        // Edges leave only the display list; the block keeps them. Because this comes before the
        // shape is taken, both twins have to find their outline without edges.
        for (const MIxEDGE& edge : mix::get_all_edges(block)) node.GetBodyDL()->DeleteEdge(edge, false);
      }
      live = &node;
      leaf = New<PMxCachedGraphicsBodyNode>(owner);
    }
    TGxScenePath path;
    // Climbs from the body to the topmost parent, which gives the path leaf first. It is reversed
    // below because a path starts at the root.
    for (RSeRef<TGxSceneNode> node = live; node.HasTarget(); node = node->GetParent()) path.Push(node);
    path.Reverse();
    Canvas canvas(1);
    CanvasView view(canvas, 0, &part.Node());
    view.From({1, -2, 1});
    auto ofCache = std::make_shared<TGxCacheLeaf>(
        TGxCacheLeaf{.shape = TGxCacheShape::Take(path, view.Context()), .bodyFlags = kind == Surface ? c_surface : 0});
    // The leaf learns at which priority its body was faded, not how much. A fading from above can
    // then be weighed against it: the looks are compared once with an equal priority and once with
    // one higher.
    if (kind == Faded) ofCache->SetFaded(c_fadePriority);
    leaf->SetCacheLeaf(ofCache);
    owner->SetAttributes();
    owner->AddChild(leaf);
  }

  template <class T, class... A>
  T* New(A&&... arguments) {
    return RSe::New<T>(document.Graphics(), std::forward<A>(arguments)...);
  }

  // Cases push their own fading at this priority or at one more, so they follow when the number
  // changes.
  static constexpr std::int32_t c_fadePriority = 2;
  // The order of these members matters. The part is made from the document, and the nodes below
  // are made by New, which reaches into the document while the members are still being
  // initialised. Being first, the document is also destroyed last.
  Document document;
  Part part{document};
  // This and the leaf have no value until the constructor's body sets them, which both of its
  // branches do.
  TGxSceneNode* live;
  TGxCachedGraphicsSceneNode* leaf;
  KWxCachedGraphicsComponentNode* owner = New<KWxCachedGraphicsComponentNode>();
  // Both roots are turned by the same matrix. As it is not the identity, a twin that lost its
  // matrix would be drawn elsewhere, and a capper given none would fail the comparison with it.
  const OlGeMatrix3d place = OlGeMatrix3d::rotation(0.2, OlGeVector3d::kZAxis);
  TGxInstanceNode* liveRoot = New<TGxInstanceNode>(place, &part.Node());
  TGxInstanceNode* cachedRoot = New<TGxInstanceNode>(place, owner);
};

// Lays an opaque red style over what is below the root. The style is passed twice to the
// attribute, and the root is its parent for creation only.
void Recolor(TGxSceneNode& root) {
  const RSeRef<FWxRenderingStyle> red = RSe::New<FWxRenderingStyle>(&root, u"Red");
  red->SetRenderAttributes(GRxMaterial(GRxColor(0.9f, 0.1f, 0.1f, 1)));
  PushAttr<PMxPartDrawAttr>(root, red, red)->SetPriority(2);
}

class CachedBodyLooks : public SettingsTest {};

// For each case two fresh twins get the same change on their roots, are drawn with the same view
// and are compared pixel by pixel. The live picture is the measure, so no stored images are
// needed.
TEST_F(CachedBodyLooks, AreThoseOfTheLiveBody) {
  constexpr std::uint32_t c_shaded = Style::Faces | Style::Edges | Style::Shaded;
  const auto plain = [](TGxSceneNode&) {};
  const auto halved = [](TGxSceneNode& root) { Cut(root, Section::OnePlane); };
  const auto inactive = [](TGxSceneNode& root) {
    PushAttr<PMxPartRoleAttr>(root, PMxPartRoleAttr::Background)->SetPriority(2);
  };
  // The change is a function because it has to be applied twice, once to each root; an attribute
  // pushed on one root does not reach the other.
  const struct {
    const char* name;
    Twins::EKind kind;
    std::uint32_t styles;
    std::function<void(TGxSceneNode&)> change;
  } cases[] = {
      {"shaded", Twins::Solid, c_shaded, plain},
      {"wires", Twins::Solid, Style::Edges, plain},
      {"hidden lines", Twins::Solid, Style::Faces | Style::Edges | Style::HiddenLines, plain},
      {"the outline of a body without edges", Twins::WithoutEdges, Style::Faces | Style::Edges, plain},
      {"recoloured", Twins::Solid, c_shaded, Recolor},
      {"see-through", Twins::Solid, c_shaded, [](auto& root) { PushAttr<KWxBodyTransparencyAttr>(root, 1, 0.4f); }},
      {"see-through but for a face", Twins::WithRedFace, c_shaded,
       [](auto& root) { PushAttr<KWxBodyTransparencyAttr>(root, 1, 0.4f); }},
      {"faded twice", Twins::Faded, c_shaded,
       [](auto& root) { PushAttr<KWxBodyTransparencyAttr>(root, Twins::c_fadePriority, 0.8f); }},
      {"faded more firmly", Twins::Faded, c_shaded,
       [](auto& root) { PushAttr<KWxBodyTransparencyAttr>(root, Twins::c_fadePriority + 1, 0.8f); }},
      {"inactive", Twins::Solid, c_shaded, inactive},
      {"inactive glass", Twins::Glass, c_shaded, inactive},
      {"halved", Twins::Solid, c_shaded, halved},
      {"halved wires", Twins::Solid, Style::Edges, halved},
      {"halved lines", Twins::Solid, Style::Faces | Style::Edges, halved},
      {"halved recoloured", Twins::Solid, c_shaded, [&](auto& root) { Recolor(root), halved(root); }},
      {"halved see-through", Twins::Solid, c_shaded,
       [&](auto& root) { PushAttr<KWxBodyTransparencyAttr>(root, 1, 0.4f), halved(root); }},
      {"a quarter gone", Twins::Solid, c_shaded, [](auto& root) { Cut(root, Section::CutByBoth); }},
      {"a quarter left", Twins::Solid, c_shaded, [](auto& root) { Cut(root, Section::CutByEither); }},
      {"halved surface", Twins::Surface, c_shaded, halved},
      {"halved see-through surface", Twins::Surface, c_shaded,
       [&](auto& root) { PushAttr<KWxBodyTransparencyAttr>(root, 1, 0.4f), halved(root); }},
      {"mesh", Twins::Mesh, c_shaded, plain},
      {"mesh among hidden lines", Twins::Mesh, Style::Faces | Style::Edges | Style::HiddenLines, plain},
      {"mesh without edges among hidden lines", Twins::Mesh, Style::Faces | Style::HiddenLines, plain},
      {"inactive mesh", Twins::Mesh, c_shaded,
       [](auto& root) { PushAttr<PMxPartRoleAttr>(root, PMxPartRoleAttr::EnabledInactive)->SetPriority(2); }},
      {"halved mesh", Twins::Mesh, c_shaded, halved},
      {"a quarter of a mesh gone", Twins::Mesh, c_shaded, [](auto& root) { Cut(root, Section::CutByBoth); }},
      {"halved mesh from within", Twins::MeshWithoutFront, c_shaded,
       [](auto& root) {
         // The cut keeps what lies above y = 1, which would hide the missing front. Plane 0 is
         // therefore turned round to keep what lies below 1, and the view from y = -2 looks
         // through the open front at the inside of the mesh and the back of its cap.
         Cut(root, Section::OnePlane);
         FindAttr<Section>(root)->SetPlane(0, OlGePlane({0, 1, 0}, -OlGeVector3d::kYAxis));
       }},
  };
  for (const auto& c : cases) {
    Twins twins(c.kind);
    const auto picture = [&](TGxSceneNode& root) {
      c.change(root);
      Canvas canvas(1, 1, 160, 120);
      CanvasView view(canvas, 0, &root);
      // The three shaded bits are cleared before the wanted ones are set, so nothing the view
      // starts with is left over. For "wires" only the edges remain.
      view.Context().SetRenderStyle(c_shaded, false);
      view.Context().SetRenderStyle(c.styles, true);
      // Caps are made with the help of a mesh context; KeepTheirSourceMeshWhereTheViewWantsThat
      // shows that none come without it.
      view.Walk().SetMeshContext(RSe::Service<IFxMeshContext>(&root));
      // The box is given rather than taken from the scene, so both pictures have the same frame
      // and their pixels can be compared by index, even where a cut leaves less to see.
      view.From({1, -2, 1}, BBox({0, 0, 0}, {3, 2.5, 1})).Draw();
      return canvas.Target().Picture().colors;
    };
    const auto wanted = picture(*twins.liveRoot), shown = picture(*twins.cachedRoot);
    std::size_t other = 0;
    for (std::size_t i = 0; i < wanted.size(); ++i) {
      const auto differs = [&](int bit) {
        // Each channel is cut out as a byte and made an int before subtracting, because an
        // unsigned difference would wrap round below zero. A distance of 12 still passes: 100
        // against 112 is alike, 100 against 113 is not.
        return std::abs(int(wanted[i] >> bit & 255) - int(shown[i] >> bit & 255)) > 12;
      };
      // A pixel counts once, however many of its three channels differ. The top byte is not
      // compared.
      other += differs(0) || differs(8) || differs(16);
    }
    // Of 160 by 120 = 19200 pixels, 20 may differ, about one in a thousand. That leaves room for a
    // few pixels along edges but not for a missing face or cap.
    EXPECT_LE(other, 20u) << c.name;
  }
}

// --- Asked by hand ---------------------------------------------------------------------------------------------------

class CachedBodyActions : public SettingsTest {
 protected:
  struct Request {
    // Does by hand what a walk through the scene would do before it reaches the leaf. Attributes
    // have to be on the root by then if the path is to bring them along, so the tests cut and
    // colour first.
    Request(Twins& twins, std::uint8_t sectionState = 0) : twins(twins) {
      view.SectionState(sectionState);
      for (TGxSceneNode* node : std::initializer_list<TGxSceneNode*>{twins.cachedRoot, twins.owner, twins.leaf})
        render.Push(node);
      context.CapperContext()->OverrideMeshContext(&meshes);
      context.SetRealizeAction(Realization::Realize);
      // The qualified call goes to the base class and passes over the leaf's own RealizeNode, so
      // the actions under test are not run before Ask.
      twins.leaf->TGxSceneNode::RealizeNode(&context);
      // Marks where the list stands now. What the leaf adds later shows as a render list beyond
      // this mark.
      context.ModifyList(context.GetRenderList());
    }

    // Puts one action to the leaf and returns the context with the answer. Calls and report of an
    // earlier question are dropped first, so one request can be asked several times.
    Realization& Ask(Realization::ERealizeAction action) {
      target.calls.clear();
      context.ClearReport();
      // A leaf that shows no shape leaves both settings of the context as they were.
      if (const TGxCacheShape* shape = twins.leaf->ShownShape()) {
        context.SubNodeData(&shape->RenderItems());
        context.CurrentRetainedNode(&shape->RetainedNode());
      }
      // The action is question and answer in one: the leaf may overwrite it, and the tests read it
      // back afterwards. It must therefore be set anew for each question.
      context.SetRealizeAction(action);
      twins.leaf->RealizeNode(&context);
      return context;
    }

    // Gives the operation of each realization list applied since the last Ask, in order of the
    // calls. std::stoi reads the number at the start of the recorded arguments and throws if there
    // is none.
    std::vector<int> SlicingOperations() const {
      std::vector<int> operations;
      for (const GRxCall* call : target.Find("ApplyRealizationList")) operations.push_back(std::stoi(call->arguments));
      return operations;
    }

    // Stands in for the mesh service and hands out its own member, so a test can look up in the
    // same object which context a mesh was made with.
    struct Meshes : IFxNamedInterface<UTxGuidForIFxMeshContext, IFxMeshContext> {
      MIxBlendrixContext* GetBlendrixContext() override { return &contexts; }
      MIxBlendrixContext contexts;
    } meshes;
    Twins& twins;
    // Each of these holds a pointer to the one before it, from the display to the realization
    // context. They have to be declared in this order, which also destroys them from the last to
    // the first.
    GRxDisplay display{{0, 0, 100, 100}};
    GRxRecordingTarget target{&display};
    View view{&target};
    TGxRenderContext render{&view};
    Realization context{&render};
  };

  Twins twins;
  // The cast succeeds because twins of the default kind have a body leaf; for a mesh leaf there
  // would be nothing to refer to. It reads twins, which therefore comes first.
  PMxCachedGraphicsBodyNode& body = *RSe::Cast<PMxCachedGraphicsBodyNode>(twins.leaf);
};

TEST_F(CachedBodyActions, NeedARenderContext) {
  Twins mesh(Twins::Mesh);
  for (TGxSceneNode* leaf : {twins.leaf, mesh.leaf}) {
    // This context has no render context behind it. Both kinds of leaf have to give up by setting
    // the action to Nothing, instead of leaving MakeCaps standing.
    Realization context;
    context.SetRealizeAction(Realization::MakeCaps);
    leaf->RealizeNode(&context);
    EXPECT_EQ(context.GetRealizeAction(), Realization::Nothing);
  }
}

TEST_F(CachedBodyActions, AskForCapsOnlyWhileTheyAreDue) {
  // The request is a temporary and Ask returns a reference into it, so the answer has to be read
  // within the same statement.
  EXPECT_EQ(Request(twins).Ask(Realization::EnsureAndPopulate).GetRealizeAction(), Realization::Nothing);
  Cut(*twins.cachedRoot, Section::CutByBoth);
  Request request(twins);
  EXPECT_EQ(request.Ask(Realization::EnsureAndPopulate).GetRealizeAction(), Realization::MakeCaps);
  // The section is changed in place and the same request is asked again, so the leaf must look at
  // the mode each time and not remember that caps were due.
  FindAttr<Section>(*twins.cachedRoot)->SetSlicingMode(Section::Off);
  EXPECT_EQ(request.Ask(Realization::EnsureAndPopulate).GetRealizeAction(), Realization::Nothing);
}

TEST_F(CachedBodyActions, LeaveTheCapsToALiveBody) {
  Request request(twins);
  body.SetFullGfxNode(twins.live);
  body.SetUseFullGfxNode(true, false);
  // Set by hand so that its clearing can be seen. MakeCaps must leave it alone and CappingMaterial
  // must clear it, hence the order of the two questions.
  twins.live->SetAccessFlag(TGxSceneNode::CapperNeedsMatrix, true);
  EXPECT_EQ(request.Ask(Realization::MakeCaps).GetRealizeAction(), Realization::Nothing);
  EXPECT_TRUE(twins.live->IsAccessFlagOn(TGxSceneNode::CapperNeedsMatrix));
  request.Ask(Realization::CappingMaterial);
  EXPECT_FALSE(twins.live->IsAccessFlagOn(TGxSceneNode::CapperNeedsMatrix));
}

TEST_F(CachedBodyActions, LeaveALiveMeshWholeThatAllowsNoSlicing) {
  Twins mesh(Twins::Mesh);
  Cut(*mesh.cachedRoot, Section::OnePlane);
  mesh.leaf->SetFullGfxNode(mesh.live);
  mesh.leaf->SetUseFullGfxNode(true, false);
  Request request(mesh);
  // Both rounds share one view, and slicing is allowed first. The second round thus starts with
  // SlicingOn, and a state of 0 shows that the leaf switched it off rather than never touched it.
  for (const bool allows : {true, false}) {
    RSe::Cast<TGxMeshBodyNode>(mesh.live)->SetAllowSlicing(allows);
    TGxCompileContext context(&request.view);
    // Without this path the compile context would not know of the section, which hangs on the root
    // and not on the mesh.
    context.Path(request.render.Path());
    mesh.leaf->Compile(&context);
    EXPECT_EQ(request.view.SectionState(), allows ? +View::SlicingOn : 0);
  }
}

TEST_F(CachedBodyActions, ReportRoleOpacityAndColor) {
  constexpr std::int32_t c_none = GRxChangeData::c_none;
  // Role, flags and attributes go in, the operations and opacity of the change data come out. Role
  // 1 alone gives opacity 0.5 by operation 3; with a body opacity of 0.25 it gives that value by
  // operation 9, not a product of the two.
  const struct {
    std::int32_t role, flags;
    bool fades, hasOpacity, hasColor;
    std::int32_t opacityOp;
    double opacity;
    std::int32_t colorOp;
  } cases[] = {
      {0, 0, false, false, false, c_none, 1, c_none},
      {1, 0, false, false, false, 3, 0.5, c_none},
      {2, 0, true, false, false, 3, 1, c_none},
      {1, 0, false, true, false, 9, 0.25, c_none},
      {0, 0x10, false, false, true, c_none, 1, 0},
      {0, c_surface | 1, false, false, false, c_none, 1, 0},
      {0, c_surface, false, false, false, c_none, 1, c_none},
  };
  preferences.EnableInactiveComponentShaded(true);
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    // Attributes stay on the root once pushed, so each case needs twins of its own.
    Twins own;
    PushAttr<PMxPartRoleAttr>(*own.cachedRoot, c.role);
    if (c.hasOpacity) PushAttr<KWxBodyTransparencyAttr>(*own.cachedRoot, 1, 0.25f);
    if (c.hasColor) Recolor(*own.cachedRoot);
    Request request(own);
    request.view.EnableFeature(View::FadesInactiveParts, c.fades);
    // The leaf takes its kind from these flags, and the last check reads it back. For 0x10 use and
    // type are 0 and IsMultiBody supplies 1 << 4; for c_surface | 1 the use is 1 and the type is
    // Surface.
    request.context.SceneNodeFlags(c.flags);
    const GRxChangeData& changes = request.Ask(Realization::CappingMaterial).GraphicsChangeData();
    EXPECT_EQ(request.context.ComponentRole(), c.role);
    EXPECT_EQ(changes.opacityOp, c.opacityOp);
    EXPECT_EQ(changes.opacity, c.opacity);
    EXPECT_EQ(changes.ColorOverrideOp, c.colorOp);
    EXPECT_EQ(request.context.CapperContext()->GetCapperMaterial(), changes.colors);
    auto& node = *RSe::Cast<PMxCachedGraphicsBodyNode>(own.leaf);
    EXPECT_EQ(node.GetUse() | node.GetType() << 1 | node.IsMultiBody() << 4, c.flags);
  }
}

TEST_F(CachedBodyActions, EndTheSlicingOfAListThatIsNoLongerCut) {
  Twins mesh(Twins::Mesh);
  for (Twins* asked : {&twins, &mesh})
    for (const std::uint8_t state : {0, +View::FirstCappingPass}) {
      Request request(*asked, state);
      // Nothing is cut here. Outside the passes both leaves apply operation 1 and ask for a
      // cleanup; in the first capping pass the mesh still does, but the body does nothing.
      const bool ends = asked == &mesh || !state;
      EXPECT_EQ(request.Ask(Realization::MakeCaps).NeedNodeCleanup(), ends);
      EXPECT_EQ(request.SlicingOperations(), ends ? std::vector{1} : std::vector<int>());
    }
}

TEST_F(CachedBodyActions, TellAGraphicsSystemHowToSliceTheList) {
  const struct {
    const char* name;
    // Runs after the request is built, as it changes the request's view, context or target. The
    // cut comes before both.
    std::function<void(Request&)> prepare;
    std::vector<int> operations;
    // The default goes through the middle of the block. At 9 nothing is left of it, so the only
    // operation is 4 and no caps follow.
    double planeAt = 1;
    // Also expected for "second draw" and "stencil", where the plane does meet the block.
    bool isInvisible = false;
  } cases[] = {
      {"solid", [](Request&) {}, {4, 8, 1}},
      {"surface", [](Request& r) { r.context.SceneNodeFlags(c_surface); }, {4, 1}},
      {"cut away", [](Request&) {}, {4}, 9, true},
      {"second draw", [](Request& r) { r.target.answers.secondDrawIn3QSlice = true; }, {4, 8, 6, 7}, 1, true},
      {"stencil", [](Request& r) { r.target.answers.stencilDrawIn1QSlice = true; }, {4, 5, 7}, 1, true},
      {"without cap faces",
       [](Request& r) {
         r.view.SectionState(View::CapperTakesMatrix);
         r.context.CappingMode(Realization::WithoutCapFaces);
       },
       {4, 1}},
      {"directly, in spite of the pass",
       [](Request& r) {
         r.view.SectionState(View::FirstCappingPass);
         r.context.CappingMode(Realization::CapsDirectly);
       },
       {4, 8, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Twins own;
    Cut(*own.cachedRoot, Section::OnePlane, c.planeAt);
    Request request(own);
    c.prepare(request);
    request.Ask(Realization::MakeCaps);
    EXPECT_EQ(request.SlicingOperations(), c.operations);
    EXPECT_EQ(request.context.InvisibleDueToSlicing(), c.isInvisible);
    EXPECT_GT(request.context.GetRenderList(), request.context.ModifyList());
    // The recorded target must end with the identity, or the matrix used for slicing would move
    // whatever is drawn next.
    EXPECT_EQ(request.target.GetModelingMatrix(), OlGeMatrix3d());
  }
}

TEST_F(CachedBodyActions, MixTheMaterialOfCapsFromTheListsOwn) {
  Cut(*twins.cachedRoot, Section::OnePlane);
  FindAttr<Section>(*twins.cachedRoot)->SetCapMaterial(GRxMaterial(GRxColor(0, 0, 1, 0.5f)));
  PushAttr<KWxBodyTransparencyAttr>(*twins.cachedRoot, 1, 0.25f);
  Request request(twins, View::CapperTakesMatrix);
  const TGxCapperContext& capper = *request.Ask(Realization::MakeCaps).CapperContext();
  // The cap's alpha of 0.5 is the weight of the mix with the body's own colour. Red is 0.5 * 0 +
  // 0.5 * 0.9 = 0.45, blue 0.5 * 1 + 0.5 * 0.2 = 0.6. The transparency is not mixed: it is the
  // 0.25 of the body's attribute.
  EXPECT_NEAR(capper.GetCapperMaterial().GetColor().red, 0.45, 1e-3);
  EXPECT_NEAR(capper.GetCapperMaterial().GetColor().blue, 0.6, 1e-3);
  EXPECT_EQ(capper.GetCapperMaterial().GetTransparency(), 0.25f);
  EXPECT_EQ(capper.ModelingMatrix(), twins.place);
}

TEST_F(CachedBodyActions, KeepTheirSourceMeshWhereTheViewWantsThat) {
  Cut(*twins.cachedRoot, Section::OnePlane);
  Request request(twins, View::SecondCappingPass | View::KeepsSourceMeshes);
  // Source meshes are filed under the address of the retained node, so the key holds only as long
  // as the leaf shows this shape.
  const auto key = reinterpret_cast<std::uintptr_t>(&body.ShownShape()->RetainedNode());
  const auto hasCaps = [&] {
    // Faces from an earlier question would count as caps of this one, so they are cleared before
    // asking.
    request.context.CapperContext()->TSCapperFaceConns.Clear();
    return !request.Ask(Realization::MakeCaps).CapperContext()->TSCapperFaceConns.Own().empty();
  };
  const auto sourceMesh = [&] {
    QMTxBlendrixBody* mesh = nullptr;
    body.CachedCGSourceMesh().FindSourceMesh(key, mesh);
    return mesh;
  };
  EXPECT_FALSE(hasCaps());  // nobody has asked for the mesh
  const BLxCGSourceMeshMap* empty = &body.CachedCGSourceMesh();
  // Clearing a map that is still empty must not replace it; the address stays the same.
  body.ClearCachedCGSourceMesh();
  EXPECT_EQ(&body.CachedCGSourceMesh(), empty);

  // This question is what asks for the source mesh. Only after it can MakeCaps find something to
  // cut.
  request.Ask(Realization::CappingMaterial);
  EXPECT_TRUE(hasCaps());
  // Ask sets this anew each time, so it is the leaf that has taken it back.
  EXPECT_EQ(request.context.SubNodeData(), nullptr);
  const QMTxBlendrixBody* first = sourceMesh();
  ASSERT_TRUE(first);
  // Six sides of two triangles each. The next question must find this very mesh again instead of
  // building another.
  EXPECT_EQ(first->GetTriangleCount(), 12);
  EXPECT_TRUE(hasCaps());
  EXPECT_EQ(sourceMesh(), first);
  EXPECT_EQ(first->GetContext(), request.meshes.contexts.GetMeshContextMap()->Find(GetCurrentThreadId()));

  body.ClearCachedCGSourceMesh();
  EXPECT_TRUE(body.CachedCGSourceMesh().IsEmpty());
  // Without KeepsSourceMeshes the caps are still made, but the mesh is not filed. The mesh was
  // asked for above, and clearing the map has not undone that.
  request.view.SectionState(View::SecondCappingPass);
  EXPECT_TRUE(hasCaps());
  EXPECT_FALSE(sourceMesh());
  request.context.CapperContext()->OverrideMeshContext(nullptr);
  EXPECT_FALSE(hasCaps());
}

TEST_F(CachedBodyActions, HideSurfacesAndWeldsWithTheirKind) {
  // Each attribute hides the one secondary type that has its number here: 1 for surfaces, 2 for
  // welds. Types 0 and 3 stay visible under both, and without a context there is no attribute to
  // hide anything.
  for (const std::int32_t hidden : {1, 2}) {
    Twins own;
    if (hidden == 1) PushAttr<KWxCnstrSurfaceVisAttribute>(*own.cachedRoot, false);
    else PushAttr<KWxGlobalWeldVisibilityAttribute>(*own.cachedRoot, false);
    Request request(own);
    for (const std::int32_t type : {0, 1, 2, 3}) {
      own.leaf->SetSecondaryNodeType(type);
      EXPECT_EQ(own.leaf->IsVisible(&request.render), type != hidden);
      EXPECT_TRUE(own.leaf->IsVisible(nullptr));
    }
  }
}

TEST_F(CachedBodyActions, NoteAnOverrideOfTheirLiveBodyWhenAskedForHints) {
  struct Override : AMxNodeOverrideAttribute {
    Override() : AMxNodeOverrideAttribute(nullptr) {}
    // Answers with the type of its base, so that it is taken for a node override where attributes
    // are told apart by their type id.
    const std::type_info& GetTypeId() const override { return typeid(AMxNodeOverrideAttribute); }
    const TGxScenePath* GetOccurrencePath() override { return &path; }
    TGxScenePath path;
  };
  struct Paths : IFxAssemblyUtil {
    // The comma hands over the path even when the result is false, so a caller can still use the
    // part that was found.
    bool GetLivePath(const TGxScenePath&, TGxScenePath& live) const override { return live = path, isWhole; }
    TGxScenePath path;
    bool isWhole = false;
  } paths;
  const meta::Offered offered(paths);
  const auto pathOf = [](std::initializer_list<TGxSceneNode*> nodes) {
    TGxScenePath path;
    for (TGxSceneNode* node : nodes) path.Push(node);
    return path;
  };
  const SmartPtr<Override> attribute = new Override;
  attribute->path = pathOf({twins.liveRoot, &twins.part.Node(), twins.live});
  twins.cachedRoot->AttachAttribute(attribute);

  // The live path is compared without its first node, the cached root. A whole path has to match
  // the override's path to its end; one that is not whole need only match as far as it goes, so
  // liveRoot alone is enough. An empty path notes nothing, nor does a match when hints are not
  // asked for.
  const struct {
    TGxScenePath live;
    bool isWhole, isAsked, isNoted;
  } cases[] = {
      {pathOf({twins.cachedRoot, twins.liveRoot, &twins.part.Node(), twins.live}), true, true, true},
      {pathOf({twins.cachedRoot, twins.liveRoot, &twins.part.Node(), twins.live}), true, false, false},
      {pathOf({twins.cachedRoot, twins.liveRoot, &twins.part.Node(), twins.owner}), true, true, false},
      {pathOf({twins.cachedRoot, twins.liveRoot}), false, true, true},
      {pathOf({twins.cachedRoot, twins.owner}), false, true, false},
      {{}, false, true, false},
  };
  for (const auto& c : cases) {
    paths.path = c.live, paths.isWhole = c.isWhole;
    Request request(twins);
    // A new compiled node for each case, so a flag noted by one does not show up in the next.
    TGxCompiledSceneNode compiled(&body, nullptr, {}, {});
    request.render.CompiledSceneNode(&compiled);
    request.render.GetStatistics()->flags = c.isAsked ? +TGxRenderStatistics::WantsDrawHints : 0;
    // The hints themselves are -1 whether or not an override was found; the finding is seen only
    // in the flags of the compiled node.
    EXPECT_EQ(body.GetDrawHints(&request.render), -1);
    EXPECT_EQ(*compiled.RecordFlags(), c.isNoted ? 4u : 0u) << &c - cases;
  }
}

}  // namespace
