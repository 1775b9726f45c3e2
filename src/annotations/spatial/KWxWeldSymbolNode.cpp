/*
 * Sets up and tears down weld symbols together with the application's hook, decides whether they
 * show, and brings those of older documents up to date. The updating runs in stages on one object:
 * the load step reads the constraint or takes over a feature symbol's reference, the pointer step
 * fixes that reference, and the restore step fills in the annotation and queues the rest. Packets
 * looked up by the object's address carry the reference between the stages. The queued migrator
 * finally moves symbols of assemblies from the beads to a new view node.
 */
#include "annotations/spatial/KWxWeldSymbolNode.h"

#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/nodes/KWx3daViewNode.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/model/AnnotationObjects.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/utility/UTxUtil.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/ModelAttributes.h"

template <>
struct RSeRow<KWxWeldSymbolNode> {
  using N = KWxWeldSymbolNode;
  using Parent = KWx3DSymbolNode;
  static constexpr UTxLiteralStr name = u"KWxWeldSymbolNode";
  // Equal to TodaysList below, so a node stored at 6 meets none of the version tests in
  // PostRestoreMigrate.
  static constexpr std::uint16_t version = 6;
  static constexpr UTxLiteralStr formerParent = u"KWxFeatureSymNode";
  static constexpr std::tuple fields{RSeField(&N::m_constraint)};
  static constexpr auto LoadMigrate = &N::LoadMigrate;
  static constexpr auto FixPtrsMigrate = &N::FixPtrsMigrate;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
};
RSE_REGISTER(KWxWeldSymbolNode)
KWTG_HOOK(KWxWeldSymbolNode, c_pExtra)
KWTG_REGISTER_BOOL_ATTR(KWxGlobalWeldSymbolVisibilityAttribute, TGxAttribute)

// Its steps run on weld symbols too, which no longer derive from it.
template <>
struct RSeRow<KWxFeatureSymNode> {
  using Parent = TGxDisplayListNode;
  static constexpr UTxLiteralStr name = u"KWxFeatureSymNode";
  static constexpr std::uint16_t version = 1;
  static constexpr bool basePartOnly = true;
  static void LoadMigrate(void* symbol, RSeStream& stream);
  static UTxResult PostRestoreMigrate(void* symbol, RSeMetaContext& context);
};
RSE_REGISTER(KWxFeatureSymNode)

KWxWeldSymbolNode::KWxWeldSymbolNode(RSeRef<DUxWeldFeatureSymConstraint> constraint)
    : FilledByHook(RSeRef<DUx3DAnnotation>(constraint)), m_constraint(constraint) {
  // Runs in this constructor's body, not in a base's, because virtual calls reach the overrides of
  // this class only once its own construction has begun.
  Initialize(constraint);
}

// Must happen here: in a base's destructor the object would no longer count as a weld symbol, and
// OnTerminate below would not be reached.
KWxWeldSymbolNode::~KWxWeldSymbolNode() { Terminate(); }

void KWxWeldSymbolNode::OnInitialize(RSeRef<RSeIDed> model) {
  KWx3DAnnotationNode::OnInitialize(model);
  // The hook comes after the base on the way in and before it on the way out, so it always meets a
  // node whose base part is set up.
  c_pExtra->OnInitialize(*this);
}

void KWxWeldSymbolNode::OnTerminate() {
  c_pExtra->OnTerminate(*this);
  KWx3DAnnotationNode::OnTerminate();
}

// An attribute for symbols decides alone: if it says visible, the symbol shows even where the
// beads are hidden. Only without one is the beads' attribute asked, and with neither the symbol is
// visible. The path plays no part.
bool KWxWeldSymbolNode::IsVisible(const TGxScenePath&, const TGxAttributeStack& attributes) const {
  if (const auto symbols = attributes.Find<KWxGlobalWeldSymbolVisibilityAttribute>()) return symbols->GetVisibility();
  const auto beads = attributes.Find<KWxGlobalWeldVisibilityAttribute>();
  return !beads || beads->GetVisibility();
}

void KWxWeldSymbolNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- Old documents ---------------------------------------------------------------------------------------------------

namespace {

// The stored versions that first had something.
enum SinceOfWeld : std::uint16_t { Constraint = 2, Annotation = 4, AnnotationView = 5, TodaysList = 6 };

// Ties PostRestoreMigrate, which queues symbols under this name, to the migrator that registers
// with it; both must use the same one.
constexpr UTxLiteralStr c_viewMigrator = u"KWxMoveWeldSymbolNodeTo3daViewNodeMigrator";

// The reference that a feature symbol stored, on its way from that part of the object to the weld's.
template <class Self>
struct ReferencePacket : RSeMigrationPacket {
  using RSeMigrationPacket::RSeMigrationPacket;
  // The packet type is part of the search, so one object can hold a feature packet and a weld
  // packet at once. Callers must allow for there being none.
  static Self* Of(const void* object) { return RSeMigrationPacketManager::Get().template Find<Self>(object); }

  RSeRef<RSeIDed> reference;
};
struct KWxFeatureSymNodePacket : ReferencePacket<KWxFeatureSymNodePacket> {
  using ReferencePacket::ReferencePacket;
};
struct KWxWeldFeatureSymNodePacket : ReferencePacket<KWxWeldFeatureSymNodePacket> {
  using ReferencePacket::ReferencePacket;
};

// Weld symbols once stood below the beads of their weldment.
class KWxMoveWeldSymbolNodeTo3daViewNodeMigrator : public RSeSegmentMigrator {
 public:
  KWxMoveWeldSymbolNodeTo3daViewNodeMigrator() : RSeSegmentMigrator(c_viewMigrator) {}

  void Migrate(RSeSegmentMigrationContext* context) override {
    const auto* queue = dynamic_cast<RSeSegmentMigrationContextRSeRef*>(context);
    KWxComponentNode* root = queue && queue->Objects() > 0 ? AssemblyRootIn(queue->Segment()) : nullptr;
    // Nothing moves unless symbols are queued and the segment belongs to an assembly document with
    // a component node as its root.
    if (!root) return;
    const auto instance = FindChild<KWxWeldbeadInstanceNode>(*root);
    KWxComponentNode* beads = instance.HasTarget() ? instance->GetComponentNode().GetTarget() : nullptr;
    // Made only once the beads are found, so a document without them gets no empty view. All
    // symbols in the queue share this one view.
    auto* view = beads ? RSe::New<KWx3daViewNode>(static_cast<TGxGroupNode*>(root)) : nullptr;
    if (!view) return;
    root->AddChild(view);
    ForEachQueued<KWxWeldSymbolNode>(context, [&](KWxWeldSymbolNode& symbol) {
      beads->RemoveChild(&symbol);
      view->AddChild(&symbol);
    });
  }

 private:
  static KWxComponentNode* AssemblyRootIn(RSeSegment* segment) {
    const auto* kind = RSe::Service<IFxDocument>(segment);
    const FWxSceneDoc* document = SVxDocUtil::DocumentOf(segment);
    if (!kind || !document || kind->GetDocumentType() != IFxDocument::Assembly) return nullptr;
    return RSe::Cast<KWxComponentNode>(document->SceneRoot().GetTarget());
  }
} s_moveToView;

}  // namespace

// A load that fails leaves packets to the runtime.
void RSeRow<KWxFeatureSymNode>::LoadMigrate(void* symbol, RSeStream& stream) {
  stream.Read((new KWxFeatureSymNodePacket(symbol))->reference);
}

UTxResult RSeRow<KWxFeatureSymNode>::PostRestoreMigrate(void* symbol, RSeMetaContext&) {
  delete KWxFeatureSymNodePacket::Of(symbol);
  return {};
}

void KWxWeldSymbolNode::LoadMigrate(RSeStream& stream) {
  // Set ahead of the early return below, so that it holds for every stored version.
  m_isListValid = true;
  if (stream.GetMetaContext().GetMT()->Version() >= Constraint) return stream.Read(m_constraint);
  const auto* former = UTxUtil::IsVornick() ? nullptr : KWxFeatureSymNodePacket::Of(this);
  // Copied to a packet of the weld's own, since the feature symbol's restore step deletes the one
  // it came from.
  if (former) (new KWxWeldFeatureSymNodePacket(this))->reference = former->reference;
}

void KWxWeldSymbolNode::FixPtrsMigrate(RSeMetaContext& context) {
  // The reference sits in a packet and not among the row's fields, so it has to be handed over for
  // fixing here, before QueueFormerFeatureSymbol asks for its segment.
  if (auto* packet = KWxWeldFeatureSymNodePacket::Of(this)) context.AddrVector().Fix(packet->reference);
}

// For the application, which makes the constraint that these lack.
void KWxWeldSymbolNode::QueueFormerFeatureSymbol(std::uint16_t version) {
  RSeMetaType* type = RSeMeta<KWxWeldSymbolNode>::Get();
  // A version 0 symbol is queued in its own segment and, if it has a packet, a second time in the
  // segment of the former reference. One of version 1 is queued only if it has a packet.
  if (version == 0) QueueForMigration(this, RSe::SegmentOf(this), {type, 0}, true);
  if (const auto* packet = KWxWeldFeatureSymNodePacket::Of(this))
    QueueForMigration(this, RSe::SegmentOf(packet->reference), {type, 1}, true);
}

// The tests overlap, so one node may take several steps. Version 3 gets its annotation from the
// constraint, is initialised and queued for the view, but not rebuilt; version 4 is rebuilt and
// queued; version 5 is only rebuilt.
UTxResult KWxWeldSymbolNode::PostRestoreMigrate(RSeMetaContext& context) {
  const std::uint16_t version = context.GetMT()->Version();
  if (version < Annotation) Set3DAnnotation(m_constraint);
  if (version < Constraint) QueueFormerFeatureSymbol(version);
  else if (version < Annotation) Initialize(m_constraint);

  const bool isEmpty = !m_displayList.HasTarget() || m_displayList->Size() == 0;
  if (version == Constraint && isEmpty) Invalidate(false, Rebuild);
  if (version < AnnotationView) {
    QueueForMigration(this, RSe::SegmentOf(this), c_viewMigrator, true);
    // Reads the annotation that was set at the top for versions below 4, so it has to stay after
    // that step.
    QueueForNodeId(this, RSe::SegmentOf(Get3DAnnotation()));
  }
  if (version >= Annotation && version < TodaysList) Invalidate(false, Rebuild);
  // The last use of the packet is in QueueFormerFeatureSymbol above; deleting null does nothing
  // for nodes that never had one.
  delete KWxWeldFeatureSymNodePacket::Of(this);
  return {};
}
