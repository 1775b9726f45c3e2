// What views ask of one body.
#include "bench/AssemblyScene.h"
#include "bench/Cloth.h"
#include "bench/Measure.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDLNode.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <cmath>
#include <memory>

namespace {

// Takes in a tessellation and keeps only a count of its indices, so that what gets timed is the
// modeller's own work and not the storing of a mesh.
struct Nobody : mix::MixTriMesh {
  bool OnCounts(std::int32_t, std::int32_t, std::int32_t) override { return true; }
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d&, const OlGeVector3d&, const OlGePoint2d&) override {
    return index;
  }
  void OnIndex(std::int32_t, std::int32_t, std::int32_t) override { ++indices; }
  void OnEdge(const MIxEDGE&, std::int32_t, std::int32_t, std::int32_t, std::int32_t) override {}
  void OnBeginFace(const MIxFACE&) override {}
  void OnEndFace() override {}
  std::int64_t indices = 0;
};

// The walls of a thousand cylinders. The bare tessellation keeps the refinement that the level has asked for.
void FillLevel(benchmark::State& state) {
  MIxPartition partition;
  TGxBodyDisplayList list;
  std::vector<MIxFACE> faces;
  for (int i = 0; i < 1000; ++i) {
    // Cylinders of radius 1 stand 3 apart in rows of 32, so none touch: number 33 is at (3, 3, 0).
    const OlGeMatrix3d place = OlGeMatrix3d::translation({i % 32 * 3.0, i / 32 * 3.0, 0});
    faces.push_back(mix::get_all_faces(mix::make_cone(&partition, 1, 1, 2, place)).front());
    list.AddFace(faces.back(), nullptr, 0, false);
    for (const MIxEDGE& edge : mix::get_all_edges(faces.back())) list.AddEdge(edge, nullptr, 0, false);
  }
  TGxBodyDLBuilder& builder = *list.GetBuilder();
  std::int32_t level = -1;
  Nobody nobody;
  // Deletes the level of the run before and fills a new one, so that each run starts with an empty
  // level and levels do not pile up. The first call passes -1, as no level has been added yet.
  const auto fill = [&] {
    builder.DeleteLevel(level);
    level = builder.AddLevel({5.6e-5});
    builder.PopulateLevelOfDetail(level);
  };
  // Has to come before the bare tessellation, which would otherwise lack the refinement that this
  // level asks for.
  fill();
  mix::MIxFACET(&nobody).compute(faces);
  // A thousand walls of some 50 triangles give about 150,000 indices; outside of 135,000 to
  // 180,000 the two sides would not do like work. The count is read after a single tessellation,
  // as later runs add to it.
  if (nobody.indices < 3 * 45'000 || nobody.indices > 3 * 60'000) return state.SkipWithError("other triangles");
  Compare(state, 2, "bare tessellation", fill, [&] { mix::MIxFACET(&nobody).compute(faces); });
}
LINE("Filling a level of 1,000 cylinders of 50 triangles", FillLevel);

// --- Building --------------------------------------------------------------------------------------------------------

// The display list of a body in a document.
class Built {
 public:
  Built(Document& document, const MIxBODY& body, bool withEdges)
      : m_list(RSe::New<TGxBodyDisplayList>(document.Graphics())) {
    for (const MIxFACE& face : mix::get_all_faces(body)) m_list->AddFace(face, nullptr, 0, false);
    if (!withEdges) return;
    for (const MIxEDGE& edge : mix::get_all_edges(body)) m_list->AddEdge(edge, nullptr, 0, true);
  }
  TGxBodyDLBuilder& Builder() const { return *m_list->GetBuilder(); }
  void Fill(double tolerance) const { Builder().PopulateLevelOfDetail(Builder().AddLevel({tolerance})); }

  // Of the points, normals and indices that are drawn.
  std::size_t BareBytes() const {
    std::size_t bytes = 0;
    ForEachEntity(Builder().GetDisplayList(), [&](BodyEntity& entity) {
      if (const auto* mesh = dynamic_cast<TGxDisplayListMesh*>(entity.ItemAt(0)))
        bytes += mesh->GetPoints().size_bytes() + mesh->GetNormals().size_bytes() + 4 * mesh->GetConnectivity().size();
      // The segments of a polyline count as pairs of four-byte indices: 5 points make 4 segments
      // and so 32 bytes.
      if (const auto* line = dynamic_cast<TGxDisplayListPolyLine*>(entity.ItemAt(0)))
        bytes += line->GetPoints().size_bytes() + 4 * 2 * (line->GetPoints().size() - 1);
    });
    return bytes;
  }

 private:
  std::unique_ptr<TGxBodyDisplayList> m_list;
};

struct HundredCloths {
  Document document;
  std::vector<MIxBODY> bodies;
  double tolerance;  // the finest that views ask for

  HundredCloths() {
    for (int number = 0; number < 100; ++number) bodies.push_back(MakeCloth(document.Partition(), number));
    // A trial list of the first cloth finds which level a view of fine tolerance asks for. The
    // tolerance of that level then serves all hundred bodies, and the trial list is gone when the
    // constructor ends.
    const Built first(document, bodies.front(), false);
    TGxGraphicsContext view;
    view.SetModelTolerance(c_fineTolerance);
    tolerance = first.Builder().GetToleranceForLevel(first.Builder().EnsureLevelOfDetail(&view));
  }
  std::vector<Built> Build(bool withEdges) {
    std::vector<Built> built;
    for (const MIxBODY& body : bodies) built.emplace_back(document, body, withEdges).Fill(tolerance);
    return built;
  }
};

template <bool withEdges>
void MemoryOfBodies(benchmark::State& state) {
  HundredCloths cloths;
  cloths.Build(withEdges);  // the pools have room from now on
  const auto inUse = [&] { return BytesInUse() + PooledBytes(cloths.document); };
  const std::size_t before = inUse();
  // The first set is freed by now, so the difference is what one set holds, the vector itself
  // included.
  const std::vector<Built> built = cloths.Build(withEdges);
  const std::size_t held = inUse() - before;
  std::size_t bare = 0;
  for (const Built& body : built) bare += body.BareBytes();
  for (auto _ : state) state.SetIterationTime(1);
  ReportBytes(state, held, withEdges ? 2.3 : 1.7, "the bare arrays", bare);
}

template <bool withEdges>
void BuildBodies(benchmark::State& state) {
  HundredCloths cloths;
  Nobody nobody;
  const auto build = [&] {
    // Declared outside of the timed part, so that freeing the lists is not counted.
    std::vector<Built> built;
    return Seconds([&] { built = cloths.Build(withEdges); });
  };
  const auto tessellate = [&] {
    for (const MIxBODY& body : cloths.bodies) mix::MIxFACET(&nobody).compute(mix::get_all_faces(body));
  };
  // A run that is not timed. It leaves room in the pools and gives the bodies the refinement that
  // the bare tessellation keeps.
  build();
  CompareSeconds(state, 2, "bare tessellation", build, [&] { return Seconds(tessellate); });
}
constexpr auto MemoryOfFaces = MemoryOfBodies<false>, MemoryWithEdges = MemoryOfBodies<true>,
               BuildFaces = BuildBodies<false>, BuildWithEdges = BuildBodies<true>;
LINE("100 bodies of 200 faces with 10,000 triangles: building them", BuildFaces);
LINE("- with edges", BuildWithEdges);
LINE("- their memory", MemoryOfFaces);
LINE("- - with edges", MemoryWithEdges);

// --- Many faces ------------------------------------------------------------------------------------------------------

constexpr double c_coarse = 1e-3;

// Flat, so that the modeller's share of the time is as small as can be.
MIxBODY MakeTiles(Document& document, std::uint32_t columns, std::uint32_t rows) {
  std::vector<OlGePoint3d> points;
  std::vector<std::uint32_t> corners;
  for (std::uint32_t y = 0; y <= rows; ++y)
    for (std::uint32_t x = 0; x <= columns; ++x) {
      // The index that the point is about to get. With 400 columns a row has 401 points, so the
      // tile at point 0 has the corners 0, 1, 402 and 401, in order around it.
      const auto here = static_cast<std::uint32_t>(points.size());
      points.push_back({1.0 * x, 1.0 * y, 0});
      if (x < columns && y < rows)
        corners.insert(corners.end(), {here, here + 1, here + columns + 2, here + columns + 1});
    }
  return mix::make_quads(document.Partition(), points, corners);
}

// How long it takes to fill and merge a level of the entities there are.
double SecondsOfFilling(const Built& body) {
  // Deleted before the clock starts, so that the time is that of adding and filling alone. The
  // body has one level at a time, which is addressed as 0.
  body.Builder().DeleteLevel(0);
  return Seconds([&] { body.Fill(c_coarse); });
}

void ChangeOneFace(benchmark::State& state) {
  Document document;
  const MIxBODY tiles = MakeTiles(document, 400, 250);
  const std::vector<MIxFACE> faces = mix::get_all_faces(tiles);
  const Built body(document, tiles, true);
  TGxBodyDLBuilder& builder = body.Builder();
  std::size_t turn = 0;
  const auto change = [&] {
    // 7919 shares no factor with 100,000, so the runs jump about the body and no face comes up
    // twice until all have had their turn: 7919, then 15838, and 2947 at the thirteenth.
    const MIxFACE& face = faces[++turn * 7919 % faces.size()];
    builder.InvalidateFace({face, MIxDualCurrency::c_anyType});
    for (const MIxEDGE& edge : mix::get_all_edges(face)) builder.InvalidateEdge({edge, MIxDualCurrency::c_anyType});
    // The call has to succeed and the level has to be complete again, or else little more than the
    // invalidation would have been timed.
    if (!builder.PopulateLevelOfDetail(0) || !builder.IsLODComplete(0)) state.SkipWithError("not filled again");
  };
  CompareSeconds(
      state, 0.02, "filling all", [&] { return Seconds(change); }, [&] { return SecondsOfFilling(body); });
}
LINE("One face of 100,000 changed, with its edges", ChangeOneFace);

void ColourEachFace(benchmark::State& state) {
  Document document;
  const MIxBODY tiles = MakeTiles(document, 100, 100);
  const Built plain(document, tiles, false), coloured(document, tiles, false);
  float red = 0;
  // Done once, before a level is filled. Steps of 0.0001 take red from 0 to about 1 over the
  // 10,000 faces, so no two share a colour.
  ForEachEntity(coloured.Builder().GetFaceList(), [&](BodyEntity& face) {
    face.PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(&face, GRxColor(red += 1e-4f, 0, 0, 1), 1));
  });
  CompareSeconds(
      state, 3, "in one colour", [&] { return SecondsOfFilling(coloured); }, [&] { return SecondsOfFilling(plain); });
}
LINE("Filling 10,000 faces with a colour each", ColourEachFace);

// --- Views -----------------------------------------------------------------------------------------------------------

struct SeenCloth {
  MIxPartition partition;
  TGxBodyDLNode node{MakeCloth(&partition)};
  TGxBodyDLBuilder& builder = *node.GetBodyDL()->GetBuilder();
  TGxGraphicsContext view;

  SeenCloth() {
    // Straight above the middle of the cloth at a height of 1, which the depth limits of 0.1 and 2
    // enclose.
    view.GetCamera().SetPositionTargetUpVector({0.5, 0.25, 1}, {0.5, 0.25, 0}, OlGeVector3d::kYAxis);
    view.GetCamera().SetDepthLimits(-0.1, -2);
    // Going from coarse to fine fills the levels in advance and ends with the finest tolerance,
    // which is the one the benchmarks below then ask for.
    for (const double tolerance : {0.05, 0.005, c_fineTolerance}) {  // as if it had come nearer
      view.SetModelTolerance(tolerance);
      builder.PopulateLevelOfDetail(&view, builder.EnsureLevelOfDetail(&view));
    }
  }
};

void ChooseLevel(benchmark::State& state) {
  SeenCloth cloth;
  Time(state, 0.1e-6, 10'000, [&] { benchmark::DoNotOptimize(cloth.builder.EnsureLevelOfDetail(&cloth.view)); });
}
LINE("Choosing the level for a view", ChooseLevel);

void PickFace(benchmark::State& state) {
  SeenCloth cloth;
  cloth.view.SetOkToFacet(false);
  TGxSelectionContextBase pick(&cloth.view);
  int picks = 0, hits = 0;
  Time(state, 1.5e-6, 1000, [&] {
    ++picks;
    // The remainders keep the rays 0.05 inside the border of the cloth, which is 1 by 0.5: x stays
    // below 0.95 and y below 0.45. The first goes through (0.087, 0.073).
    pick.PickPoint({0.05 + std::fmod(picks * 0.037, 0.9), 0.05 + std::fmod(picks * 0.023, 0.4), 1});
    TGxDisplayListSelector selector;
    cloth.node.GetBodyDL()->Select(&pick, &selector);
    hits += !selector.Hits().empty();
  });
  // A pick adds one at most, however many faces its ray meets, so equal counts mean that each pick
  // found something.
  if (hits != picks) state.SkipWithError("missed the face");
}
LINE("Finding the face under a ray, of 200 with 10,000 triangles", PickFace);

}  // namespace
