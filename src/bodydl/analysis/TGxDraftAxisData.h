#pragma once

#include "framework/core/Export.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

#include <cstdint>

class RDxLine3;
class RDxPlane;
class RSeDatabase;
class TGxDraftAnalysisStyle;

// The model object that a draft analysis takes its pull direction from. Part of the style, which knows of what kind the
// object is; only the reference of that kind counts.
class KWTG_API TGxDraftAxisData {
 public:
  enum EDraftAxisType : std::int32_t { EdgeAxis = 0, FaceAxis = 1, WorkAxis = 2, NoAxis = 3, WorkPlaneAxis = 4 };

  TGxDraftAxisData() = default;
  explicit TGxDraftAxisData(TGxDraftAnalysisStyle* owner) : m_owner(owner) {}
  TGxDraftAxisData(const TGxDraftAxisData& other);  // takes only the reference of the style's kind
  TGxDraftAxisData& operator=(const TGxDraftAxisData&) = default;

  MIxCOEDGE& Edge() { return m_references.edge; }
  MIxFACE& Face() { return m_references.face; }
  RSeRef<RDxLine3>& Axis() { return m_references.axis; }
  RSeRef<RDxPlane>& WorkPlane() { return m_references.plane; }

  // Not owned. Without a database of its own it takes the style's.
  TGxDraftAnalysisStyle* GetStyle() const { return m_owner; }
  void SetStyle(TGxDraftAnalysisStyle* owner) { m_owner = owner; }
  RSeDatabase* GetDb() const;
  void SetDb(RSeDatabase* database) { m_database = database; }

  bool isEdge() const { return Type() == EdgeAxis; }
  bool isFace() const { return Type() == FaceAxis; }
  bool isAxis() const { return Type() == WorkAxis; }
  bool isWorkPlane() const { return Type() == WorkPlaneAxis; }

  // The one reference from now on; the style takes on its kind. Null is ignored.
  void SetAxisAsEdge(const MIxCOEDGE& edge);
  void SetAxisAsFace(const MIxFACE& face);
  void SetAxisAsWorkAxis(const RSeRef<RDxLine3>& axis);
  void SetAxisAsWorkPlane(const RSeRef<RDxPlane>& plane);

  // As the model is now. What is of another kind stays untouched.
  void GetAxisAsEdge(MIxCOEDGE& edge);
  void GetAxisAsFace(MIxFACE& face);
  void GetAxisAsWorkAxis(RSeRef<RDxLine3>& axis);
  void GetAxisAsWorkPlane(RSeRef<RDxPlane>& plane);

  void Evaluate();  // finds the object that carries the style's draft axis index
  void Clear() { m_references = {}; }
  void TakeReferences(const TGxDraftAxisData& other) { m_references = other.m_references; }

  bool operator==(TGxDraftAxisData& other);  // this one is evaluated, the other taken as it is

 private:
  struct References {
    MIxCOEDGE edge;
    MIxFACE face;
    RSeRef<RDxLine3> axis;
    RSeRef<RDxPlane> plane;
    bool operator==(const References&) const = default;
  };
  EDraftAxisType Type() const;
  References OfItsKind() const;  // the others are empty
  template <class R>
  void Set(EDraftAxisType type, R References::*member, const R& value);
  template <class R>
  void Get(EDraftAxisType type, R References::*member, R& out);

  References m_references;
  TGxDraftAnalysisStyle* m_owner = nullptr;
  RSeDatabase* m_database = nullptr;
};
