#include "app/assembly/Workspace.h"

#include "framework/core/Children.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeRefusal.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <unordered_set>

// Everything in a document finds its workspace by this.
struct Workspace::Entry : IFxInterface {
  static constexpr UTxGUID c_guid = UTxGUID::FromName(u"Workspace");

  Entry(Workspace& in, const WString& named) : workspace(in), name(named) {}
  const UTxGUID& GetInterfaceGuid() const override { return c_guid; }

  Workspace& workspace;
  WString name;
  std::unique_ptr<Document> document;
};

// None for a name that would lead out of the folder: assemblies from anywhere may hold any.
std::optional<IFxDocument::EType> Workspace::TypeOf(const WString& name) {
  if (!IsFileSpec(name) || name.find(u'\0') != WString::npos) return {};
  if (name.ends_with(u".part")) return IFxDocument::Part;
  if (name.ends_with(u".assembly")) return IFxDocument::Assembly;
  return {};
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

Document& Workspace::Enter(const WString& name, std::unique_ptr<Document> document) {
  Entry& entry = *(m_documents[name] = std::make_unique<Entry>(*this, name));
  entry.document = std::move(document);
  entry.document->SceneDoc().SetPath(PathOf(name));
  entry.document->Database().Interfaces().Add(Entry::c_guid, &entry);
  RecordOf(name).Describe(entry.document->Database());
  return *entry.document;
}

Document& Workspace::New(const WString& name) {
  const std::optional<IFxDocument::EType> type = TypeOf(name);
  if (!type || Find(name) || UTx::DoesFileExist(PathOf(name)))
    throw std::invalid_argument("no name for a new document: " + ToUtf8(name));
  Document& document = Enter(name, std::make_unique<Document>(*type));
  if (*type == IFxDocument::Part) Part{document};
  else Assembly::In(document);
  OnEntered(name, document, true);
  return document;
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
  Document& document = Enter(name, std::move(read));
  m_sizes.Measure(name, *ComponentIn(document), document.Repeats());
  document.SceneDoc().SetComponent(ComponentIn(document)->GetLogicalComponent());
  if (!document.SceneDoc().IsPartDocument()) Assembly::In(document).Model().PublishStateNames();
  OnEntered(name, document, false);
  return &document;
}

std::optional<Assembly> Workspace::OpenAssembly(const WString& name) {
  Document* document = TypeOf(name) == IFxDocument::Assembly ? Open(name) : nullptr;
  return document ? std::optional(Assembly::In(*document)) : std::nullopt;
}

bool Workspace::Write(const WString& name) {
  Document* document = Find(name);
  if (!document) return false;
  OnSaving(name);
  const bool isPart = document->SceneDoc().IsPartDocument();
  if (!isPart) Assembly::In(*document).PrepareForSaving();
  try {
    const RSeBytes bytes = isPart ? Part(*document).Save() : document->Save();
    if (CreateFolder(m_folder) && ReplaceFile(PathOf(name), bytes)) return true;
    Tell(name, u"cannot be written");
  } catch (const RSeRefusal& refusal) {
    Tell(name, FromUtf8(refusal.what()));
  }
  return false;
}

bool Workspace::Save(const WString& name) {
  if (!Write(name)) return false;
  OnSaved({name});
  return true;
}

bool Workspace::SaveAll() {
  bool areSaved = true;
  std::vector<WString> saved;
  for (const auto& [name, entry] : m_documents)
    if (Write(name)) saved.push_back(name);
    else areSaved = false;
  OnSaved(saved);
  return areSaved;
}

void Workspace::Announce(const RSeIDed& inAssembly, const AssemblyChange& change) {
  OnChanged(EntryOf(inAssembly)->name, change);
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
