#include "FacetedBody.h"

// Also for points off the surface near the corners of a face, where the way to the nearest one runs along its border.
TEST(NearestPoints, AreNoFartherThanAnyOther) {
  MIxPartition partition;
  for (const MIxFACE& face : mix::get_all_faces(MakePebble(&partition, {})))
    for (const double u : {0.0, 0.03, 0.06, 0.5, 0.94, 1.0})
      for (const double v : {0.0, 0.03, 0.06, 0.5, 0.94, 1.0})
        for (const double height : {-0.1, 0.1}) {
          const OlGePoint3d foot = mix::face_position(face, {u, v});
          const OlGePoint3d point = foot + mix::face_normal(face, {u, v}) * height;
          const OlGePoint2d found = mix::param_surface(mix::get_surface_equation(face), point);
          EXPECT_LE(mix::face_position(face, found).distanceTo(point), std::abs(height) + 1e-6) << u << ' ' << v;
        }
}
