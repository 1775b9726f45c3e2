/*
 * Builds, stores and restores the scene node of one mesh body, fills its display list, and answers
 * picks on its triangles. Item textures are kept as image indices beside the display list, one per
 * item, and turned into texture attributes before a save. Picking goes through select data that
 * the hook supplies on first use. Nodes from old documents may lack their model, so the getters
 * for body and id first try to have it loaded; their duplicate points are removed by a migrator
 * queued after restoring.
 */
#include "modelnodes/mesh/TGxMeshBodyNode.h"

#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/utility/Held.h"
#include "modelnodes/mesh/MeshItems.h"
#include "modelnodes/mesh/MeshVisibility.h"
#include "modelnodes/mesh/TGxMeshFeatureNode.h"
#include "modelnodes/mesh/TGxMeshSelectData.h"

template <>
struct RSeRow<TGxMeshBodyNode> {
  using T = TGxMeshBodyNode;
  using Parent = TGxDisplayListNode;
  using Embedded = std::tuple<MIxMeshFittingData>;
  static constexpr UTxLiteralStr name = u"TGxMeshBodyNode";
  static constexpr std::uint16_t version = 3;
  static constexpr bool finishesNewer = true;
  // The order is that of the stream. LoadMigrate reads the first five in the same order by hand,
  // so a change here has to be weighed against it.
  static constexpr std::tuple fields{RSeField(&T::m_parent),
                                     RSeField(&T::m_body),
                                     RSeField(&T::m_reserved).NotCloned(),
                                     RSeField(&T::m_allowsSlicing).NotCloned(),
                                     RSeField(&T::m_nodeId),
                                     RSeField(&T::m_itemTextures)};
  static void BeforeSave(T* node, RSeStream&) {
    if (TGxDisplayList* list = node->m_displayList.GetTarget()) node->SetTextures(*list);  // as each draw does
  }
  static constexpr auto LoadMigrate = &T::LoadMigrate;
  static constexpr auto PostRestore = &T::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
};
RSE_REGISTER(TGxMeshBodyNode)
KWTG_HOOK(TGxMeshBodyNode, c_pMeshGraphicsExtra)

TGxMeshBodyNode::TGxMeshBodyNode() : m_allowsSlicing(true) { PushAttr<KWxUserVisibilityAttr>(*this); }

// The hook runs before the node has its visibility attribute or its place below the parent.
// Initialize comes last, when both are there. A null parent is allowed and leaves the node
// unattached.
TGxMeshBodyNode::TGxMeshBodyNode(RSeRef<TGxMeshFeatureNode> parent, RSeRef<RDxMeshBody> body)
    : m_parent(parent), m_body(body), m_allowsSlicing(true) {
  c_pExtra->CtorInit(this, body);
  PushAttr<KWxUserVisibilityAttr>(*this);
  if (parent.GetTarget()) parent->AddChild(this);
  Initialize(body);
}

// Pushes no visibility attribute, unlike the other constructors. VisibilityAttrOf makes one later
// if the restored node has none.
TGxMeshBodyNode::TGxMeshBodyNode(const RSeStream* stream) : Observing(stream) {}

// Releasing here as well as in OnTerminate is harmless: the first release empties the list of
// registered textures, so no image is removed twice.
TGxMeshBodyNode::~TGxMeshBodyNode() {
  Terminate();
  ReleaseTextures();
}

RSeRef<TGxMeshBodyNode> TGxMeshBodyNode::BuildSceneNode(RSeRef<TGxMeshFeatureNode> parent, RSeRef<RDxMeshBody> body,
                                                        FWxSceneDoc* document, bool flag) {
  return c_pExtra->BuildSceneNode(parent, body, document, flag);
}

void TGxMeshBodyNode::CtorInit() { c_pExtra->CtorInit(this, m_body); }

void TGxMeshBodyNode::OnTerminate() {
  Observing::OnTerminate();
  ReleaseTextures();
}

// --- What it shows ---------------------------------------------------------------------------------------------------

RSeRef<RDxMeshBody> TGxMeshBodyNode::GetMeshBody() const {
  // A migrated node may have no body until this load. The result can still be null when nothing
  // could load it.
  ForceMigrateLoadDCNode();
  return m_body;
}

std::uint32_t TGxMeshBodyNode::GetNodeId() const {
  // What triggers the load is the missing body, not an id of 0.
  ForceMigrateLoadDCNode();
  return m_nodeId;
}

// Ignored without notice when the node has a body already or is not a migrated one, so a body once
// set is not replaced here.
void TGxMeshBodyNode::SetMeshBody(RSeRef<RDxMeshBody> body) {
  if (!m_body.HasTarget() && IsSceneMigrated()) m_body = body;
}

bool TGxMeshBodyNode::ForceMigrateLoadDCNode() const {
  if (m_body.HasTarget() || !IsSceneMigrated()) return false;
  IFxMeshUtil* meshes = IFxMeshUtil::Find();
  return meshes && meshes->ForceLoad(this);
}

// The images keep in step with the items, also when the list was emptied or added to behind the node's back.
void TGxMeshBodyNode::Add(RSeRef<TGxDisplayListItem> item, std::int32_t textureImage) {
  TGxDisplayList* list = m_displayList.GetTarget();
  if (!list || !list->Add(item)) return;
  // Resized to the list rather than grown by one. With 3 items but only 1 image known, a fourth
  // item makes it 4 long, the gaps filled with -1 for no texture. If the list was emptied first,
  // it shrinks to 1. The last entry is then the new item's.
  m_itemTextures.resize(static_cast<std::size_t>(list->Size()), -1);
  m_itemTextures.back() = textureImage;
}

// Facet colours count only on the body's triangles, not on other indexed meshes in the list. False
// without a list.
bool TGxMeshBodyNode::HasDifferentFacetColor() const {
  return std::ranges::any_of(IndexedMeshesOf(m_displayList.GetTarget()), [](const TGxDisplayListIndexedMesh* mesh) {
    return mesh->GetStyle() == TGxDisplayListIndexedMesh::MeshBodyTriangles && mesh->HasFacetColors();
  });
}

bool TGxMeshBodyNode::IsVisible() const { return KWxUserVisibilityAttr::IsNodeUserVisible(this); }

void TGxMeshBodyNode::SetVisible(bool visible, RDxNode* model) {
  // The attribute changes in any case; the hook's answer only decides whether the views are told.
  KWxUserVisibilityAttr::Show(*VisibilityAttrOf(*this), visible);
  if (c_pExtra->SetVisibility(this, model, visible, true)) Invalidate(false, Appearance);
}

// --- Picking ---------------------------------------------------------------------------------------------------------

void TGxMeshBodyNode::Select(TGxSelectionContextBase* context) {
  // The selector is there for this one pick and is taken away when the scope ends, by whichever
  // way it is left.
  const Opened pick([this] { c_pExtra->SetSelector(this); }, [this] { SetSelector(nullptr); });
  Observing::Select(context);
}

MIxMeshFacetSelector* TGxMeshBodyNode::CreateFacetSelector() { return c_pExtra->CreateFacetSelector(this); }

void TGxMeshBodyNode::SetSelectData(TGxMeshSelectData* data) { m_selectData.Set(data); }

TGxMeshSelectData* TGxMeshBodyNode::SelectData() {
  // The hook delivers through SetSelectData, so the pointer is read again afterwards. If it made
  // nothing, the next call asks again.
  if (!m_selectData.Get()) c_pExtra->InitializeData(this);
  return m_selectData.Get();
}

TGxMeshSelectData* TGxMeshBodyNode::Selecting() {
  TGxMeshSelectData* data = SelectData();
  // Asked for at every pick, because the data may exist while its selector does not.
  if (data) data->InitializeMeshFacetSelector();
  return data && data->HasSelector() ? data : nullptr;
}

bool TGxMeshBodyNode::GetHitMeshIndice(const OlGePoint3d& from, const OlGeVector3d& direction,
                                       std::vector<std::uint32_t>& triangles) {
  TGxMeshSelectData* data = Selecting();
  return data && data->DirectSelectTriangles(from, direction, triangles);
}

bool TGxMeshBodyNode::GetSelectedMeshIndex(const OlGePoint3d& from, const OlGeVector3d& direction,
                                           std::uint32_t& triangle) {
  TGxMeshSelectData* data = Selecting();
  return data && data->DirectSelectTriangle(from, direction, triangle);
}

bool TGxMeshBodyNode::GetSelectedMeshIndice(const MIxFacetSelectorData& brush, const OlGePoint3d& from,
                                            const OlGeVector3d& direction, std::vector<std::uint32_t>& triangles) {
  TGxMeshSelectData* data = Selecting();
  if (!data) return false;
  // One whole brush stroke with a single ray: begin, continue, apply, end. The triangles are
  // fetched once the stroke has ended.
  data->BeginFacetSelection(brush);
  data->ContinueFaceSelection(from, direction);
  data->ApplyFaceSelection(true);
  data->EndFaceSelection();
  data->GetBrushedTriangles(triangles);
  // True even when the brush met no triangle; the caller has to look at the vector.
  return true;
}

bool TGxMeshBodyNode::FittingMeshGeometry(MIxMesh::MeshFittingType type, const std::vector<std::uint32_t>& seeds,
                                          const OlGePoint3d& point, double tolerance, MIxMeshFittingData& fit) {
  // Uses SelectData and not Selecting, as a fit starts from given seeds and is tried without a
  // selector too.
  TGxMeshSelectData* data = SelectData();
  return data && data->FittingMeshGeometry(type, seeds, point, tolerance, fit);
}

// --- Old documents ---------------------------------------------------------------------------------------------------

void TGxMeshBodyNode::LoadMigrate(RSeStream& stream) {
  // Streams of version 0 begin with a name and a reference that the node no longer has. They are
  // read and dropped, or each later read would start at the wrong place.
  if (stream.GetMetaContext().GetMT()->Version() == 0) {
    WString name;
    RSeRef<RSeIDed> source;
    stream.Read(name);
    stream.Read(source);
  }
  stream.Read(m_parent);
  stream.Read(m_body);
  stream.Read(m_reserved);
  stream.Read(m_allowsSlicing);
  stream.Read(m_nodeId);
}

UTxResult TGxMeshBodyNode::PostRestoreMigrate(RSeMetaContext& context) {
  constexpr std::int32_t c_hasDuplicates = 2;
  // The node is initialized before it is queued. The result is that of the initialization alone,
  // and queuing happens whatever it says.
  const UTxResult result = InitializeRestored(context);
  QueueForMigration(this, RSe::SegmentOf(this), {RSeMeta<TGxMeshBodyNode>::Get(), c_hasDuplicates});
  return result;
}

// Each triangle once had points of its own. They stay where they have colours, which may differ.
static void RemoveDuplicateVertices(TGxMeshBodyNode& node) {
  IFxMeshUtil* util = IFxMeshUtil::Find();
  // Leaves before the flag is set, so a node that could not be treated is not marked as done.
  if (!util || !node.GetDisplayList().HasTarget()) return;
  for (TGxDisplayListIndexedMesh* mesh : IndexedMeshesOf(node.GetDisplayList().GetTarget())) {
    if (!mesh->GetCoordinateSet() || !mesh->GetCoordinateIndexSet() || mesh->HasPointColors()) continue;
    // Works on copies of both sets, because points and indices must change together. Two triangles
    // with an edge in common come with 6 points; 4 remain, and the 6 indices are redirected to
    // them.
    std::vector<GRxPoint3f> points = mesh->GetCoordinateSet()->Get();
    std::vector<std::uint32_t> indices = mesh->GetCoordinateIndexSet()->Get();
    util->RemoveDuplicateVertices(points, indices, IFxMeshUtil::c_usualDecimals);
    util->CleanUp(points, indices);
    mesh->SetPoints(points);
    mesh->SetIndices(indices);
  }
  node.DuplicateVerticesRemoved(true);
}
static Migrator<TGxMeshBodyNode, RemoveDuplicateVertices> s_removeDuplicates(u"TGxMeshBodyNodeRemoveDuplicateMigrator");
