#pragma once

#include "modelnodes/part/PMxBodyNode.h"

// Shows one of the bodies of another body node, with that node's own faces and edges: it facets and subdivides nothing,
// and has the levels of detail that the other one had when it was made, which has at least one by then. Never stored.
// Whoever makes one deletes it before the other node is rebuilt or deleted.
class KWTG_API PMxBodyNodeWrapper : public PMxBodyNode {
  RSE_CLASS(PMxBodyNodeWrapper)
 public:
  PMxBodyNodeWrapper(RSeRef<PMxBodyNode> wrapped, std::uint32_t bodyId);  // shows nothing for an unknown id
  explicit PMxBodyNodeWrapper(const RSeStream* stream) : PMxBodyNode(stream) {}
  ~PMxBodyNodeWrapper() override;

  const std::type_info& GetTypeId() const override { return typeid(PMxBodyNodeWrapper); }
};
