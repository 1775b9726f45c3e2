/*
 * Grows the tree through a stack of open nodes: a new element becomes a child of the top one and
 * then the top itself, until its destructor pops it.
 */
#include "host/scene/view/TGxXMLContext.h"

#include <algorithm>

const WString* TGxXMLContext::Node::Attribute(const WString& name) const {
  auto found =
      std::find_if(attributes.begin(), attributes.end(), [&](const auto& entry) { return entry.first == name; });
  return found == attributes.end() ? nullptr : &found->second;
}

TGxXMLContext::Element::Element(TGxXMLContext& context, const WString& tag, Attributes attributes)
    : m_context(context) {
  // Clears the mark at once, so that only the next element gets it, not its children.
  const bool isBase = std::exchange(context.m_nextIsBase, false);
  auto& siblings = context.m_open.back()->children;
  // Each node has its own allocation, so the pointers in m_open survive when the list of siblings
  // grows.
  siblings.emplace_back(new Node{tag, std::move(attributes), {}, isBase, {}});
  context.m_open.push_back(siblings.back().get());
}

void TGxXMLContext::Attribute(const WString& name, const WString& value) {
  m_open.back()->attributes.emplace_back(name, value);
}

void TGxXMLContext::Text(const WString& value) { m_open.back()->text += value; }
