/*
 * Keeps the documents of one folder in memory, reads each from its file when first wanted, and
 * writes back those that would now be stored as something else. Open and New both go through
 * Enter, which makes a document findable by name and from its own objects, and then Welcome, which
 * starts to watch its content; counting changes works only after both. Saving goes by checksums of
 * the stored bytes, while change counts spare needless storing and tell which state went into the
 * file. The last part keeps a document from showing itself or too much, by names before placing
 * and by nodes when a link is resolved.
 */
#include "app/assembly/Workspace.h"

#include "app/assembly/ContentWatch.h"
#include "app/pointcloud/PointCloud.h"
#include "framework/core/Children.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeRefusal.h"
#include "host/utility/FirstFailure.h"
#include "host/utility/Held.h"
#include "host/utility/UTx.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <unordered_set>

// Everything in a document finds its workspace by this.
struct Workspace::Entry : IFxInterface, RSeObjectObserver {
  static constexpr UTxGUID c_guid = UTxGUID::FromName(u"Workspace");

  // New keeps the file made here, while Open puts the one it has read through in its place, since
  // that one has been told the checksum of the unedited document.
  Entry(Workspace& in, const WString& named) : workspace(in), name(named), file(in.PathOf(named)) {}
  const UTxGUID& GetInterfaceGuid() const override { return c_guid; }
  // Runs when document and file agree, after opening and after each write. Parts have no such
  // boxes, so theirs stay empty.
  void NoteBoxes() {
    if (!document->SceneDoc().IsPartDocument()) boxes = Assembly::In(*document).ComponentBoxes();
  }

  // What is taken from the watch goes into both the count and the flag, so that neither IsEdited
  // nor TakeContentChange misses what the other has taken. Several changes between two calls count
  // as one.
  std::uint64_t CountChanges() {
    if (content->TakeChange()) ++changes, hasOtherContent = true;
    return changes;
  }
  RSeBytes Store(const Assembly::Boxes& withBoxes, std::uint64_t& storedChanges);
  bool OnEvent(const RSeEvent* event) override;

  Workspace& workspace;
  WString name;
  std::unique_ptr<Document> document;
  std::optional<ContentWatch> content;  // once the document is whole
  SharedFile file;
  Assembly::Boxes boxes;  // of its components, with which it is stored as before while nobody edits it
  // Equal while nothing has been counted since the state in the file was stored, and then IsEdited
  // need not store anything. With 7 and 5 it has to compare checksums.
  std::uint64_t changes = 0, changesInFile = 0;
  bool hasOtherContent = false;  // since TakeContentChange was last asked

 private:
  std::vector<std::uint64_t*> m_storings;  // under way, each within the one before; null for copies that add-ins store
  // Meant for the next storing that begins, which takes it away; one that an add-in begins within
  // that finds null.
  std::uint64_t* m_next = nullptr;
};

// None for a name that would lead out of the folder: assemblies from anywhere may hold any.
std::optional<IFxDocument::EType> Workspace::TypeOf(const WString& name) {
  // The system takes a name to end at a null character, so one hidden before ".part" would pass
  // the test of the ending and yet lead to another file.
  if (!IsFileSpec(name) || name.find(u'\0') != WString::npos) return {};
  if (name.ends_with(u".part")) return IFxDocument::Part;
  if (name.ends_with(u".assembly")) return IFxDocument::Assembly;
  return {};
}

// What instances of the document show; null when it holds nothing of the kind.
static KWxComponentNode* ComponentIn(Document& document) {
  // A part hangs below the root of its scene, an assembly is the root itself. Open and Welcome
  // follow the result untested: DocumentFrom has turned away documents without a component, and
  // New makes one first.
  TGxGroupNode* root = document.SceneRoot().GetTarget();
  if (document.SceneDoc().IsPartDocument()) return FindChild<PMxPartNode>(*root).GetTarget();
  auto* assembly = RSe::Cast<AMxAssmNode>(root);
  return assembly && Assembly::HasModel(*assembly) ? assembly : nullptr;
}

// Null for what cannot be read, or is no part or assembly.
static std::unique_ptr<Document> DocumentFrom(std::span<const std::uint8_t> bytes, IFxDocument::EType type) {
  try {
    auto document = std::make_unique<Document>(bytes, type);
    // Without the move, the conditional would try to copy the pointer.
    return ComponentIn(*document) ? std::move(document) : nullptr;
  } catch (const UTxException&) {
    return nullptr;
  }
}

// With these boxes of components in place of today's.
static RSeBytes BytesOf(Document& document, const Assembly::Boxes& boxes = {}) {
  if (document.SceneDoc().IsPartDocument()) return Part(document).Save();
  Assembly assembly = Assembly::In(document);
  assembly.PrepareForSaving();
  // Put back once the document is stored, so that the boxes given here are seen in the bytes
  // alone.
  const Assembly::Boxes today = assembly.ComponentBoxes();
  const Opened others([&] { Assembly::SetComponentBoxes(boxes); }, [&] { Assembly::SetComponentBoxes(today); });
  return document.Save();
}

// 0 for one that would be refused.
static std::uint64_t StoredChecksumOf(Document& document, const Assembly::Boxes& boxes = {}) {
  // The result only serves for comparing, so a refusal is no error here. Write stores the document
  // again by itself and tells the user of it.
  try {
    return Checksum(BytesOf(document, boxes));
  } catch (const UTxException&) {
    return 0;
  }
}

// Add-ins may edit the document before its objects are stored, and after: only the first is in the bytes.
RSeBytes Workspace::Entry::Store(const Assembly::Boxes& withBoxes, std::uint64_t& storedChanges) {
  // Reset on the way out, so that no pointer to the caller's variable is left behind when the
  // storing fails before its first event.
  const Held next(m_next, &storedChanges);
  return BytesOf(*document, withBoxes);
}

// Before all add-ins.
bool Workspace::Entry::OnEvent(const RSeEvent* event) {
  if (event->IsPre()) {
    // Store sets a counter, and this takes it for the outer storing. If an add-in now stores a
    // copy, null goes on top; the end of the copy removes that and counts nothing, and the end of
    // the outer one finds its counter again.
    m_storings.push_back(std::exchange(m_next, nullptr));
  } else if (!m_storings.empty()) {  // as when an observer before this one has failed
    // Counted before the add-ins hear of the event: what they changed ahead of the storing is
    // included, what they change from now on is not, and leaves the document edited.
    if (std::uint64_t* storedChanges = m_storings.back()) *storedChanges = CountChanges();
    m_storings.pop_back();
  }
  return false;
}

Workspace::Workspace(const WString& folder) : m_folder(folder) {}
// Here and not in the header, where Entry and UFRxDocument are incomplete and could not be
// deleted.
Workspace::~Workspace() = default;

// Null for an object in no workspace. Of passes that on, but Announce, MayPlace and ComponentOf
// count on an entry.
Workspace::Entry* Workspace::EntryOf(const RSeIDed& object) { return RSe::Service<Entry>(&object); }

Workspace* Workspace::Of(const RSeIDed& object) {
  const Entry* entry = EntryOf(object);
  return entry ? &entry->workspace : nullptr;
}

void Workspace::Tell(const WString& name, const WString& trouble) { m_messages.push_back(name + u" " + trouble); }

// --- Documents -------------------------------------------------------------------------------------------------------

UFRxDocument& Workspace::RecordOf(const WString& name) {
  // The map holds pointers, so the reference given out stays good when more records are added.
  std::unique_ptr<UFRxDocument>& record = m_records[name];
  if (!record) record = std::make_unique<UFRxDocument>();
  return *record;
}

// The name must not be in use, or the entry that has it would be destroyed; Open and New look
// first. The content watch is still missing when this returns, so nothing may count changes before
// Welcome.
Workspace::Entry& Workspace::Enter(const WString& name, std::unique_ptr<Document> document) {
  Entry& entry = *(m_documents[name] = std::make_unique<Entry>(*this, name));
  entry.document = std::move(document);
  entry.document->Database().Interfaces().Add(Entry::c_guid, &entry);
  // Two neighbouring bits, from twice the number of the event on: number 5 would give bits 10 and
  // 11. OnEvent needs to hear of both the beginning and the end of a storing.
  RSeNotifier::NotifyOnEventTo(&entry.document->Database(), RSeEventSet{3} << 2 * RSeEvent::DatabaseSaved, &entry);
  RecordOf(name).Describe(entry.document->Database());
  return entry;
}

void Workspace::Welcome(Entry& entry, bool isNew) {
  // The callbacks keep a reference to the entry, which stays where it is, since the map holds it
  // by pointer.
  entry.content.emplace(
      *ComponentIn(*entry.document), [this, &entry] { OnContentNews(entry.name); },
      [this](KWxComponentNode& of) { OnOtherContent(of); });
  // A new document has no file to agree with yet; its boxes are noted when it is first written.
  if (!isNew) entry.NoteBoxes();
  OnEntered(entry.name, *entry.document, isNew);
}

Document& Workspace::New(const WString& name) {
  const std::optional<IFxDocument::EType> type = TypeOf(name);
  if (!type || Find(name) || UTx::DoesFileExist(PathOf(name)))
    throw std::invalid_argument("no free name for a new document: " + ToUtf8(name));
  Entry& entry = Enter(name, std::make_unique<Document>(*type));
  entry.document->SceneDoc().SetPath(PathOf(name));
  // Made only for the component they leave in the document, without which Welcome would follow a
  // null pointer.
  if (*type == IFxDocument::Part) Part{*entry.document};
  else Assembly::In(*entry.document);
  Welcome(entry, true);
  return *entry.document;
}

Document* Workspace::Find(const WString& name) const {
  const auto found = m_documents.find(name);
  return found == m_documents.end() ? nullptr : found->second->document.get();
}

std::unique_ptr<Document> Workspace::Read(const WString& name, SharedFile& file) {
  const std::optional<IFxDocument::EType> type = TypeOf(name);
  std::vector<std::uint8_t> bytes;
  // A bad name is turned down before anything is read, and the message tells the two cases apart.
  if (!type || !file.Read(bytes)) {
    Tell(name, type ? u"cannot be found" : u"is not the name of a document");
    return nullptr;
  }
  // Damaged files are listed too, missing ones are not.
  m_filesRead.push_back(name);
  std::unique_ptr<Document> document = DocumentFrom(bytes, *type);
  if (!document) {
    Tell(name, u"is damaged");
    return nullptr;
  }
  for (const WString& unknown : document->SkippedClasses()) Tell(name, u"is shown without its " + unknown);
  for (const WString& newer : document->ReducedClasses())
    Tell(name, u"would be saved without what a newer version has added to its " + newer);
  return document;
}

// A failure is not remembered: the next call tries the file again, and leaves its message again.
Document* Workspace::Open(const WString& name) {
  if (Document* open = Find(name)) return open;
  SharedFile file(PathOf(name));
  std::unique_ptr<Document> read = Read(name, file);
  if (!read) return nullptr;
  read->SceneDoc().SetPath(PathOf(name));
  for (PointCloud& scan : PointCloud::AllIn(*read)) scan.Refresh();  // whose file may lie beside the document
  // Taken after the scans are refreshed, so that what this changes in the document does not pass
  // for an edit, and before Enter, so that no entry listens to this storing.
  file.SetUnedited(StoredChecksumOf(*read));  // not that of the file, which another release may have written
  Entry& entry = Enter(name, std::move(read));
  entry.file = file;
  Document& document = *entry.document;
  // Has to be done before any instance asks for its component, since ComponentOf has these sizes
  // checked by Admit.
  m_sizes.Measure(name, *ComponentIn(document), document.Repeats());
  document.SceneDoc().SetComponent(ComponentIn(document)->GetLogicalComponent());
  if (!document.SceneDoc().IsPartDocument()) Assembly::In(document).Model().PublishStateNames();
  Welcome(entry, false);
  return &document;
}

std::optional<Assembly> Workspace::OpenAssembly(const WString& name) {
  // A part is turned down by its name alone and stays unread, on which Contains relies.
  Document* document = TypeOf(name) == IFxDocument::Assembly ? Open(name) : nullptr;
  return document ? std::optional(Assembly::In(*document)) : std::nullopt;
}

// --- Saving ----------------------------------------------------------------------------------------------------------

bool Workspace::TakeContentChange(const WString& name) {
  // Throws for a name that is not in memory, as do StampOf and IsEdited.
  Entry& entry = *m_documents.at(name);
  entry.CountChanges();
  return std::exchange(entry.hasOtherContent, false);
}

void Workspace::NoteChanges() {
  // Takes the changes from the watches without counting them, unlike CountChanges.
  for (const auto& [name, entry] : m_documents) entry->content->TakeChange();
}

std::uint64_t Workspace::StampOf(const WString& name) const { return m_documents.at(name)->file.Stamp(); }

// What was touched may only have been looked at.
bool Workspace::IsEdited(const WString& name) {
  Entry& entry = *m_documents.at(name);
  // The counts are compared first, since the checksum means storing the whole document. A change
  // that was undone raises the count but gives the old checksum, and so is no edit.
  return entry.CountChanges() != entry.changesInFile &&
         entry.file.IsEdited(StoredChecksumOf(*entry.document, entry.boxes));
}

// False without a message when the document is not in memory.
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
  SharedFile::Patience patience;
  FirstFailure failure;  // of an observer, which keeps no other document from being saved
  for (const WString& name : names)
    failure.Catch([&] {
      // When this throws, the document is missing from those saved, even if its file was written
      // by then.
      const SharedFile::EOutcome outcome = Write(*m_documents.at(name), mayReplaceOthers, patience);
      if (outcome == SharedFile::Written || outcome == SharedFile::Unchanged) saved.push_back(name);
      // An outcome that is none of these four leaves the document out of those saved, but does not
      // make the answer false.
      areSaved &= outcome != SharedFile::HasChanged && outcome != SharedFile::Failed;
    });
  failure.Catch([&] { OnSaved(saved); });
  // Named with its class to pass by any override, which might count these changes.
  Workspace::NoteChanges();  // recording what a document shows touches nodes, but changes nothing
  // Only now, after every document has had its turn and OnSaved has run.
  failure.Throw();
  return areSaved;
}

// A document was edited when it is stored as something else than before, whoever has looked at it meanwhile.
SharedFile::EOutcome Workspace::Write(Entry& entry, bool mayReplaceOthers, SharedFile::Patience& patience) {
  // Asked about a file that somebody else has changed. SaveAll leaves it alone; Save replaces it
  // if the document was edited here, or if the other bytes make no readable document.
  const auto mayReplace = [&](std::span<const std::uint8_t> others, bool isEdited) {
    return mayReplaceOthers && (isEdited || !DocumentFrom(others, *TypeOf(entry.name)));
  };
  std::uint64_t changes = 0, changesInBytes = 0;
  // Stores once more for the file itself, with no earlier boxes put in, and counts separately,
  // since add-ins may have edited the document since the first storing.
  const auto bytes = [&] {
    CreateFolder(m_folder);
    return entry.Store({}, changesInBytes);
  };
  try {
    // With the boxes of the last agreement: if a component has grown from 10 to 12 meanwhile, an
    // assembly that nobody edited still gives its old checksum and is not written.
    const std::uint64_t stored = Checksum(entry.Store(entry.boxes, changes));
    const SharedFile::EOutcome outcome = entry.file.Save(stored, bytes, mayReplace, patience);
    if (outcome == SharedFile::Written) {
      entry.NoteBoxes();
      // Not simply the present count: if the bytes were stored at 5 and an add-in has made it 6
      // since, the document remains edited.
      entry.changesInFile = changesInBytes;
    }
    // Or more of them, when an add-in has saved it meanwhile.
    if (outcome == SharedFile::Unchanged) entry.changesInFile = std::max(entry.changesInFile, changes);
    if (outcome == SharedFile::HasChanged) Tell(entry.name, u"was saved by somebody else meanwhile, and stays so");
    if (outcome == SharedFile::Failed) Tell(entry.name, u"cannot be written");
    return outcome;
  } catch (const RSeRefusal& refusal) {
    // Other exceptions go on to Save, which throws the first of them at its end.
    Tell(entry.name, FromUtf8(refusal.what()));
    return SharedFile::Failed;
  }
}

void Workspace::Announce(const RSeIDed& inAssembly, const AssemblyChange& change) {
  Entry& entry = *EntryOf(inAssembly);
  // A drag is passed on to listeners but does not count as an edit.
  if (change.kind != AssemblyChange::Drag) ++entry.changes;
  OnChanged(entry.name, change);
}

// --- One within another ----------------------------------------------------------------------------------------------

bool Workspace::Contains(const WString& outer, const WString& inner) {
  // The outer name is met from the start, so a document contains itself. Each name waits only
  // once, which ends the search even if the files form a circle. If a shows b and b shows the
  // inner c, the search stops on meeting c, without opening it.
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
    // Links not yet loaded are passed by, so nothing is read here. A circle that one of them would
    // close is found when that link is resolved in turn.
    if (node.IsLoaded() && met.insert(node.GetTarget()).second) waiting.push_back(node.GetTarget());
  };
  for (meet(&from); !waiting.empty();) {
    const TGxSceneNode* node = waiting.back();
    waiting.pop_back();
    // Any node of that document will do, not just its component.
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
  // The question is whether the placed document contains the assembly, which includes placing it
  // in itself. How much would be shown is left to ComponentOf.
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
  // The circle is looked for first, because Admit keeps account of what it lets in, and a document
  // left out must not be counted.
  if (LeadsInto(*component, assembly.document->Database())) TellOfCircle(file.Name(), assembly);
  else if (m_sizes.Admit(file.Name(), assembly.name)) return component;
  else Tell(file.Name(), u"is left out of " + assembly.name + u", since that would show too much");
  return nullptr;
}
