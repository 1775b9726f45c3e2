#pragma once

#include "host/cachedgraphics/UFRxRef.h"
#include "modelnodes/assembly/AMxOverrideAttributeBase.h"
#include "modelnodes/part/ModelAttributes.h"

// Shows a body of the assembly in place of one body in one occurrence of a part: the body with the hole that was made
// in the assembly. That node stands in no group; the one that it replaces finds it here, and draws it.
class KWTG_API AMxNodeOverrideAttribute : public AMxOverrideAttributeBase, public NodeOverride {
  RSE_CLASS(AMxNodeOverrideAttribute)
 public:
  AMxNodeOverrideAttribute(RSeRef<TGxSceneNode> node, RSeRef<AmRxOccurrenceOverride> occurrence,
                           RSeRef<AMxAssmNode> assembly, bool transient);
  explicit AMxNodeOverrideAttribute(const RSeStream* stream) : AMxOverrideAttributeBase(stream) {}

  RSeRef<TGxSceneNode> GetOverrideNode(bool surrogate) const override;
  void SetOverrideNode(UFRxOccurrence* context, RSeRef<TGxSceneNode> node);
  std::uint32_t GetOriginalBodyNodeId() const;  // of the node that is replaced; 0 without
  bool IsTransient() const { return m_isTransient; }

  const TGxScenePath* GetOccurrencePath() override;  // down to the node that is replaced
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToDump(CStringArray& lines) override;

 private:
  void LoadMigrate(RSeStream& stream);
  void FixPtrsMigrate(RSeMetaContext& context);

  UFRxIDedRef m_node{UFRxIDedRef::ForLoading};
  bool m_isTransient = false;
};
