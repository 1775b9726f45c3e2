#include "app/cached/CachedAssembly.h"

#include "app/cached/CacheStructure.h"
#include "app/cached/CachedWorkspace.h"
#include "app/cached/ComponentContent.h"
#include "app/model/EditTarget.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsRootComponentNode.h"
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/update/KWxCachedGraphicsRenderObserver.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/modeler/meshes/IFxMeshContext.h"
#include "host/runtime/RSeNotifier.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <utility>

namespace {

using Instance = AMxCachedGraphicsInstanceNode;

// Through patterns and sub-assemblies, the outer ones first.
template <class F>
void ForEachInstance(const TGxGroupNode& group, F f) {
  for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(group))
    if (auto* instance = RSe::Cast<Instance>(child)) {
      f(*instance);
      if (const AMxCachedGraphicsComponentNode* assembly = instance->InstancedAssembly()) ForEachInstance(*assembly, f);
    } else if (child->NodeType() == TGxSceneNode::Plain && RSe::Cast<TGxGroupNode>(child)) {
      ForEachInstance(*static_cast<TGxGroupNode*>(child), f);
    }
}

// The same in the occurrence model, for the assembly itself too.
template <class F>
void ForEachAssembly(UFRxDocument& record, const UFRxPassiveOccPath& at, F f) {
  f(record, at);
  const UFRxComponent& component = *record.Component();
  for (std::int32_t i = 0; i < component.Instances(); ++i) {
    const UFRxInstance& instance = *component.Instance(i);
    UFRxDocument* placed = instance.RefdDocument();
    if (placed && placed->Type() == UFRxDocument::Assembly && !instance.Suppressed())
      ForEachAssembly(*placed, Below(at, instance.Id()), f);
  }
}

// While a part waits for its update, a body that the assembly has replaced shows already, and needs the part's colour.
void ColorWaitingPart(const Instance& instance) {
  PMxCachedGraphicsPartNode* part = instance.InstancedPart();
  const UFRxRep* rep = part && instance.GetUFRxInstance() ? instance.GetUFRxInstance()->Rep() : nullptr;
  const FWxSceneDoc* document = rep ? rep->SceneDoc(UFRxDocument::OnlyIfLoaded) : nullptr;
  if (document && !FindAttr<PMxPartDrawAttr>(*part)) part->SetColor(part, document->RenderingStyle());
}

// Neither the occurrence nor one around it is about to be built anew.
bool IsAtRest(UFRxPassiveOccPath path, KWxCachedGraphicsSceneBuilder& scene) {
  for (; !path.InstanceIds().empty(); path.PopBack())
    if (const Instance* instance = scene.FindInstanceNode(path);
        !instance || instance->IsEdited() || instance->IsUnresolved())
      return false;
  return true;
}

// A refresh walks over the live assembly, whose attributes would look for the bodies that they replace, and read their
// parts for it. While this lives they are told that those are not at hand.
class ReplacedBodiesOutOfReach {
 public:
  explicit ReplacedBodiesOutOfReach(const AMxAssmNode& assembly) : m_assembly(assembly) {
    Tell(EUFRxTargetStatus::Unresolved);
  }
  ~ReplacedBodiesOutOfReach() { Tell(EUFRxTargetStatus::Loadable); }

 private:
  void Tell(EUFRxTargetStatus status) const {
    for (const ReplacedBody& replaced : ReplacedBodiesOf(m_assembly)) replaced.occurrence->TargetStatus(status);
  }

  const AMxAssmNode& m_assembly;
};

// It hangs below the live root of its assembly, which others may place.
bool IsCachedScene(const RSeRef<TGxSceneNode>& node) {
  return node.IsLoaded() && RSe::Cast<Instance>(node.GetTarget());
}

// Of what lies in the assembly itself, only the weld. A pick may ask before the occurrence model knows the instance.
bool HasCachedTwin(const TGxSceneNode* live) {
  const auto* instance = RSe::Cast<AMxComponentInstanceNode>(live);
  if (!instance) return RSe::Cast<AMxComponentPatternNode>(live);
  const auto* model = RSe::Cast<InstanceModel>(instance->ComponentInstance().GetTarget());
  return (model && model->File()) || RSe::Cast<KWxWeldbeadInstanceNode>(live);
}

class Commands : public IFxNGxCmdUtil, public RSeStaticInterface {
 public:
  Commands() : RSeStaticInterface(UTxGuidForIFxNGxCmdUtil) {}
  bool IsBusy(FWxSceneDoc* document) override { return busy.contains(document); }

  std::multiset<const FWxSceneDoc*> busy;
} s_commands;

}  // namespace

BusyDocument::BusyDocument(Document& document) : m_document(&document.SceneDoc()) {
  s_commands.busy.insert(m_document);
}
BusyDocument::~BusyDocument() { s_commands.busy.erase(s_commands.busy.find(m_document)); }

class CachedAssembly::Observer : public KWxCachedGraphicsRenderObserver {
 public:
  explicit Observer(CachedAssembly& scene) : KWxCachedGraphicsRenderObserver(scene.m_component), m_scene(scene) {}

  void OnPreRenderScene(TGxGraphicsContext* view) override {
    if (m_scene.PrepareRefresh()) {
      const ReplacedBodiesOutOfReach notAtHand(m_scene.Root());
      KWxCachedGraphicsRenderObserver::OnPreRenderScene(view);
      m_scene.FinishRefresh();
    }
    m_scene.ShowLooks();
    m_scene.ShowDragged();
  }
  void OnPostRenderScene(TGxGraphicsContext*) override { m_scene.Settle(); }

 private:
  CachedAssembly& m_scene;
};

// --- Opening and closing ---------------------------------------------------------------------------------------------

CachedAssembly::CachedAssembly(CachedWorkspace& workspace, const Assembly& assembly, UFRxDocument* record)
    : m_workspace(workspace), m_assembly(assembly), m_record(record) {
  if (!m_record) return;
  const RSeFailuresDropped dropped;
  BuildScene();
  m_observer = std::make_unique<Observer>(*this);
  m_workspace.m_scenes.push_back(this);
}

// The graphics themselves come with the first frame.
void CachedAssembly::BuildScene() {
  using Builder = KWxCachedGraphicsSceneBuilder;
  FWxSceneDoc* document = m_record->SceneDoc(UFRxDocument::OnlyIfLoaded);
  UFRxLWNotificationManager* notifications = m_record->Component()->LWNotificationManager(true);
  KwTgCachedGraphicsUtil::LoadCacheGraphicsUFR(document, {}, notifications);

  m_component = RSe::New<AMxCachedGraphicsRootComponentNode>(RSe::TransientSegment(), 0u, m_record->Rep());
  m_instance = RSe::New<Instance>(RSe::TransientSegment(), nullptr, nullptr, m_component);
  m_component->SetInstanceObserver(m_instance);
  Builder* builder = m_component->MakeSceneBuilder(m_record->Rep(), m_instance.GetTarget(), &m_bridge, notifications,
                                                   Builder::WithPositionOverrides);
  m_instance->SetBuilder(builder);
  KwTgCachedGraphicsUtil::LoadCacheGraphicsMetaData(builder, document);
  m_shownStamp = m_record->Stamp();
  for (const ReplacedBody& replaced : ReplacedBodiesOf(Root())) m_replacingInCache.insert(replaced.by);

  PushAttr<TGxSceneSelectabilityAttr>(*m_component.GetTarget(), true)->SetPriority(1);
  Root().AddChild(m_instance);
}

CachedAssembly::~CachedAssembly() {
  std::erase(m_workspace.m_scenes, this);
  m_observer.reset();
  if (m_instance.HasTarget()) m_instance->Destroy(true);
  m_workspace.WithdrawCaches();
}

KWxCachedGraphicsSceneBuilder& CachedAssembly::Builder() const { return *m_component->GetSceneBuilder(); }

void CachedAssembly::ShowModelsIn(TGxSceneWalk& walk) {
  walk.LeaveOut([](const TGxScenePath&, const RSeRef<TGxSceneNode>& node) { return IsCachedScene(node); });
}

void CachedAssembly::ShowIn(TGxSceneWalk& walk, TGxGraphicsContext& view) {
  if (!IsFromCache()) return ShowModelsIn(walk);
  view.SetFlag(TGxGraphicsContext::LightWeight, true);
  walk.LeaveOut([this](const TGxScenePath& above, const RSeRef<TGxSceneNode>& node) {
    if (above.Top() == &Root()) return HasCachedTwin(node.GetTarget());
    return !above.Top()->IsCachedNode() && IsCachedScene(node);  // of an assembly on the cursor
  });
  walk.SetMeshContext(RSe::Service<IFxMeshContext>(&Root()));
  walk.AddObserver(m_observer.get());
}

void CachedAssembly::BringUpToDate() {
  if (!IsFromCache()) return;
  m_observer->OnPreRenderScene(nullptr);
  Settle();
}

void CachedAssembly::LoadGraphics() {
  TGxCompileContext context(nullptr);
  m_component->PreCompile(&context);
}

void CachedAssembly::Settle() {
  m_isSettled = !Builder().HasPending();
  m_workspace.WithdrawCaches();
}

// --- Following edits -------------------------------------------------------------------------------------------------

// A move costs its occurrences; all else that changes a document reaches the scene by the document's stamp.
void CachedAssembly::Follow(const UFRxDocument& edited, const std::set<std::uint32_t>& moved, bool hasOtherLooks) {
  m_areLooksDue |= hasOtherLooks;
  m_isSettled = false;
  if (moved.empty()) return;
  const auto move = [&](const UFRxDocument& assembly, const UFRxPassiveOccPath& at) {
    if (&assembly != &edited) return;
    for (const std::uint32_t id : moved) m_component->TransformInstance(Builder().Find(Below(at, id)));
  };
  if (&edited == m_record) return move(edited, {});
  ForEachAssembly(*m_record, {}, move);
  m_areLooksDue = true;  // an assembly further out may want it somewhere else
}

// Only where the user works. The library takes a drag that it meets in a refresh for an override.
void CachedAssembly::FollowDrag(const UFRxDocument& edited, const AssemblyChange& drag) {
  if (&edited != m_record) return;
  const UFRxPassiveOccPath path(drag.occurrence);
  if (drag.draggedTo) {
    m_dragged[path] = *drag.draggedTo;
  } else if (m_dragged.erase(path)) {
    m_component->TransformInstance(Builder().Find(path));
    m_areLooksDue = true;
    if (std::exchange(m_hasRefreshedInDrag, false)) m_instance->RespondToChange();
  }
}

void CachedAssembly::ShowDragged() {
  for (const auto& [path, place] : m_dragged)
    if (auto* instance = RSe::Cast<Instance>(Builder().Find(path).GetTarget()); instance && HasPlaceFor({}, path))
      instance->SetPosition(place);
}

bool CachedAssembly::PrepareRefresh() {
  m_workspace.CatchUp();
  if (std::exchange(m_shownStamp, m_record->Stamp()) != m_record->Stamp()) m_instance->RespondToChange();
  FollowEditTarget();
  Builder().ReactCacheGraphicsUFR();
  if (!m_component->IsCacheDirty()) return false;

  // The marks of those that wait would outlive an occurrence that is about to go. Who still has to wait gets a new one.
  if (Builder().HasPending())
    ForEachInstance(*m_component.GetTarget(), [&](Instance& instance) {
      const WString key = instance.PassivePath().MakePassiveKey();
      if (Builder().IsPending(key)) instance.SetEdited(true);
      Builder().SetPending(key, false);
    });
  VouchForReplacedBodies();
  return true;
}

// What is edited in place shows in its own positional state, and the assemblies around it have another say there. So
// when that changes it is as if they had all been edited.
void CachedAssembly::FollowEditTarget() {
  TGxScenePath path;
  UFRxPassiveOccPath edited;
  if (FindEditTarget(path) && path.Root() == &Root()) edited = UFRxPassiveOccPath(OccurrenceAlong(path));
  const UFRxPassiveOccPath former = Builder().GetEditedInPlace();
  if (edited == former) return;

  LoadGraphics();  // of bodies that are to change
  m_instance->RespondToChange();
  for (UFRxPassiveOccPath concerned : {former, edited})
    for (; !concerned.InstanceIds().empty(); concerned.PopBack())
      if (Instance* instance = Builder().FindInstanceNode(concerned); instance && instance->InstancedAssembly())
        instance->RespondToChange();
  for (const auto& [dragged, place] : m_dragged) m_component->TransformInstance(Builder().Find(dragged));
  Builder().SetEditedInPlace(edited);
}

// After any edit of an assembly the library would show all bodies that it replaces from the models, and read their
// parts. It leaves those alone for which the builder has an answer already; an empty one says that the cache serves.
void CachedAssembly::VouchForReplacedBodies() {
  if (m_replacingInCache.empty()) return;
  for (const ReplacedBody& replaced : ReplacedBodiesOf(Root())) {
    const UFRxPassiveOccPath& path = replaced.occurrence->PassiveOccPath();
    if (!m_replacingInCache.contains(replaced.by) || !IsAtRest(path, Builder())) continue;
    if (!Builder().HasSayWithin({}, path)) continue;
    const WString key = path.MakePassiveKey();
    const auto body = Builder().GetCachedGraphicsBodyNode(key, static_cast<std::int32_t>(replaced.id));
    if (body.HasTarget() && !body->GetUseFullGfxNode()) Builder().AddOverride(key, {{replaced.id, nullptr}});
  }
}

void CachedAssembly::FinishRefresh() {
  ForEachInstance(*m_component.GetTarget(), [](Instance& instance) {
    instance.SetPositionOutOfDate(false);
    if (instance.IsEdited()) ColorWaitingPart(instance);
  });
  m_areLooksDue = true;
  m_hasRefreshedInDrag |= !m_dragged.empty();
}

// Whether that counts which the assembly says of where the occurrence or the work feature stands.
bool CachedAssembly::HasPlaceFor(const UFRxPassiveOccPath& assembly, UFRxPassiveOccPath placed) const {
  placed.PopBack();
  return Builder().HasSayWithin(assembly, placed);
}

void CachedAssembly::ShowLooks() {
  if (!std::exchange(m_areLooksDue, false)) return;
  LoadGraphics();  // work features are leaves
  Looks looks;
  ForEachAssembly(*m_record, {}, [&](const UFRxDocument& assembly, const UFRxPassiveOccPath& at) {
    Looks own = m_workspace.LooksOf(assembly);
    for (auto& [path, look] : own) {
      if (look.placeInState && Builder().IsShownByItself(at)) look.place = look.placeInState;
      look.placeInState.reset();
      if (!HasPlaceFor(at, Below(at, path))) look.place.reset();
    }
    AddLooks(looks, at, own);
  });
  m_looks.Show(std::move(looks), Builder());
}
