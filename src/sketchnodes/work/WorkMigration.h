#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeMigration.h"

#include <cstdint>
#include <utility>
#include <vector>

class KWxWorkaxisNode;
class KWxWorkplaneNode;
class KWxWorkpointNode;
class WorkFeatureNode;

// The work features of one segment of the oldest documents, and whether the user showed each. The application's
// migrator makes it and reads it.
class KWTG_API KWxWorkGeometryVisibilityMigrationContext : public RSeSegmentMigrationContext {
 public:
  using RSeSegmentMigrationContext::RSeSegmentMigrationContext;
  static KWxWorkGeometryVisibilityMigrationContext* Get(RSeSegment* segment);  // null without one

  void StartSegmentMigration() override { m_isStarted = true; }
  bool IsStarted() const { return m_isStarted; }

  // The getters answer false, and an empty reference, for a node that has gone and past the end.
  void PutWorkplane(RSeRef<KWxWorkplaneNode> node, bool visible) { m_planes.emplace_back(node, visible); }
  bool GetWorkplane(std::uint32_t index, RSeRef<KWxWorkplaneNode>& node, bool& visible) const {
    return Entry(m_planes, index, node, visible);
  }
  std::uint32_t Workplanes() const { return static_cast<std::uint32_t>(m_planes.size()); }

  void PutWorkpoint(RSeRef<KWxWorkpointNode> node, bool visible) { m_points.emplace_back(node, visible); }
  bool GetWorkpoint(std::uint32_t index, RSeRef<KWxWorkpointNode>& node, bool& visible) const {
    return Entry(m_points, index, node, visible);
  }
  std::uint32_t Workpoints() const { return static_cast<std::uint32_t>(m_points.size()); }

  void PutWorkaxis(RSeRef<KWxWorkaxisNode> node, bool visible) { m_axes.emplace_back(node, visible); }
  bool GetWorkaxis(std::uint32_t index, RSeRef<KWxWorkaxisNode>& node, bool& visible) const {
    return Entry(m_axes, index, node, visible);
  }
  std::uint32_t Workaxes() const { return static_cast<std::uint32_t>(m_axes.size()); }

 private:
  template <class Node>
  using Entries = std::vector<std::pair<RSeRef<Node>, bool>>;

  template <class Node>
  static bool Entry(const Entries<Node>& entries, std::uint32_t index, RSeRef<Node>& node, bool& visible) {
    node = index < entries.size() ? entries[index].first : RSeRef<Node>();
    visible = index < entries.size() && entries[index].second;
    return node.HasTarget();
  }

  Entries<KWxWorkplaneNode> m_planes;
  Entries<KWxWorkpointNode> m_points;
  Entries<KWxWorkaxisNode> m_axes;
  bool m_isStarted = false;
};

// Up to this stored version a work feature waits for steps of the application.
inline constexpr std::uint16_t c_lastQueuedWorkVersion = 3;

// What the application hears of an old work feature. It depends on the kind and on the run mode.
struct WorkMigrationNews {
  bool isListed;  // with its visibility, in the context above
  bool isQueued;  // for the application's own steps
};

// What every work feature of an older version goes through.
void MigrateWorkFeature(WorkFeatureNode& node, const RSeRef<RSeIDed>& model, RSeMetaType* stored,
                        WorkMigrationNews news);
