/*
 * Compiles each visited node, PreCompile before Compile on the same context, and then adds the
 * context's current path to the node list that was made with that context.
 */
#include "host/scene/walk/TGxOccurrenceTree.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxSceneNode.h"

RSE_REGISTER_TRANSIENT(TGxOccurrenceList, RSeCountedObj)
RSE_REGISTER_TRANSIENT(TGxOccurrenceTree, RSeIDed)

TGxCompileBuildContext::TGxCompileBuildContext(TGxGraphicsContext* graphicsContext, RSeSegment* segment)
    : TGxCompileContext(graphicsContext), m_nodeList(RSe::New<TGxOccurrenceList>(segment)) {}

void TGxCompileVisitor::Visit(RSeRef<TGxSceneNode> node) {
  node->PreCompile(m_context);
  node->Compile(m_context);
  m_context->NodeList()->Add(m_context->Path());
}
