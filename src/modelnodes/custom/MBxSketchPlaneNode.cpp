/*
 * Stores and restores the node that holds the placement of a sketch plane, and has those of
 * version 0 deleted.
 */
#include "modelnodes/custom/MBxSketchPlaneNode.h"

#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"

template <>
struct RSeRow<MBxSketchPlaneNode> {
  using T = MBxSketchPlaneNode;
  using Parent = TGxSceneNode;
  static constexpr UTxLiteralStr name = u"MBxSketchPlaneNode";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&T::m_model), RSeField(&T::m_placement), RSeField(&T::m_storedFlag)};
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
};
RSE_REGISTER(MBxSketchPlaneNode)

static constexpr UTxLiteralStr c_formerSketchPlaneNodes = u"MBxSketchPlaneNodeMigrator";
static void Delete(MBxSketchPlaneNode& node) { node.Destroy(false); }
static Migrator<MBxSketchPlaneNode, Delete> s_formerSketchPlaneNodes(c_formerSketchPlaneNodes);

UTxResult MBxSketchPlaneNode::PostRestoreMigrate(RSeMetaContext& context) {
  // The node is only queued here, as it is still being restored; Delete destroys it when the
  // migrator registered under this name runs. Nodes of version 1 are left alone.
  if (context.GetMT()->Version() == 0) QueueForMigration(this, RSe::SegmentOf(this), c_formerSketchPlaneNodes);
  return {};
}
