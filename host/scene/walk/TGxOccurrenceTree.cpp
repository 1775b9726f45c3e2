#include "host/scene/walk/TGxOccurrenceTree.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxSceneNode.h"

template <>
struct RSeRow<TGxOccurrenceList> {
  using Parent = RSeCountedObj;
  static constexpr UTxLiteralStr name = u"TGxOccurrenceList";
  static constexpr bool transient = true;
};
RSE_REGISTER(TGxOccurrenceList)

template <>
struct RSeRow<TGxOccurrenceTree> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"TGxOccurrenceTree";
  static constexpr bool transient = true;
};
RSE_REGISTER(TGxOccurrenceTree)

TGxCompileBuildContext::TGxCompileBuildContext(TGxGraphicsContext* graphicsContext, RSeSegment* segment)
    : TGxCompileContext(graphicsContext), m_nodeList(RSe::New<TGxOccurrenceList>(segment)) {}

void TGxCompileVisitor::Visit(RSeRef<TGxSceneNode> node) {
  node->PreCompile(m_context);
  node->Compile(m_context);
  m_context->NodeList()->Add(m_context->Path());
}
