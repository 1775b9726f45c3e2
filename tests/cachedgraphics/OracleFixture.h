#pragma once

#include "app/cached/CachedAssembly.h"
#include "app/cached/CachedWorkspace.h"
#include "app/cached/TestRig.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "host/graphics/targets/GRxDrawTargetSurrogate.h"
#include "host/graphics/targets/GRxFiltered.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"
#include "tests/support/Colors.h"

#include <cstdlib>
#include <filesystem>

// The test rig in files, with its caches.
struct SavedRig {
  static const SavedRig& Shared() {  // for those who write nothing there
    static const SavedRig rig;
    return rig;
  }

  ScratchFolder folder;
  const TestRig ids = Save(folder.path);

 private:
  static TestRig Save(const WString& folder) {
    CachedWorkspace workspace(folder);
    const TestRig rig(workspace);
    EXPECT_TRUE(workspace.SaveAll());
    EXPECT_EQ(workspace.Messages().size(), 0u);
    return rig;
  }
};

// The same files, and as old, to be changed.
struct CopiedRig : ScratchFolder {
  CopiedRig() {
    namespace fs = std::filesystem;
    fs::create_directories(ToUtf8(path));
    for (const fs::directory_entry& file : fs::directory_iterator(ToUtf8(SavedRig::Shared().folder.path))) {
      const fs::path copy = ToUtf8(path) / file.path().filename();
      fs::copy_file(file, copy);
      fs::last_write_time(copy, file.last_write_time());
    }
  }
};

// All that the user can tell of an assembly.
struct Sight {
  std::vector<std::uint32_t> pixels;
  BBox bounds;
  std::vector<InstanceIds> picked;  // all over the view

  std::ptrdiff_t PixelsOtherThan(const Sight& other) const {
    const auto differ = [](std::uint32_t a, std::uint32_t b) {
      const auto inByte = [&](int shift) { return std::abs(int(a >> shift & 0xff) - int(b >> shift & 0xff)) > 12; };
      return inByte(0) || inByte(8) || inByte(16);
    };
    std::ptrdiff_t count = 0;
    for (std::size_t i = 0; i < pixels.size(); ++i) count += differ(pixels[i], other.pixels[i]);
    return count;
  }
};

// Threads and weld seams are pictures, which come with the model.
struct WithoutTextures : GRxDrawTargetSurrogate {
  void EnableTexture(bool, GRxImage*, bool) override {}
  void EnableTexture(std::int32_t, bool, GRxImage*) override {}
  void SetMaterial(const GRxMaterial& material) override {
    const bool showsOnlyItsTexture = material.GetColor().alpha < 0;
    GRxDrawTargetSurrogate::SetMaterial(showsOnlyItsTexture ? GRxMaterial(GRxColor{0, 0, 0, 0}) : material);
  }
};

// A view that stays open while the assembly changes. Bodies show the finest level that they have stored, which is the
// one that caches hold.
class RigView {
 public:
  explicit RigView(TGxSceneNode& root) : view(canvas, 0, &root) {
    view.Context().SetModelTolerance(0.002);
    view.Context().SetFlag(TGxGraphicsContext::FinestSavedLevelWillDo, true);
    view.From(TestRig::c_from, BBox({-31, -20, -2}, {31, 20, 10}));
  }

  std::vector<std::uint32_t> Draw() {
    WithoutTextures plain;
    const GRxFiltered filtered(view.Context().GetDrawTargetStack(), plain);
    view.Draw();
    return canvas.Target().Picture().colors;
  }

  Sight Look() {
    Sight sight{Draw(), view.Walk().Bounds(), {}};
    for (double x = 0.063; x < 1; x += 0.06)
      for (double y = 0.271; y < 0.8; y += 0.06) {
        const auto hits = PickAt(view, {x, y});
        sight.picked.push_back(hits.empty() ? InstanceIds() : OccurrenceAlong(hits.front().path));
      }
    return sight;
  }

  Canvas canvas{1, 1, 400, 300};
  CanvasView view;
};

struct LiveSession {
  explicit LiveSession(const WString& folder) : workspace(folder) {}

  Workspace workspace;
  RigView window{workspace.OpenAssembly(TestRig::c_name).value().Node()};
};

struct CachedSession {
  explicit CachedSession(const WString& folder) : workspace(folder) {
    rig->ShowIn(window.view.Walk(), window.view.Context());
  }

  std::set<std::string> PartsRead() const {
    std::set<std::string> parts;
    for (const WString& name : workspace.FilesRead())
      if (name.ends_with(u".part")) parts.insert(ToUtf8(name));
    return parts;
  }

  CachedWorkspace workspace;
  std::unique_ptr<CachedAssembly> rig = workspace.OpenLightWeight(TestRig::c_name);
  RigView window{rig->Root()};
};

// The oracle. A cache keeps its points in single precision and in another order, which may tip a pixel or a pick on an
// edge. Where the pictures differ, both are left in the working folder.
inline Sight ExpectSame(RigView& cached, RigView& live) {
  const Sight shown = cached.Look(), wanted = live.Look();
  constexpr std::ptrdiff_t c_strayPixels = 12;
  const std::ptrdiff_t otherPixels = shown.PixelsOtherThan(wanted);
  EXPECT_LE(otherPixels, c_strayPixels);
  if (otherPixels > c_strayPixels) {
    cached.canvas.Save(u"oracle-cached.png");
    live.canvas.Save(u"oracle-live.png");
  }
  for (const auto corner : {&BBox::min, &BBox::max})
    for (const auto along : {&OlGePoint3d::x, &OlGePoint3d::y, &OlGePoint3d::z})
      EXPECT_NEAR(shown.bounds.*corner.*along, wanted.bounds.*corner.*along, 1e-3);

  std::vector<std::pair<InstanceIds, InstanceIds>> otherPicks;
  for (std::size_t i = 0; i < shown.picked.size(); ++i)
    if (shown.picked[i] != wanted.picked[i]) otherPicks.emplace_back(shown.picked[i], wanted.picked[i]);
  EXPECT_LE(otherPicks.size(), 1u) << testing::PrintToString(otherPicks);
  return wanted;
}
