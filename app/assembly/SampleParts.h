#pragma once

#include "app/assembly/Workspace.h"
#include "app/model/MachineParts.h"
#include "host/modeler/bodies/MIxPartition.h"

// What the parts of sample assemblies are made with.

inline constexpr GRxColor c_paint{0.3f, 0.54f, 0.8f, 1}, c_iron{0.55f, 0.59f, 0.64f, 1}, c_steel{0.8f, 0.82f, 0.85f, 1};
inline constexpr GRxColor c_brass{0.88f, 0.68f, 0.32f, 1}, c_oak{0.76f, 0.62f, 0.45f, 1};

// A new part document of one colour.
class NewPart : public Part {
 public:
  NewPart(Workspace& workspace, const WString& name, const GRxColor& color) : NewPart(workspace.New(name)) {
    SetColor(color);
  }

  template <class Shape>
  NewPart& With(const Shape& shape, const OlGeMatrix3d& place = {}) {
    Add(MakeBody(partition, shape, place));
    return *this;
  }

  const RSeRef<MIxPartition> partition;

 private:
  explicit NewPart(Document& document) : Part(document), partition(document.Partition()) {}
};

// A rectangle around the origin, out to x and y, with its corners cut off.
inline std::vector<OlGePoint2d> Octagon(double x, double y, double corner) {
  return {{x - corner, -y}, {x, corner - y},  {x, y - corner},  {x - corner, y},
          {corner - x, y},  {-x, y - corner}, {-x, corner - y}, {corner - x, -y}};
}
