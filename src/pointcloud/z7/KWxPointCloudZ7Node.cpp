/*
 * Holds a cloud's stored settings and its shared engine object, and draws the cloud through it.
 * Render picks a normal or a selection pass; both go through DrawPass, which syncs the engine
 * object with the node, fills its attributes and hands them to the draw target. EngineWithScans
 * makes the engine object on first use and returns a shared pointer that callers hold while they
 * work. Making it, or freeing it in a bulletin, is recorded for undo unless the node is transient,
 * whereas FreePointCloudZ7Engine just drops it.
 */
#include "pointcloud/z7/KWxPointCloudZ7Node.h"

#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/CStringArray.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "pointcloud/z7/KWxVisiblePointVisitors.h"
#include "pointcloud/z7/TesPointCloudZ7EngineBulletins.h"

// What is stored of the node itself: the visibility choices and the two drawing limits. The engine
// object, the time stamp and the transient flag are not among the fields, so a restored node
// starts with a new stamp.
template <>
struct RSeRow<KWxPointCloudZ7Node> {
  using Node = KWxPointCloudZ7Node;
  using Parent = KWxPointCloudBaseNode;
  static constexpr UTxLiteralStr name = u"KWxPointCloudZ7Node";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&Node::m_regionVisibilities), RSeField(&Node::m_scanVisibilities),
                                     RSeField(&Node::m_lodReduction), RSeField(&Node::m_maxLoadedPoints)};
  static constexpr auto Load = &Node::Load;
  static constexpr auto LoadMigrate = &Node::LoadMigrate;  // version 0 stored none of them
  static constexpr auto PostRestore = &Node::InitializeRestored;
};
RSE_REGISTER(KWxPointCloudZ7Node)
KWTG_HOOK(KWxPointCloudZ7Node, c_pExtra)

namespace {

constexpr std::uint32_t c_defaultLODReduction = 10;
constexpr std::uint32_t c_defaultMaxLoadedPoints = 10'000'000;

// Lives on the stack of DrawPass for one draw call. It refers to the engine object without owning
// it, which holds because DrawPass keeps a shared pointer until the call returns.
class KWxPointCloudDrawParameters : public GRxPointCloudDrawParameters {
 public:
  KWxPointCloudDrawParameters(TesPointCloudZ7Engine& engine, bool isSelectionPass, TGxScenePath* path)
      : m_engine(engine), m_isSelectionPass(isSelectionPass), m_path(path) {}

  ALVQuery* GetQuery() override { return m_engine.Query(); }
  GRxPointCloud* GetPointCloud() override { return m_engine.Attributes(); }
  IQueryThreadObserver* GetQueryThreadObserver() override { return m_engine.Observer(); }
  GRxGeometryResource* GetGeometryResource() override { return m_engine.GeometryResource(); }
  bool IsSelectionPass() override { return m_isSelectionPass; }
  TGxScenePath* GetScenePath() override { return m_path; }

 private:
  TesPointCloudZ7Engine& m_engine;
  bool m_isSelectionPass;
  TGxScenePath* m_path;
};

// Null for a view on any other device, which is not drawn again.
HWND WindowOf(const TGxGraphicsContext* view) {
  return view && view->GetDisplay() ? view->GetDisplay()->GetWindow() : nullptr;
}

}  // namespace

KWxPointCloudZ7Node::KWxPointCloudZ7Node(RSeRef<KWxComponentNode> component, const WString& fileName)
    : PointCloudNode(component, fileName) {
  Init(true);
}

KWxPointCloudZ7Node::KWxPointCloudZ7Node(RSeRef<KWxComponentNode> component, RSeRef<RDxPointCloudHolder> holder)
    : PointCloudNode(component, holder) {
  MeetHolder();
  Init(false);
}

// Skips Init, so both drawing limits stay 0 until the stored fields or LoadMigrate fill them.
KWxPointCloudZ7Node::KWxPointCloudZ7Node(const RSeStream* stream) : PointCloudNode(stream) {}

KWxPointCloudZ7Node::~KWxPointCloudZ7Node() {
  // Gives up only this node's share; a caller that still holds the pointer keeps the engine object
  // alive.
  FreePointCloudZ7Engine();
  Terminate();
}

void KWxPointCloudZ7Node::Init(bool transient) {
  m_isTransient = transient;
  m_lodReduction = c_defaultLODReduction;
  m_maxLoadedPoints = c_defaultMaxLoadedPoints;
  // A transient node was built from a file name, so the steps for the holder and the default
  // visibilities are left out.
  if (transient) return ResetPlacement();
  Initialize(m_holder);
  InitDefaultRegionScanVisibility();
}

void KWxPointCloudZ7Node::AddToDump(CStringArray& lines) {
  TGxSceneNode::AddToDump(lines);
  lines.Add(u"KWxPointCloudZ7Node info");
  lines.Add(u"(still in design for z7 integration)");
}

void KWxPointCloudZ7Node::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- The engine object -----------------------------------------------------------------------------------------------

TesPointCloudZ7Engine* KWxPointCloudZ7Node::GetPointCloudZ7Engine() {
  if (m_engine) return m_engine.get();
  // Recorded while the pointer is still null, so that undo returns to a node without an engine
  // object.
  if (!m_isTransient) RSeTxnMgr::Keep(this, m_engine);
  m_engine = std::make_shared<TesPointCloudZ7Engine>(this);
  if (m_engine->Observer()) m_engine->Observer()->SetTransient(m_isTransient);
  if (!m_isTransient) new TesPointCloudZ7EngineCreateBulletin(m_engine);
  return m_engine.get();
}

KWxPointCloudZ7Node::Engine KWxPointCloudZ7Node::EngineWithScans() {
  return GetPointCloudZ7Engine()->HasScans() ? m_engine : nullptr;
}

void KWxPointCloudZ7Node::FreePointCloudZ7Engine() { m_engine.reset(); }

void KWxPointCloudZ7Node::FreePointCloudZ7EngineInBulletin() {
  if (!m_engine || m_isTransient) return;
  // The record and the bulletin both need the pointer as it was before the reset.
  RSeTxnMgr::Keep(this, m_engine);
  new TesPointCloudZ7EngineDeleteBulletin(m_engine);
  m_engine.reset();
}

// Undo brings back an older stamp, by which the engine object sees that it is out of date again.
void KWxPointCloudZ7Node::UpdateDataTimeStamp() {
  RSeTxnMgr::Keep(this, m_dataTimeStamp);
  m_dataTimeStamp = UTxGUID::New();
  // Works on a share of its own, in case the hook frees the member meanwhile. Where there is no
  // engine object none is made, so a new stamp alone does not open the data.
  if (const Engine engine = m_engine; engine && engine->HasScans()) engine->SyncWithNode();
}

void KWxPointCloudZ7Node::RealizeScanViews() {
  if (m_engine && m_engine->Query()) m_engine->Query()->RealizeViews();
}

// --- The data --------------------------------------------------------------------------------------------------------

const WString& KWxPointCloudZ7Node::SourceFileName(bool) {
  RefreshIfMissing();
  return m_sourceFileName;
}

// The argument has no effect, since SourceFileName does not read it.
bool KWxPointCloudZ7Node::IsIndividualScan() { return !LVProjectFile::IsProjectPath(SourceFileName(true)); }

bool KWxPointCloudZ7Node::IsOpened() { return GetPointCloudZ7Engine()->Data().isOpen(); }

bool KWxPointCloudZ7Node::isFutureFormat() {
  const std::int32_t code = GetPointCloudZ7Engine()->Data().getOpenCode();
  return code == OlOpenCode::NewerPoints || code == OlOpenCode::NewerProject;
}

// A lone scan is not reported here even when its file did not open. A project counts as missing
// both when it is not open and when it is open with invalid scans.
bool KWxPointCloudZ7Node::IsLVSMissing() {
  if (IsIndividualScan()) return false;
  const ILVData& data = GetPointCloudZ7Engine()->Data();
  return !data.isOpen() || data.hasInvalidScans();
}

// What is stored, printed or measured waits for the exact one.
BBox KWxPointCloudZ7Node::BoxOfPoints(const TGxSceneContext* asker) {
  const Engine engine = EngineWithScans();
  if (!engine) return {};
  // Only an asker whose view has a window gets the extents for windows; a null asker, as from
  // BBoxOfPointCloud, gets the exact ones.
  return asker && WindowOf(asker->GraphicsContext()) ? engine->ExtentsForWindows() : engine->Extents();
}

BBox KWxPointCloudZ7Node::BBoxOfPointCloud() {
  const BBox box = BoxOfPoints(nullptr);
  return box.IsEmpty() ? BBox({0, 0, 0}, {1, 1, 1}) : box;
}

double KWxPointCloudZ7Node::GetTotalPoints() {
  const Engine engine = EngineWithScans();
  if (!engine) return 0.0;
  // At least 1 where there are scans, because Density divides by it. The float rounds large
  // counts: 16777217 points come back as 16777216.
  return static_cast<float>(std::max<std::uint64_t>(engine->Data().getTotalPoints(), 1));
}

double KWxPointCloudZ7Node::GetUnitsToFeetConversionFactor() { return OlPointFile::c_metresToFeet; }

double KWxPointCloudZ7Node::Density() {
  const Engine engine = EngineWithScans();
  if (!engine) return 0.0;
  KWxVisiblePointCountVisitor visitor;
  // Without a handle no points are visited. With 250 visible points of 1000 the density is 0.25.
  if (void* handle = engine->Query()->GetPointCloudHandle()) engine->Query()->VisitVisiblePoints(handle, &visitor);
  return static_cast<float>(visitor.Count()) / GetTotalPoints();
}

std::uint32_t KWxPointCloudZ7Node::GetLastRenderedPointCount() {
  const KWxPointCloudAttributes* attributes = GetPointCloudZ7Engine()->Attributes();
  return attributes ? attributes->GetLastRenderedPointCount() : 0;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void KWxPointCloudZ7Node::Render(TGxRenderContext* context) {
  if (!context || !context->GraphicsContext()) return;
  GRxDrawTarget* target = context->GraphicsContext()->GetDrawTarget();
  // A named object, so that the pushed state lasts until Render returns and covers the whole pass.
  const GRxPushedState state(target, GRxState::ModelingMatrix);
  target->SetModelingMatrix(context->NetXform());
  const bool isSelected = IsSelectedAt(context->Path());
  // While a crop preview is set, a selected cloud is drawn in the normal pass too.
  if (IsWholeSelected() && isSelected && m_previewBox.IsEmpty()) RenderSelection(context);
  else RenderPointCloud(context);
}

void KWxPointCloudZ7Node::RenderPointCloud(TGxRenderContext* context) { DrawPass(*context, false); }

void KWxPointCloudZ7Node::RenderSelection(TGxRenderContext* context) {
  // GetStyle gives a reference into the attributes, so this ends the selection mode that DrawPass
  // left there. Null means that there was nothing to draw.
  if (const Engine engine = DrawPass(*context, true))
    engine->Attributes()->GetStyle().SetMode(GRxPointCloudStyle::Normal);
}

KWxPointCloudZ7Node::Engine KWxPointCloudZ7Node::DrawPass(TGxRenderContext& context, bool isSelectionPass) {
  using Style = GRxPointCloudStyle;
  const Engine engine = EngineWithScans();
  if (!engine) return nullptr;
  // Comes first, so that the extents and attributes used below belong to the node's present state.
  engine->SyncWithNode();
  const TGxGraphicsContext* view = context.GraphicsContext();
  // Noted before the draw call, so that points which arrive during it already find this window in
  // the list.
  engine->Observer()->SetWindow(WindowOf(view));
  // The local shared pointer keeps the engine object valid for the rest of the pass even if this
  // notification leads to its being freed.
  if (engine->TakeExtents()) NotifyBoxChanged();

  Style style;
  style.setPointSize(1, 4, 1);
  style.SetMode(isSelectionPass ? Style::Selection : Style::Normal);
  // The preview flag needs both a preview box that is not empty and a node that is not transient.
  style.SetFlags(Style::Always | (m_previewBox.IsEmpty() || m_isTransient ? 0u : Style::CropPreview) |
                 (IsIndividualScan() ? 0u : Style::ProjectFile));
  engine->Attributes()->SetStyle(style);
  engine->Attributes()->SetNavigationLevel(view);
  engine->Attributes()->SetClipCorners(m_previewBox);  // which may have been set under another engine object

  KWxPointCloudDrawParameters parameters(*engine, isSelectionPass, engine->FindOrAddScenePath(context.Path()));
  view->GetDrawTarget()->DrawPointCloudZ7(parameters);
  return engine;
}

// --- Storage ---------------------------------------------------------------------------------------------------------

void KWxPointCloudZ7Node::Load(RSeStream&) {
  // Drops any engine object, so that the next request makes one for the node as loaded.
  m_engine.reset();
  m_isTransient = false;
  if (DoesSourceExist()) ProduceCroppedCache();
}

void KWxPointCloudZ7Node::LoadMigrate(RSeStream& stream) {
  // Set here because this node did not go through Init and would otherwise keep limits of 0.
  m_lodReduction = c_defaultLODReduction;
  m_maxLoadedPoints = c_defaultMaxLoadedPoints;
  Load(stream);
  // Stands in for the choices that were not stored; without the source this step is left out.
  if (DoesSourceExist()) InitDefaultRegionScanVisibility();
}
