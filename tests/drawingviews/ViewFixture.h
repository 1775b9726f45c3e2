/*
 * Lets tests of a drawing view answer its questions with plain values and read back what it drew.
 * A test fills the hooks, adds bodies and draws, and the graphics end in a target that records its
 * calls. Adding a body enters its node in the body hook's map under a new surrogate, which the
 * view receives in its place, so the hook can lead from a list back to the node. Drawing runs
 * between two snapshots of the graphics state that have to agree; its calls can then be read as
 * primitives or letters.
 */
#pragma once

#include "app/model/Document.h"
#include "app/model/Part.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "drawingviews/retained/DLxHLRRasterNode3D.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/DrawingObjects.h"
#include "host/framework/styles/FBxLayerStyle.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"
#include "tests/support/Colors.h"
#include "tests/support/Settings.h"

#include <functional>
#include <map>
#include <optional>

// A view's hook whose answers are plain data.
struct ViewAnswers : DLxHLRViewNode::Extra {
  // Left alone, these describe a visible raster view with nothing cached and no zones.
  bool isApplication = false, isRaster = true, isShaded = false, isDead = false, isCached = false, isShown = true;
  bool hasZones = false, isSeparate = false, drawsOwnLines = false, isOverlay = false, isDirty = false;
  EViewStyleEnumValue style = eHiddenLine;
  EViewReferenceDataState references = ReferenceDataAsModel;
  double cullMargin = 0, boxMargin = 0.5;
  RSeRef<FBxLayerStyle> visibleLayer, hiddenLayer, referenceLayer;
  RSeRef<TGxDisplayListItem> border;
  std::vector<RSeRef<TGxDisplayListItem>> edgeItems;
  // Without a value the view has no crop region; otherwise it holds the lower left corner, then
  // the upper right.
  std::optional<std::pair<OlGePoint2d, OlGePoint2d>> crop;
  std::int32_t rebuilds = 0, picks = 0, loads = 0;

  bool IsTessaly() const override { return isApplication; }
  bool IsRasterView(const DLxHLRViewNode&) override { return isRaster; }
  bool IsShaded(DLxHLRViewNode*) override { return isShaded; }
  bool HasDeadBodies(DLxHLRViewNode*) override { return isDead; }
  bool IsCached(DLxHLRViewNode*) override { return isCached; }
  // The count is at least 1 by then and so converts to true: the load succeeds.
  bool LoadCachedGraphics(DLxHLRViewNode*) override { return ++loads; }
  bool IsViewVisible(DLxHLRViewNode*) override { return isShown; }
  bool IsViewLabelVisible(DLxHLRViewNode*) override { return true; }
  bool HasZones(const DLxHLRViewNode&) override { return hasZones; }
  bool IsOverlay(DLxHLRViewNode*) override { return isOverlay; }
  bool IsRefAndNonRefTreatmentSeparate(DLxHLRViewNode*) override { return isSeparate; }
  bool IsNoAHLCompute(const DLxHLRViewNode&) override { return drawsOwnLines; }
  bool GetViewNodeDesignIntentDirty(const DLxHLRViewNode*) override { return isDirty; }
  EViewStyleEnumValue GetViewStyle(DLxHLRViewNode*) override { return style; }
  EViewReferenceDataState GetReferenceDataState(DLxHLRViewNode*) override { return references; }
  double GetReferenceDataCullPercent(const DLxHLRViewNode&) override { return cullMargin; }
  RSeRef<FBxLayerStyle> GetVisibleEdgeStyle(DLxHLRViewNode*) override { return visibleLayer; }
  RSeRef<FBxLayerStyle> GetHiddenEdgeStyle(DLxHLRViewNode*) override { return hiddenLayer; }
  RSeRef<FBxLayerStyle> GetReferenceBodyEdgeStyle(DLxHLRViewNode*) override { return referenceLayer; }
  RSeRef<TGxDisplayListItem> GetBorderDisplay(DLxHLRViewNode*) override { return border; }
  OlGeMatrix3d GetViewPlacementXform(DLxHLRViewNode* view) override { return view->Matrix(nullptr); }
  void Select(DLxHLRViewNode*, TGxSelectionContextBase*) override { ++picks; }
  void RebuildRetainedNode(DLxHLRViewNode*, bool, DLxHLRViewNode::EClearType, std::int32_t,
                           TGxCompiledSceneNode*) override {
    ++rebuilds;
  }
  void GetEdgeItems(DLxHLRViewNode*, DLxEdgeProxy*, std::vector<RSeRef<TGxDisplayListItem>>* items) override {
    *items = edgeItems;
  }
  // The corners stay untouched when there is no crop.
  bool GetCropRegionCorners(DLxHLRViewNode*, OlGePoint2d* lowerLeft, OlGePoint2d* upperRight) override {
    if (crop) std::tie(*lowerLeft, *upperRight) = *crop;
    return crop.has_value();
  }
  OlGeMatrix3d GetViewModelXform(DLxHLRViewNode* view, bool) override {
    return view->GetViewCamera().GetViewingMatrix();
  }
  // Only x and y are scaled and widened, while depth passes through. At scale 2, an x range of 0
  // to 4 becomes -0.5 to 8.5 with the default margin.
  BBox TransformModelBBoxInViewSpace(const DLxHLRViewNode& view, const BBox& box, bool, bool) override {
    const double scale = view.GetCachedScale();
    return {{box.min.x * scale - boxMargin, box.min.y * scale - boxMargin, box.min.z},
            {box.max.x * scale + boxMargin, box.max.y * scale + boxMargin, box.max.z}};
  }
};

// The same for body lists, which it knows by their surrogates.
struct BodyAnswers : DLxBodyDisplayList::Extra {
  struct Body {
    RSeRef<TGxSceneNode> node;
    std::int32_t kind = DLxViewEnums::KindNotAsked;
  };
  // Looking up a surrogate that was not added makes an entry without a node and of kind
  // KindNotAsked.
  std::map<RSeRef<DLxBodySurrogateRef>, Body> bodies;
  RSeRef<DLxHLRViewNode> view;
  SmartPtr<PMxPartDrawAttr> look;
  RSeRef<FWxRenderingStyle> shadedMaterial;
  DLxBodyDisplayList::BodyRecord record;  // its out-fields are answered, and its in-fields noted
  std::int32_t destroyed = 0, meshesWithoutEdges = 0;

  // The answers go into the caller's record first, and then the whole record is copied back. The
  // other way round, the caller's values would wipe out the answers. A null record asks for the
  // node alone.
  RSeRef<TGxSceneNode> GetTessellation(DLxBodyDisplayList* list, DLxBodyDisplayList::BodyRecord* asked) override {
    if (asked) {
      asked->m_pSource = record.m_pSource, asked->m_bodyHashCode = record.m_bodyHashCode;
      record = *asked;
    }
    return bodies[list->GetBodySurrogateRef()].node;
  }
  RSeRef<PMxBodyNode> GetPMxBodyNode(DLxBodyDisplayList* list, DLxBodyDisplayList::BodyRecord* asked) override {
    return RSeRef<PMxBodyNode>(GetTessellation(list, asked));
  }
  // An empty style means no; the number is left as the caller set it.
  bool GetShadedMaterial(DLxBodyDisplayList*, RSeRef<FWxRenderingStyle>& material, std::int32_t&) override {
    return (material = shadedMaterial).HasTarget();
  }
  // The body's own attribute goes before the part's. The node is dereferenced, so the body must be
  // in the map, and passing null keeps this lookup out of the record.
  SmartPtr<TGxAttribute> GetDrawAttribute(DLxBodyDisplayList* list, bool&) override {
    const SmartPtr<PMxPartDrawAttr> own = FindAttr<PMxPartDrawAttr>(*GetTessellation(list, nullptr).GetTarget());
    return own ? own : look;
  }
  SmartPtr<PMxPartDrawAttr> GetPartDrawAttr(DLxBodyDisplayList*) override { return look; }
  RSeRef<DLxHLRViewNode> GetHLRViewNode(DLxBodyDisplayList*) override { return view; }
  std::int32_t GetBodyKind(DLxBodyDisplayList* list) override { return bodies[list->GetBodySurrogateRef()].kind; }
  std::int32_t GetAttributeMode(DLxBodyDisplayList*) override { return LookOfPart; }
  bool ComputeListFlag(DLxBodyDisplayList*) override { return true; }
  void PopulateMeshEdges(RSeRef<TGxMeshBodyNode>) override { ++meshesWithoutEdges; }
  void OnDestroy(DLxBodyDisplayList*) override { ++destroyed; }
};

// Looks straight down on a sheet of 40 by 30, ten pixels a unit.
template <class Target>
struct SheetWindow {
  // The target needs the display and the graphics need the target, so these must stay in this
  // order.
  GRxDisplay display{{0, 0, 400, 300}};
  Target target{&display};
  TGxVisualStyle style;
  TGxGraphicsContext graphics{&target};

  SheetWindow() {
    style.SetHiddenLinePattern(0xF0F0);
    graphics.SetVisualStyle(&style);
    graphics.GetCamera().SetPositionTargetUpVector({0, 0, 1}, {}, {0, 1, 0});
    graphics.GetCamera().SetDepthLimits(100, -100);
    Show(0, 0);
  }
  // Moves over the sheet without zooming: after Show(5, 0), what stood in pixel column 200 stands
  // in 150.
  void Show(double left, double bottom) {
    graphics.GetCamera().SetFieldOfView(left, left + 40, bottom, bottom + 30);
    target.SetCamera(graphics.GetCamera());
  }
};

// A raster view from the front, at 2:1 in the middle of its sheet, so far without bodies: x of the model runs to the
// right from pixel 200, z up from pixel 150, twenty pixels a unit.
class ViewTest : public SettingsTest {
 protected:
  using View = DLxHLRViewNode;
  using Realization = TGxRealizationContext;

  // The hooks stand before the documents and so are destroyed after them, which leaves them there
  // to answer and to count while the documents come down.
  ViewAnswers hook;
  BodyAnswers bodyHook;
  Document model, drawing;
  Part part{model};
  View& view = *RSe::New<View>(drawing.Graphics(), RSe::New<DLxViewInstance>(drawing.Model()));

  SheetWindow<GRxRecordingTarget> window;
  GRxRecordingTarget& target = window.target;
  TGxGraphicsContext& graphics = window.graphics;
  TGxRenderContext render{&graphics};

  ViewTest() {
    drawing.SceneRoot()->AddChild(&view);
    view.SetTransform(OlGeMatrix3d::translation({20, 15, 0}));
    view.SetCachedCenter({20, 15});
    view.SetCachedScale(2);
    LookFrom({0, -10, 0});
    bodyHook.view = &view;
    bodyHook.look = FindAttr<PMxPartDrawAttr>(part.Node());
    // LetterOf tells the three layers apart by these colours.
    hook.visibleLayer = Layer(c_black, {GRxLineStyle::DrawingSolid, 3});
    hook.hiddenLayer = Layer(c_red, {GRxLineStyle::DrawingSolid, 2});
    hook.referenceLayer = Layer(c_green, {GRxLineStyle::DrawingSolid, 1});
    // DoRender is called directly, not by a walk from the scene root, so the view is pushed here.
    render.Push(&view);
  }
  ~ViewTest() override {
    // The hook outlives the model, so it would otherwise still hold the attribute after the part
    // is gone.
    bodyHook.look = nullptr;
    // These switches are static, and left on they would carry over into the next test.
    Realization::EnableFeature(Realization::RetainedSynchronisation, false);
    Realization::EnableFeature(Realization::SharedLevels, false);
  }

  // Up is the z axis, so the eye may not be straight above or below the origin.
  void LookFrom(const OlGePoint3d& eye) {
    GRxWorldCamera camera;
    camera.SetPositionTargetUpVector(eye, {}, {0, 0, 1});
    view.SetViewCamera(camera);
  }
  FBxLayerStyle* Layer(const GRxColor& color, const GRxLineStyle& style) {
    auto* layer = RSe::New<FBxLayerStyle>(drawing.Model(), WString(u"Layer"));
    layer->Color(color);
    layer->LineStyle(style);
    return layer;
  }

  DLxBodyDisplayList& Add(TGxSceneNode& node, const OlGeVector3d& place = {}, std::int32_t kind = 0) {
    auto* surrogate = RSe::New<DLxBodySurrogateRef>(drawing.Model());
    // Entered before AddBody, so that questions about the surrogate find a node even while it is
    // being added.
    bodyHook.bodies[surrogate] = {&node, kind};
    view.AddBody(surrogate, OlGeMatrix3d::translation(place), 7, kind, false, false, false);
    // Reference bodies go into a list of their own; the newest is at the back of either.
    return *(kind == DLxViewEnums::ReferenceBody ? view.GetReferenceBodyList() : view.GetFaceList()).back().GetTarget();
  }
  // From the origin to that corner.
  PMxBodyNode& Box(const OlGeVector3d& size = {4, 2, 3}, float opacity = 1) {
    // Only a see-through box gets a colour of its own, which is blue.
    const MIxBODY box = mix::make_box(model.Partition(), size);
    return opacity < 1 ? part.Add(box, GRxColor(0, 0, 1, opacity)) : part.Add(box);
  }

  // One of the view's own, from its centre to the right.
  RSeRef<TGxDisplayListItem> Line(double length, std::int32_t id = 1) {
    const RSeRef<TGxDisplayListItem> line =
        TGxDisplayListBuilder::GenItemLine(view.GetDisplayList(), {}, {length, 0, 0});
    line->SetId(static_cast<std::uint32_t>(id));
    return line;
  }

  // Draws the bodies, and sees to it that nothing is left behind.
  void DrawBodies(const OlGeMatrix3d& transform = {}, bool clip = false, const OlGePoint3d& corner1 = {},
                  const OlGePoint3d& corner2 = {}) {
    Balanced([&] {
      view.DoRender(&render, graphics.GetPrimAttrCtx(), true, transform, clip, corner1, corner2, true, false, -1);
    });
  }
  // Runs a drawing and checks that it put back the graphics state. Afterwards the recorded calls
  // are those of this drawing, followed by the one that the second snapshot makes.
  template <class Draw>
  void Balanced(Draw draw) {
    const auto state = [&] {
      // Being recorded itself, this call makes sure that there is a last one to read the push
      // depth from.
      target.SetDrawTo(GRxDrawTo::ColorAndDepth);
      const GRxCall& last = target.calls.back();
      // The tuple holds copies, so the first snapshot survives the clearing of the calls it was
      // read from.
      return std::tuple(graphics.RenderStyles(), graphics.Flags(), graphics.GetDrawTarget(), last.pushDepth,
                        graphics.GetCamera().GetProjectionMatrix(), target.GetCamera().GetViewingMatrix(),
                        target.GetViewport(), target.GetModelingMatrix(), graphics.GetOkToUseGiftWrapped());
    };
    const auto before = state();
    target.calls.clear();
    draw();
    EXPECT_TRUE(state() == before);
    EXPECT_TRUE(target.Find("unbalanced").empty());
    // The context is held by the class and not by a view, so a leftover would reach other
    // drawings.
    EXPECT_EQ(View::GetRealizationContext(), nullptr);
  }

  std::vector<GRxPrimitive> Drawn() const {
    std::vector<GRxPrimitive> drawn;
    for (const GRxCall& call : target.calls) drawn.insert(drawn.end(), call.primitives.begin(), call.primitives.end());
    return drawn;
  }
  // What was drawn, a letter for each run of alike primitives. Faces: F shaded, f only hiding, T see-through. Lines, in
  // capitals where they are before the faces: V black, H red, R green, B blue, O of another colour.
  // Buffers: C cleared, S saved, L restored.
  std::string Passes() const {
    const std::map<std::string, char> ofBuffers{{"Clear", 'C'}, {"Save", 'S'}, {"Restore", 'L'}};
    std::string passes;
    for (const GRxCall& call : target.calls) {
      if (ofBuffers.contains(call.operation)) passes += ofBuffers.at(call.operation);
      // A run goes on across calls until another letter comes between. Clearing, two shaded
      // triangles, three black lines and a red one drawn with Farther give CFVh.
      for (const GRxPrimitive& primitive : call.primitives)
        if (!passes.ends_with(LetterOf(primitive))) passes += LetterOf(primitive);
    }
    return passes;
  }
  static char LetterOf(const GRxPrimitive& primitive) {
    const GRxDrawState& state = *primitive.state;
    // Transparency is asked first, so a see-through face is T whichever buffers it is drawn to.
    if (primitive.kind == GRxPrimitive::Triangles)
      return state.isTransparent ? 'T' : primitive.view->drawTo == GRxDrawTo::ColorAndDepth ? 'F' : 'f';
    const GRxColor& color = state.material.GetColor();
    const char* letters = color == c_black                ? "Vv"
                          : color == c_red                ? "Hh"
                          : color == c_green              ? "Rr"
                          : color == GRxColor(0, 0, 1, 1) ? "Bb"
                                                          : "Oo";
    // The comparison yields 0 or 1, so small letters stand for lines that show only where they lie
    // farther than what is already drawn.
    return letters[state.depthFunction == GRxDepthFunction::Farther];
  }
};
