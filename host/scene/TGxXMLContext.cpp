/*
 * Builds a tree of XML nodes: the last entry of m_open receives new children, attributes and text,
 * so it must not be empty.
 */
#include "host/scene/TGxXMLContext.h"

#include <algorithm>

const WString* TGxXMLContext::Node::Attribute(const WString& name) const {
  auto found =
      std::find_if(attributes.begin(), attributes.end(), [&](const auto& entry) { return entry.first == name; });
  return found == attributes.end() ? nullptr : &found->second;
}

TGxXMLContext::Element TGxXMLContext::NewElement(const WString& tag) {
  auto& siblings = m_open.back()->children;
  Node* node = siblings.emplace_back(std::make_unique<Node>()).get();
  node->tag = tag;
  // The mark applies to one element and is cleared here.
  node->isBase = std::exchange(m_nextIsBase, false);
  // The node is held by pointer, so this address survives growth of its parent's list.
  m_open.push_back(node);
  return Element(*this);
}

void TGxXMLContext::Attribute(const WString& name, const WString& value) {
  m_open.back()->attributes.emplace_back(name, value);
}

void TGxXMLContext::Text(const WString& value) { m_open.back()->text += value; }
