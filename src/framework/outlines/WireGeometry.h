#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeRowOf.h"

#include <map>
#include <memory>
#include <vector>

class GRxCurve;
class TGxDisplayList;
class TGxGraphicsContext;

// The curves and open polylines that an outline consists of.
class KWTG_API WireGeometry {
 public:
  // What curves were drawn as. Whoever makes the map deletes its values.
  using CurveCache = std::map<OlGeCurve3d*, GRxCurve*>;

  WireGeometry() = default;
  // Copies the curves.
  WireGeometry(const std::vector<OlGeCurve3d*>& curves, const std::vector<std::vector<OlGePoint3d>>& polylines);
  WireGeometry(const WireGeometry& other);
  WireGeometry(WireGeometry&&) = default;
  WireGeometry& operator=(WireGeometry other) noexcept;
  static WireGeometry Box(const BBox& box);  // its twelve edges

  void AddCurve(std::unique_ptr<OlGeCurve3d> curve);  // null is left out
  void AddPolyline(std::vector<OlGePoint3d> points) { m_polylines.push_back(std::move(points)); }
  bool IsEmpty() const { return m_curves.empty() && m_polylines.empty(); }
  const std::vector<std::unique_ptr<OlGeCurve3d>>& Curves() const { return m_curves; }
  const std::vector<std::vector<OlGePoint3d>>& Polylines() const { return m_polylines; }

  void TransformBy(const OlGeMatrix3d& matrix);

  // Moved by the matrix, which applies before the one in force. With a cache each curve is drawn from there, and then
  // once more by itself.
  void Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache = nullptr) const;

  // An item for each curve and each piece of a polyline, moved by the matrix if there is one.
  void AddTo(const RSeRef<TGxDisplayList>& list, const OlGeMatrix3d* matrix) const;

 private:
  friend struct RSeCodec<WireGeometry>;

  std::vector<std::unique_ptr<OlGeCurve3d>> m_curves;
  std::vector<std::vector<OlGePoint3d>> m_polylines;
};

// A copied outline gets its wires when it is next refreshed.
template <>
struct RSeCodec<WireGeometry> : RSeCodecSteps {
  static void Save(const WireGeometry& wires, RSeStream& stream);
  static void Load(WireGeometry& wires, RSeStream& stream);
  static void LoadCurves(WireGeometry& wires, RSeStream& stream);  // all there was at first
  static void Clone(const WireGeometry&, WireGeometry&, RSeCloneCommander&) {}
};

// A vector that is stored as its count and its elements, without saying of what kind they are.
template <class E>
struct PlainList : std::vector<E> {
  using std::vector<E>::vector;
};
template <class E>
struct RSeCodec<PlainList<E>> : RSeCodecSteps {
  static void Save(const PlainList<E>& list, RSeStream& stream) {
    stream.Write(static_cast<std::uint32_t>(list.size()));
    stream.Write(list.data(), static_cast<std::uint32_t>(list.size()));
  }
  static void Load(PlainList<E>& list, RSeStream& stream) { stream.Read(list, stream.ReadCount(sizeof(E))); }
};
