#include "host/runtime/RSeGeometryData.h"

#include <memory>

namespace {

// A segment from exactly the values that were stored: its end point would be rounded.
struct StoredSegment : OlGeLineSeg3d {
  explicit StoredSegment(RSeStream& stream) {
    stream.Read(m_point);
    stream.Read(m_direction);
  }
};

template <class T>
T Load(RSeStream& stream) {
  T value;
  stream.Read(value);
  return value;
}

}  // namespace

void SaveOlGeCurve3dObject(const OlGeCurve3d* curve, RSeStream& stream) {
  stream.Write(curve ? curve->type() : 0);
  if (auto* line = dynamic_cast<const OlGeLinearEnt3d*>(curve)) {
    stream.Write(line->pointOnLine());
    stream.Write(line->direction());
  } else if (auto* arc = dynamic_cast<const OlGeCircArc3d*>(curve)) {
    stream.Write(arc->center());
    stream.Write(arc->axisU());
    stream.Write(arc->axisV());
    stream.Write(arc->startAngle());
    stream.Write(arc->endAngle());
  }
}

OlGeCurve3d* LoadOlGeCurve3dObject(RSeStream& stream, RSeSegment*) {
  switch (Load<std::int32_t>(stream)) {
    case 0:
      return nullptr;
    case OlGeCurve3d::Line: {
      const auto point = Load<OlGePoint3d>(stream);
      return new OlGeLine3d(point, Load<OlGeVector3d>(stream));
    }
    case OlGeCurve3d::LineSeg:
      return new OlGeLineSeg3d(StoredSegment(stream));
    case OlGeCurve3d::CircArc: {
      const auto centre = Load<OlGePoint3d>(stream);
      const auto u = Load<OlGeVector3d>(stream);
      const auto v = Load<OlGeVector3d>(stream);
      const auto start = Load<double>(stream);
      return new OlGeCircArc3d(centre, u, v, start, Load<double>(stream));
    }
    case OlGeCurve3d::External:
      return new OlGeExternalCurve3d;
    default:
      UTX_THROW_BAD_DATA();
  }
}
