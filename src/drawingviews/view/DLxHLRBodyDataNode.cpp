/*
 * Leads from a body on the draw or pick path to what belongs to it, by asking the display list
 * behind m_bodyDisplayList anew at each call. Nothing is cached here.
 */
#include "drawingviews/view/DLxHLRBodyDataNode.h"

#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/core/Registry.h"

RSE_REGISTER_TRANSIENT(DLxHLRBodyDataNode, TGxGroupNode)

RSeRef<DLxHLRViewNode> DLxHLRBodyDataNode::GetHLRViewNode() const {
  return m_bodyDisplayList.GetTarget() ? m_bodyDisplayList->GetHLRViewNode() : nullptr;
}

RSeRef<DLxViewInstance> DLxHLRBodyDataNode::GetViewInstance() const {
  return m_bodyDisplayList.GetTarget() ? m_bodyDisplayList->GetViewInstance() : nullptr;
}

RSeRef<TGxGroupNode> DLxHLRBodyDataNode::GetModelRoot() const {
  // Goes from list to view to root. GetHLRViewNode already answers null without a list, so one
  // test of the view covers both gaps.
  DLxHLRViewNode* view = GetHLRViewNode().GetTarget();
  return view ? view->GetModelRoot() : nullptr;
}

RSeRef<PMxBodyNode> DLxHLRBodyDataNode::GetPMxBodyNode() const {
  return m_bodyDisplayList.GetTarget() ? m_bodyDisplayList->GetPMxBodyNode() : nullptr;
}

RSeRef<TGxSceneNode> DLxHLRBodyDataNode::GetTessellation() const {
  return m_bodyDisplayList.GetTarget() ? m_bodyDisplayList->GetTessellation() : nullptr;
}
