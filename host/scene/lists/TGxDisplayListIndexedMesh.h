#pragma once

#include "host/graphics/values/GRxColor.h"
#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/scene/lists/TGxSharedArrays.h"

// One array of an indexed mesh as an object of its own, which several items may use. It lies in their segment.
template <class T, class E>
class TGxArraySet : public RSeIDed {
 public:
  TGxArraySet() = default;
  explicit TGxArraySet(std::span<const E> values) { Set(values); }
  explicit TGxArraySet(const RSeStream* stream) : RSeIDed(stream) {}

  std::int32_t Size() const { return static_cast<std::int32_t>(Get().size()); }
  const std::vector<E>& Get() const { return m_arrays->values; }
  void Set(std::span<const E> values) { m_arrays.Edit().values.assign(values.begin(), values.end()); }

  std::shared_ptr<const void> Owner() const { return m_arrays.Owner(); }
  BBox Box() const requires std::same_as<E, GRxPoint3f> { return m_arrays.Box(Get()); }

 protected:
  struct Arrays {
    std::vector<E> values;

    template <class A, class F>
    static void ForEach(A& arrays, F f) {
      f(arrays.values);
    }
  };
  TGxSharedArrays<Arrays> m_arrays;
};

class TGxCoordinateSet : public TGxArraySet<TGxCoordinateSet, GRxPoint3f> {
  RSE_CLASS(TGxCoordinateSet)
 public:
  using TGxArraySet::TGxArraySet;
};

class TGxCoordinateIndexSet : public TGxArraySet<TGxCoordinateIndexSet, std::uint32_t> {
  RSE_CLASS(TGxCoordinateIndexSet)
 public:
  using TGxArraySet::TGxArraySet;
};

class TGxColorSet : public TGxArraySet<TGxColorSet, GRxColor> {
  RSE_CLASS(TGxColorSet)
 public:
  using TGxArraySet::TGxArraySet;
};

// Triangles or segments over points that other items may share. The sets are not owned and may be missing. What has an
// index beyond the points, and an incomplete triangle or segment at the end, is left out everywhere.
class TGxDisplayListIndexedMesh : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayListIndexedMesh)
 public:
  TGxDisplayListIndexedMesh() = default;
  explicit TGxDisplayListIndexedMesh(const RSeStream* stream) : TGxDisplayListItem(stream) {}

  TGxCoordinateSet* GetCoordinateSet() const { return m_coordinates.GetTarget(); }
  void SetCoordinateSet(RSeRef<TGxCoordinateSet> set) { m_coordinates = set; }
  TGxCoordinateIndexSet* GetCoordinateIndexSet() const { return m_indices.GetTarget(); }
  void SetCoordinateIndexSet(RSeRef<TGxCoordinateIndexSet> set) { m_indices = set; }
  TGxColorSet* GetColorSet() const { return m_colors.GetTarget(); }
  void SetColorSet(RSeRef<TGxColorSet> set) { m_colors = set; }

  enum EStyle : std::int32_t { Triangles = 0, Segments = 1, LineMesh = 2, MeshBodyTriangles = 259 };
  std::int32_t GetStyle() const { return m_style; }
  void SetStyle(std::int32_t style) { m_style = style, m_derived = nullptr; }
  bool IsLines() const { return m_style == Segments || m_style == LineMesh; }

  std::int32_t GetColorBinding() const { return m_colorBinding; }  // 1 one colour a point, 3 one a triangle
  void SetColorBinding(std::int32_t binding) { m_colorBinding = binding; }
  bool GetEnableSilhouettes() const { return m_silhouettes; }
  void SetEnableSilhouettes(bool enable) { m_silhouettes = enable; }

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;
  void AddToDump(CStringArray& lines) override;

 protected:
  BBox ComputeBox(TGxDLContext* context) override;

 private:
  struct Derived;
  std::shared_ptr<const Derived> Derive() const;  // null without points or indices
  template <class F>
  void ForEachPrimitive(std::span<const std::uint32_t> indices, F f) const;  // f(corners), complete and valid ones only

  mutable std::shared_ptr<const Derived> m_derived;
  RSeRef<TGxCoordinateSet> m_coordinates;
  RSeRef<TGxCoordinateIndexSet> m_indices;
  RSeRef<TGxColorSet> m_colors;
  std::int32_t m_style = Triangles;
  std::int32_t m_colorBinding = 1;
  bool m_silhouettes = false;
};
