#include "host/runtime/RSeMetaType.h"

#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeMetaContext.h"
#include "host/runtime/RSeStorageIndex.h"
#include "host/runtime/RSeStream.h"

#include <algorithm>
#include <stdexcept>
#include <unordered_map>

namespace {

struct Registry {
  std::vector<RSeMetaType*> all;
  std::unordered_map<WString, RSeMetaType*> byName;
  std::unordered_map<UTxGUID, RSeMetaType*> byClass;

  static Registry& Get() {
    static auto& registry = *new Registry;
    return registry;
  }
};

template <class Map, class Key>
RSeMetaType* Lookup(const Map& map, const Key& key) {
  auto found = map.find(key);
  return found == map.end() ? nullptr : found->second;
}

}  // namespace

RSeMetaType::RSeMetaType(UTxLiteralStr name, std::uint32_t size, const UTxGUID& library, const UTxGUID& cls,
                         std::uint16_t version, std::uint32_t flags, RSeMetaType* parent, std::uint16_t embeddedCount,
                         std::uint16_t baseCount, bool)
    : m_name(name),
      m_size(size),
      m_library(library),
      m_class(cls),
      m_version(version),
      m_flags(flags),
      m_hasParent(parent && baseCount) {
  m_contained.reserve(std::size_t{embeddedCount} + m_hasParent);
  if (m_hasParent) {
    m_contained.push_back(parent);
    m_lineage = parent->m_lineage;
    m_depth = parent->m_depth + 1;
  }
  m_lineage.at(m_depth) = this;
}

RSeMetaType::RSeMetaType(const RSeMetaType& source, std::uint16_t typeCount)
    : m_name(source.m_name),
      m_size(source.m_size),
      m_library(source.m_library),
      m_class(source.m_class),
      m_version(source.m_version),
      m_flags(source.m_flags),
      m_hasParent(source.m_hasParent),
      m_isRoot(source.m_isRoot),
      m_contained(source.m_contained),
      m_lineage(source.m_lineage),
      m_depth(source.m_depth),
      m_load(source.m_load),
      m_fixPtrs(source.m_fixPtrs),
      m_postRestore(source.m_postRestore) {
  m_contained.reserve(typeCount);
}

RSeMetaType::~RSeMetaType() { Unregister(); }

RSeMetaType* RSeMetaType::Get(const WString& name) { return Lookup(Registry::Get().byName, name); }
RSeMetaType* RSeMetaType::Get(const UTxGUID& cls) { return Lookup(Registry::Get().byClass, cls); }
const std::vector<RSeMetaType*>& RSeMetaType::All() { return Registry::Get().all; }

void RSeMetaType::Register() {
  Registry& registry = Registry::Get();
  if (registry.byName.contains(m_name) || (!m_class.IsNull() && registry.byClass.contains(m_class)))
    throw std::logic_error("registered twice: " + std::string(m_name.begin(), m_name.end()));
  registry.all.push_back(this);
  registry.byName.emplace(m_name, this);
  if (!m_class.IsNull()) registry.byClass.emplace(m_class, this);
  m_registered = true;
}

void RSeMetaType::Unregister() {
  if (!std::exchange(m_registered, false)) return;
  Registry& registry = Registry::Get();
  std::erase(registry.all, this);
  registry.byName.erase(m_name);
  registry.byClass.erase(m_class);
}

void RSeMetaType::SetParent(RSeMetaType* parent) {
  if (m_hasParent) m_contained.erase(m_contained.begin());
  m_hasParent = parent != nullptr;
  if (parent) m_contained.insert(m_contained.begin(), parent);
}

const RSeMetaType* RSeMetaType::Family() const {
  if (const RSeMetaType* counted = RSeMeta<RSeCountedObj>::Get(); counted->IsMetaBaseOf(this)) return counted;
  std::size_t depth = 0;
  while (depth < m_depth && m_lineage[depth]->m_isRoot) ++depth;
  return m_lineage[depth];
}

void RSeMetaType::SetHooks(LoadHook load, FixPtrsHook fixPtrs, PostRestoreHook postRestore) {
  m_load = load;
  m_fixPtrs = fixPtrs;
  m_postRestore = postRestore;
}

RSeMetaType* RSeMetaType::MigrateInst(std::uint16_t storedVersion, std::uint16_t typeCount) {
  auto* copy = new RSeMetaType(*this, typeCount);
  copy->SetVersion(storedVersion);
  copy->SetFlags(m_flags | MigrationCopy);
  return copy;
}

void* RSeMetaType::Construct(RSeSegment*, std::uint32_t) { return nullptr; }
void* RSeMetaType::Construct(RSeSegment*) { return nullptr; }
void RSeMetaType::SeedPtrs(void*, RSeAddrMap&, std::uint32_t) {}
void RSeMetaType::Save(void*, RSeStream&) {}
void RSeMetaType::SetObAuxData(void*, RSeAuxData*) {}
RSeAuxData* RSeMetaType::GetObAuxData(void*) { return nullptr; }
UTxResult RSeMetaType::Clone(const void*, void*, RSeCloneCommander*) { return {}; }
UTxResult RSeMetaType::PostClone(void*, void*, RSeCloneCommander*) { return {}; }
void RSeMetaType::FixPtrsAuxData(void*, RSeMetaContext&) {}

void RSeMetaType::_Save(void* object, RSeStream& stream) {
  if (m_isRoot) return;
  RSeMetaContext& context = stream.GetMetaContext();
  const Held level = context.Enter(context.GetEmbeddedMT(this));
  const std::size_t start = stream.BeginLevel();
  if (const auto* write = stream.m_index ? stream.m_index->WriterOf(CurrentInst()) : nullptr) (*write)(object, stream);
  else Save(object, stream);
  stream.EndLevel(start);
}

void RSeMetaType::_Load(void* object, RSeStream& stream) {
  if (m_isRoot) return;
  const Held level = stream.GetMetaContext().Enter(this);
  const RSeStream::Part part(stream);
  if (m_load) m_load(object, stream);
}

void RSeMetaType::_vFixPtrs(void* object, RSeMetaContext& context) {
  if (m_isRoot) return;
  const Held level = context.Enter(this);
  if (m_fixPtrs) m_fixPtrs(object, context);
}

UTxResult RSeMetaType::_vPostRestore(void* object, RSeMetaContext& context) {
  if (m_isRoot) return {};
  const Held level = context.Enter(this);
  return m_postRestore ? m_postRestore(object, context) : UTxResult();
}

UTxResult RSeMetaType::_Clone(const void* source, void* target, RSeCloneCommander* commander) {
  if (m_isRoot) return {};
  const Held level = commander->GetMetaContext().Enter(this);
  return Clone(source, target, commander);
}

UTxResult RSeMetaType::_PostClone(void* target, void* source, RSeCloneCommander* commander) {
  if (m_isRoot) return {};
  const Held level = commander->GetMetaContext().Enter(this);
  return PostClone(target, source, commander);
}

RSeTransientMetaType::RSeTransientMetaType(UTxLiteralStr name, std::uint32_t size, std::uint32_t flags,
                                           RSeMetaType* parent, std::uint16_t embeddedCount, std::uint16_t baseCount,
                                           bool module)
    : RSeMetaType(name, size, {}, {}, 0, flags, parent, embeddedCount, baseCount, module) {}

RSeMetaType* _GetMeta(const void*) {
  static auto& generic = *new RSeMetaType(u"", 0, {}, {}, 0, RSeMetaType::Always, nullptr, 0, 0, false);
  return &generic;
}
