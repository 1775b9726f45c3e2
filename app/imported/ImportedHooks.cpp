// What ties the nodes of imported content to the items that they show.

#include "annotations/imported/KWxOrlaEntityNode.h"
#include "annotations/imported/OrlaAttributes.h"
#include "annotations/imported/RecoveredNodes.h"
#include "annotations/imported/SheetGraphicsNodes.h"
#include "app/drawing/ItemFilling.h"
#include "app/model/EditTarget.h"
#include "framework/attributes/NodeAttributes.h"

namespace {

class : KWxOrlaEntityNode::Extra {
  bool IsTessaly() const override { return true; }
  void UpdateCache(KWxOrlaEntityNode* node, std::uint32_t) override { FillIfEmpty(*node, node->Logical()); }
  void SetUpAttributes(KWxOrlaEntityNode* node, const RSeRef<RSeIDed>& entity) override {
    // An entity on a sheet gets no text style attribute here; OrlaEntity::MakeNode decides which
    // type a node has.
    if (node->GetOrlaNodeType() == KWxOrlaEntityNode::InModel) PushAttr<KWxOrlaTextStyleMgrAttribute>(*node, entity);
  }
  void SetUpNodeVisibilityAttribute(KWxOrlaEntityNode* node, const RSeRef<RSeIDed>&) override {
    // Show asks for this attribute before each switch of visibility, so one that is there already
    // must be kept.
    if (!FindAttr<KWxOrlaNodeVisAttribute>(*node)) PushAttr<KWxOrlaNodeVisAttribute>(*node);
  }
  bool GetEditTargetScenePath(const KWxOrlaEntityNode*, TGxScenePath& path) override { return FindEditTarget(path); }
} s_entities;

// One template for the four node classes below, which take their content from the model once, when
// they are initialized.
template <class Node>
class Filling : Node::Extra {
  bool IsTessaly() const override { return true; }
  void OnInitialize(Node* node, RSeRef<RSeIDed> model) override {
    [[maybe_unused]] const SheetItem* item = FillIfEmpty(*node, model);
    // Compiled only for node classes that have SetTransform; for the others the item stays unused.
    // Without an item or a place the transform is left alone.
    if constexpr (requires { node->SetTransform(OlGeMatrix3d()); })
      if (item && item->Place()) node->SetTransform(*item->Place());
  }
};

Filling<DLxRecoveredOrlaUnderlayNode> s_underlays;
Filling<DLxRecovered3dSketchNode> s_sketches;
Filling<DLxAnnoWeldInstanceNode> s_welds;
Filling<DLxCapturedGraphicsNode> s_captured;

}  // namespace
