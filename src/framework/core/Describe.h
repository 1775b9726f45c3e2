#pragma once

#include "host/runtime/IDumpObj.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/view/TGxXMLContext.h"

#include <cassert>
#include <type_traits>

class TGxSceneNode;

// How classes describe themselves in XML and in dumps. For use in their source files, below the registration row, whose
// `Parent` is the level that comes before.

// What elements and their attributes are called.
struct XmlName {
  static constexpr const char16_t* Node = u"node";      // one class level of a node
  static constexpr const char16_t* Attr = u"attr";      // of an attribute
  static constexpr const char16_t* BodyDL = u"bodydl";  // of a body's display list
  static constexpr const char16_t* Member = u"member";
  static constexpr const char16_t* Type = u"type";
  static constexpr const char16_t* Name = u"name";
  static constexpr const char16_t* ObjectNameKey = u"objectnamekey";
  static constexpr const char16_t* Enum = u"enum";
};

// A member of the class whose element is open.
inline void XmlMember(TGxXMLContext* xml, const WString& name, const WString& value) {
  const auto member = xml->NewElement(XmlName::Member);
  xml->Attribute(XmlName::Name, name);
  xml->Text(value);
}
inline void XmlMember(TGxXMLContext* xml, const WString& name, bool value) {
  XmlMember(xml, name, WString(value ? u"true" : u"false"));
}

// The element of T's level with its base's inside, which is all of most overrides of AddToXML:
//
//   void KWxUCSNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }
//
// `members` adds what comes after the base's level.
template <class T, class Members>
void XmlLevel(const T* object, TGxXMLContext* xml, Members members) {
  using RowParent [[maybe_unused]] = typename RSeRow<T>::Parent;
  constexpr bool isNode = std::is_base_of_v<TGxSceneNode, T>;
  xml->Level(isNode ? XmlName::Node : XmlName::Attr, WString(RSeRow<T>::name), [&] {
    object->RowParent::AddToXML(xml);
    members();
  });
}
template <class T>
void XmlLevel(const T* object, TGxXMLContext* xml) {
  XmlLevel(object, xml, [] {});
}

// The base's attributes, then the fields that T's row names, which is all of most overrides of Dump_Attributes:
//
//   void KWxOpacityAttr::Dump_Attributes(RSeDumpAttrs& attrs) { DumpLevel(this, attrs); }
template <class T>
void DumpLevel(T* object, RSeDumpAttrs& attrs) {
  using RowParent [[maybe_unused]] = typename RSeRow<T>::Parent;
  object->RowParent::Dump_Attributes(attrs);
  RSeRowOf<T>::ForEachField([&](const auto& field) {
    if constexpr (requires { attrs.AddAttr(WString(), object->*field.member); }) {
      if (field.name) attrs.AddAttr(field.name, object->*field.member);
    } else {
      assert(!field.name);  // no way to show it
    }
  });
}
