#pragma once

#include "host/framework/model/IFxDocument.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

#include <string>
#include <vector>

class RDxLine3;
class RDxNode;
class RDxPlane;

// What the modeller knows of an object.
class MIxFBxObject {
 public:
  explicit MIxFBxObject(const MIxENTITY& entity) : m_entity(entity) {}
  MIxENTITY Entity() const { return m_entity; }

 private:
  MIxENTITY m_entity;
};

// Something of the model, whoever keeps it: an entity of the modeller or an object of the document.
class FBxObject {
 public:
  enum EMajorType : std::int32_t { DocumentObject = 2, ModelerObject = 3 };

  explicit FBxObject(const MIxENTITY& entity) : m_modeler(entity) {}
  explicit FBxObject(const RSeRef<RDxNode>& node) : m_modeler({}), m_node(node) {}
  virtual ~FBxObject() = default;

  std::int32_t MajorType() const { return m_modeler.Entity().IsNULL() ? DocumentObject : ModelerObject; }
  MIxFBxObject* MIxObj() { return m_modeler.Entity().IsNULL() ? nullptr : &m_modeler; }  // null for document objects
  RSeRef<RDxNode> RDxObj() const { return m_node; }

 private:
  MIxFBxObject m_modeler;
  RSeRef<RDxNode> m_node;
};

// One that was reached along a path.
class FBxPathedObject : public FBxObject {
  using FBxObject::FBxObject;
};

// A value in the manager, for as long as nothing changes there.
enum class ATxValue : std::uint32_t {};

// Decides which values a search finds.
class ATxValueComparator {
 public:
  virtual ~ATxValueComparator() = default;
  virtual std::int32_t Compare(ATxValue value, bool& result) = 0;  // negative: failed, which ends the search
};

struct ATxAttribFilter {
  std::string name = "*";  // of the attribute; "*": any
  ATxValueComparator* comparator = nullptr;
  bool usesComparator = false;
  bool usesName = false;
  bool third = true, fourth = true;
};

using ATxMatches = std::vector<ATxValue>;

// Named numbers on model objects, in named sets. The objects are not owned and stay as long as the manager.
class ATxAttribManager {
 public:
  enum EValueType : std::int32_t { Integer32 = 0x3901 };

  void Set(FBxObject* object, const char* set, const char* attribute, std::int32_t value);

  // Both answer a negative number when they fail. Objects come in the order of the matches.
  std::int32_t FindSets(const char* set, const ATxAttribFilter& filter, ATxMatches& matches) const;
  std::int32_t Resolve(const ATxMatches& matches, std::vector<FBxObject*>& objects) const;

  std::int32_t GetType(ATxValue) const { return Integer32; }
  std::int32_t GetInteger(ATxValue value) const { return At(value).value; }

 private:
  struct Entry {
    FBxObject* object;
    std::string set, attribute;
    std::int32_t value;
  };
  const Entry& At(ATxValue value) const { return m_entries.at(static_cast<std::size_t>(value)); }

  std::vector<Entry> m_entries;
};

class IFxAttribHost : public IFxNamedInterface<UTxGuidForIFxAttribHost> {
 public:
  virtual ATxAttribManager* GetManager() = 0;  // may be null
};

// Turns objects into the work geometry that they stand for, and that into directions. False: it is none.
class IFxAnalysisUtil : public IFxNamedInterface<UTxGuidForIFxAnalysisUtil> {
 public:
  virtual bool GetWorkAxis(FBxPathedObject* object, RSeRef<RDxLine3>& axis) = 0;
  virtual bool GetWorkPlane(FBxPathedObject* object, RSeRef<RDxPlane>& plane) = 0;
  virtual void GetAxisDirection(const RSeRef<RDxLine3>& axis, OlGeVector3d& direction) = 0;
  virtual void GetPlaneNormal(const RSeRef<RDxPlane>& plane, OlGeVector3d& normal) = 0;
};
