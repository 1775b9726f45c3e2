#pragma once

#include "app/assembly/Assembly.h"
#include "app/assembly/ShownSizes.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "host/platform/SharedFile.h"

#include <map>
#include <memory>
#include <optional>

class UFRxDocument;

// The documents of one folder, which go by the names of their files: "bolt.part", "gearbox.assembly". Each is read when
// it is first wanted, and stays until the workspace goes; views of them go first.
//
//   Workspace workspace(folder);
//   std::optional<Assembly> gearbox = workspace.OpenAssembly(u"gearbox.assembly");  // one file
//   CanvasView(canvas, 0, &gearbox->Node()).From(direction).Draw();                 // those of all that shows
class Workspace {
 public:
  explicit Workspace(const WString& folder);
  virtual ~Workspace();
  Workspace(const Workspace&) = delete;
  Workspace& operator=(const Workspace&) = delete;

  static Workspace* Of(const RSeIDed& object);  // null for what lies in none

  // An empty part or assembly, as the name ends. Throws std::invalid_argument for a name that is none, or in use, if
  // only by a file.
  Document& New(const WString& name);
  Assembly NewAssembly(const WString& name) { return Assembly::In(New(name)); }

  Document* Open(const WString& name);  // null, with a message, when it cannot be read
  std::optional<Assembly> OpenAssembly(const WString& name);
  Document* Find(const WString& name) const;  // only among those in memory

  // Both write what was edited here, and only that. They answer false, with a message, when a file cannot be written;
  // it then stays as it was.
  bool Save(const WString& name);  // in place of what somebody else has saved since it was read
  // All that are in memory. What somebody else has saved stays so; the answer is false when it was edited here too.
  bool SaveAll();

  // --- For assemblies; both leave a message when they refuse --------------------------------------------------------
  // False when the assembly would contain itself. Reads the assemblies below the document, but no part.
  bool MayPlace(const WString& name, const AssemblyModel& into);
  KWxComponentNode* ComponentOf(const ComponentFile& file);  // null: its instances are gaps

  void Announce(const RSeIDed& inAssembly, const AssemblyChange& change);

  WString PathOf(const WString& name) const { return m_folder + u"/" + name; }
  const std::vector<WString>& FilesRead() const { return m_filesRead; }
  const std::vector<WString>& Messages() const { return m_messages; }  // for the user

 protected:
  // What is known of a document whether it is in memory or not; made when it is first asked for.
  UFRxDocument& RecordOf(const WString& name);
  static std::optional<IFxDocument::EType> TypeOf(const WString& name);  // none for what is no name of a document
  void Tell(const WString& name, const WString& trouble);

  // Whether what a document shows by itself has changed since the last call.
  bool TakeContentChange(const WString& name);

  std::uint64_t StampOf(const WString& name) const;  // of the file that a document in memory was read or written as
  bool IsEdited(const WString& name);                // since the state of it that is in its file was stored

  virtual void OnEntered(const WString& /*name*/, Document&, bool /*isNew*/) {}  // it is in memory, and whole
  virtual void OnChanged(const WString& /*assembly*/, const AssemblyChange&) {}
  virtual void OnContentNews(const WString& /*name*/) {}    // amid a change: TakeContentChange is worth asking
  virtual void OnOtherContent(KWxComponentNode& /*of*/) {}  // it has come to be other nodes
  virtual void NoteChanges();                               // before a save: calls TakeContentChange for all documents
  virtual void OnSaved(const std::vector<WString>& /*names*/) {}  // all whose files hold them after one command

 private:
  struct Entry;

  static Entry* EntryOf(const RSeIDed& object);
  Entry& Enter(const WString& name, std::unique_ptr<Document> document);
  void Welcome(Entry& entry, bool isNew);  // once its document is whole
  std::unique_ptr<Document> Read(const WString& name, SharedFile& file);

  bool Save(const std::vector<WString>& names, bool mayReplaceOthers);
  SharedFile::EOutcome Write(Entry& entry, bool mayReplaceOthers, SharedFile::Patience& patience);

  bool Contains(const WString& outer, const WString& inner);  // or is it
  void TellOfCircle(const WString& placed, const Entry& assembly);

  WString m_folder;
  std::map<WString, std::unique_ptr<UFRxDocument>> m_records;  // outlive the documents
  std::map<WString, std::unique_ptr<Entry>> m_documents;
  ShownSizes m_sizes;
  std::vector<WString> m_filesRead, m_messages;
};
