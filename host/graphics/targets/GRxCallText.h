/*
 * Turns the arguments of a call into one line of text. GRxCallText hands them in order to the
 * GRxCallWords overloads that fit their types. Compound values break down into further words, and
 * all of them end in the Add for a plain string, which does the joining.
 */
#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePlane.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/graphics/values/GRxColor.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/platform/CRect.h"
#include "host/utility/WString.h"

#include <concepts>
#include <span>
#include <string>

// The arguments of a drawing call in words, separated by blanks: what a log of calls holds.
struct GRxHex {
  std::uint32_t value;
};

class GRxCallWords {
 public:
  void Add(const char* word) { (m_text += m_text.empty() ? "" : " ") += word; }
  void Add(const WString& text) { Add(('"' + ToUtf8(text) + '"').c_str()); }
  // An exact match wins over the integral template, which would write 1 or 0.
  void Add(bool value) { Add(value ? "true" : "false"); }
  void Add(std::integral auto value) { Add(std::to_string(value).c_str()); }
  void Add(std::floating_point auto value) { Print(u"%g", static_cast<double>(value)); }
  // A type of its own keeps masks apart from plain integers: 255 reads 0xff here, but 255 as an
  // integral.
  void Add(GRxHex bits) { bits.value ? Print(u"0x%x", bits.value) : Add("0"); }
  void Add(const GRxColor& color) { Print(u"(%g %g %g %g)", color.red, color.green, color.blue, color.alpha); }
  void Add(const OlGePoint3d& p) { Print(u"(%g %g %g)", p.x, p.y, p.z); }
  void Add(const OlGeVector3d& v) { Print(u"(%g %g %g)", v.x, v.y, v.z); }
  void Add(const CRect& r) { Print(u"(%d %d %d %d)", r.left, r.top, r.right, r.bottom); }
  void Add(const GRxLineStyle& style) { Print(u"%d %g", style.pattern, style.width); }
  void Add(const GRxMaterial& material) {
    Add(material.GetColor());
    Add(material.GetTransparency());
  }
  void Add(const GRxCamera& camera) {
    Add(camera.GetPosition());
    Add(camera.GetTarget());
    Add(camera.GetUpVector());
    Add(camera.GetProjectionType());
  }
  void Add(const OlGeMatrix3d& matrix) {
    // One group for each row, so a translation shows as the last numbers of the first three
    // groups.
    for (const auto& row : matrix.entry) Print(u"(%g %g %g %g)", row[0], row[1], row[2], row[3]);
  }
  void Add(const OlGePlane& plane) {
    Add(plane.origin());
    Add(plane.normal());
  }
  template <class T>
  void Add(std::span<const T> items) {
    // Neither count nor brackets are written, so an empty span leaves no trace.
    for (const T& item : items) Add(item);
  }
  // Template deduction does not convert a vector to a span, hence this overload.
  void Add(const std::vector<std::uint32_t>& ids) { Add(std::span(ids)); }

  std::string Take() { return std::move(m_text); }

 private:
  template <class... N>
  void Print(const char16_t* pattern, N... numbers) {
    Add(ToUtf8(Format(pattern, numbers...)).c_str());
  }

  std::string m_text;
};

// The comma fold runs from left to right: true, 3 and GRxHex{255} give "true 3 0xff".
template <class... A>
std::string GRxCallText(const A&... arguments) {
  GRxCallWords words;
  (words.Add(arguments), ...);
  return words.Take();
}
