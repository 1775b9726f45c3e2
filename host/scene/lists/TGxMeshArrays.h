#pragma once

#include "host/graphics/values/GRxColor.h"
#include "host/scene/lists/TGxSharedArrays.h"
#include "host/utility/Seldom.h"

#include <array>
#include <iterator>

// The corners of a mesh's triangles, counted from its own first point wherever that lies in a block.
class TGxConnectivity {
 public:
  class const_iterator {
   public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = std::uint32_t;
    using difference_type = std::ptrdiff_t;
    using pointer = void;
    using reference = std::uint32_t;

    const_iterator() = default;
    const_iterator(const std::uint32_t* at, std::uint32_t firstPoint) : m_at(at), m_firstPoint(firstPoint) {}
    std::uint32_t operator*() const { return *m_at - m_firstPoint; }
    const_iterator& operator++() { return ++m_at, *this; }
    const_iterator operator++(int) { return {m_at++, m_firstPoint}; }
    bool operator==(const const_iterator& other) const { return m_at == other.m_at; }

   private:
    const std::uint32_t* m_at = nullptr;
    std::uint32_t m_firstPoint = 0;
  };

  TGxConnectivity(std::span<const std::uint32_t> inBlock, std::uint32_t firstPoint = 0)
      : m_inBlock(inBlock), m_firstPoint(firstPoint) {}

  std::size_t size() const { return m_inBlock.size(); }
  bool empty() const { return m_inBlock.empty(); }
  std::uint32_t operator[](std::size_t position) const { return m_inBlock[position] - m_firstPoint; }
  const_iterator begin() const { return {m_inBlock.data(), m_firstPoint}; }
  const_iterator end() const { return {m_inBlock.data() + size(), m_firstPoint}; }

  std::vector<std::uint32_t> ToVector() const { return {begin(), end()}; }
  // The same without a copy where none is needed; otherwise it is made in `room`.
  std::span<const std::uint32_t> AsSpan(std::vector<std::uint32_t>& room) const {
    if (m_firstPoint == 0) return m_inBlock;
    room.assign(begin(), end());
    return room;
  }

 private:
  std::span<const std::uint32_t> m_inBlock;
  std::uint32_t m_firstPoint;
};

// The arrays of a mesh: a whole block, or a slice of the block of the merged mesh that it is a piece of. So the faces
// of a body and their merged mesh hold every number once. A slice reads, copies and is stored as if it were whole, and
// gets a block of its own when it is edited.
class TGxMeshArrays {
 public:
  static constexpr std::int32_t c_transientSets = 2;
  using TexCoordSet = std::vector<GRxTexCoord2>;

  struct Extras {
    std::vector<GRxColor> colors;
    std::vector<std::int32_t> primLens;
    std::vector<TexCoordSet> texCoords;
    std::array<TexCoordSet, c_transientSets> transientTexCoords;  // sets -1 and -2
  };
  struct Block {
    std::vector<GRxPoint3f> points;
    std::vector<GRxVector3f> normals;
    std::vector<std::uint32_t> connectivity;
    Seldom<Extras> extras;
  };

  std::span<const GRxPoint3f> Points() const { return PartOf(m_block->points); }
  std::span<const GRxVector3f> Normals() const { return PartOf(m_block->normals); }
  std::span<const GRxColor> Colors() const { return PartOf(m_block->extras->colors); }
  std::span<const std::int32_t> PrimLens() const;
  std::int32_t SetCount() const { return static_cast<std::int32_t>(m_block->extras->texCoords.size()); }
  std::span<const GRxTexCoord2> TexCoords(std::int32_t set) const;  // empty for a set that there is not
  TGxConnectivity Connectivity() const {
    const std::span all(m_block->connectivity);
    return {IsSlice() ? all.subspan(m_slice.firstIndex, m_slice.indexCount) : all, m_slice.firstPoint};
  }

  Block& Edit();
  void Trim();

  // Arrays with an entry a point stay in step. Of the sets, those that the block has and so many transient ones.
  void Append(TGxMeshArrays piece, std::int32_t transientSets);

  // Gives up the own block for the place in another to which it was appended, unless it would read otherwise there.
  void BecomeSliceOf(const TGxMeshArrays& merged, std::uint32_t firstPoint, std::uint32_t firstIndex);
  bool IsSlice() const { return m_slice.pointCount != 0; }

  BBox Box() const { return IsSlice() ? TGxBoxOf(Points()) : m_block.Box(); }
  const TGxSharedArrays<Block>* Whole() const { return IsSlice() ? nullptr : &m_block; }  // null for a slice

 private:
  struct Slice {
    std::uint32_t firstPoint = 0, pointCount = 0, firstIndex = 0, indexCount = 0;
  };

  template <class E>
  std::span<const E> PartOf(const std::vector<E>& perPoint) const {
    const std::span all(perPoint);
    return IsSlice() && !all.empty() ? all.subspan(m_slice.firstPoint, m_slice.pointCount) : all;
  }
  bool ReadsAlikeIn(const TGxMeshArrays& merged) const;

  TGxSharedArrays<Block> m_block;
  Slice m_slice;  // without points: the whole block
};

template <>
struct RSeCodec<TGxMeshArrays> : RSeCodecSteps {
  static void Save(const TGxMeshArrays& arrays, RSeStream& stream);
  static void Load(TGxMeshArrays& arrays, RSeStream& stream);
};
