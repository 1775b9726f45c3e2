#pragma once

#include "app/assembly/Workspace.h"
#include "app/cached/CachedLooks.h"
#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/cachedgraphics/UFRxOccurrence.h"

#include <deque>
#include <set>

class CachedAssembly;

// A workspace for large assemblies. Beside each that it saves it writes a graphics cache, and from that it can show one
// without reading its parts. It keeps the occurrence model in step with the documents that are in memory; these are
// edited as in any workspace.
//
//   CachedWorkspace workspace(folder);
//   std::unique_ptr<CachedAssembly> machine = workspace.OpenLightWeight(u"machine.assembly");  // one file, one cache
//   CanvasView view(canvas, 0, &machine->Root());
//   machine->ShowIn(view.Walk(), view.Context());
class CachedWorkspace : public Workspace {
 public:
  using Workspace::Workspace;

  // Null when the assembly cannot be read, or is open in this way already. When its cache is missing, damaged or of
  // another state of it, a message says so and it shows its models. It goes before the workspace.
  std::unique_ptr<CachedAssembly> OpenLightWeight(const WString& name);

  WString CachePathOf(const WString& name) const { return PathOf(name) + u".cache"; }

  // Of an assembly as it was saved last; null without. No document is opened.
  struct Cache {
    std::shared_ptr<CGx::CacheFile> file;
    LooksByDocument looks;
  };
  std::optional<Cache> ReadCache(const WString& name);

 private:
  friend class CachedAssembly;

  struct State {  // of a document, besides its record
    Looks looks;
    Looks looksInFile;                        // for caches
    std::shared_ptr<CGx::CacheFile> offered;  // until a scene has loaded it
    std::deque<UFRxOccurrence> overridden;    // for the attributes that replace bodies, while it is in memory
    bool isOfFormerFile = false;              // record and looks of an assembly come from a cache older than its file
  };
  struct HeldFile {  // of what it held when it had that stamp
    std::uint64_t stamp = 0, checksum = 0;
  };
  struct News {  // since the records were last brought up to date
    bool hasOtherStructure = false, hasOtherLooks = false;
    std::set<std::uint32_t> moved;
  };

  void OnEntered(const WString& name, Document& document, bool isNew) override;
  void OnChanged(const WString& assembly, const AssemblyChange& change) override;
  void OnContentNews(const WString& name) override { m_news.try_emplace(name); }
  void OnOtherContent(KWxComponentNode& component) override;
  void NoteChanges() override { CatchUp(); }
  void OnSaved(const std::vector<WString>& names) override;

  // --- The occurrence model -----------------------------------------------------------------------------------------
  void CatchUp();  // with all edits, and the scenes too
  void CatchUp(const WString& name, const News& news);
  UFRxDocument& Record(const WString& name);
  void SetStamp(const WString& name, std::uint64_t stamp);
  void Describe(const WString& name, const Assembly& assembly);
  void DescribeInstance(const WString& assembly, const InstanceModel& model, AMxComponentInstanceNode* node,
                        std::map<const ComponentFile*, UFRxRep*>& reps);
  UFRxRep* RepToPlace(const WString& placed, const WString& assembly);
  void DescribePlaced();
  void LoadAssembliesBelow(const WString& name, std::set<WString>& loaded);
  void BoundRecords(UFRxDocument& root);  // before a scene is built of them
  void TakeSavedLooks(const WString& name);
  const Looks& LooksOf(const UFRxDocument& assembly);

  // --- Caches -------------------------------------------------------------------------------------------------------
  std::shared_ptr<CGx::CacheFile> LoadCache(const WString& name) const;
  std::uint64_t ChecksumOf(const WString& file, std::uint64_t stamp);
  bool Shows(const CGx::CacheFile::Document& document, std::uint64_t stamp);
  bool ShowsFile(const CGx::CacheFile::Document& document);
  void MatchStamps(CGx::CacheFile& cache);
  bool OfferCache(const WString& name);  // to the scenes; the records below the assembly come with it
  void RenewRecords(const CGx::CacheFile& cache);
  bool FitsRecords(const CGx::CacheFile& cache);
  void DropStaleItems(CGx::CacheFile& cache);
  void WithdrawCache(const WString& name);
  void WithdrawCaches();
  void WriteCache(const WString& name);

  std::map<WString, State> m_states;
  std::map<WString, News> m_news;
  std::map<WString, HeldFile> m_heldFiles;
  std::set<WString> m_placed;   // assemblies that have got an occurrence, which a scene may have to build
  std::set<WString> m_offered;  // whose caches are
  std::vector<CachedAssembly*> m_scenes;
  bool m_haveRecordsGrown = false;
  std::uint64_t m_edits = 0;  // stamps of what is not saved
};
