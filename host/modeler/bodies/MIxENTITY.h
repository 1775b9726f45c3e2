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

  // The same handle, or null when its entity is of another kind.
  MIxENTITY As(MIxKind kind) const;

 private:
  std::uint64_t m_value = 0;
};

// A handle of one kind of entity; made from one of another kind it is null.
template <MIxKind kind>
class MIxHandle : public MIxENTITY {
 public:
  constexpr MIxHandle() = default;
  explicit constexpr MIxHandle(std::uint64_t value) : MIxENTITY(value) {}  // of an entity known to be of this kind
  MIxHandle(const MIxENTITY& entity) : MIxENTITY(entity.As(kind)) {}
};

class MIxBODY : public MIxHandle<MIxKind::Body> {
  using MIxHandle::MIxHandle;
};
class MIxFACE : public MIxHandle<MIxKind::Face> {
  using MIxHandle::MIxHandle;
};
class MIxEDGE : public MIxHandle<MIxKind::Edge> {
  using MIxHandle::MIxHandle;
};
class MIxVERTEX : public MIxHandle<MIxKind::Vertex> {
  using MIxHandle::MIxHandle;
};
class MIxCOEDGE : public MIxHandle<MIxKind::Coedge> {  // one face's use of an edge
  using MIxHandle::MIxHandle;
};
