// What a scan costs, and how little that depends on its size: a hall of 40 million points against one of 10 million.
#include "app/model/Document.h"
#include "app/pointcloud/PointCloud.h"
#include "app/pointcloud/PointCloudPick.h"
#include "app/pointcloud/Redraws.h"
#include "app/pointcloud/ScannedHall.h"
#include "app/view/Canvas.h"
#include "bench/Measure.h"
#include "host/platform/Files.h"

#include <malloc.h>

#include <fstream>
#include <stdexcept>

namespace {

constexpr const char* c_againstSmall = "10 million points";

// Written once for all lines, and deleted when the program ends.
struct Hall {
  explicit Hall(std::size_t count) {
    OlPointFile file{.id = {}, .points = ScannedHall::Points(count)};
    // The points are made before the clock starts, so only saving counts.
    const double start = ProcessorSeconds();
    if (!file.Save(path)) throw std::runtime_error("cannot write a scan");
    writingSeconds = ProcessorSeconds() - start;
  }

  // Has to stand before the path, which is built from it.
  const ScratchFolder folder;
  const WString path = folder.path + u"hall.pts";
  double writingSeconds;
};
// Each hall is written at the first call, by whichever benchmark comes first, and then reused.
// Large works the same way.
const Hall& Small() {
  static const Hall hall(10'000'000);
  return hall;
}
const Hall& Large() {
  static const Hall hall(40'000'000);
  return hall;
}

// The members are made in the order below, so the cloud finds its document and the view its
// canvas. The constructor's body draws only after all of them exist.
struct SettledView {
  explicit SettledView(const Hall& hall) : cloud(document, hall.path) {
    DrawSettled(view.From({0.5, -1, 0.62}), cloud);
  }

  Document document;
  PointCloud cloud;
  Canvas canvas{1, 1, 1280, 720};
  CanvasView view{canvas, 0, document.SceneRoot()};
};

void Open(const Hall& hall) {
  // The node is local, so the time includes closing the scan again. The check of the box makes
  // sure that opening has really brought the extent of the hall.
  KWxPointCloudZ7Node node({}, hall.path);
  if (!node.IsOpened() || node.BBoxOfPointCloud().Diagonal() < 20) throw std::runtime_error("a scan does not open");
}

void WriteScan(benchmark::State& state) {
  // Each hall was written once, so each vector has one value, which is its own median. The loop
  // does no work and only reports that time. Four times the points may take 5.5 times as long.
  std::vector<double> small{Small().writingSeconds}, large{Large().writingSeconds};
  for (auto _ : state) state.SetIterationTime(large[0]);
  ReportRatio(state, large, 5.5, c_againstSmall, small);
}
LINE("Indexing and writing a scan of 40 million points", WriteScan);

void OpenScan(benchmark::State& state) {
  // The halls are asked for inside the work, so if they are still to be written, that falls into
  // the round that does not count.
  Compare(
      state, 1.5, c_againstSmall, [] { Open(Large()); }, [] { Open(Small()); });
}
LINE("Opening that scan", OpenScan);

double BytesReadSoFar() {
  std::string name;
  double bytes;
  // The first line of this Linux file is a label and the number of bytes that read calls have
  // returned. Bytes from the system's cache count too, so it does not matter that the scan may
  // have been written just before.
  if (!(std::ifstream("/proc/self/io") >> name >> bytes)) throw std::runtime_error("the system does not count reading");
  return bytes;
}

void ReadToShow(benchmark::State& state) {
  HostFile file;
  file.Open(Large().path);
  Document document;
  Canvas canvas(1, 1, 1280, 720);
  // Taken after the document and the canvas are made, so the difference covers opening the cloud
  // and drawing it once.
  const double before = BytesReadSoFar();
  const PointCloud cloud(document, Large().path);
  cloud.CaptureNode()->SetMaxLoadedPoints(0);  // so that the thread adds nothing
  CanvasView(canvas, 0, document.SceneRoot()).From({0.5, -1, 0.62}).Draw();
  const double read = BytesReadSoFar() - before;
  for (auto _ : state) state.SetIterationTime(1);
  // 4 MB read of a file of 800 MB would give 0.5 %.
  Report(state, 100 * read / static_cast<double>(file.Size()), "%", 1);
}
LINE("Share of that file read to open it, index included", ReadToShow);

void SettledFrame(benchmark::State& state) {
  SettledView large(Large()), small(Small());
  Compare(
      state, 1.5, c_againstSmall, [&] { large.view.Draw(); }, [&] { small.view.Draw(); });
}
LINE("A settled frame of that scan, 1280 by 720", SettledFrame);

void PickScan(benchmark::State& state) {
  SettledView large(Large()), small(Small());
  const auto pickAlongTheHall = [](SettledView& shown) {
    // Ten places on a straight line, from (1.6, 0.7) to (16, 7), each turned into a place in the
    // picture by the view's own camera.
    for (int x = 1; x <= 10; ++x)
      if (PickCloudAt(shown.view, PlaceOf(shown.view.Context().GetCamera(), {1.6 * x, 0.7 * x, 0}),
                      KWxPointCloudBaseNode::ePCFilterPoint)
              .empty())
        throw std::runtime_error("a pick found nothing");
  };
  Compare(
      state, 1.5, c_againstSmall, [&] { pickAlongTheHall(large); }, [&] { pickAlongTheHall(small); });
}
LINE("Picking ten points of that scan", PickScan);

// What the heap gets back when the node lets go of the scan.
double HeldBytes(const Hall& hall) {
  // Adds the blocks that malloc maps on their own to those in its heap, so that a large block
  // counts wherever it lies.
  const auto inUse = [] { return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd); };
  const SettledView shown(hall);
  const double with = inUse();
  // The document, canvas and view live on past the second reading, so they cancel out and only
  // what this call frees remains.
  shown.cloud.CaptureNode()->FreePointCloudZ7Engine();
  return with - inUse();
}

void ScanMemory(benchmark::State& state) {
  const double ratio = HeldBytes(Large()) / HeldBytes(Small());
  for (auto _ : state) state.SetIterationTime(1);
  Report(state, ratio, "times", 1.5);
}
LINE("Memory for that frame, against 10 million points", ScanMemory);

void CroppedFrame(benchmark::State& state) {
  SettledView cropped(Large()), whole(Large());
  // A box as a matrix: the corner is its origin, and the axes are as long as its edges. From -0.5
  // it reaches up to 6.5.
  const auto block = [](const OlGePoint3d& corner, double x, double y) {
    return OlGeMatrix3d().setCoordSystem(corner, {x, 0, 0}, {0, y, 0}, {0, 0, 7});
  };
  cropped.cloud.Crop(block({-1, 0.5, -0.5}, 18.5, 13), PointCloud::Inside);
  // The rotation is applied after the box is placed, so it swings the corner around the z axis as
  // well and does not turn the box on the spot.
  cropped.cloud.Crop(OlGeMatrix3d::rotation(0.5, {0, 0, 1}) * block({2, 2, -0.5}, 14, 0.5), PointCloud::Outside);
  // The constructor settled the view before there were crops. Settling it again keeps that work
  // out of the timed frames.
  DrawSettled(cropped.view, cropped.cloud);
  Compare(
      state, 2, "uncropped", [&] { cropped.view.Draw(); }, [&] { whole.view.Draw(); });
}
LINE("A frame of that scan under two crops", CroppedFrame);

}  // namespace
