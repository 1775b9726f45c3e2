#include "app/assembly/Workspace.h"

#include "app/assembly/ContentWatch.h"
#include "app/model/Leftovers.h"
#include "framework/core/Children.h"
#include "framework/core/Held.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeLayout.h"
#include "host/runtime/RSeRefusal.h"
#include "host/runtime/RSeStoredWhileUsed.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <string_view>
#include <unordered_set>

// Everything in a document finds its workspace by this.
struct Workspace::Entry : IFxInterface {
  static constexpr UTxGUID c_guid = UTxGUID::FromName(u"Workspace");

  Entry(Workspace& in, const WString& named) : workspace(in), name(named) {}
  const UTxGUID& GetInterfaceGuid() const override { return c_guid; }

  Workspace& workspace;
  WString name;
  std::unique_ptr<Document> document;
  std::optional<ContentWatch> content;  // once the document is whole
  bool hasContentNews = false;
  bool isChanged = false;  // here, since it was read or written
};

// None for a name that would lead out of the folder: assemblies from anywhere may hold any.
std::optional<IFxDocument::EType> Workspace::TypeOf(const WString& name) {
  if (!IsFileSpec(name) || name.find(u'\0') != WString::npos) return {};
  if (name.ends_with(u".part")) return IFxDocument::Part;
  if (name.ends_with(u".assembly")) return IFxDocument::Assembly;
  return {};
}

static std::size_t HashOf(std::span<const std::uint8_t> bytes) {
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

// What instances of the document show; null when it holds nothing of the kind.
static KWxComponentNode* ComponentIn(Document& document) {
  TGxGroupNode* root = document.SceneRoot().GetTarget();
  if (document.SceneDoc().IsPartDocument()) return FindChild<PMxPartNode>(*root).GetTarget();
  auto* assembly = RSe::Cast<AMxAssmNode>(root);
  return assembly && Assembly::HasModel(*assembly) ? assembly : nullptr;
}

Workspace::Workspace(const WString& folder) : m_folder(folder) {}
Workspace::~Workspace() = default;

Workspace::Entry* Workspace::EntryOf(const RSeIDed& object) { return RSe::Service<Entry>(&object); }

Workspace* Workspace::Of(const RSeIDed& object) {
  const Entry* entry = EntryOf(object);
  return entry ? &entry->workspace : nullptr;
}

void Workspace::Tell(const WString& name, const WString& trouble) { m_messages.push_back(name + u" " + trouble); }

// --- Documents -------------------------------------------------------------------------------------------------------

UFRxDocument& Workspace::RecordOf(const WString& name) {
  std::unique_ptr<UFRxDocument>& record = m_records[name];
  if (!record) record = std::make_unique<UFRxDocument>();
  return *record;
}

Workspace::Entry& Workspace::Enter(const WString& name, std::unique_ptr<Document> document) {
  Entry& entry = *(m_documents[name] = std::make_unique<Entry>(*this, name));
  entry.document = std::move(document);
  entry.document->SceneDoc().SetPath(PathOf(name));
  entry.document->Database().Interfaces().Add(Entry::c_guid, &entry);
  RecordOf(name).Describe(entry.document->Database());
  return entry;
}

void Workspace::Welcome(Entry& entry, bool isNew) {
  const auto onNews = [this, &entry] {
    entry.hasContentNews = true;
    OnContentNews(entry.name);
  };
  entry.content.emplace(*ComponentIn(*entry.document), onNews, [this](KWxComponentNode& of) { OnOtherContent(of); });
  entry.isChanged = isNew;
  OnEntered(entry.name, *entry.document, isNew);
}

Document& Workspace::New(const WString& name) {
  const std::optional<IFxDocument::EType> type = TypeOf(name);
  if (!type || Find(name) || UTx::DoesFileExist(PathOf(name)))
    throw std::invalid_argument("no name for a new document: " + ToUtf8(name));
  Entry& entry = Enter(name, std::make_unique<Document>(*type));
  if (*type == IFxDocument::Part) Part{*entry.document};
  else Assembly::In(*entry.document);
  Welcome(entry, true);
  return *entry.document;
}

Document* Workspace::Find(const WString& name) const {
  const auto found = m_documents.find(name);
  return found == m_documents.end() ? nullptr : found->second->document.get();
}

std::unique_ptr<Document> Workspace::Read(const WString& name) {
  const std::optional<IFxDocument::EType> type = TypeOf(name);
  std::vector<std::uint8_t> bytes;
  if (!type || !ReadWholeFile(PathOf(name), bytes)) {
    Tell(name, type ? u"cannot be found" : u"is not the name of a document");
    return nullptr;
  }
  m_filesRead.push_back(name);
  m_held[name] = HashOf(bytes);
  try {
    auto document = std::make_unique<Document>(bytes, *type);
    if (!ComponentIn(*document)) UTX_THROW_BAD_DATA();
    for (const WString& unknown : document->SkippedClasses()) Tell(name, u"is shown without its " + unknown);
    return document;
  } catch (const UTxException&) {
    Tell(name, u"is damaged");
    return nullptr;
  }
}

Document* Workspace::Open(const WString& name) {
  if (Document* open = Find(name)) return open;
  std::unique_ptr<Document> read = Read(name);
  if (!read) return nullptr;
  Entry& entry = Enter(name, std::move(read));
  Document& document = *entry.document;
  m_sizes.Measure(name, *ComponentIn(document), document.Repeats());
  document.SceneDoc().SetComponent(ComponentIn(document)->GetLogicalComponent());
  if (!document.SceneDoc().IsPartDocument()) Assembly::In(document).Model().PublishStateNames();
  Welcome(entry, false);
  return &document;
}

std::optional<Assembly> Workspace::OpenAssembly(const WString& name) {
  Document* document = TypeOf(name) == IFxDocument::Assembly ? Open(name) : nullptr;
  return document ? std::optional(Assembly::In(*document)) : std::nullopt;
}

// --- Saving ----------------------------------------------------------------------------------------------------------

bool Workspace::TakeContentChange(const WString& name) {
  Entry& entry = *m_documents.at(name);
  if (!std::exchange(entry.hasContentNews, false) || !entry.content->TakeChange()) return false;
  return entry.isChanged = true;
}

void Workspace::NoteChanges() {
  for (const auto& [name, entry] : m_documents) TakeContentChange(name);
}

void Workspace::ForgetContentNews() {
  for (const auto& [name, entry] : m_documents)
    if (std::exchange(entry->hasContentNews, false)) entry->content->TakeChange();
}

bool Workspace::Save(const WString& name) { return Find(name) && Save({name}, true); }

bool Workspace::SaveAll() {
  std::vector<WString> names;
  for (const auto& [name, entry] : m_documents) names.push_back(name);
  return Save(names, false);
}

bool Workspace::Save(const std::vector<WString>& names, bool mayReplaceOthers) {
  NoteChanges();
  bool areSaved = true;
  std::vector<WString> saved;
  for (const WString& name : names) {
    const EOutcome outcome = Write(*m_documents.at(name), mayReplaceOthers);
    if (outcome == Saved) saved.push_back(name);
    areSaved &= outcome != Failed;
  }
  ForgetContentNews();  // writing touches nodes, as recording does, but changes no document
  OnSaved(saved);
  ForgetContentNews();
  return areSaved;
}

static RSeBytes BytesOf(Document& document, RSeLayout& layout) {
  if (document.SceneDoc().IsPartDocument()) return Part(document).Save(&layout);
  Assembly::In(document).PrepareForSaving();
  return document.Save(&layout);
}

// A document holds the level of detail and the material in which each body was drawn last. To have looked at it is no
// change; but where something else was done too, the material may be what the user chose.
static bool DifferByLooksAtMost(std::span<const std::uint8_t> file, std::span<const std::uint8_t> document,
                                const RSeLayout& layout, bool isTouched) {
  const auto isOfLastDraw = [isTouched](const RSeMetaType* type) {
    return type == RSeMeta<TGxSwitchCasePrimAttr>::Get() ||
           (!isTouched && type == RSeMeta<TGxColorMaterialPrimAttr>::Get());
  };
  if (file.size() != document.size()) return false;
  std::size_t begin = 0;
  const auto areSameUpTo = [&](std::size_t end) {
    return std::equal(file.begin() + begin, file.begin() + end, document.begin() + begin);
  };
  for (const RSeLayout::Record& record : layout.records)
    if (isOfLastDraw(record.type)) {
      if (!areSameUpTo(record.begin)) return false;
      begin = record.end;
    }
  return areSameUpTo(file.size());
}

// Former versions left in their files what nothing refers to any more. To leave that out is no change either.
static bool DifferByLeftoversAtMost(std::span<const std::uint8_t> file, std::size_t sizeWithout, Document& document,
                                    bool isTouched) {
  if (file.size() <= sizeWithout) return false;
  const Opened all([&] { document.Database().Interfaces().Remove(RSeStoredWhileUsed::c_guid); },
                   [&] { LeaveOutLeftovers(document.Database()); });
  RSeLayout layout;
  return DifferByLooksAtMost(file, BytesOf(document, layout), layout, isTouched);
}

// The time and the size of a file may be the same after somebody else has saved it, and others though nobody changed
// it. So what it holds decides.
Workspace::EOutcome Workspace::Write(Entry& entry, bool mayReplaceOthers) {
  const auto fail = [&](const WString& trouble) {
    Tell(entry.name, trouble);
    return Failed;
  };
  const WString path = PathOf(entry.name);
  std::vector<std::uint8_t> file;
  const bool hasFile = ReadWholeFile(path, file);
  RSeBytes bytes;
  bool isUpToDate;
  try {
    RSeLayout layout;
    bytes = BytesOf(*entry.document, layout);
    isUpToDate = hasFile && (DifferByLooksAtMost(file, bytes, layout, entry.isChanged) ||
                             DifferByLeftoversAtMost(file, bytes.size(), *entry.document, entry.isChanged));
  } catch (const RSeRefusal& refusal) {
    return fail(FromUtf8(refusal.what()));
  }

  std::size_t& held = m_held[entry.name];  // 0 for a new document
  std::size_t holds = HashOf(file);
  if (!isUpToDate) {
    if (hasFile && holds != held && !mayReplaceOthers)
      return entry.isChanged ? fail(u"was saved by somebody else meanwhile, and stays so") : LeftToOthers;
    const bool isWritten = CreateFolder(m_folder) && ReplaceFile(path, bytes);
    if (isWritten) holds = HashOf(bytes);
    else if (entry.isChanged || mayReplaceOthers || !hasFile) return fail(u"cannot be written");
  }
  held = holds;
  entry.isChanged = false;
  return Saved;
}

void Workspace::Announce(const RSeIDed& inAssembly, const AssemblyChange& change) {
  Entry& assembly = *EntryOf(inAssembly);
  assembly.isChanged |= change.kind != AssemblyChange::Drag;
  OnChanged(assembly.name, change);
}

// --- One within another ----------------------------------------------------------------------------------------------

bool Workspace::Contains(const WString& outer, const WString& inner) {
  std::set<WString> met{outer};
  for (std::vector<WString> waiting{outer}; !waiting.empty() && !met.contains(inner);) {
    const std::optional<Assembly> assembly = OpenAssembly(waiting.back());
    waiting.pop_back();
    if (!assembly) continue;
    for (const InstanceModel* instance : assembly->Model().Instances())
      if (instance->File() && met.insert(instance->File()->Name()).second) waiting.push_back(instance->File()->Name());
  }
  return met.contains(inner);
}

// Through what is in memory, as a view would go.
static bool LeadsInto(const TGxSceneNode& from, const RSeDatabase& database) {
  std::unordered_set<const TGxSceneNode*> met;
  std::vector<const TGxSceneNode*> waiting;
  const auto meet = [&](const RSeRef<TGxSceneNode>& node) {
    if (node.IsLoaded() && met.insert(node.GetTarget()).second) waiting.push_back(node.GetTarget());
  };
  for (meet(&from); !waiting.empty();) {
    const TGxSceneNode* node = waiting.back();
    waiting.pop_back();
    if (RSe::DatabaseOf(node) == &database) return true;
    if (const auto* group = RSe::Cast<TGxGroupNode>(node)) std::ranges::for_each(group->GetChildren(), meet);
    if (const auto* instance = RSe::Cast<TGxInstanceNode>(node)) meet(instance->InstancedNode());
  }
  return false;
}

void Workspace::TellOfCircle(const WString& placed, const Entry& assembly) {
  Tell(placed, u"is left out of " + assembly.name + u", which would contain itself");
}

bool Workspace::MayPlace(const WString& name, const AssemblyModel& into) {
  if (!TypeOf(name)) Tell(name, u"is not the name of a document");
  else if (const Entry& assembly = *EntryOf(into); Contains(name, assembly.name)) TellOfCircle(name, assembly);
  else return true;
  return false;
}

// Files that were put together from different times may form a circle, or multiply beyond all measure. The link that
// would do so stays open.
KWxComponentNode* Workspace::ComponentOf(const ComponentFile& file) {
  Document* document = Open(file.Name());
  KWxComponentNode* component = document ? ComponentIn(*document) : nullptr;
  const Entry& assembly = *EntryOf(file);
  if (!component) return nullptr;
  if (LeadsInto(*component, assembly.document->Database())) TellOfCircle(file.Name(), assembly);
  else if (m_sizes.Admit(file.Name(), assembly.name)) return component;
  else Tell(file.Name(), u"is left out of " + assembly.name + u", since that would show too much");
  return nullptr;
}
