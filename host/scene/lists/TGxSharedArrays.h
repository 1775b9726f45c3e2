#pragma once

#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxDisplayListMeshIds.h"
#include "host/graphics/values/GRxGeometryResource.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/runtime/RSeCodec.h"
#include "host/scene/lists/TGxPickRuns.h"
#include "host/scene/lists/TGxStoredArray.h"
#include "host/utility/Seldom.h"

#include <atomic>
#include <memory>
#include <span>

template <>
inline constexpr bool RSeIsPlainData<GRxDisplayListMeshIds> = true;

// What the pieces of a merged item belong to; most items are not merged.
using TGxPieceIds = Seldom<std::vector<GRxDisplayListMeshIds>>;

template <>
struct RSeCodec<TGxPieceIds> : RSeCodecSteps {
  using Ids = std::vector<GRxDisplayListMeshIds>;
  static void Save(const TGxPieceIds& ids, RSeStream& stream) { RSeCodec<Ids>::Save(*ids, stream); }
  static void Load(TGxPieceIds& ids, RSeStream& stream) {
    Ids stored;
    RSeCodec<Ids>::Load(stored, stream);
    ids.Set(std::move(stored));
  }
};

inline BBox TGxBoxOf(std::span<const GRxPoint3f> points) {
  BBox box;
  for (const GRxPoint3f& point : points) box.Extend(OlGePoint3d(point));
  return box;
}

// The arrays of a piece of geometry behind one shared pointer. Draw targets keep that pointer in their render lists,
// and copies of an item share it; whoever changes arrays that are shared gets new ones first.
//
// `Arrays` is a struct of vectors. To be stored it names them all in `ForEach(arrays, f)`.
template <class Arrays>
class TGxSharedArrays {
 public:
  const Arrays& operator*() const { return Read().arrays; }
  const Arrays* operator->() const { return &**this; }

  Arrays& Edit() {
    if (!m_block) m_block = std::make_shared<Block>();
    else if (m_block.use_count() > 1) m_block = std::make_shared<Block>(m_block->arrays);
    else if (m_block->derived) delete m_block->derived.exchange(nullptr);
    return m_block->arrays;
  }

  std::shared_ptr<const void> Owner() const { return m_block; }
  GRxGeometryResource Resource() const { return GRxGeometryResource(m_block, Box()); }

  // Worked out once for all who share the arrays: of their `points`, and of their one array of indices.
  const BBox& Box() const { return Derive().box; }
  TGxPickRuns& Runs() const { return Derive().runs; }

 private:
  struct Derived {
    BBox box;
    TGxPickRuns runs;
  };
  struct Block {
    Block() = default;
    explicit Block(const Arrays& other) : arrays(other) {}
    ~Block() { delete derived.load(); }

    Arrays arrays;
    mutable std::atomic<Derived*> derived = nullptr;  // owned; null until it is asked for
  };

  const Block& Read() const { return m_block ? *m_block : c_none; }

  // Copies may be drawn by several threads.
  Derived& Derive() const {
    const Block& block = Read();
    Derived* there = block.derived;
    if (there) return *there;
    auto made = std::make_unique<Derived>();
    made->box = TGxBoxOf(block.arrays.points);
    return block.derived.compare_exchange_strong(there, made.get()) ? *made.release() : *there;
  }

  static inline const Block c_none{};
  std::shared_ptr<Block> m_block;  // null: all empty
};

// Copies share.
template <class Arrays>
struct RSeCodec<TGxSharedArrays<Arrays>> : RSeCodecSteps {
  static void Save(const TGxSharedArrays<Arrays>& shared, RSeStream& stream) {
    Arrays::ForEach(*shared, [&](const auto& array) { TGxStoredArray::Save(std::span(array), stream); });
  }
  static void Load(TGxSharedArrays<Arrays>& shared, RSeStream& stream) {
    Arrays::ForEach(shared.Edit(), [&](auto& array) { TGxStoredArray::Load(array, stream); });
  }
};
