#pragma once

#include "host/runtime/RSeInterfaces.h"
#include "host/scene/view/TGxValue.h"
#include "host/utility/WString.h"

#include <functional>
#include <map>

class FWxSceneDoc;
class UFRxDocument;

// What a document holds, whichever way it is represented.
class UFRxComponent {
 public:
  // Of an assembly's positional states. False, and the name unchanged, for one that it has not.
  bool GetStateName(const UTxGUID& state, WString& name) const;
  void SetStateName(const UTxGUID& state, const WString& name) { m_stateNames[state] = name; }

 private:
  std::map<UTxGUID, WString> m_stateNames;
};

// The form of a component that instances refer to.
class UFRxRep {
 public:
  explicit UFRxRep(UFRxDocument* document) : m_document(document) {}

  UFRxDocument* Document() const { return m_document; }  // null: unresolved
  UFRxComponent* Component() const;
  TGX_BOTH(bool, IsSubstituteRep, false)        // a simple part stands in for the assembly
  TGX_BOTH(bool, IsiComponentMemberRep, false)  // one member of a family of parts, which a factory document makes
  TGX_BOTH(bool, IsLODMemberRep, false)         // one level of detail of an assembly

  FWxSceneDoc* SceneDoc(std::int32_t loadOption) const;  // the document's

 private:
  UFRxDocument* m_document;
};

// What is known of a document whether it is in memory or not. It belongs to the application, and owns its component and
// representation.
class UFRxDocument : public IFxInterface {
 public:
  UFRxDocument() = default;
  UFRxDocument(const UFRxDocument&) = delete;
  UFRxDocument& operator=(const UFRxDocument&) = delete;

  UFRxComponent* Component() { return &m_component; }
  UFRxRep* Rep() { return &m_rep; }
  TGX_BOTH(bool, HasLegacyAssemblySubstituteReps, false)
  TGX_BOTH(bool, HasLegacyLODDispatcherySubstitute, false)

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
  UFRxComponent m_component;
  UFRxRep m_rep{this};
  std::function<FWxSceneDoc*(std::int32_t)> m_findSceneDoc;
};

inline FWxSceneDoc* UFRxRep::SceneDoc(std::int32_t loadOption) const {
  return m_document ? m_document->SceneDoc(loadOption) : nullptr;
}

// Of the document that an object lies in; null without one, or without a record of it.
namespace UFRx {
UFRxRep* RepOf(const RSeVMeta* object);
UFRxComponent* ComponentOf(const RSeVMeta* object);
}  // namespace UFRx
