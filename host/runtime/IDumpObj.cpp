/*
 * Turns the values of a debug dump into text and collects them as pairs of name and text. The
 * overloads for the various types format their value and end in the one for WString, which alone
 * appends to the list. By default an object adds no name, children or attributes.
 */
#include "host/runtime/IDumpObj.h"

namespace {

const char16_t* TextOf(bool value) { return value ? u"true" : u"false"; }

WString TextOf(std::initializer_list<double> values) {
  WString text;
  // The values 1 and 2.5 give "1.000000, 2.500000"; no values give an empty text.
  for (double value : values) text += Format(text.empty() ? u"%f" : u", %f", value);
  return text;
}

}  // namespace

// TextOf gives a character pointer, which needs the overload for such pointers: without it the
// pointer would turn into a bool rather than a WString, and this method would call itself without
// end. The same holds for AddAttr.
void RSeDumpTableAttr::Set(std::uint32_t row, std::uint32_t column, bool value) { Set(row, column, TextOf(value)); }
void RSeDumpTableAttr::Set(std::uint32_t row, std::uint32_t column, std::uint32_t value) {
  Set(row, column, Format(u"%u", value));
}

void RSeDumpAttrs::AddAttr(const WString& name, bool value) { AddAttr(name, TextOf(value)); }
void RSeDumpAttrs::AddAttr(const WString& name, std::int32_t value) { AddAttr(name, Format(u"%d", value)); }
void RSeDumpAttrs::AddAttr(const WString& name, std::uint32_t value, bool hexadecimal) {
  AddAttr(name, Format(hexadecimal ? u"0x%08x" : u"%u", value));
}
void RSeDumpAttrs::AddAttr(const WString& name, double value, std::int32_t decimals) {
  // The format is itself put together first: 3 decimals make it "%.3f".
  AddAttr(name, Format((u"%." + Format(u"%d", decimals) + u"f").c_str(), value));
}
void RSeDumpAttrs::AddAttr(const WString& name, const WString& value) { m_attrs.emplace_back(name, value); }
void RSeDumpAttrs::AddAttr(const WString& name, const UTxGUID& value) { AddAttr(name, value.ToText()); }
void RSeDumpAttrs::AddAttr(const WString& name, const OlGePoint3d& value) {
  AddAttr(name, TextOf({value.x, value.y, value.z}));
}
void RSeDumpAttrs::AddAttr(const WString& name, std::initializer_list<double> values) { AddAttr(name, TextOf(values)); }

void RSeDumpAttrs::AddAttr(const WString& name, const OlGeMatrix3d& value) {
  WString text;
  for (const auto& row : value.entry) {
    if (!text.empty()) text += u"; ";
    text += TextOf({row[0], row[1], row[2], row[3]});
  }
  AddAttr(name, text);
}

// One line a row, cells apart by tabs.
void RSeDumpAttrs::AddAttr(const WString& name, const RSeDumpTableAttr& table) {
  WString text;
  for (std::uint32_t row = 0; row < table.Rows(); ++row)
    for (std::uint32_t column = 0; column < table.Columns(); ++column) {
      text += table.At(row, column);
      // The last row ends with a line break too.
      text += column + 1 < table.Columns() ? u'\t' : u'\n';
    }
  AddAttr(name, text);
}

void IDumpObj::Dump_Name(std::list<WString>&) {}
void IDumpObj::Dump_Children(ChildrenType, const WString&, std::list<IDumpObj*>&) {}
void IDumpObj::Dump_Attributes(RSeDumpAttrs&) {}

void RSeTempDumpObj::Dump_Name(std::list<WString>& names) { names.push_back(m_name); }
void RSeTempDumpObj::Dump_Children(ChildrenType kind, const WString&, std::list<IDumpObj*>& children) {
  if (kind == AllChildren) children.insert(children.end(), m_children.begin(), m_children.end());
}
