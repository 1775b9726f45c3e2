#pragma once

#include <compare>
#include <cstdint>

// What an entity of the modeller is. The numbers are stored with identities.
enum class MIxKind : std::int32_t { Face = 0, Edge = 1, Coedge = 2, Vertex = 3, Body = 5 };

// A handle: the partition's number and, in the low 32 bits, the entity's id; 0 is null. No value is ever used twice, so
// a handle whose entity is gone finds nothing and still serves as a key. Handles keep nothing alive.
class MIxENTITY {
 public:
  constexpr MIxENTITY() = default;
  explicit constexpr MIxENTITY(std::uint64_t value) : m_value(value) {}

  constexpr bool IsNULL() const { return m_value == 0; }
  constexpr std::uint64_t Value() const { return m_value; }
  constexpr auto operator<=>(const MIxENTITY&) const = default;

 protected:
  // The same handle, or null when its entity is of another kind.
  MIxENTITY(const MIxENTITY& entity, MIxKind kind);

 private:
  std::uint64_t m_value = 0;
};

class MIxBODY : public MIxENTITY {
 public:
  constexpr MIxBODY() = default;
  MIxBODY(const MIxENTITY& entity) : MIxENTITY(entity, MIxKind::Body) {}
};

class MIxFACE : public MIxENTITY {
 public:
  constexpr MIxFACE() = default;
  MIxFACE(const MIxENTITY& entity) : MIxENTITY(entity, MIxKind::Face) {}
};

class MIxEDGE : public MIxENTITY {
 public:
  constexpr MIxEDGE() = default;
  MIxEDGE(const MIxENTITY& entity) : MIxENTITY(entity, MIxKind::Edge) {}
};

class MIxVERTEX : public MIxENTITY {
 public:
  constexpr MIxVERTEX() = default;
  MIxVERTEX(const MIxENTITY& entity) : MIxENTITY(entity, MIxKind::Vertex) {}
};

// One face's use of an edge.
class MIxCOEDGE : public MIxENTITY {
 public:
  constexpr MIxCOEDGE() = default;
  MIxCOEDGE(const MIxENTITY& entity) : MIxENTITY(entity, MIxKind::Coedge) {}
};
