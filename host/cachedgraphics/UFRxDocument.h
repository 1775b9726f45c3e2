#pragma once

#include "host/cachedgraphics/UFRxInstance.h"
#include "host/runtime/IDumpObj.h"
#include "host/runtime/RSeInterfaces.h"
#include "host/scene/view/TGxValue.h"
#include "host/utility/UFRxPassiveOccPath.h"
#include "host/utility/WString.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

class FWxSceneDoc;
class UFRxDocument;
class UFRxLWNotificationManager;

// What a document holds, whichever way it is represented. It owns its instances.
class UFRxComponent {
 public:
  explicit UFRxComponent(UFRxDocument& document);
  ~UFRxComponent();

  UFRxDocument* Document() const { return &m_document; }
  FWxSceneDoc* SceneDoc(std::int32_t loadOption) const;  // the document's
  bool IsSceneDocLoaded() const;

  // In the order in which they were added. Null for a place or an id that it has not.
  std::int32_t Instances() const { return static_cast<std::int32_t>(m_instances.size()); }
  UFRxInstance* Instance(std::int32_t index) const;
  UFRxInstance* FindInstance(std::uint32_t id) const;

  UFRxInstance& AddInstance(std::uint32_t id, UFRxRep* placed);  // one that has the id already gets the new rep
  void RemoveInstance(std::uint32_t id);                         // its reactors lose their target, and are not told

  UFRxLWNotificationManager* LWNotificationManager(bool create);

  // Of an assembly's positional states. False, and the name unchanged, for one that it has not.
  bool GetStateName(const UTxGUID& state, WString& name) const;
  void SetStateName(const UTxGUID& state, const WString& name) { m_stateNames[state] = name; }

 private:
  UFRxDocument& m_document;
  std::vector<std::unique_ptr<UFRxInstance>> m_instances;
  std::unordered_map<std::uint32_t, UFRxInstance*> m_byId;
  std::unique_ptr<UFRxLWNotificationManager> m_manager;
  std::map<UTxGUID, WString> m_stateNames;
};

// The form of a component that instances refer to.
class UFRxRep : public IDumpObj {
 public:
  explicit UFRxRep(UFRxDocument* document) : m_document(document) {}

  UFRxDocument* Document() const { return m_document; }  // null: unresolved
  UFRxComponent* Component() const;
  WString Path() const;                                  // the document's
  FWxSceneDoc* SceneDoc(std::int32_t loadOption) const;  // the same

  TGX_BOTH(bool, IsSubstituteRep, false)        // a simple part stands in for the assembly
  TGX_BOTH(bool, IsiComponentMemberRep, false)  // one member of a family of parts, which a factory document makes
  TGX_BOTH(bool, IsLODMemberRep, false)         // one level of detail of an assembly

  // Asked of the root, with the whole path. An instance that is suppressed itself is so in every occurrence.
  bool IsInstanceSuppressed(UFRxInstance* instance, const UFRxPassiveOccPath& path, void* = nullptr,
                            void* = nullptr) const;
  bool IsSuppressedByLegacySysLOD(UFRxInstance* instance, const UFRxPassiveOccPath& path, void* = nullptr) const;
  void SetInstanceSuppressed(const UFRxPassiveOccPath& path, bool suppressed);
  void SetSuppressedByLegacySysLOD(const UFRxPassiveOccPath& path, bool suppressed);

  // Follows the ids from here on; empty when one is missing. The second answers 1 when all were found, else 0.
  UFRxActiveOccPath Resolve(const UFRxPassiveOccPath& path) const;
  std::int32_t Resolve(const UFRxPassiveOccPath& path, UFRxActiveOccPath& found, bool*, bool*, void*, void*) const;

  void Dump_Name(std::list<WString>& names) override;

 private:
  UFRxDocument* m_document;
  std::set<UFRxPassiveOccPath> m_suppressed, m_suppressedByLegacyLOD;
};

// What is known of a document whether it is in memory or not. It belongs to the application, owns its component and
// representation, and outlives the instances that place it.
class UFRxDocument : public IFxInterface {
 public:
  UFRxDocument() = default;
  UFRxDocument(const UFRxDocument&) = delete;
  UFRxDocument& operator=(const UFRxDocument&) = delete;

  UFRxComponent* Component() { return &m_component; }
  UFRxRep* Rep() { return &m_rep; }

  enum EType : std::int32_t { Unknown = 0, Part = 1, Assembly = 2 };
  TGX_BOTH(std::int32_t, Type, Unknown)
  TGX_BOTH(WString, Path)
  TGX_BOTH(WString, LastActiveDesignView)
  TGX_BOTH(bool, HasLegacyAssemblySubstituteReps, false)
  TGX_BOTH(bool, HasLegacyLODDispatcherySubstitute, false)

  // Another number for every state of the document; 0: not known. After a new one React reports all its occurrences.
  std::uint64_t Stamp() const { return m_stamp; }
  void Stamp(std::uint64_t stamp);

  // Null while the document is not in memory. With MayLoad the finder is free to load it.
  enum ELoadOption : std::int32_t { OnlyIfLoaded = 0, MayLoad = 1 };
  FWxSceneDoc* SceneDoc(std::int32_t loadOption) const { return m_findSceneDoc ? m_findSceneDoc(loadOption) : nullptr; }
  void SetSceneDocFinder(std::function<FWxSceneDoc*(std::int32_t)> find) { m_findSceneDoc = std::move(find); }

  // Not owned, and may be null: the document that makes this member of a family; the level of detail being edited.
  TGX_GET(UFRxDocument*, Factory, nullptr)
  TGX_GET(UFRxDocument*, EditingLODMember, nullptr)

  // From now on everything in the database finds this record, which outlives it.
  void Describe(RSeDatabase& database);
  const UTxGUID& GetInterfaceGuid() const override;

 private:
  UFRxComponent m_component{*this};
  UFRxRep m_rep{this};
  std::uint64_t m_stamp = 0;
  std::function<FWxSceneDoc*(std::int32_t)> m_findSceneDoc;
};

// Of the document that an object lies in; null without one, or without a record of it.
namespace UFRx {
UFRxRep* RepOf(const RSeVMeta* object);
UFRxComponent* ComponentOf(const RSeVMeta* object);
}  // namespace UFRx
