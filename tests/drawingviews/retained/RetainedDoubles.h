/*
 * Doubles and a fixture for drawing views whose bodies live in a retained scene. RetainingSystem
 * hooks itself into two process-wide factories, so a view that asks for a retained node or a
 * bridge gets a recording one. These write short words into one shared CallLog, and tests compare
 * the resulting string, so the wording and the order of the notes are part of the contract. What
 * the doubles answer is set through their public fields. RetainedViewTest adds a view to this and
 * prepares a retained node with a clean log.
 */
#pragma once

#include "host/graphics/values/ISpatialLODNode.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/retained/TGxDrawingConditions.h"
#include "host/scene/retained/TGxPreviewContext.h"
#include "host/scene/retained/TGxRenderDataUtil.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "host/scene/retained/TGxSyncRetainedNodeContext.h"
#include "tests/drawingviews/ViewFixture.h"
#include "tests/support/CallLog.h"

#include <set>
#include <string>
#include <typeindex>

// A graphics system that retains drawing views: it writes down what changes or draws something, and answers as it is
// told.

struct RecordingBridge : TGxSpatialDBBridge {
  CallLog& log;
  // What Request answers. Null, the default, means that the scene knows no place for the view.
  ISpatialDBBridgeNode* found = nullptr;
  // A copy of the last preview, empty until something has been highlighted; tests must not look
  // into it before that.
  std::optional<TGxPreviewContext> preview;

  explicit RecordingBridge(CallLog& log) : log(log) {}
  void BeginUpdate(RSeRef<TGxSceneNode>) override { log.Note("Begin"); }
  void EndUpdate(RSeRef<TGxSceneNode>) override { log.Note("End"); }
  void ForgetNode(RSeRef<TGxSceneNode>) override { log.Note("Forget"); }
  ISpatialDBBridgeNode* Request(std::int32_t, TGxScene2SpatialNodeParameter*) override { return found; }
  void DrawPreview(TGxPreviewContext& context) override { preview = context; }
};

struct RecordingRetainedNode : TGxRetainedSceneNode {
  CallLog& log;
  ISpatialDBBridgeNode place;
  ISpatialLODNode drawing;
  // The first field is the present answer of IsValid, the second the value that Realize will give
  // it. Setting both to false makes a node that cannot be brought into order.
  bool isValid = false, becomesValid = true, acceptsCached = true, holdsNestedView = false, isOpaque = true;
  std::set<std::type_index> staleUnder;  // classes of conditions
  std::int32_t modelBodies = 0, referenceBodies = 0;
  EClearType dropsOnSync = ClearsBodies;
  std::optional<TGxUpdateViewTransformParameter> pendingTurn, lastTurn;
  // What the node claims to have been drawn with last. While it is empty, GetCamera and
  // RenderParameters answer null, as for a node never drawn.
  std::optional<TGxRetainedRenderParameters> drawnWith;
  TGxOverrideCamera camera{0};
  TGxCompiledSceneNode* compiled = nullptr;
  TGxSpatialDBBridge* bridge = nullptr;

  explicit RecordingRetainedNode(CallLog& log) : log(log) {}

  bool Setup(TGxCompiledSceneNode* owner, TGxSpatialDBBridge* through) override {
    log.Note("Setup");
    compiled = owner, bridge = through;
    LinkedSpatialDBBridgeNode(&place);
    return true;
  }
  bool Realize(TGxCompiledSceneNode*, TGxSpatialDBBridge*, bool force, TGxRealizationContext*) override {
    log.Note(force ? "Force" : "Realize");
    // Realizing ends all staleness, even where the node does not become valid.
    staleUnder.clear();
    return isValid = becomesValid;
  }
  // The log word tells how a body came: AddCached for one with a cached node, AddShared when the
  // caller passes on a drawing from an earlier call, and Ref at the end for reference bodies. A
  // refused cached body is noted but not counted and leaves lodNode as it was, so the caller can
  // add it again in the ordinary way.
  bool Add(RSeRef<TGxSceneNode> cached, const OlGeMatrix3d&, const OlGeMatrix3d&, bool, bool isReference, RSeIDed*,
           ISpatialLODNode*& lodNode, bool) override {
    log.Note(std::string("Add") +
             (cached.HasTarget() ? "Cached"
              : lodNode          ? "Shared"
                                 : "") +
             (isReference ? "Ref" : ""));
    if (cached.HasTarget() && !acceptsCached) return false;
    ++(isReference ? referenceBodies : modelBodies);
    lodNode = &drawing;
    return true;
  }
  // The return value counts both kinds: with two model bodies and one reference it is 3, and
  // references is set to 1.
  std::int32_t GetBodyCount(std::int32_t& references) override { return (references = referenceBodies) + modelBodies; }
  void Clear(EClearType type, std::int32_t) override {
    log.Note(type == ClearsAll ? "ClearAll" : "Clear");
    // Both counts go to zero for each type of clearing; only the word in the log tells them apart.
    modelBodies = referenceBodies = 0;
  }
  EClearType Synchronize(TGxSyncRetainedNodeContext* view) override {
    // Notes the mode and the numbers of bodies in the view's lists, model bodies first, as in
    // Sync2(2,1). The node's own counts then go back through the context, so that the caller can
    // compare the two.
    log.Note("Sync" + std::to_string(view->mode) + (view->isDirty ? "Dirty" : "") + "(" +
             std::to_string(view->GetBodyCount(0)) + "," + std::to_string(view->GetBodyCount(1)) + ")");
    view->modelBodies = modelBodies, view->referenceBodies = referenceBodies;
    return dropsOnSync;
  }
  bool IsValid(const TGxDrawingCondition* condition) override {
    // A question about nested views is answered on the side, through the condition itself. Other
    // conditions, and null, get the plain answer.
    if (auto* nesting = dynamic_cast<const TGxDrawingNestedViewCheckingCondition*>(condition))
      nesting->isFound = holdsNestedView;
    return isValid;
  }
  // Compares the exact class of the condition, so an entry for a base class does not match a
  // derived one. A condition must be given, as typeid of a dereferenced null pointer throws.
  bool NeedsUpdate(const TGxDrawingCondition* condition) override { return staleUnder.contains(typeid(*condition)); }
  void DoImmediateEdit(std::int32_t edit, TGxUpdateViewTransformParameter* turn) override {
    log.Note("Edit" + std::to_string(edit) + (turn ? "Turn" : ""));
    if (turn) lastTurn = *turn;
  }
  bool GetPendingViewTransform(OlGeMatrix3d& before, OlGeMatrix3d& now) override {
    // Leaves both matrices alone when no turn is pending. Reading does not use the turn up.
    if (pendingTurn) before = pendingTurn->before, now = pendingTurn->now;
    return pendingTurn.has_value();
  }
  void AttributeChange(EAttrChangeOP, TGxRetainedNodeAttr::EAttrType, const TGxRetainedAttrParam*) override {
    log.Note("Attribute");
  }
  void SetOverrideCamera(TGxOverrideCamera& now) override {
    // Keeps the new camera and hands the former depth limits and box back through the argument, so
    // a caller that passes the same object again restores them.
    const TGxOverrideCamera before = std::exchange(camera, now);
    double nearZ, farZ;
    before.GetCameraNearFar(nearZ, farZ);
    now.SetCameraNearFar(nearZ, farZ);
    now.SetBox(before.GetBox());
  }
  GRxWorldCamera* GetCamera() override { return drawnWith ? &drawnWith->camera : nullptr; }
  TGxRetainedRenderParameters* RenderParameters() override { return drawnWith ? &*drawnWith : nullptr; }
  void Inquire(std::int32_t, TGxInquireOpacityParameter* question) override { question->isOpaque = isOpaque; }
  bool Render(TGxRetainedRenderContext*, bool, bool fromSpatialDB) override {
    return log.Note(fromSpatialDB ? "RenderPlaced" : "Render"), true;
  }
  bool Draw(TGxRetainedRenderContext*, std::int32_t mode, std::int32_t) override {
    return log.Note("Draw" + std::to_string(mode)), true;
  }
};

// A body from the cache, a unit cube.
struct RecordingCachedNode : TGxCachedGraphicsSceneNode {
  CallLog& log;
  ISpatialDBBridgeNode place;
  GRxWorldCamera camera;  // of the last draw

  explicit RecordingCachedNode(CallLog& log) : log(log) {}
  BBox BoundingBox(TGxSceneContext*) override { return {{}, {1, 1, 1}}; }
  ISpatialDBBridgeNode* GetSpatialDBBridgeNode() override { return &place; }
  void RenderDrawingNode(TGxGraphicsContext* graphics, RSeRef<DLxHLRViewNode> view, TGxSpatialDBBridge*,
                         const OlGeMatrix3d&, bool, bool, TGxCachedBrokenZoneItem*, const TGxAttributeStack*) override {
    log.Note(view.HasTarget() ? "DrawCachedInView" : "DrawCached");
    // Copied at the moment of drawing, because the target's camera may be another one by the time
    // a test looks.
    camera = graphics->GetDrawTarget()->GetCamera();
  }
};

// Stands before the documents, so that it outlives them.
struct RetainingSystem {
  CallLog log;
  RecordingBridge bridge{log};
  // Read when the member is built, which is before the constructor body replaces the hook.
  const decltype(TGxRenderDataUtil::s_bridgeOf) formerBridgeOf = TGxRenderDataUtil::s_bridgeOf;

  RetainingSystem() {
    TGxCompiledSceneNode::s_makeRetainedNode = [this] { return std::make_shared<RecordingRetainedNode>(log); };
    TGxRenderDataUtil::s_bridgeOf = [this](IFxDocument&) { return &bridge; };
  }
  ~RetainingSystem() {
    // The hooks capture this, so they must not outlive the object.
    TGxCompiledSceneNode::s_makeRetainedNode = nullptr;
    TGxRenderDataUtil::s_bridgeOf = formerBridgeOf;
  }
};

// The order of the bases matters: RetainingSystem is built first and destroyed last, so nodes that
// go down with the documents can still write to the log.
class RetainedViewTest : protected RetainingSystem, public ViewTest {
 protected:
  using Retained = TGxRetainedSceneNode;
  using Child3D = DLxHLRRasterNode3D;

  // Bound once, when the fixture is built. It must not be used after the view has ended its 3D
  // child.
  Child3D& child = *view.GetRasterNode3D().GetTarget();

  // Placed in the database, valid, and with nothing in the log.
  RecordingRetainedNode& Retain() {
    view.CreateRetainedGraphics(false);
    // The cast holds because s_makeRetainedNode makes no other class.
    auto& retained = static_cast<RecordingRetainedNode&>(*view.RetainedNode());
    retained.isValid = true;
    // Asked for now so that whatever this computes is over before the log is emptied.
    view.GetPersistentShadedModelBBox();
    log.Take();
    return retained;
  }
};
