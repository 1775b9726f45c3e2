#include "app/cached/CachedWorkspace.h"

#include "app/cached/CacheStructure.h"
#include "app/cached/CacheWriter.h"
#include "app/cached/CachedAssembly.h"
#include "app/cached/ComponentContent.h"
#include "app/pointcloud/PointCloud.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/framework/model/AmRxOverrides.h"
#include "host/platform/Files.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"
#include "modelnodes/assembly/OwnComponentNodes.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace {

// The weld beads of an assembly have a record of their own, as if they were a part that lies within its file.
constexpr std::u16string_view c_weldSuffix = u"#weld";

WString WeldOf(const WString& assembly) { return assembly + WString(c_weldSuffix); }

WString FileOf(const WString& record) {
  return record.ends_with(c_weldSuffix) ? record.substr(0, record.size() - c_weldSuffix.size()) : record;
}

bool Reaches(UFRxDocument& from, const UFRxDocument& to, std::unordered_set<const UFRxDocument*>& met) {
  if (&from == &to) return true;
  const UFRxComponent& component = *from.Component();
  if (component.Instances() == 0 || !met.insert(&from).second) return false;
  for (std::int32_t i = 0; i < component.Instances(); ++i)
    if (UFRxDocument* placed = component.Instance(i)->RefdDocument(); placed && Reaches(*placed, to, met)) return true;
  return false;
}

// A cached part that shows its model asks the document for its colour.
void PublishColor(Document& part) {
  if (const auto look = FindAttr<PMxPartDrawAttr>(Part(part).Node()))
    part.SceneDoc().RenderingStyle(look->GetPartMaterial());
}

// Whether an assembly that was saved after the cache still means by each id what the cache does. Edits never give an id
// away again, but a file may be replaced by another, and the cache may have known instances that were never saved.
bool KeepsItsIds(const CGx::CacheFile& cache, const CGx::CacheFile::Document& cached, const WString& folder) {
  Workspace aside(folder);
  const std::optional<Assembly> assembly = aside.OpenAssembly(cached.path);
  return !assembly || std::ranges::all_of(cached.instances, [&](const CGx::CacheFile::Instance& instance) {
    const auto* model = RSe::Cast<InstanceModel>(assembly->Model().Find(instance.id));
    if (!model) return true;
    if (instance.flags & CGx::CacheFile::Instance::Local) return !model->File();
    return instance.document >= cache.documents.size() ||
           (model->File() && model->File()->Name() == cache.documents[instance.document].path);
  });
}

// Whoever collects metadata takes a drag for an override, and a cache would keep it for good.
class DragsSetAside {
 public:
  DragsSetAside() = default;
  DragsSetAside(const DragsSetAside&) = delete;
  DragsSetAside& operator=(const DragsSetAside&) = delete;
  ~DragsSetAside() {
    const RSeFailuresDropped dropped;
    for (const auto& [assembly, drag] : m_drags) assembly->AttachAttribute(drag);
  }

  void TakeFrom(AMxAssmNode& assembly) {
    std::vector<SmartPtr<TGxAttribute>> positions;
    if (assembly.Attributes()) assembly.Attributes()->FindAll(typeid(AMxPositionOverrideAttribute), positions);
    for (const SmartPtr<TGxAttribute>& position : positions)
      if (static_cast<const AMxPositionOverrideAttribute&>(*position).IsTransient()) {
        m_drags.emplace_back(&assembly, position);
        assembly.DetachAttribute(position);
      }
  }

 private:
  std::vector<std::pair<AMxAssmNode*, SmartPtr<TGxAttribute>>> m_drags;
};

class SketchPaths : public IFxAssemblyPathUtil, public RSeStaticInterface {
 public:
  SketchPaths() : RSeStaticInterface(UTxGuidForIFxAssemblyPathUtil) {}

  bool GetSketchPath(const TGxScenePath& path, UFRxPassiveOccPath& ids) override {
    for (const RSeRef<TGxSceneNode>& node : path) {
      const auto kind = node.HasTarget() ? node->NodeType() : TGxSceneNode::Plain;
      if (kind == TGxSceneNode::PlanarSketch || kind == TGxSceneNode::RigidSetInstance) ids.PushBack(node->GetNodeId());
    }
    return !ids.InstanceIds().empty();
  }
} s_sketchPaths;

}  // namespace

std::unique_ptr<CachedAssembly> CachedWorkspace::OpenLightWeight(const WString& name) {
  const std::optional<Assembly> assembly = OpenAssembly(name);
  const auto showsIt = [&](const CachedAssembly* scene) { return &scene->Root() == &assembly->Node(); };
  if (!assembly || std::ranges::any_of(m_scenes, showsIt)) return nullptr;
  CatchUp();
  const bool hasCache = OfferCache(name);
  if (!hasCache) Tell(name, u"is shown from its models, since it has no cache that fits");
  else if (m_scenes.empty()) m_placed.clear();
  if (hasCache) BoundRecords(Record(name));
  return std::unique_ptr<CachedAssembly>(new CachedAssembly(*this, *assembly, hasCache ? &Record(name) : nullptr));
}

// --- What the workspace hears ----------------------------------------------------------------------------------------

void CachedWorkspace::OnEntered(const WString& name, Document& document, bool isNew) {
  FWxSceneDoc& sceneDoc = document.SceneDoc();
  State& state = m_states[name];
  SetStamp(name, isNew ? ++m_edits : StampOf(name));
  sceneDoc.SetDirty(isNew);
  if (sceneDoc.IsPartDocument()) {
    Record(name).Type(UFRxDocument::Part);
    PublishColor(document);
    return;
  }

  const Assembly assembly = Assembly::In(document);
  state.isOfFormerFile = false;
  state.looks = state.looksInFile = ::LooksOf(assembly);
  sceneDoc.SetCache(state.offered);
  sceneDoc.SetInstanceFinder([assembly](std::uint32_t id) {
    return RSeRef<RDxComponentInstance>(RSe::Cast<InstanceModel>(assembly.Model().Find(id)));
  });
  Describe(name, assembly);
}

void CachedWorkspace::OnChanged(const WString& assembly, const AssemblyChange& change) {
  if (change.kind == AssemblyChange::Drag) {
    for (CachedAssembly* scene : m_scenes) scene->FollowDrag(Record(assembly), change);
    return;
  }
  News& news = m_news[assembly];
  news.hasOtherStructure |= change.kind == AssemblyChange::Structure;
  news.hasOtherLooks |= change.kind != AssemblyChange::Move;
  if (change.kind == AssemblyChange::Move) news.moved.insert(change.occurrence.front());
}

void CachedWorkspace::OnOtherContent(KWxComponentNode& component) { MakeContentFindable(component); }

// An add-in may have edited documents amid the save, before they were stored or after.
void CachedWorkspace::OnSaved(const std::vector<WString>& names) {
  std::set<WString> edited;
  for (const WString& name : names)
    if (IsEdited(name)) edited.insert(name);
  CatchUp();
  for (const WString& name : names) {
    if (edited.contains(name)) continue;
    SetStamp(name, StampOf(name));
    Find(name)->SceneDoc().SetDirty(false);
    if (TypeOf(name) == IFxDocument::Assembly) TakeSavedLooks(name);
  }
  for (const WString& name : names)
    if (TypeOf(name) == IFxDocument::Assembly) WriteCache(name);
  m_news.clear();  // those of the caches
}

// --- The occurrence model --------------------------------------------------------------------------------------------

// First the records: what has changed takes its caches back. Then the caches of the assemblies that have been placed.
// Then the scenes, which build from both. It ends with them at every call, also before a save: later edits would be
// told to nodes that are not there yet.
void CachedWorkspace::CatchUp() {
  if (m_news.empty()) return;
  for (CachedAssembly* scene : m_scenes) scene->LoadGraphics();
  for (const auto& [name, news] : std::exchange(m_news, {})) CatchUp(name, news);
  DescribePlaced();
  for (CachedAssembly* scene : m_scenes) scene->BringUpToDate();
}

void CachedWorkspace::CatchUp(const WString& name, const News& news) {
  State& state = m_states[name];
  const bool hasOtherContent = TakeContentChange(name);
  if (!hasOtherContent && !news.hasOtherLooks && news.moved.empty()) return;
  Document& document = *Find(name);
  document.SceneDoc().SetDirty(true);
  WithdrawCache(name);
  if (document.SceneDoc().IsPartDocument()) PublishColor(document);
  if (hasOtherContent || news.hasOtherStructure) SetStamp(name, ++m_edits);
  if (news.hasOtherStructure) Describe(name, Assembly::In(document));
  if (news.hasOtherLooks) state.looks = ::LooksOf(Assembly::In(document));
  for (CachedAssembly* scene : m_scenes) scene->Follow(Record(name), news.moved, news.hasOtherLooks);
}

UFRxDocument& CachedWorkspace::Record(const WString& name) {
  UFRxDocument& record = RecordOf(name);
  if (!record.Path().empty()) return record;
  record.Path(name);
  record.SetSceneDocFinder([this, file = FileOf(name)](std::int32_t option) {
    Document* document = Find(file);
    if (!document && option == UFRxDocument::MayLoad && (document = Open(file))) DescribePlaced();
    return document ? &document->SceneDoc() : nullptr;
  });
  return record;
}

void CachedWorkspace::SetStamp(const WString& name, std::uint64_t stamp) {
  Record(name).Stamp(stamp);
  if (TypeOf(name) == IFxDocument::Assembly) Record(WeldOf(name)).Stamp(stamp);
}

void CachedWorkspace::Describe(const WString& name, const Assembly& assembly) {
  UFRxDocument& record = Record(name);
  record.Type(UFRxDocument::Assembly);
  m_haveRecordsGrown = true;
  UFRxComponent& component = *record.Component();
  for (std::int32_t i = component.Instances(); i-- > 0;)
    if (const std::uint32_t id = component.Instance(i)->Id(); !RSe::Cast<InstanceModel>(assembly.Model().Find(id)))
      component.RemoveInstance(id);
  std::map<const ComponentFile*, UFRxRep*> reps;
  for (const InstanceModel* model : assembly.Model().Instances())
    DescribeInstance(name, *model, assembly.NodeOf(model->Id()), reps);

  std::deque<UFRxOccurrence>& overridden = m_states[name].overridden;
  overridden.clear();
  if (!assembly.Node().Attributes()) return;
  for (const SmartPtr<TGxAttribute>& attribute : *assembly.Node().Attributes()) {
    auto* replacing = RSe::Cast<AMxNodeOverrideAttribute>(attribute.get());
    if (!replacing || !replacing->GetOccurrenceOverride().HasTarget()) continue;
    overridden.emplace_back().PassiveOccPath(replacing->GetOccurrenceOverride()->GetOccurrencePath());
    replacing->SetUFRxOccurrence(&overridden.back());
  }
}

// Of the components that lie in the assembly itself, cached scenes know only the weld. They pass over the others, as
// they do over factories.
void CachedWorkspace::DescribeInstance(const WString& assembly, const InstanceModel& model,
                                       AMxComponentInstanceNode* node, std::map<const ComponentFile*, UFRxRep*>& reps) {
  const ComponentFile* file = model.File();
  const bool isWeld = RSe::Cast<KWxWeldbeadInstanceNode>(node);
  UFRxRep* rep = nullptr;
  if (file) {
    const auto [known, isNew] = reps.try_emplace(file);
    if (isNew) known->second = RepToPlace(file->Name(), assembly);
    rep = known->second;
  } else if (isWeld) {
    Record(WeldOf(assembly)).Type(UFRxDocument::Part);
    rep = Record(WeldOf(assembly)).Rep();
  }

  UFRxComponent& component = *Record(assembly).Component();
  const UFRxInstance* former = component.FindInstance(model.Id());
  const bool appears = !former || (former->Suppressed() && !model.IsSuppressed());
  if (appears && rep && rep->Document()->Type() != UFRxDocument::Part) m_placed.insert(file->Name());

  UFRxInstance& instance = component.AddInstance(model.Id(), rep);
  instance.IsLocal(!file);
  instance.IsInstanceToFactory(!file && !isWeld);
  instance.Suppressed(model.IsSuppressed());
  if (node) node->SetUFRxInstance(&instance);
}

// Null for a name that is none, and for the link that would close a circle.
UFRxRep* CachedWorkspace::RepToPlace(const WString& placed, const WString& assembly) {
  const std::optional<IFxDocument::EType> type = TypeOf(placed);
  if (!type) return nullptr;
  UFRxDocument& record = Record(placed);
  if (type == IFxDocument::Part && record.Type() == UFRxDocument::Unknown) {
    record.Type(UFRxDocument::Part);
    record.Stamp(FileStamp(PathOf(placed)));
  }
  std::unordered_set<const UFRxDocument*> met;
  return Reaches(record, Record(assembly), met) ? nullptr : record.Rep();
}

// A scene builds a new occurrence of an assembly from that one's cache, or else from the models.
void CachedWorkspace::DescribePlaced() {
  if (m_scenes.empty()) return;
  std::set<WString> loaded;
  while (!m_placed.empty()) {
    const WString name = m_placed.extract(m_placed.begin()).value();
    if (!loaded.contains(name) && !OfferCache(name)) LoadAssembliesBelow(name, loaded);
  }
  if (std::exchange(m_haveRecordsGrown, false))
    for (CachedAssembly* scene : m_scenes) BoundRecords(*scene->m_record);
}

// Each cache is bounded by its size, but files and caches of different times may multiply. A scene has nodes for every
// occurrence, so an assembly with too many goes without its components.
void CachedWorkspace::BoundRecords(UFRxDocument& root) {
  constexpr std::uint64_t c_mostOccurrences = ShownSizes::c_mostNodes / 4;
  std::unordered_map<const UFRxDocument*, std::uint64_t> counted;
  const auto count = [&](const auto& self, UFRxDocument* record) -> std::uint64_t {
    if (!record || record->Type() != UFRxDocument::Assembly) return 0;
    if (const auto known = counted.find(record); known != counted.end()) return known->second;
    const UFRxComponent& component = *record->Component();
    std::uint64_t below = 0;
    for (std::int32_t i = 0; i < component.Instances(); ++i)
      if (!component.Instance(i)->Suppressed()) below += self(self, component.Instance(i)->RefdDocument());
    if (below > c_mostOccurrences) {
      for (std::int32_t i = 0; i < component.Instances(); ++i) component.Instance(i)->SetRep(nullptr);
      Tell(record->Path(), u"is shown empty, since it would show too much");
      below = 0;
    }
    return counted[record] = component.Instances() + below;
  };
  count(count, &root);
}

// The live nodes must lead there too: that is the way of whoever collects metadata.
void CachedWorkspace::LoadAssembliesBelow(const WString& name, std::set<WString>& loaded) {
  if (!loaded.insert(name).second) return;
  const std::optional<Assembly> assembly = OpenAssembly(name);
  if (!assembly) return Record(name).Type(UFRxDocument::Assembly);
  std::set<ComponentFile*> files;
  for (const InstanceModel* instance : assembly->Model().Instances())
    if (ComponentFile* file = instance->File(); file && files.insert(file).second)
      if (TypeOf(file->Name()) == IFxDocument::Assembly) {
        LoadAssembliesBelow(file->Name(), loaded);
        if (Find(file->Name())) file->Node().LoadTarget();
      }
}

// Nobody tells of what is attached to the nodes of an assembly themselves, nor when it goes. So what is on only for a
// while is no reason to show other looks: windows would keep it.
void CachedWorkspace::TakeSavedLooks(const WString& name) {
  const Assembly assembly = Assembly::In(*Find(name));
  State& state = m_states[name];
  Looks looks = ::LooksOf(assembly);
  const Looks former = std::exchange(state.looksInFile, LooksInFileOf(assembly));
  const bool isOnForAWhile = state.looksInFile == former && looks != former;
  if (isOnForAWhile || looks == state.looks) return;
  state.looks = std::move(looks);
  for (CachedAssembly* scene : m_scenes) scene->Follow(Record(name), {}, true);
}

const Looks& CachedWorkspace::LooksOf(const UFRxDocument& assembly) { return m_states[assembly.Path()].looks; }

// --- Caches ----------------------------------------------------------------------------------------------------------

// Of any state of the assembly. Empty without, and when a document's name would lead out of the folder.
std::shared_ptr<CGx::CacheFile> CachedWorkspace::LoadCache(const WString& name) const {
  const auto hasSoundName = [](const CGx::CacheFile::Document& document) {
    const bool isWeld = document.path != FileOf(document.path);
    const std::optional<IFxDocument::EType> type = TypeOf(FileOf(document.path));
    const bool isPart = isWeld ? type == IFxDocument::Assembly : type == IFxDocument::Part;
    return isPart ? document.type == UFRxDocument::Part && document.instances.empty()
                  : type == IFxDocument::Assembly && document.type == UFRxDocument::Assembly;
  };
  auto file = std::make_shared<CGx::CacheFile>();
  const bool isSound = TypeOf(name) == IFxDocument::Assembly && file->Load(CachePathOf(name)) &&
                       !file->documents.empty() && std::ranges::all_of(file->documents, hasSoundName);
  return isSound ? file : std::make_shared<CGx::CacheFile>();
}

// Of what the file held when it had that stamp; 0 when that cannot be told any more.
std::uint64_t CachedWorkspace::ChecksumOf(const WString& file, std::uint64_t stamp) {
  HeldFile& held = m_heldFiles[file];
  const auto hasStamp = [&] { return FileStamp(PathOf(file)) == stamp; };
  std::vector<std::uint8_t> bytes;
  if (held.stamp != stamp && hasStamp() && ReadWholeFile(PathOf(file), bytes) && hasStamp())
    held = {stamp, Checksum(bytes)};
  return held.stamp == stamp ? held.checksum : 0;
}

// Whether it shows what the file held when it had that stamp. A copied file has another, and holds the same.
bool CachedWorkspace::Shows(const CGx::CacheFile::Document& document, std::uint64_t stamp) {
  return document.stamp == stamp ||
         (document.fileChecksum && document.fileChecksum == ChecksumOf(FileOf(document.path), stamp));
}

bool CachedWorkspace::ShowsFile(const CGx::CacheFile::Document& document) {
  return Shows(document, FileStamp(PathOf(FileOf(document.path))));
}

// New records get the stamps of their files, and the cache those of all records whose state it shows.
void CachedWorkspace::MatchStamps(CGx::CacheFile& cache) {
  for (CGx::CacheFile::Document& document : cache.documents) {
    UFRxDocument& record = Record(document.path);
    const WString file = FileOf(document.path);
    if (record.Type() == UFRxDocument::Unknown) record.Stamp(FileStamp(PathOf(file)));
    if (!Shows(document, record.Stamp())) continue;
    document.stamp = record.Stamp();
    if (document.fileChecksum) m_heldFiles[file] = {document.stamp, document.fileChecksum};
  }
}

std::optional<CachedWorkspace::Cache> CachedWorkspace::ReadCache(const WString& name) {
  std::shared_ptr<CGx::CacheFile> file = LoadCache(name);
  if (file->documents.empty() || file->documents[0].path != name || !ShowsFile(file->documents[0])) return {};
  std::optional<LooksByDocument> looks = StoredLooks(*file);
  return looks ? std::optional(Cache{std::move(file), std::move(*looks)}) : std::nullopt;
}

bool CachedWorkspace::OfferCache(const WString& name) {
  std::optional<Cache> cache = ReadCache(name);
  if (!cache) return false;
  RenewRecords(*cache->file);
  MatchStamps(*cache->file);
  if (!FitsRecords(*cache->file)) return false;

  // A file that has gone counts as unchanged.
  const std::vector<CGx::CacheFile::Document>& documents = cache->file->documents;
  for (std::uint32_t i = 0; i < documents.size(); ++i) {
    UFRxDocument& record = Record(documents[i].path);
    if (record.Stamp() == 0) record.Stamp(documents[i].stamp);
    if (record.Type() != UFRxDocument::Unknown || documents[i].type != UFRxDocument::Assembly) continue;
    State& state = m_states[documents[i].path];
    state.looks = state.looksInFile = cache->looks[i];
    state.isOfFormerFile = record.Stamp() != documents[i].stamp;
  }
  cache->file->BuildStructure([&](const CGx::CacheFile::Document& document) { return &Record(document.path); });
  DropStaleItems(*cache->file);

  m_offered.insert(name);
  m_states[name].offered = cache->file;
  if (Document* document = Find(name)) document->SceneDoc().SetCache(cache->file);
  return true;
}

// Scenes load what has changed since their cache, but nothing below a suppressed occurrence.
void CachedWorkspace::RenewRecords(const CGx::CacheFile& cache) {
  for (const CGx::CacheFile::Document& document : cache.documents)
    if (const auto state = m_states.find(document.path); state != m_states.end() && state->second.isOfFormerFile)
      OpenAssembly(document.path);
}

// A scene is built from the records and then filled from the cache, so both must have the same instances.
bool CachedWorkspace::FitsRecords(const CGx::CacheFile& cache) {
  return std::ranges::all_of(cache.documents, [&](const CGx::CacheFile::Document& document) {
    if (document.type != UFRxDocument::Assembly) return true;
    const UFRxDocument& record = Record(document.path);
    if (record.Type() == UFRxDocument::Unknown)
      return record.Stamp() == document.stamp || KeepsItsIds(cache, document, PathOf({}));
    const FWxSceneDoc* loaded = record.SceneDoc(UFRxDocument::OnlyIfLoaded);
    return record.Stamp() == document.stamp && !(loaded && loaded->IsDirty(true));
  });
}

// What has changed is shown from its model. Loaded after that, the cache would bring back the bodies that have gone.
void CachedWorkspace::DropStaleItems(CGx::CacheFile& cache) {
  std::vector<bool> isStale;
  for (const CGx::CacheFile::Document& document : cache.documents)
    isStale.push_back(Record(document.path).Stamp() != document.stamp);
  if (std::ranges::find(isStale, true) == isStale.end()) return;
  const CacheStructure structure(cache);
  std::erase_if(cache.items, [&](const TGxCacheItem& item) {
    const std::optional<std::uint32_t> document = structure.DocumentAt(ItemKey(item.key).occurrence);
    return !document || isStale[*document];
  });
}

void CachedWorkspace::WithdrawCache(const WString& name) {
  if (!m_offered.erase(name)) return;
  m_states[name].offered = nullptr;
  if (Document* document = Find(name)) document->SceneDoc().SetCache(nullptr);
}

// The leaves hold what they need of them.
void CachedWorkspace::WithdrawCaches() {
  if (m_offered.empty() || !std::ranges::all_of(m_scenes, &CachedAssembly::IsSettled)) return;
  for (const WString& name : std::set(m_offered)) WithdrawCache(name);
}

void CachedWorkspace::WriteCache(const WString& name) {
  std::set<WString> loaded;
  LoadAssembliesBelow(name, loaded);
  DragsSetAside drags;
  for (const WString& below : loaded)
    if (Document* document = Find(below)) drags.TakeFrom(Assembly::In(*document).Node());
  const std::shared_ptr<CGx::CacheFile> former = LoadCache(name);
  MatchStamps(*former);

  const Assembly assembly = Assembly::In(*Find(name));
  CGx::CacheFile cache = MakeCache(assembly, Record(name), *former);
  LooksByDocument looks;
  std::set<WString> scans;
  for (std::uint32_t i = 0; i < cache.documents.size(); ++i) {
    CGx::CacheFile::Document& document = cache.documents[i];
    const UFRxDocument& record = Record(document.path);
    if (document.type == UFRxDocument::Assembly) looks[i] = m_states[document.path].looksInFile;
    if (const FWxSceneDoc* open = record.SceneDoc(UFRxDocument::OnlyIfLoaded); open && open->IsDirty(true))
      document.stamp = c_stampOfUnsaved;
    // No cache holds the points of a scan, so its document is read on opening. The assembly's own is read anyway.
    if (Document* open = i > 0 ? Find(document.path) : nullptr; open && !PointCloud::AllIn(*open).empty()) {
      document.stamp = c_stampOfUnsaved;
      scans.insert(document.path);
    }
    document.fileChecksum = ChecksumOf(FileOf(document.path), document.stamp);
  }
  // What cannot be saved here, since somebody else has saved it meanwhile, must not cost others the cache they have.
  const auto fitsTheFiles = [&](const CGx::CacheFile& of) {
    return !of.documents.empty() && std::ranges::all_of(of.documents, [&](const CGx::CacheFile::Document& document) {
      return scans.contains(document.path) || ShowsFile(document);
    });
  };
  if (fitsTheFiles(*former) && !fitsTheFiles(cache)) return;
  StoreLooks(looks, cache);
  if (!cache.Save(CachePathOf(name))) Tell(name, u"has no cache, since that cannot be written");
}
