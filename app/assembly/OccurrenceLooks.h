#pragma once

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/nodes/KWx3daViewNode.h"
#include "host/framework/model/AmRxOverrides.h"
#include "modelnodes/assembly/AMxAssmNode.h"

// Down to the instance with the last id; empty when there is none.
TGxScenePath FindOccurrence(AMxAssmNode& assembly, const RDxPassiveOccPath& ids);

// What the attributes below have in common, whatever their base.
class OccurrenceIds {
 public:
  explicit OccurrenceIds(const RDxPassiveOccPath& ids = {}) : m_ids(ids) {}
  const RDxPassiveOccPath& Ids() const { return m_ids; }

 protected:
  RDxPassiveOccPath m_ids;
};

// An attribute on an assembly's node for an occurrence inside a sub-assembly. No scene path into another document can
// be stored, so it keeps the ids. In look-ups it counts as its base.
template <class Base>
class AtOccurrence : public Base, public OccurrenceIds {
 public:
  AtOccurrence(RSeRef<AMxAssmNode> assembly, const RDxPassiveOccPath& ids) : OccurrenceIds(ids), m_assembly(assembly) {}
  explicit AtOccurrence(const RSeStream* stream) : Base(stream) {}

  const std::type_info& GetTypeId() const override { return typeid(Base); }
  bool SkipInLWG() override { return true; }
  const TGxScenePath* GetOccurrencePath() override {
    if (!Base::GetOccurrencePath()->IsValid() && m_assembly.HasTarget())
      this->SetPendingPath(FindOccurrence(*m_assembly.GetTarget(), m_ids));
    return Base::GetOccurrencePath()->IsValid() ? Base::GetOccurrencePath() : nullptr;
  }

 protected:
  RSeRef<AMxAssmNode> m_assembly;
};

class OccurrenceVisibility : public AtOccurrence<TGxSceneVisibilityAttr> {
  RSE_CLASS(OccurrenceVisibility)
 public:
  using AtOccurrence::AtOccurrence;
};

class OccurrenceColor : public AtOccurrence<PMxPartDrawAttr> {
  RSE_CLASS(OccurrenceColor)
 public:
  using AtOccurrence::AtOccurrence;
};

class OccurrenceAnnotations : public AtOccurrence<KWx3dCompAnnoNodeVisAttribute> {
  RSE_CLASS(OccurrenceAnnotations)
 public:
  using AtOccurrence::AtOccurrence;
};
