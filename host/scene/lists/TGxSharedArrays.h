#pragma once

#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxDisplayListMeshIds.h"
#include "host/graphics/values/GRxGeometryResource.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/runtime/RSeCodec.h"
#include "host/scene/lists/TGxPickRuns.h"

#include <memory>
#include <span>
#include <type_traits>

template <>
inline constexpr bool RSeIsPlainData<GRxDisplayListMeshIds> = true;

// The arrays of a piece of geometry behind one shared pointer. Draw targets keep that pointer in their render lists,
// and copies of an item share it; whoever changes arrays that are shared gets new ones first.
//
// `Arrays` is a struct of vectors that names them all in `ForEach(arrays, f)`.
template <class Arrays>
class TGxSharedArrays {
 public:
  const Arrays& operator*() const { return m_arrays ? *m_arrays : c_none; }
  const Arrays* operator->() const { return &**this; }

  Arrays& Edit() {
    if (!m_arrays) m_arrays = std::make_shared<Arrays>();
    else if (m_arrays.use_count() > 1) m_arrays = std::make_shared<Arrays>(*m_arrays);
    if (m_hasDerived) m_box = {}, m_runs = {}, m_hasDerived = false;
    return *m_arrays;
  }

  std::shared_ptr<const void> Owner() const { return m_arrays; }
  GRxGeometryResource Resource() const { return GRxGeometryResource(m_arrays, Box((*this)->points)); }

  // Of the one index array.
  TGxPickRuns& Runs() const {
    m_hasDerived = true;
    return m_runs;
  }

  // The box of the points, computed once.
  template <class Points>
  const BBox& Box(const Points& points) const {
    m_hasDerived = true;
    if (m_box.IsEmpty())
      for (const GRxPoint3f& point : points) m_box.Extend(OlGePoint3d(point));
    return m_box;
  }

 private:
  static inline const Arrays c_none{};
  std::shared_ptr<Arrays> m_arrays;   // null: all empty
  mutable bool m_hasDerived = false;  // what follows was asked for since the last change
  mutable BBox m_box;
  mutable TGxPickRuns m_runs;
};

// Each array is a count and one block of 32-bit words, an array of arrays a count and these. Copies share.
template <class Arrays>
struct RSeCodec<TGxSharedArrays<Arrays>> : RSeCodecSteps {
  static void Save(const TGxSharedArrays<Arrays>& shared, RSeStream& stream) {
    Arrays::ForEach(*shared, [&](const auto& array) { SaveArray(array, stream); });
  }
  static void Load(TGxSharedArrays<Arrays>& shared, RSeStream& stream) {
    Arrays::ForEach(shared.Edit(), [&](auto& array) { LoadArray(array, stream); });
  }

 private:
  template <class E>
  static constexpr bool c_isBlock = std::is_trivially_copyable_v<E> && sizeof(E) % 4 == 0;

  template <class E>
  static void SaveArray(const std::vector<E>& array, RSeStream& stream) {
    stream.Write(static_cast<std::uint32_t>(array.size()));
    if constexpr (c_isBlock<E>)
      stream.Write(reinterpret_cast<const std::uint8_t*>(array.data()),
                   static_cast<std::uint32_t>(array.size() * sizeof(E)));
    else
      for (const E& element : array) SaveArray(element, stream);
  }
  template <class E>
  static void LoadArray(std::vector<E>& array, RSeStream& stream) {
    array.resize(stream.ReadCount(c_isBlock<E> ? sizeof(E) : sizeof(std::uint32_t)));
    if constexpr (c_isBlock<E>)
      stream.Read(reinterpret_cast<std::uint8_t*>(array.data()), static_cast<std::uint32_t>(array.size() * sizeof(E)));
    else
      for (E& element : array) LoadArray(element, stream);
  }
};
