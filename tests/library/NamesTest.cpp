// The program has classes and functions of its own that are called like those of the library: see own/OwnNames.cpp.

#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/Files.h"
#include "host/pointcloud/capture/FeatureExtractionHelper.h"
#include "host/pointcloud/cells/OlPointFile.h"
#include "host/scene/lists/TGxSilhouettes.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <gtest/gtest.h>

namespace {

TEST(Names, OfAProgramsOwnMayBeThoseOfTheLibrary) {
  BBox box({0, 0, 0}, {1, 1, 1});
  // The program's own Extend joins names, so a mix-up by the linker would not give a corner at 6.
  box.Extend(BBox({5, 5, 5}, {6, 6, 6}));
  EXPECT_EQ(box.max.x, 6);

  EXPECT_EQ(ToUtf8(FromUtf8("text")), "text");
  const std::uint8_t bytes[] = {1, 2};
  // The program's own Checksum returns 1 for any bytes and would make the two equal.
  EXPECT_NE(Checksum(bytes), Checksum({bytes, 1}));

  const ScratchFolder folder;
  const WString path = folder.path + u"three.pts";
  OlPointFile file, loaded;
  file.points = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  EXPECT_TRUE(file.Save(path));
  EXPECT_EQ(loaded.Load(path), OlOpenCode::Opened);
  EXPECT_EQ(loaded.points.size(), 3u);

  LVIPointCloudData scan;  // of three faces of a cube
  for (int i = 0; i < 900; ++i) {
    // Three values of i in a row share u and v and give one point on each face, 300 per face. u
    // runs from 0 to 0.96 and v from 0 to 1.02.
    const double u = i / 3 % 17 * 0.06, v = i / 51 * 0.06;
    const OlGePoint3d faces[] = {{0, u, v}, {u, 0, v}, {u, v, 0}};
    scan.points.push_back(faces[i % 3]);
  }
  LVBuffer<Plane> planes;
  FeatureExtractionHelper::detectPlanes(&scan, &planes, {.distance = 0.02, .angle = 5, .mergeDistance = 0.02});
  EXPECT_EQ(planes.size(), 3u);

  GRxDisplay display(CRect(0, 0, 100, 100));
  GRxRecordingTarget target(&display);
  const GRxPoint3f tetrahedron[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  // The four faces of the tetrahedron, three indices each; their silhouette is expected in a
  // single call.
  const std::uint32_t triangles[] = {0, 2, 1, 0, 1, 3, 0, 3, 2, 1, 2, 3};
  TGxDrawSilhouettes(TGxGraphicsContext(&target), tetrahedron, triangles);
  EXPECT_EQ(target.Find("DrawLineSet").size(), 1u);
}

}  // namespace
