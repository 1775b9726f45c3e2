/*
 * Ties a cutting line to a sketch and lets the hook react when that sketch changes. Setting a
 * sketch, or initialising a node that has one, asks the hook for an observer; what the observer
 * reports comes back through OnObserverEvent and goes to the hook again. The node itself holds
 * just the reference and the observer. The rest reads version 1 documents in three steps, which
 * share a packet that is found by its node.
 */
#include "annotations/sheet/DLxSectionViewCutterNode.h"

#include "annotations/sheet/SheetMigration.h"
#include "framework/core/Registry.h"

#include <array>

template <>
struct RSeRow<DLxSectionViewCutterNode> {
  using N = DLxSectionViewCutterNode;
  using Parent = DLxAnnotationInstanceNode;
  static constexpr UTxLiteralStr name = u"DLxSectionViewCutterNode";
  static constexpr std::uint16_t version = 2;
  static constexpr bool judgesNewer = true;
  static constexpr std::tuple fields{RSeField(&N::m_sketch)};
  static constexpr auto LoadMigrate = &N::LoadMigrate;
  static constexpr auto FixPtrsMigrate = &N::FixPtrsMigrate;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
};
RSE_REGISTER(DLxSectionViewCutterNode)
KWTG_HOOK(DLxSectionViewCutterNode, c_pExtra)

DLxSectionViewCutterNode::DLxSectionViewCutterNode(RSeRef<DLxSectionViewCutterInstance> cutter) : Thin(cutter) {
  SetUp();
  // Comes after SetUp, so the hook is given a node that has been set up.
  c_pExtra->InitializeCutter(this, cutter);
}

DLxSectionViewCutterNode::~DLxSectionViewCutterNode() {
  // The observer reports to this node, so it ends before Terminate takes the node apart.
  m_sketchObserver.reset();
  Terminate();
}

RSeRef<DLxSectionViewCutterInstance> DLxSectionViewCutterNode::Logical() const {
  return RSeRef<DLxSectionViewCutterInstance>(DLxAnnotationInstanceNode::Logical());
}

void DLxSectionViewCutterNode::SetSketchInstance(RSeRef<DLxSketchInstance> sketch) {
  m_sketch = sketch;
  // Ends the old observer even when the new reference has no target; otherwise the node would go
  // on hearing from a sketch it no longer holds.
  m_sketchObserver.reset();
  if (m_sketch.HasTarget()) c_pExtra->ObserveSketch(this);
}

bool DLxSectionViewCutterNode::OnObserverEvent(const RSeEvent* event) { return c_pExtra->OnEvent(this, event); }

void DLxSectionViewCutterNode::OnInitialize(RSeRef<RSeIDed> model) {
  Thin::OnInitialize(model);
  // Only the reference is stored, not the observer, so a node that comes with a sketch needs a new
  // one here.
  if (m_sketch.HasTarget()) c_pExtra->ObserveSketch(this);
}

// --- Old documents ---------------------------------------------------------------------------------------------------

namespace {

// The two attributes that version 1 stored. They go with it.
class DLxSectionViewCutterNodeAttributesMigrationPacket : public RSeMigrationPacket {
 public:
  using RSeMigrationPacket::RSeMigrationPacket;
  // Null if the node has no packet, as after a load of version 0.
  static auto* Of(const DLxSectionViewCutterNode* node) {
    return RSeMigrationPacketManager::Get().Find<DLxSectionViewCutterNodeAttributesMigrationPacket>(node);
  }

  std::array<SmartPtr<RSeCountedObj>, 2> attributes;
};
using FormerAttributes = DLxSectionViewCutterNodeAttributesMigrationPacket;

}  // namespace

void DLxSectionViewCutterNode::LoadMigrate(RSeStream& stream) {
  const std::uint16_t version = StoredVersionIn(stream);
  // Version 0 has nothing of this class to read, so the sketch stays unset.
  if (version == 0) return;
  if (version != 1) throw UTxException(UTxException::c_badStoredData, "metaSectionViewCutterNode", 134);
  auto* former = new FormerAttributes(this);  // a load that fails leaves it to the runtime
  // Nothing uses the attributes later, but they stand before the sketch in the stream and must be
  // read to reach it.
  for (SmartPtr<RSeCountedObj>& attribute : former->attributes) stream.Read(attribute);
  stream.Read(m_sketch);
}

void DLxSectionViewCutterNode::FixPtrsMigrate(RSeMetaContext& context) {
  if (auto* former = FormerAttributes::Of(this))
    for (SmartPtr<RSeCountedObj>& attribute : former->attributes) context.AddrVector().Fix(attribute);
}

UTxResult DLxSectionViewCutterNode::PostRestoreMigrate(RSeMetaContext&) {
  // Last use of the packet, after its pointers have been fixed. Without a packet this deletes
  // null, which does nothing.
  delete FormerAttributes::Of(this);
  return {};
}
