#include "host/utility/UTx.h"
#include "pointcloud/legacy/KWxCachedDataCleaner.h"
#include "pointcloud/legacy/KWxPointCloudNode.h"
#include "pointcloud/legacy/PointCloudEngineScope.h"

namespace {

// Empty when there is no cache folder.
WString LocalCopyPathOf(const WString& source) {
  const WString folder = KWxCachedDataCleaner::CacheFolder();
  return folder.empty() ? folder : folder + OlPointCloudEngineUtil::ExtractLocalFileName(source);
}

// Names have 16 bits, so the one drawn may be that of another node's cache. Empty when no file could be made.
WString CreateCacheFile(const WString& folder, HostFile& file) {
  constexpr int c_tries = 100;
  for (int i = 0; i < c_tries; ++i) {
    WString path = folder + Format(u"%u.TMP", std::uint32_t{UTxGUID::New().Hash()});
    if (file.CreateNew(path)) return path;
  }
  return {};
}

}  // namespace

// A copy serves for as long as the node names the same file, whatever has become of that.
WString& KWxPointCloudNode::LocalCopyPath() {
  if (m_copiedSource != m_sourceFileName) m_localCopyPath.clear();
  m_copiedSource = m_sourceFileName;
  return m_localCopyPath;
}

const WString& KWxPointCloudNode::SourceFileName(bool raw) {
  RefreshIfMissing();
  if (raw) return m_sourceFileName;
  WString& local = LocalCopyPath();
  if (local.empty())
    if (WString copy = LocalCopyPathOf(m_sourceFileName); UTx::DoesFileExist(copy)) local = std::move(copy);
  return local.empty() ? m_sourceFileName : local;
}

void KWxPointCloudNode::CachedDataFileIfNecessary() {
  if (!m_holder.HasTarget() || OlPointCloudEngineUtil::IsFileNeedCache(m_sourceFileName)) return;
  if (KWxCachedDataCleaner::CacheFolder().empty()) return;
  WString& local = LocalCopyPath();
  if (local.empty()) local = LocalCopyPathOf(m_sourceFileName);
  if (!UTx::DoesFileExist(local) && !OlPointCloudEngineUtil::CopyPointCloudFile(m_sourceFileName, local)) local.clear();
  KWxCachedDataCleaner::EnsureInstance();
}

// Earlier caches stay in the folder, where undoing a crop finds them again.
bool KWxPointCloudNode::ProduceCroppedCache() {
  if (!IsCropped()) return false;
  const WString folder = KWxCachedDataCleaner::CacheFolder();
  if (folder.empty()) return false;
  KWxCachedDataCleaner::EnsureInstance();

  HostFile cache;
  RSeTxnMgr::Keep(this, m_croppedCachePath);
  m_croppedCachePath = CreateCacheFile(folder, cache);
  if (m_croppedCachePath.empty()) return false;
  const bool isWritten = WriteCroppedPoints(cache);
  if (cache.Close() && isWritten) return true;
  DeleteFile(std::exchange(m_croppedCachePath, {}));
  return false;
}

// Bare records, one after the other. False unless there are any, and all are in the file.
bool KWxPointCloudNode::WriteCroppedPoints(HostFile& cache) {
  RefreshIfMissing();
  PointCloudEngineScope engine(m_sourceFileName, PointCloudEngineScope::c_largeChunk);
  if (!StartCropQuery(engine)) return false;
  const PointCloudEngineScope::Counts counts = engine.QueryCounts();
  m_firstCount = counts.first, m_secondCount = counts.second;

  const OlGeVector3d offset = engine.DataOffset();
  bool hasPoints = false;
  for (auto chunk = engine.FirstChunk(GetVisiblePointsRendering()); !chunk.empty(); chunk = engine.NextChunk()) {
    const std::span<CellPoint> kept = ErasePtsOutsideOfCrops(chunk, offset);
    if (cache.Write(kept.data(), kept.size_bytes()) != kept.size_bytes()) return false;
    hasPoints |= !kept.empty();
  }
  m_renderedPoints = m_firstCount;
  return hasPoints;
}
