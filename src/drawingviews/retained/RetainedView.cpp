/*
 * Puts a view and its retained node into a temporary state from constructors and takes it back in
 * destructors, so the lifetime of a local object is the span of the state. The classes for
 * previews and pictures add a link between the retained node and a place in the spatial database
 * to the forced visibility of their base. As derived destructors run first, the node is unlinked
 * before the view's visibility is restored. The compile context instead brackets drawing with an
 * update of the bridge, and OnRender wraps the base class's drawing in one.
 */
#include "drawingviews/retained/RetainedView.h"

#include "drawingviews/retained/DLxHLRRasterNode3D.h"
#include "drawingviews/view/DLxHLRRasterNode.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxOccurrenceTree.h"
#include "host/utility/Held.h"

TGxSpatialDBBridge* BridgeOfScene(DLxHLRViewNode& view) {
  const FWxSceneDoc* document = SVxDocUtil::DocumentOf(&view);
  const TGxSceneNode* root = document ? document->SceneRoot().GetTarget() : nullptr;
  const TGxOccurrenceTree* tree = root ? root->GetOccurrenceTree().GetTarget() : nullptr;
  return tree ? tree->GetSpatialDBBridge() : nullptr;
}

// m_wasVisible reads m_view, so m_view has to stay declared first. When nothing is forced, m_view
// is null and the destructor leaves the visibility alone.
ForceRetainedRealization::ForceRetainedRealization(DLxHLRViewNode* view, bool force)
    : m_view(force ? view : nullptr), m_wasVisible(!m_view || m_view->IsVisible()) {
  if (m_view) m_view->SetVisibility(true);
}

ForceRetainedRealization::~ForceRetainedRealization() {
  if (m_view) m_view->SetVisibility(m_wasVisible);
}

// --- For a preview ---------------------------------------------------------------------------------------------------

ForceRetainedRealizationForPreview::ForceRetainedRealizationForPreview(DLxHLRViewNode* view, bool force,
                                                                       TGxRetainedSceneNode* retained,
                                                                       ISpatialDBBridgeNode* place, const BBox* box)
    : ForceRetainedRealization(view, force), m_retained(retained) {
  if (!retained) return;
  retained->LinkedSpatialDBBridgeNode(place);
  retained->SetFlag(TGxRetainedSceneNode::Preview, true);
  // Without a box m_before stays empty, and the destructor then leaves the override camera as it
  // is.
  if (!view || !box || box->IsEmpty()) return;

  // Only the depths use the padded box. Near takes the larger z and far the smaller: padded depths
  // from 0 to 10 give near 10 and far 0.
  const BBox padded = DLxHLRViewNode::PadBoundingBox(*box);
  // A reference into m_before, not a copy: the exchange below leaves the earlier camera there for
  // the destructor.
  TGxOverrideCamera& camera = m_before.emplace(TGxOverrideCamera::BoxAndDepths);
  camera.SetBox(box->TransformedBy(view->Matrix(nullptr)));
  camera.SetCameraNearFar(padded.max.z, padded.min.z);
  retained->SetOverrideCamera(camera);  // which hands back what held before
}

ForceRetainedRealizationForPreview::~ForceRetainedRealizationForPreview() {
  if (!m_retained) return;
  m_retained->LinkedSpatialDBBridgeNode(nullptr);
  m_retained->SetFlag(TGxRetainedSceneNode::Preview, false);
  if (m_before) m_retained->SetOverrideCamera(*m_before);
}

// --- For a picture ---------------------------------------------------------------------------------------------------

static bool IsPrinting(const TGxSceneContext& context) {
  return context.GraphicsContext() && context.GraphicsContext()->TestFlagAll(TGxGraphicsContext::Printing);
}

ForceRetainedRenderingForImageCache::ForceRetainedRenderingForImageCache(TGxSceneContext* context, DLxHLRViewNode* view,
                                                                         bool force)
    : ForceRetainedRealization(view, true) {
  // The base has made the view visible by now, even if this returns. Here `force` only replaces
  // the condition that the context is printing.
  if (!context || !view || !(force || IsPrinting(*context)) || view->GetRealizationContext()) return;
  // RealizeNow dereferences the raster node without a check, so it must exist first.
  if (!view->GetRasterNode3D().HasTarget()) view->InitializeTransientData();
  ISpatialDBBridgeNode* place = FindPlace(*view);
  if (!place) place = RealizeNow(*view, *context);
  if (m_retained && place) m_retained->LinkedSpatialDBBridgeNode(place);
}

ForceRetainedRenderingForImageCache::~ForceRetainedRenderingForImageCache() {
  if (m_retained) m_retained->LinkedSpatialDBBridgeNode(nullptr);
}

// Sets m_retained only once the bridge has named a place; otherwise it stays null for RealizeNow
// to fill.
ISpatialDBBridgeNode* ForceRetainedRenderingForImageCache::FindPlace(DLxHLRViewNode& view) {
  TGxSpatialDBBridge* bridge = BridgeOfScene(view);
  TGxScene2SpatialNodeParameter request(&view, nullptr);
  ISpatialDBBridgeNode* place = bridge ? bridge->Request(TGxSpatialDBBridge::SpatialNodeOf, &request) : nullptr;
  if (!place) return nullptr;
  view.CreateRetainedGraphics(true);
  m_retained = view.RetainedNode();
  return place;
}

ISpatialDBBridgeNode* ForceRetainedRenderingForImageCache::RealizeNow(DLxHLRViewNode& view, TGxSceneContext& context) {
  DLxHLRRasterNode3D& child = *view.GetRasterNode3D().GetTarget();
  // With zones, only printing counts, so `force` alone realizes nothing for such a view. Without
  // zones the child's own flag decides.
  const bool isWanted = DLxHLRViewNode::c_pExtra->HasZones(view) ? IsPrinting(context) : child.EnableRetainedNode();
  if (!isWanted) return nullptr;

  TGxRenderContext render(context.GraphicsContext());
  render.GetStatistics()->flags |= TGxRenderStatistics::HostOnly;
  render.Path(context.Path());
  // Matters for a view with zones, whose flag may still be off here; without zones it was just
  // found to be on.
  const Held enabled(child.EnableRetainedNode(), true, [&](bool on) { child.EnableRetainedNode(on); });
  if (view.CreateRetainedGraphics(true) && view.RealizeRetainedGraphics(&render)) m_retained = view.RetainedNode();
  return m_retained ? m_retained->LinkedSpatialDBBridgeNode() : nullptr;
}

// --- For new content -------------------------------------------------------------------------------------------------

DLxHLRViewNodeCompileContext::DLxHLRViewNodeCompileContext(DLxHLRViewNode* view, TGxSpatialDBBridge* bridge)
    : m_view(view), m_bridge(view ? bridge : nullptr) {
  // A bridge is kept only together with a view, so past this point, and in the destructor when
  // m_bridge is set, m_view is not null.
  if (!InitializeSpatialDB()) return;
  m_view->ClearRetainedNode(TGxRetainedSceneNode::ClearsBodies, 0);
  m_bridge->BeginUpdate(m_view);
}

DLxHLRViewNodeCompileContext::~DLxHLRViewNodeCompileContext() {
  if (!m_bridge) return;
  // The node is declared ready only after the update has ended.
  m_bridge->EndUpdate(m_view);
  m_view->RetainedNodeReady(true);
}

bool DLxHLRViewNodeCompileContext::InitializeSpatialDB() {
  if (!m_bridge && m_view) m_bridge = m_view->GetSpatialDBBridge();
  return m_bridge;
}

void DLxHLRRasterNode::OnRender(CRTree& index, TGxDisplayList* list, TGxRenderContext* context,
                                TGxPrimAttrCtx* attributes) {
  // Needs its name: an unnamed temporary would end the update before anything is drawn.
  const DLxHLRViewNodeCompileContext compiling(m_parent.GetTarget(), nullptr);
  TGxSpatialDLNode::OnRender(index, list, context, attributes);
}
