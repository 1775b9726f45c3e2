/*
 * Passes the request for cached bodies down through patterns, elements and instances, and tells
 * parents the ids of their children so that these can be found by id. An element's id is noted
 * when the element is added to its pattern and again when the id is set, so the two calls may come
 * in either order. Patterns inside elements make the descent recursive.
 */
#include "cachedgraphics/scene/CachedPatternNodes.h"

#include "cachedgraphics/scene/AMxCachedGraphicsComponentNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "framework/core/Registry.h"

RSE_REGISTER_TRANSIENT(AMxCachedGraphicsPatternElementNode, TGxGroupNode)
RSE_REGISTER_TRANSIENT(AMxCachedGraphicsPatternNode, TGxGroupNode)

using Element = AMxCachedGraphicsPatternElementNode;
using Pattern = AMxCachedGraphicsPatternNode;

void Element::SetId(std::uint32_t id) {
  m_id = id;
  // Without a pattern above, the id is only stored; Pattern::AddChild notes it later.
  if (auto* pattern = RSe::Cast<Pattern>(GetParent().GetTarget())) pattern->m_elements.Note(*this);
}

bool Element::GenerateCachedBodyNodes() {
  // Walks a copy of the child list, so that nodes added or removed during the generation do not
  // upset the loop.
  for (const RSeRef<TGxSceneNode>& child : std::vector(GetChildren())) {
    if (auto* instance = RSe::Cast<AMxCachedGraphicsInstanceNode>(child.GetTarget()))
      instance->GenerateCachedBodyNodes();
    else if (auto* pattern = RSe::Cast<Pattern>(child.GetTarget())) pattern->GenerateCachedBodyNodes();
  }
  return true;
}

void Element::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxSceneNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"Id", m_id);
}

// Only assemblies have many children.
Pattern* Pattern::FindIn(TGxGroupNode& group, std::uint32_t id) {
  // An assembly answers from its table of ids; any other group is searched child by child.
  if (auto* assembly = RSe::Cast<AMxCachedGraphicsComponentNode>(&group)) return assembly->m_patterns.Find(group, id);
  return FindChild<Pattern>(group, [id](const Pattern& pattern) { return pattern.m_nodeId == id; }).GetTarget();
}

void Pattern::AddChild(RSeRef<TGxSceneNode> child) {
  TGxGroupNode::AddChild(child);
  if (auto* element = RSe::Cast<Element>(child.GetTarget())) m_elements.Note(*element);
}

void Pattern::SetNodeId(std::uint32_t id) {
  m_nodeId = id;
  if (auto* assembly = RSe::Cast<AMxCachedGraphicsComponentNode>(GetParent().GetTarget()))
    assembly->m_patterns.Note(*this);
}

bool Pattern::GenerateCachedBodyNodes() {
  for (const RSeRef<TGxSceneNode>& child : std::vector(GetChildren()))
    if (auto* element = RSe::Cast<Element>(child.GetTarget())) element->GenerateCachedBodyNodes();
  return true;
}

void Pattern::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxSceneNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"NodeId", m_nodeId);
}
