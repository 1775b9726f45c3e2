#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

// The readable tree that nodes, attributes and display lists describe themselves in: one element a class level, the
// base's level inside.
class TGxXMLContext {
 public:
  using Attributes = std::vector<std::pair<WString, WString>>;
  struct Node {
    WString tag;
    Attributes attributes;
    WString text;
    bool isBase = false;  // the base-class level of the element above
    std::vector<std::unique_ptr<Node>> children;

    const WString* Attribute(const WString& name) const;  // null without
  };

  // Open until it goes out of scope; elements made meanwhile are its children.
  class Element {
   public:
    Element(TGxXMLContext& context, const WString& tag, Attributes attributes = {});
    ~Element() { m_context.m_open.pop_back(); }
    Element(const Element&) = delete;
    Element& operator=(const Element&) = delete;

   private:
    TGxXMLContext& m_context;
  };
  [[nodiscard]] Element NewElement(const WString& tag) { return Element(*this, tag); }

  // These act on the innermost open element.
  void Attribute(const WString& name, const WString& value);
  void Text(const WString& value);
  void nextIsBase() { m_nextIsBase = true; }

  // The element of one class level, with the class's name; below a base class the base's level goes inside.
  Element Level(const WString& tag, const WString& type) { return Element(*this, tag, {{u"type", type}}); }
  template <class BaseLevel>
  void Level(const WString& tag, const WString& type, BaseLevel base) {
    const Element element = Level(tag, type);
    nextIsBase();
    base();
    m_nextIsBase = false;
  }

  void sortDisplayLists(bool sort) { m_sortsDisplayLists = sort; }
  bool SortsDisplayLists() const { return m_sortsDisplayLists; }
  bool SkipTypeElements() const { return m_skipsTypeElements; }
  void SetSkipTypeElements(bool skip) { m_skipsTypeElements = skip; }

  const Node& Root() const { return m_root; }  // without a tag; holds the outermost elements

 private:
  Node m_root;
  std::vector<Node*> m_open{&m_root};
  bool m_nextIsBase = false;
  bool m_sortsDisplayLists = false;
  bool m_skipsTypeElements = false;
};
