/*
 * Brings a work feature of an older stored version up to date. The node is initialised first, then
 * version 0 has its visibility migrated, and last the remaining steps are queued for the
 * application. The caller's WorkMigrationNews decides whether the feature is listed and whether it
 * is queued.
 */
#include "sketchnodes/work/WorkMigration.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/SegmentMigration.h"
#include "sketchnodes/work/KWxWorkaxisNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "sketchnodes/work/KWxWorkpointNode.h"

#include <algorithm>

using VisibilityContext = KWxWorkGeometryVisibilityMigrationContext;

VisibilityContext* VisibilityContext::Get(RSeSegment* segment) {
  // A context of another class also gives null, through the dynamic_cast.
  return dynamic_cast<VisibilityContext*>(RSe::SegmentMigrationContext(segment, RSeMeta<KWxWorkplaneNode>::Get(), 0));
}

static void MigrateVisibility(WorkFeatureNode& node, VisibilityContext* context) {
  const SmartPtr<KWxUserVisibilityAttr> attribute = FindAttr<KWxUserVisibilityAttr>(node);
  if (!attribute) return;
  const bool visible = attribute->IsVisible();
  // Only the plain hidden priority is raised; a hidden node with another priority keeps it.
  if (!visible && attribute->GetPriority().value == KWxUserVisibilityAttr::c_hidden)
    attribute->SetPriority(KWxUserVisibilityAttr::c_hiddenFirmly);
  if (!context) return;
  if (auto* plane = RSe::Cast<KWxWorkplaneNode>(&node)) context->PutWorkplane(plane, visible);
  if (auto* axis = RSe::Cast<KWxWorkaxisNode>(&node)) context->PutWorkaxis(axis, visible);
  if (auto* point = RSe::Cast<KWxWorkpointNode>(&node)) context->PutWorkpoint(point, visible);
}

void MigrateWorkFeature(WorkFeatureNode& node, const RSeRef<RSeIDed>& model, RSeMetaType* stored,
                        WorkMigrationNews news) {
  node.Initialize(model);
  RSeSegment* segment = RSe::SegmentOf(model);
  const std::int32_t version = stored->Version();
  // Without a listing the context is null, yet the hidden priority is still raised.
  if (version == 0) MigrateVisibility(node, news.isListed ? VisibilityContext::Get(segment) : nullptr);
  if (!news.isQueued || !model.HasTarget()) return;
  // Versions 0 and 1 both start at step 1 and queue 1, 2 and 3. Version 2 queues 2 and 3, and
  // version 4 queues nothing.
  for (std::int32_t step = std::max(version, 1); step <= c_lastQueuedWorkVersion; ++step)
    QueueForMigration(&node, segment, {stored, step});
}
