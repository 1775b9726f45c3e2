/*
 * Stores, migrates and draws a body display list whose content comes from the hook c_pExtra.
 * Render lets the hook prepare the node before the base class draws it, and Invalidate takes back
 * the mark that says the node is populated.
 */
#include "modelnodes/custom/MBxBodyDLNode.h"

#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "host/framework/model/ModelObjects.h"

template <>
struct RSeRow<MBxBodyDLNode> {
  using T = MBxBodyDLNode;
  using Parent = TGxBodyDLNode;
  static constexpr UTxLiteralStr name = u"MBxBodyDLNode";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&T::m_body), RSeField(&T::m_isPopulated),
                                     RSeField(&T::m_storedReference).NotCloned()};
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
};
RSE_REGISTER(MBxBodyDLNode)
KWTG_HOOK(MBxBodyDLNode, c_pExtra)

// The nodes of the first version pass through it, and need no mending.
static constexpr UTxLiteralStr c_formerBodyDLNodes = u"MBxBodyDLNodeMigrator";
static void LeaveAsItIs(MBxBodyDLNode&) {}
static Migrator<MBxBodyDLNode, LeaveAsItIs> s_formerBodyDLNodes(c_formerBodyDLNodes);

UTxResult MBxBodyDLNode::PostRestoreMigrate(RSeMetaContext& context) {
  // Nodes stored as version 0 are queued under the name that s_formerBodyDLNodes is registered
  // with, so the two must stay the same.
  if (context.GetMT()->Version() == 0) QueueForMigration(this, RSe::SegmentOf(this), c_formerBodyDLNodes);
  return {};
}

// Terminate has to run here: once the base destructor runs, m_body is already gone.
MBxBodyDLNode::~MBxBodyDLNode() { Terminate(); }

void MBxBodyDLNode::Render(TGxRenderContext* context) {
  c_pExtra->PreRender(this);
  Observing::Render(context);
}

void MBxBodyDLNode::Invalidate(bool deep, std::int32_t code) {
  Observing::Invalidate(deep, code);
  m_isPopulated = false;
}

void MBxBodyDLNode::Populate() { c_pExtra->Populate(this); }
