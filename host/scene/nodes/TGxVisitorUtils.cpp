/*
 * Visits one occurrence, either to add its bounds or to have it drawn by the retained renderer.
 */
#include "host/scene/nodes/TGxVisitorUtils.h"

#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxVisitor.h"

namespace {

class ForgetVisits : public TGxVisitor {
 public:
  TGxSceneContext* Context() override { return nullptr; }
  using TGxVisitor::Visit;
  void Visit(RSeRef<TGxGroupNode> group) override { group->SetAccessFlag(TGxSceneNode::DummyPassWanted, false); }
  void Visit(RSeRef<TGxSceneNode>) override {}
  std::int32_t VisitorType() override { return Marking; }
};

}  // namespace

TGxVisitorUtils::RetainedRenderer TGxVisitorUtils::s_retainedRenderer;

void TGxVisitorUtils::VisitUsingOccTree(TGxBoundsVisitor& visitor, const TGxScenePath& occurrence) {
  TGxSceneNode* node = occurrence.Top().GetTarget();
  if (!node) return;
  // The node is put on the path as it is visited, so the context gets only what lies above;
  // otherwise the node would stand there twice.
  TGxScenePath above = occurrence;
  above.Pop();
  visitor.Context()->Path(above);
  node->Accept(&visitor);
  // Leaves the path empty, whatever it held before.
  visitor.Context()->Path({});
}

bool TGxVisitorUtils::RetainedModeVisit(const TGxScenePath& occurrence, RSeRef<TGxInstanceNode> instance,
                                        TGxVisitor* visitor) {
  if (TGxInstanceNode* node = instance.GetTarget()) {
    ForgetVisits forget;
    node->Accept(&forget);
  }
  // Calling an empty std::function would throw, hence the test.
  return s_retainedRenderer && s_retainedRenderer(occurrence, instance, visitor);
}
