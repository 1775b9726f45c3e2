#pragma once

#include "host/graphics/values/GRxColor.h"
#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/scene/lists/TGxSharedArrays.h"

// One array of an indexed mesh as an object of its own, which several items may use. It lies in their segment, and
// goes with the last of them.
template <class T, class E>
class TGxArraySet : public RSeCountedObj {
 public:
  TGxArraySet() = default;
  explicit TGxArraySet(std::span<const E> values) { Set(values); }
  explicit TGxArraySet(const RSeStream* stream) : RSeCountedObj(stream) {}

  std::int32_t Size() const { return static_cast<std::int32_t>(Get().size()); }
  const std::vector<E>& Get() const { return m_arrays->values; }
  void Set(std::span<const E> values) { m_arrays.Edit().values.assign(values.begin(), values.end()); }

  std::shared_ptr<const void> Owner() const { return m_arrays.Owner(); }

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

class TGxTextureCoordinateSet : public TGxArraySet<TGxTextureCoordinateSet, GRxTexCoord2> {
  RSE_CLASS(TGxTextureCoordinateSet)
 public:
  using TGxArraySet::TGxArraySet;
};

// Triangles or segments over points that other items may share. Any set may be missing. What has an index beyond the
// points, and an incomplete triangle or segment at the end, is left out everywhere. Triangles are shaded smoothly, but
// for their sharp edges.
class TGxDisplayListIndexedMesh : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayListIndexedMesh)
 public:
  enum EStyle : std::int32_t { Triangles = 0, Segments = 1, LineMesh = 2, MeshBodyTriangles = 259 };
  enum EColorBinding : std::int32_t {
    // As many colours as there are facets are theirs, and give way to the material. So a mesh that has as many points
    // as facets, as a tetrahedron has, takes one colour more.
    PerPoint = 1,
    PerFacet = 3,  // triangle or segment; the last colour holds for all further ones
  };

  explicit TGxDisplayListIndexedMesh(std::int32_t style = Triangles) : m_style(style) {}
  explicit TGxDisplayListIndexedMesh(const RSeStream* stream) : TGxDisplayListItem(stream) {}

  // A change of a set is a change of all items that use it.
  TGxCoordinateSet* GetCoordinateSet() const { return m_coordinates.get(); }
  void SetCoordinateSet(SmartPtr<TGxCoordinateSet> set) { m_coordinates = std::move(set); }
  TGxCoordinateIndexSet* GetCoordinateIndexSet() const { return m_indices.get(); }
  void SetCoordinateIndexSet(SmartPtr<TGxCoordinateIndexSet> set) { m_indices = std::move(set); }
  TGxTextureCoordinateSet* GetTextureCoordinateSet() const { return m_texCoords.get(); }

  // These give the item a set of its own.
  void SetPoints(std::span<const GRxPoint3f> points);
  void SetIndices(std::span<const std::uint32_t> indices);
  void SetColors(std::span<const GRxColor> colors);
  void SetTextureCoordinates(std::span<const GRxTexCoord2> coordinates);  // one for each index: seams need no points

  std::int32_t GetStyle() const { return m_style; }
  void SetStyle(std::int32_t style) { m_style = style, m_derived = nullptr; }
  bool IsLines() const { return m_style == Segments || m_style == LineMesh; }

  std::int32_t GetColorBinding() const { return m_colorBinding; }
  void SetColorBinding(std::int32_t binding) { m_colorBinding = binding; }
  bool HasFacetColors() const;  // exactly one for each, whatever the binding
  bool HasPointColors() const;  // at least one for each, and drawn so

  // They are drawn where the mesh aspects in force ask for edges; without any, where the view's styles ask.
  bool GetEnableSilhouettes() const { return m_silhouettes; }
  void SetEnableSilhouettes(bool enable) { m_silhouettes = enable; }

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;
  void AddToDump(CStringArray& lines) override;

 protected:
  BBox ComputeBox(TGxDLContext* context) override;

 private:
  struct Derived;
  Derived* Derive() const;  // null without points or indices
  void DrawFacets(GRxDrawTarget& target) const;
  std::span<const GRxColor> ColorsFor(std::size_t vertices, std::vector<GRxColor>& made) const;
  std::size_t Corners() const { return IsLines() ? 2 : 3; }  // of a facet

  mutable std::shared_ptr<Derived> m_derived;
  SmartPtr<TGxCoordinateSet> m_coordinates;
  SmartPtr<TGxCoordinateIndexSet> m_indices;
  SmartPtr<TGxColorSet> m_colors;
  SmartPtr<TGxTextureCoordinateSet> m_texCoords;
  std::int32_t m_style = Triangles;
  std::int32_t m_colorBinding = PerPoint;
  bool m_silhouettes = false;
};
