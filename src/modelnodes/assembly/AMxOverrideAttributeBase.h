#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxAttribute.h"

class AMxAssmNode;
class AmRxOccurrenceOverride;

// Lies on the stack of an assembly's node and says something of one occurrence below it. The model names that by ids,
// since it may lie in other documents; its scene path is looked for when it is first wanted, and again when a node on
// it has gone.
class KWTG_API AMxOverrideAttributeBase : public TGxOccSpecAttribute {
  RSE_CLASS(AMxOverrideAttributeBase)
 public:
  AMxOverrideAttributeBase() = default;
  AMxOverrideAttributeBase(RSeRef<AmRxOccurrenceOverride> occurrence, RSeRef<AMxAssmNode> assembly)
      : m_occurrence(occurrence), m_assembly(assembly) {}
  explicit AMxOverrideAttributeBase(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  RSeRef<AmRxOccurrenceOverride> GetOccurrenceOverride() const { return m_occurrence; }
  RSeRef<AMxAssmNode> GetAssemblyNode() const { return m_assembly; }

  const TGxScenePath* GetOccurrencePath() override { return nullptr; }
  bool NeedsOccurrence() override { return true; }
  bool SkipInLWG() override { return true; }
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void AddToDump(CStringArray&) override {}

 protected:
  const TGxScenePath* KnownPath() { return TGxOccSpecAttribute::GetOccurrencePath(); }  // valid or not
  TGxScenePath FindComponentPath() const;  // down to the node of the occurrence's component; empty without

  RSeRef<AmRxOccurrenceOverride> m_occurrence;
  RSeRef<AMxAssmNode> m_assembly;
};
