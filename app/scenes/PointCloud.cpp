/*
 * Draws and handles the point cloud of a made hall, whose files are written to a scratch folder at
 * the start of each scene. The first scene follows the cloud from its first frame to the settled
 * picture, hides a scan, highlights the pipes and shows the older engine. The second previews and
 * applies two crops and loads the result; the third picks in parallel and perspective views and
 * measures how far the found planes are off. Captions with counts and all picks rely on a drawing
 * that came before them.
 */
#include "app/pointcloud/PointCloud.h"
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/pointcloud/PointCloudPick.h"
#include "app/pointcloud/Redraws.h"
#include "app/pointcloud/ScannedHall.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/platform/Files.h"

#include <cmath>
#include <numbers>
#include <stdexcept>

namespace {

using Base = KWxPointCloudBaseNode;

constexpr std::int32_t c_cloudWidth = 560, c_cloudHeight = 400;
constexpr OlGeVector3d c_fromTheGate{0.5, -1, 0.62};
const BBox c_hall({0, 0, 0}, {18, 12, 6});

// A winch that is planned for the middle of the hall: a drum and its gear on a shaft between two brackets.
void AddMachine(Document& document) {
  Part part(document);
  const auto add = [&](const auto& piece, double along, const GRxColor& color) {
    // Lays the piece's z axis along the hall's x, its x along y and its y upwards. All pieces thus
    // share one axis at y = 6 and a height of 1.7, and along is counted from x = 7.
    const OlGeMatrix3d place = OlGeMatrix3d().setCoordSystem({7 + along, 6, 1.7}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
    part.Add(MakeBody(document.Partition(), piece, place), color);
  };
  const Bracket bracket{0.5, 0.25, 1.7, 0.5, 3.2, 0.3, 2.6, 0.18};
  for (const double along : {0.0, 4.0}) add(bracket, along, {0.16f, 0.36f, 0.66f, 1});
  add(Shaft{{{0.5, 1.5}, {1.5, 2.4}, {0.5, 1.1}}, 0.04}, -0.25, {0.93f, 0.55f, 0.12f, 1});
  add(SpurGear{0.1, 26, 0.4, 0.5, 6, 0.4}, 0.75, {0.72f, 0.74f, 0.78f, 1});
}

OlGeMatrix3d Block(const OlGePoint3d& corner, const OlGeVector3d& size) {
  // The matrix takes the unit cube to the box: (0, 0, 0) goes to the corner and (1, 1, 1) to the
  // corner plus the size. MarkBox depends on this, and so does the crop report, which reads the
  // height from element (2, 2).
  return OlGeMatrix3d().setCoordSystem(corner, {size.x, 0, 0}, {0, size.y, 0}, {0, 0, size.z});
}

// In front of what the view, which was drawn last, shows.
void Mark(CanvasView& view, const std::vector<OlGePoint3d>& line) {
  GRxDrawTarget& target = *view.Context().GetDrawTarget();
  const GRxPushedState state(&target);
  target.SetCamera(view.Context().GetCamera());
  target.SetModelingMatrix({});
  // Without the depth test the lines are seen even where the cloud or the machine would cover
  // them.
  target.EnableDepthTest(false);
  target.SetColor({0.85f, 0.1f, 0.1f, 1});
  target.SetLineStyle(GRxLineStyle(GRxLineStyle::Solid, 2));
  target.DrawLineStrip(line);
}

void MarkBox(CanvasView& view, const OlGeMatrix3d& box) {
  // The bits 1, 2 and 4 of a corner's number are its x, y and z in the unit cube, and an edge
  // joins two corners that differ in one bit. Going only from a clear bit to a set one draws each
  // of the 12 edges once: corner 0 starts three of them, corner 7 none.
  for (int corner = 0; corner < 8; ++corner)
    for (const int axis : {1, 2, 4}) {
      const auto at = [&](int i) { return box * OlGePoint3d(i & 1, i >> 1 & 1, i >> 2); };
      if (!(corner & axis)) Mark(view, {at(corner), at(corner | axis)});
    }
}

void MarkPoint(CanvasView& view, const OlGePoint3d& point) {
  for (const OlGeVector3d& arm : {OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis})
    Mark(view, {point - arm * 0.4, point + arm * 0.4});
}

WString Drawn(const PointCloud& cloud, const WString& what) {
  // The count is that of the last rendering, so the view has to be drawn before this is called.
  // The division cuts off the rest: 1999 points read as 1 thousand.
  return what + Format(u": %u thousand points", cloud.CaptureNode()->GetLastRenderedPointCount() / 1000);
}

SmartPtr<PointCloudHit> PickOn(CanvasView& view, const OlGePoint3d& point, Base::EPointCloudFilterType wanted) {
  // The point is first turned into a place on the view, so the pick finds what is seen there,
  // which need not be the point itself. Callers may rely on a hit, because an empty result throws.
  const auto hits = PickCloudAt(view, PlaceOf(view.Context().GetCamera(), point), wanted);
  if (hits.empty()) throw std::runtime_error("a pick found nothing");
  return hits.front();
}

}  // namespace

SCENE(pointcloud, "a scanned hall around a modelled winch: it opens at once and sharpens while one looks") {
  // Declared first and therefore destroyed last, after the documents and clouds that use its
  // files.
  const ScratchFolder folder;
  Document document;
  AddMachine(document);
  PointCloud cloud(document, ScannedHall::WriteProject(folder.path, 4'000'000));

  Canvas canvas(3, 2, c_cloudWidth, c_cloudHeight);
  // Drawn once and without DrawSettled, unlike the pictures of this cloud that follow, so the
  // caption counts the points of a first frame.
  CanvasView(canvas, 0, document.SceneRoot()).From(c_fromTheGate).Draw();
  canvas.Caption(0, Drawn(cloud, u"first frame"));
  const auto show = [&](std::int32_t panel, const BBox& box, const WString& what) {
    CanvasView view(canvas, panel, document.SceneRoot());
    DrawSettled(view.From(c_fromTheGate, box), cloud);
    canvas.Caption(panel, Drawn(cloud, what));
  };
  show(1, c_hall, u"settled");
  {
    CanvasView close(canvas, 2, document.SceneRoot());
    DrawSettled(close.From(c_fromTheGate).Zoom(2.8, {0, -0.05}), cloud);
    canvas.Caption(2, Drawn(cloud, u"close up"));
  }
  cloud.ShowScan(ScannedHall::ScanId(1), false);
  show(3, c_hall, u"the middle scan hidden");
  // Shown again, so that the next picture differs from the settled one by the highlighted pipes
  // alone.
  cloud.ShowScan(ScannedHall::ScanId(1), true);
  cloud.CaptureNode()->SetRegionHighlightRenderStatus(ScannedHall::RegionId(ScannedHall::Pipes));
  show(4, c_hall, u"the pipes highlighted");

  // A document of its own keeps the first cloud out of the older engine's picture.
  Document older;
  AddMachine(older);
  const PointCloud olderCloud(older, ScannedHall::WriteScan(folder.path, 1'500'000), PointCloud::Older);
  olderCloud.Node().SetForceDensity(true);
  olderCloud.Node().Density(0.8);
  CanvasView(canvas, 5, older.SceneRoot()).From(c_fromTheGate).Draw();
  // Reads the density back from the node after the drawing; if it still is the 0.8 set above, the
  // caption says 80 %.
  canvas.Caption(5, Format(u"the older engine: %.0f %% of one scan", 100 * olderCloud.Node().Density()));
  pictures.Save(canvas, u"pointcloud", "4 million points in 3 scans");
}

SCENE(crop, "cropping a scan: the tool's box, its preview, keeping the inside and the outside, and after loading") {
  const ScratchFolder folder;
  Document document;
  AddMachine(document);
  PointCloud cloud(document, ScannedHall::WriteProject(folder.path, 2'000'000));

  Canvas canvas(3, 2, c_cloudWidth, c_cloudHeight);
  const auto show = [&](std::int32_t panel, Document& shown, const OlGeMatrix3d* box, const WString& caption) {
    CanvasView view(canvas, panel, shown.SceneRoot());
    // The cloud is looked up in the document that is shown, because the last picture passes a
    // loaded one, to which the variable cloud does not belong.
    DrawSettled(view.From(c_fromTheGate, c_hall), PointCloud::AllIn(shown).front());
    if (box) MarkBox(view, *box);
    canvas.Caption(panel, caption);
  };

  // The rectangle is drawn in the air; the tool finds floor and eaves.
  const OlGeMatrix3d fitted = cloud.FitBox(Block({-0.5, 2.8, 2}, {13, 9.7, 1})).value();
  show(0, document, &fitted, u"the tool's box, fitted to the points");
  cloud.Preview(fitted, PointCloud::Inside);
  show(1, document, &fitted, u"preview: what would go");
  // Gets the same box and side as the preview, so that the picture before shows what this takes
  // away.
  cloud.Crop(fitted, PointCloud::Inside);
  show(2, document, nullptr, u"the inside kept");

  const OlGeMatrix3d turned =
      OlGeMatrix3d::rotation(std::numbers::pi / 6, OlGeVector3d::kZAxis, {1, 8, 0}) * Block({-2, 6, -0.5}, {6, 3, 4.2});
  cloud.Preview(turned, PointCloud::Outside);
  show(3, document, &turned, u"preview of a turned box");
  // Works on what the first crop has left, so the last two pictures show both crops together.
  cloud.Crop(turned, PointCloud::Outside);
  show(4, document, nullptr, u"its outside kept");

  Document loaded(Part(document).Save());
  show(5, loaded, nullptr, u"saved and loaded");
  pictures.Save(canvas, u"crop", ToUtf8(Format(u"2 crops, the first fitted to a height of %.2f m", fitted(2, 2))));
}

SCENE(pointpick, "picking in a scan: a point, the whole cloud, and the planes of three noisy walls") {
  const ScratchFolder folder;
  Document document;
  const PointCloud cloud(document, ScannedHall::WriteProject(folder.path, 2'000'000));

  Canvas canvas(3, 2, c_cloudWidth, c_cloudHeight);
  double worst = 0;
  for (const std::int32_t projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    const auto show = [&](std::int32_t column, const auto& pick) {
      // The projection also serves as the row, which needs Parallel and Perspective to be 0 and 1:
      // the parallel views fill panels 0 to 2, the perspective ones 3 to 5.
      const std::int32_t panel = 3 * projection + column;
      CanvasView view(canvas, panel, document.SceneRoot());
      view.Context().GetCamera().SetProjectionType(projection);
      DrawSettled(view.From(c_fromTheGate), cloud);
      // The pick runs after the settled drawing, because it needs the drawn view and its marks
      // have to lie over the finished picture.
      canvas.Caption(panel, pick(view));
    };
    show(0, [&](CanvasView& view) {
      const OlGePoint3d point = PickOn(view, {16.4, 5.4, 2}, Base::ePCFilterPoint)->GetPoint();
      MarkPoint(view, point);
      return Format(u"a point on the crates: %.2f, %.2f, %.2f", point.x, point.y, point.z);
    });
    show(1, [&](CanvasView& view) {
      cloud.Node().SetSelType(PickOn(view, {9, 6, 0}, Base::ePCFilterWhole)->kind, false);
      DrawSettled(view, cloud);
      // The node is shared by all panels, so the highlight has to go before the next view is
      // drawn.
      cloud.Node().SetSelType(Base::ePCFilterNone, true);
      return WString(u"the whole cloud");
    });
    show(2, [&](CanvasView& view) {
      WString caption = u"planes, degrees off:";
      for (const OlGePlane& wall : ScannedHall::Walls()) {
        const SmartPtr<PointCloudHit> hit = PickOn(view, wall.origin(), Base::ePCFilterPlane);
        const auto& [a, b, c, d] = hit->corners;
        // Repeats the first corner to close the outline of the plane that was found.
        Mark(view, {a, b, c, d, a});
        Mark(view, {hit->GetPoint(), hit->GetPoint() + hit->plane.normal() * 1.5});
        // Rounding can lift the product of two unit normals just above 1, where acos gives no
        // number, and std::max would then pass over it unnoticed. The sign counts: a normal that
        // faced the other way would be 180 degrees off.
        const double degrees =
            std::acos(std::min(hit->plane.normal().dotProduct(wall.normal()), 1.0)) * 180 / std::numbers::pi;
        worst = std::max(worst, degrees);
        caption += Format(u" %.3f", degrees);
      }
      return caption;
    });
  }
  // Three walls in two projections make the 6 planes, and worst runs over both.
  pictures.Save(canvas, u"pointpick", ToUtf8(Format(u"6 planes, at most %.3f degrees off", worst)));
}
