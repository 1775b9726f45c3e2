#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "modelnodes/assembly/AMxOverrideAttributeBase.h"

class AmRxPositionOverride;
class TGxSceneContext;

// Gives one occurrence of a node another matrix: an instance or a work feature in a sub-assembly, in one positional
// state or in all; or any of them for the time of a drag. What the assembly itself places is moved by SetPosition.
class KWTG_API AMxPositionOverrideAttribute : public AMxOverrideAttributeBase {
  RSE_CLASS(AMxPositionOverrideAttribute)
 public:
  // For a drag or a preview; never stored. The path begins below the assembly's node and ends at what is moved.
  AMxPositionOverrideAttribute(const TGxScenePath& path, const OlGeMatrix3d& matrix);
  // The occurrence is that of the sub-assembly.
  AMxPositionOverrideAttribute(RSeRef<AMxAssmNode> assembly, RSeRef<AmRxOccurrenceOverride> occurrence,
                               RSeRef<AmRxPositionOverride> position)
      : AMxOverrideAttributeBase(occurrence, assembly), m_position(position) {}
  explicit AMxPositionOverrideAttribute(const RSeStream* stream) : AMxOverrideAttributeBase(stream) {}

  RSeRef<AmRxPositionOverride> GetPositionOverride() const { return m_position; }

  bool IsValid() const;            // false when something of its model has gone
  const UTxGUID& GetPRId() const;  // of its positional state; null: it holds in all
  const OlGeMatrix3d& GetOverrideMatrix() const;

  const TGxScenePath* GetOccurrencePath() override;
  std::uint32_t GetInclusionFilter() override { return c_lastNodeOnly; }
  bool IsAlwaysRelevant() override { return true; }
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToDump(CStringArray& lines) override;

 private:
  bool HasNoModel() const { return IsTransient() && !m_position.HasTarget(); }

  RSeRef<AmRxPositionOverride> m_position;
  OlGeMatrix3d m_transientMatrix;
};

// The override that places the node where the context stands; false, and null, without one. Nodes that heed positional
// states are an EditTargetSource.
KWTG_API bool GetPositionOverrideAttributeFromContext(TGxSceneContext* context, const RSeRef<TGxSceneNode>& node,
                                                      SmartPtr<AMxPositionOverrideAttribute>& found);
