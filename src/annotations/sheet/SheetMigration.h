#pragma once

#include "framework/core/SegmentMigration.h"
#include "host/framework/model/IFxDocument.h"
#include "host/runtime/RSeMetaContext.h"
#include "host/runtime/RSeStream.h"

// The nodes of an old drawing wait for their migrator in the segment that the document names for its scene.
inline void QueueInSceneSegment(const RSeIDed* node, const MigratorKey& key, bool skipInViewer = false) {
  const auto* segments = RSe::Service<IFxSegments>(node);
  QueueForMigration(node, segments ? segments->GetSegment() : nullptr, key, skipInViewer);
}

inline std::uint16_t StoredVersionIn(RSeStream& stream) { return stream.GetMetaContext().GetMT()->Version(); }
