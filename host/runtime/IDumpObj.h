#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/utility/UTxGUID.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <initializer_list>
#include <list>
#include <utility>
#include <vector>

// One table among the dumped attributes; row 0 is the header.
class RSeDumpTableAttr {
 public:
  RSeDumpTableAttr(std::uint32_t columns, std::uint32_t rows) : m_columns(columns), m_cells(columns * rows) {}

  std::uint32_t Columns() const { return m_columns; }
  std::uint32_t Rows() const { return m_columns ? static_cast<std::uint32_t>(m_cells.size()) / m_columns : 0; }
  void Set(std::uint32_t row, std::uint32_t column, const WString& text) {
    m_cells.at(row * m_columns + column) = text;
  }
  void Set(std::uint32_t row, std::uint32_t column, const char16_t* text) { Set(row, column, WString(text)); }
  void Set(std::uint32_t row, std::uint32_t column, bool value);
  void Set(std::uint32_t row, std::uint32_t column, std::uint32_t value);
  const WString& At(std::uint32_t row, std::uint32_t column) const { return m_cells.at(row * m_columns + column); }

 private:
  std::uint32_t m_columns;
  std::vector<WString> m_cells;
};

// The named values of one dumped object, in the order added; names may repeat and lines may be empty.
class RSeDumpAttrs {
 public:
  void AddAttr(const WString& name, bool value);
  void AddAttr(const WString& name, std::int32_t value);
  void AddAttr(const WString& name, std::uint32_t value, bool hexadecimal = false);
  void AddAttr(const WString& name, double value, std::int32_t decimals = 6);
  void AddAttr(const WString& name, const WString& value);
  void AddAttr(const WString& name, const char16_t* value) { AddAttr(name, WString(value)); }
  void AddAttr(const WString& name, const UTxGUID& value);
  void AddAttr(const WString& name, const OlGePoint3d& value);
  void AddAttr(const WString& name, const OlGeMatrix3d& value);
  void AddAttr(const WString& name, std::initializer_list<double> values);
  void AddAttr(const WString& name, const RSeDumpTableAttr& table);

  const std::vector<std::pair<WString, WString>>& Attrs() const { return m_attrs; }

 private:
  std::vector<std::pair<WString, WString>> m_attrs;
};

// Anything that can show itself in a debug dump. Overrides call the base first.
class IDumpObj {
 public:
  enum ChildrenType : std::int32_t { AllChildren = 0 };

  virtual ~IDumpObj() = default;
  virtual void Dump_Name(std::list<WString>& names);
  virtual void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children);
  virtual void Dump_Attributes(RSeDumpAttrs& attrs);
  virtual bool Dump_IsTemporary() { return false; }  // true: whoever dumps the object deletes it afterwards
};

// A heading made up for a dump. It does not own its children.
class RSeTempDumpObj : public IDumpObj {
 public:
  explicit RSeTempDumpObj(const WString& name) : m_name(name) {}
  void Add(IDumpObj* child) { m_children.push_back(child); }

  void Dump_Name(std::list<WString>& names) override;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  bool Dump_IsTemporary() override { return true; }

 private:
  WString m_name;
  std::list<IDumpObj*> m_children;
};
