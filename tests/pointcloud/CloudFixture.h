/*
 * Gives the point cloud tests a view that records the points it is sent, and a fixture with scan
 * files and a document. A frame empties the view's dots and walks the scene, whose point buffers
 * come back through the drawing override and are appended. The fixture's destructor resets
 * settings shared by the whole process, so that one test does not affect the next.
 */
#pragma once

#include "app/model/Document.h"
#include "app/pointcloud/PointCloud.h"
#include "app/pointcloud/Redraws.h"
#include "host/graphics/targets/GRxStateTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/graphics/values/GRxPointCloud.h"
#include "host/platform/HostState.h"
#include "host/pointcloud/cells/OlPointCloudEngine.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "pointcloud/z7/TesPointCloudZ7Engine.h"
#include "tests/host/pointcloud/SampleCloud.h"
#include "tests/support/Settings.h"

using Frustum = KWxPointCloudCropFrustum;
using Base = KWxPointCloudBaseNode;

inline constexpr PointCloud::EEngine c_engines[] = {PointCloud::Capture, PointCloud::Older};
inline constexpr std::uint32_t c_selected = 0xFF007FFF;
inline const BBox c_scatter({0, 0, 0}, {10, 6, 3});

// Maps the unit cube to the box, (0, 0, 0) to low and (1, 1, 1) to high; IsIn takes the opposite
// direction.
inline OlGeMatrix3d Block(const OlGePoint3d& low, const OlGePoint3d& high) {
  const OlGeVector3d size = high - low;
  return OlGeMatrix3d().setCoordSystem(low, {size.x, 0, 0}, {0, size.y, 0}, {0, 0, size.z});
}

// Points exactly on a side count as outside.
inline bool IsIn(const OlGeMatrix3d& toUnitCube, const OlGePoint3d& point) {
  const auto [x, y, z] = toUnitCube * point;
  return x > 0 && x < 1 && y > 0 && y < 1 && z > 0 && z < 1;
}

// A view that keeps the points of its last frame.
class CloudView : public GRxStateTarget {
 public:
  struct Dot {
    float x, y, z;
    std::uint32_t color;
  };

  // It sees the whole box from a corner.
  CloudView(Document& document, const BBox& box, std::int32_t size = 400)
      : CloudView(document, box, std::make_unique<GRxDisplay>(CRect(0, 0, size, size), AddWindow({0, 0, size, size}))) {
  }

  // The reference is to the view's own vector, so the next frame overwrites what a caller still
  // holds.
  const std::vector<Dot>& Frame() {
    dots.clear();
    largestSize = 0;
    walk.Frame();
    return dots;
  }
  const std::vector<Dot>& Settled(const PointCloud& cloud) {
    // Draws at least once, waits for the reading that the frame started, and repeats while a
    // redraw is asked for the window. A cloud without a capture node has no query to wait for.
    do {
      Frame();
      if (ALVQuery* query = cloud.CaptureNode() ? cloud.CaptureNode()->GetPointCloudZ7Engine()->Query() : nullptr)
        query->WaitUntilRead();
    } while (Redraws::Get().Take(display->GetWindow()));
    return dots;
  }
  std::size_t Count(std::uint32_t color) const { return std::ranges::count(dots, color, &Dot::color); }

  void DrawRawPointCloudBuffer(const void* records, std::uint32_t count, bool) override {
    // The raw records are read as Dot, so its layout of three floats and a 32-bit color must stay.
    // A frame may send several buffers, hence the appending; the matrix kept is that of the last.
    dots.insert(dots.end(), static_cast<const Dot*>(records), static_cast<const Dot*>(records) + count);
    matrix = GetModelingMatrix();
    largestSize = std::max(largestSize, GetLineStyle().width);
  }

  std::unique_ptr<GRxDisplay> display;
  TGxGraphicsContext context{this};
  // Declared after the context, whose address it is given.
  TGxSceneWalk walk;
  std::vector<Dot> dots;
  OlGeMatrix3d matrix;
  float largestSize = 0;

 private:
  CloudView(Document& document, const BBox& box, std::unique_ptr<GRxDisplay> own)
      : GRxStateTarget(own.get()), display(std::move(own)), walk(document.SceneRoot(), &context) {
    context.GetCamera().SetPositionTargetUpVector({1, -2, 1}, {}, {0, 0, 1});
    context.GetCamera().Fit(box, 1);
  }
};

class CloudTest : public SettingsTest, public CloudFiles {
 protected:
  static inline const UTxGUID c_left = UTxGUID::FromName(u"left.pts"), c_right = UTxGUID::FromName(u"right.pts"),
                              c_low = UTxGUID::FromName(u"low");

  ~CloudTest() override {
    HostState::Get().tempFolder.reset();
    OlPointCloudEngineUtil::SetFileNeedCache(true);
    PointCloudFile::SearchFolders().clear();
  }

  // Two scans that meet at x = 5, and one region, which is red.
  WString WriteProject(const std::vector<CellPoint>& points, const std::vector<LVRegionInfo>& moreRegions = {}) const {
    std::vector<CellPoint> left, right;
    // A point at exactly x = 5 goes to the right scan.
    for (const CellPoint& point : points) (point.x < 5 ? left : right).push_back(point);
    Write(u"left.pts", left), Write(u"right.pts", right);
    LVProjectFile project{
        {{LVIdOf(c_left), u"Left", u"left.pts", true, false, {1, 2, 3}}, {LVIdOf(c_right), u"Right", u"right.pts"}},
        {{LVIdOf(c_low), u"Low", 255, 0, 0, true, true, 1}}};
    // Further regions are appended, so the red one stays first.
    project.regions.insert(project.regions.end(), moreRegions.begin(), moreRegions.end());
    EXPECT_TRUE(project.Save(folder + u"scan.lvp"));
    return folder + u"scan.lvp";
  }

  // Must stay above the scan, which is written from it during initialization.
  const std::vector<CellPoint> source = ScatteredPoints(3000);
  const WString scan = Write(u"scan.pts", source);
  Document document;
};
