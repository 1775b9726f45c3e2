/*
 * Gives generic equality and text output to classes whose fields are registered, so that they need
 * not write either by hand. RSeRowOf<T>::ForEachField hands over the fields; TGxSame compares
 * their values and TGxText turns them into text. The dump and the XML writer share one walk, which
 * leaves out fields without a name or a text form, while the comparison takes in those too.
 */
#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePlane.h"
#include "host/graphics/values/GRxColor.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/platform/CStringArray.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/view/TGxXMLContext.h"

// Comparing and showing objects by the fields that their registration rows list.

inline WString TGxText(const WString& value) { return value; }
inline WString TGxText(std::int32_t value) { return Format(u"%d", value); }
inline WString TGxText(std::uint32_t value) { return Format(u"0x%08x", value); }
// Six significant digits: 0.1234567 shows as 0.123457, so values that TGxSame tells apart can read
// alike.
inline WString TGxText(double value) { return Format(u"%g", value); }
inline WString TGxText(bool value) { return value ? u"true" : u"false"; }
inline WString TGxText(const OlGePoint3d& p) { return Format(u"(%g, %g, %g)", p.x, p.y, p.z); }
inline WString TGxText(const OlGeVector3d& v) { return Format(u"(%g, %g, %g)", v.x, v.y, v.z); }
inline WString TGxText(const GRxVector3f& v) { return TGxText(OlGeVector3d(v)); }
inline WString TGxText(const GRxColor& c) { return Format(u"(%g, %g, %g, %g)", c.red, c.green, c.blue, c.alpha); }
inline WString TGxText(const OlGePlane& p) { return TGxText(p.origin()) + u" " + TGxText(p.normal()); }
template <class T>
WString TGxText(const std::vector<T>& values) {
  return Format(u"%d entries", static_cast<std::int32_t>(values.size()));
}

template <class T>
bool TGxSame(const T& a, const T& b) {
  return a == b;
}
template <class T>
bool TGxSame(const SmartPtr<T>& a, const SmartPtr<T>& b) {
  // Identity counts, not content: two separate objects with equal fields differ.
  return a.get() == b.get();
}
inline bool TGxSame(const OlGePlane& a, const OlGePlane& b) {
  return a.origin() == b.origin() && a.normal() == b.normal();
}
template <class T>
bool TGxSame(const std::vector<T>& a, const std::vector<T>& b) {
  // With both ends given, vectors of different length are unequal. Elements go through TGxSame
  // again, so pointers in a vector compare by identity.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const T& x, const T& y) { return TGxSame(x, y); });
}

// All fields of T's own level; the base's are left out.
template <class T>
bool TGxSameFields(const T& a, const T& b) {
  bool same = true;
  // After the first difference && skips the comparisons, though the walk itself goes on to the
  // end.
  RSeRowOf<T>::ForEachField([&](const auto& field) { same = same && TGxSame(a.*field.member, b.*field.member); });
  return same;
}

// f(name, text) for each field that has a name.
template <class T, class F>
void TGxForEachNamedField(const T& object, F f) {
  RSeRowOf<T>::ForEachField([&]<class C, class M>(const RSeField<C, M>& field) {
    // Decided at compile time: a field whose type no TGxText overload accepts is left out
    // silently. Implicit conversions count as accepted.
    if constexpr (requires(const M& value) { TGxText(value); })
      if (field.name) f(WString(field.name), TGxText(object.*field.member));
  });
}

template <class T>
void TGxFieldsToDump(const T& object, CStringArray& lines) {
  TGxForEachNamedField(object, [&](const WString& name, const WString& text) { lines.Add(name), lines.Add(text); });
}

// One member a field, in the innermost open element.
template <class T>
void TGxFieldsToXML(const T& object, TGxXMLContext& xml) {
  TGxForEachNamedField(object, [&](const WString& name, const WString& text) {
    const auto member = xml.NewElement(u"member");
    xml.Attribute(u"name", name);
    xml.Text(text);
  });
}
