#pragma once

#include "host/runtime/RSeAuxData.h"
#include "host/runtime/SmartPtr.h"
#include "host/scene/nodes/TGxScenePath.h"

#include <cstdint>
#include <typeinfo>
#include <vector>

class CStringArray;
class TGxXMLContext;
class UFRxOccurrence;

// Of several attributes of one type in force, the highest priority counts. Only the value is stored and compared.
struct TGxAttributePriority {
  RSeAuxDataPtr auxData;
  std::int32_t value = 0;

  TGxAttributePriority(std::int32_t v = 0) : value(v) {}
  bool operator==(const TGxAttributePriority& other) const { return value == other.value; }
};

// The same as ==, which compares whole names whenever two types differ.
inline bool TGxIsSameType(const std::type_info& a, const std::type_info& b) {
  return &a == &b || (a.name()[0] == b.name()[0] && a.name()[1] == b.name()[1] && a == b);
}

// What is said about a node and all below it: hangs on attribute stacks, where it is found by its exact class.
class TGxAttribute : public RSeCountedObj {
  RSE_CLASS(TGxAttribute)
 public:
  TGxAttribute() = default;
  explicit TGxAttribute(const RSeStream* stream) : RSeCountedObj(stream) {}

  const TGxAttributePriority& GetPriority() const { return m_priority; }
  void SetPriority(const TGxAttributePriority& priority) { m_priority = priority; }

  virtual const std::type_info& GetTypeId() const;  // the key of every look-up

  // The one occurrence that the attribute is for, below the root; null: all of them.
  virtual const TGxScenePath* GetOccurrencePath() { return nullptr; }
  virtual std::vector<TGxScenePath> GetExceptionPaths() { return {}; }
  virtual bool IsVisibilityAttr() const { return false; }
  virtual bool SkipInLWG() { return false; }  // is about live occurrences, which a light-weight view must not load

  virtual void AddToDump(CStringArray& lines);
  virtual void AddToXML(TGxXMLContext* context) const;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  virtual bool operator==(const TGxAttribute& other) const;  // same class and priority; derived classes add values
  bool operator!=(const TGxAttribute& other) const { return !(*this == other); }  // or == is ambiguous in derived ones

  // Whom the attribute concerns, its exceptions aside.
  struct Reach {
    enum EKind : std::uint8_t { Everybody, Occurrence /* and all below it */, LastNode, Nobody };
    EKind kind = Everybody;
    const TGxScenePath* path = nullptr;  // valid for Occurrence and LastNode
    bool isListedEverywhere = false;     // stands on the stack of other occurrences' contexts too
  };
  virtual Reach GetReach();

  // Occurrences share a drawing while the keys of their attributes are equal; 0 is that of one which changes no
  // drawing. No two attributes have the same, unless a class works it out of its values.
  virtual std::uint64_t DrawingKey() const { return reinterpret_cast<std::uintptr_t>(this); }

 private:
  TGxAttributePriority m_priority;
};

// May be for one occurrence only, which it is stored with.
class TGxOccSpecAttribute : public TGxAttribute {
  RSE_CLASS(TGxOccSpecAttribute)
 public:
  TGxOccSpecAttribute() = default;
  explicit TGxOccSpecAttribute(const RSeStream* stream) : TGxAttribute(stream) {}

  // The pending path where there is one, else the stored one, valid or not.
  const TGxScenePath* GetOccurrencePath() override;

  virtual bool HasBadPendingPathTarget();
  virtual bool HasBadExceptionPathTarget();
  static constexpr std::uint32_t c_lastNodeOnly = 0x80000000;  // of its path: not for what stands below that node
  virtual std::uint32_t GetInclusionFilter() { return 0; }
  virtual bool IsAlwaysRelevant() { return false; }

  // Keeps a path that was worked out until a node on it dies.
  virtual void SetPendingPath(const TGxScenePath& path);

  // True of a class that means nothing without an occurrence: while its path is empty it concerns nobody, as does every
  // attribute whose path is null or has a dead node.
  virtual bool NeedsOccurrence() { return GetInclusionFilter() == c_lastNodeOnly; }
  Reach GetReach() override;

  TGxPersistentScenePath& PersistentPath() { return m_path; }  // saved only within one document: see there

  bool IsTransient() const { return m_isTransient; }
  void SetTransient(bool transient) { m_isTransient = transient; }
  bool IsDocSpecific() const { return m_isDocSpecific; }
  void SetDocSpecific(bool specific) { m_isDocSpecific = specific; }
  UFRxOccurrence* GetUFRxOccurrence() const { return m_occurrence; }
  void SetUFRxOccurrence(UFRxOccurrence* occurrence) { m_occurrence = occurrence; }

 private:
  TGxPersistentScenePath m_path;
  TGxScenePath m_pendingPath;
  UFRxOccurrence* m_occurrence = nullptr;  // not owned
  bool m_isTransient = false;
  bool m_isDocSpecific = false;
};
