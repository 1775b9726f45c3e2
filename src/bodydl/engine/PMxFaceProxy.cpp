/*
 * Stores and clones the proxies that lead from display items back to faces. The tables list the
 * plain fields, while the relative path and the body id go through Save, Load and Clone. Save and
 * Load must keep the same order, path first, and Load goes by the version that the document was
 * written with.
 */
#include "bodydl/engine/PMxFaceProxy.h"

#include "framework/core/Registry.h"

template <>
struct RSeRow<PMxFaceProxy> {
  using Parent = TGxDLModelProxy;
  static constexpr UTxLiteralStr name = u"PMxFaceProxy";
  static constexpr std::uint16_t version = 2;
  static constexpr std::tuple fields{RSeField(&PMxFaceProxy::m_featureIds)};
  static constexpr auto Save = &PMxFaceProxy::Save;
  static constexpr auto Load = &PMxFaceProxy::Load;
  static constexpr auto Clone = &PMxFaceProxy::Clone;
};
RSE_REGISTER(PMxFaceProxy)

template <>
struct RSeRow<PMxSimpleFaceProxy> {
  using Parent = PMxFaceProxy;
  static constexpr UTxLiteralStr name = u"PMxSimpleFaceProxy";
  static constexpr std::tuple fields{RSeField(&PMxSimpleFaceProxy::m_point), RSeField(&PMxSimpleFaceProxy::m_normal)};
};
RSE_REGISTER(PMxSimpleFaceProxy)

template <>
struct RSeRow<PMxOldFaceProxy> {
  using Parent = TGxDLModelProxy;
  static constexpr UTxLiteralStr name = u"PMxOldFaceProxy";
  static constexpr std::tuple fields{RSeField(&PMxOldFaceProxy::m_point), RSeField(&PMxOldFaceProxy::m_normal)};
};
RSE_REGISTER(PMxOldFaceProxy)

void PMxFaceProxy::SetRelativePath(const RDxPassiveOccPath& path) {
  if (!path.InstanceIds().empty()) m_relativePath = path;
}

// --- Storage ---------------------------------------------------------------------------------------------------------

namespace {

void SavePath(const RDxPassiveOccPath& path, RSeStream& stream) {
  const std::vector<std::uint32_t>& ids = path.InstanceIds();
  const auto count = static_cast<std::uint32_t>(ids.size());
  stream.Write(!ids.empty());
  // An empty path takes up nothing but the flag, and LoadPath stops there too.
  if (ids.empty()) return;
  stream.Write(RSeContainerTag::Vector);
  stream.Write(count);
  // LoadPath reads the capacity, as it does the tag and the type code, just to move the stream on
  // to the ids.
  stream.Write(path.Capacity());
  stream.Write(RSeStream::c_genericType);
  stream.Write(ids.data(), count);
}

RDxPassiveOccPath LoadPath(RSeStream& stream) {
  bool hasPath;
  stream.Read(hasPath);
  if (!hasPath) return {};
  std::uint32_t tag, capacity;
  stream.Read(tag);
  const std::uint32_t count = stream.ReadCount(sizeof(std::uint32_t));
  // SavePath does not write a count of zero after a true flag; where one is met, no capacity, type
  // code or ids are read.
  if (!count) return {};
  stream.Read(capacity);
  RSeTypeCode code;
  stream.Read(code);
  std::vector<std::uint32_t> ids;
  stream.Read(ids, count);
  return RDxPassiveOccPath(std::move(ids));
}

}  // namespace

void PMxFaceProxy::Save(RSeStream& stream) {
  SavePath(m_relativePath, stream);
  stream.Write(m_bodyId);
}

void PMxFaceProxy::Load(RSeStream& stream) {
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  // Version 0 has neither member and version 1 has the path alone; what is not stored keeps its
  // default, so the body id stays 0.
  if (stored >= 1) m_relativePath = LoadPath(stream);
  if (stored >= 2) stream.Read(m_bodyId);
}

UTxResult PMxFaceProxy::Clone(PMxFaceProxy* target, RSeCloneCommander*) {
  target->m_relativePath = m_relativePath;
  target->m_bodyId = m_bodyId;
  return {};
}
