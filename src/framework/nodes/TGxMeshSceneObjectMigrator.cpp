/*
 * Collects restored client feature nodes that stand for meshes and later has IFxMeshUtil convert
 * them. Queue sorts a node by the client ids of its graphics into the context of its segment;
 * Migrate then hands over each head with its members. Without IFxMeshUtil neither does anything.
 */
#include "framework/nodes/TGxMeshSceneObjectMigrator.h"

#include "framework/core/Children.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/runtime/RSeSegment.h"

static constexpr UTxLiteralStr c_name = u"TGxMeshSceneObjectMigrator";
static TGxMeshSceneObjectMigrator s_migrator(c_name);

bool TGxMeshSceneObjectMigrator::Queue(KWxClientFeatureNode& node) {
  const IFxMeshUtil* util = IFxMeshUtil::Find();
  if (!util) return false;
  const WString memberId = util->GetClientId(IFxMeshUtil::MemberClient);
  const WString headId = util->GetClientId(IFxMeshUtil::HeadClient);

  bool isQueued = false;
  for (const TGxCustomGraphicsNode* client : ChildrenOf<TGxCustomGraphicsNode>(node)) {
    const bool isMember = client->GetClientID() == memberId;
    if (!isMember && client->GetClientID() != headId) continue;
    auto* waiting = dynamic_cast<TGxMeshSceneNodesMigratorContext*>(
        RSe::SegmentMigrationContextRSeRef(RSe::SegmentOf(&node), RSeSegmentMigrator::Get(c_name)));
    if (!waiting) return false;
    if (!isMember) waiting->meshes.push_back({&node, {}});
    else {
      // A member joins the mesh begun last, so the order of the calls decides the grouping: head
      // A, member B, member C, head D gives A with B and C, and D alone. A member that comes
      // before any head starts a mesh with an empty head.
      if (waiting->meshes.empty()) waiting->meshes.emplace_back();
      waiting->meshes.back().members.push_back(&node);
    }
    isQueued = true;
  }
  return isQueued;
}

void TGxMeshSceneObjectMigrator::Migrate(RSeSegmentMigrationContext* context) {
  const auto* waiting = dynamic_cast<TGxMeshSceneNodesMigratorContext*>(context);
  IFxMeshUtil* util = IFxMeshUtil::Find();
  if (!waiting || !util) return;
  for (const auto& [head, members] : waiting->meshes) util->FixClientFeature(head, members);
}

RSeSegmentMigrationContext* TGxMeshSceneObjectMigrator::AllocateContext(RSeSegment* segment) {
  return new TGxMeshSceneNodesMigratorContext(segment);
}
