// All subsystems at once: one product in four windows.

#include "app/drawing/SheetItems.h"
#include "app/project/ProjectSession.h"
#include "app/project/RollerStand.h"
#include "app/view/Picking.h"
#include "host/platform/Files.h"

#include <gtest/gtest.h>

namespace {

using Session = ProjectSession;
using Pixels = std::vector<std::uint32_t>;

constexpr std::int32_t c_width = 420, c_height = 300;
constexpr Session::EWindow c_windows[] = {Session::PartWindow, Session::AssemblyWindow, Session::CachedWindow,
                                          Session::SheetWindow};
constexpr std::size_t c_alongCurves = 150;  // pixels, for stored triangles are not those of every view

struct Screen {
  explicit Screen(const WString& folder) : session(folder, canvas) {}

  std::vector<Pixels> Look() {
    session.Draw();
    const GRxFrame& frame = canvas.Target().Picture();
    std::vector<Pixels> windows(4);
    // The canvas holds two by two windows, counted row by row: the pixel at 500, 310 belongs to
    // 310 / 300 * 2 + 500 / 420 = 3.
    for (std::int32_t y = 0; y < frame.height; ++y)
      for (std::int32_t x = 0; x < frame.width; ++x)
        windows[y / c_height * 2 + x / c_width].push_back(frame.colors[frame.At(x, y)]);
    return windows;
  }

  // Must stay before the session, which is given the canvas when it is constructed; members are
  // made in the order of their declaration.
  Canvas canvas{2, 2, c_width, c_height};
  Session session;
};

// Counts the pixels of which at least one colour channel is off by more than 24 of 255. Both
// pictures must have the same size.
std::size_t Difference(const Pixels& one, const Pixels& other) {
  std::size_t count = 0;
  for (std::size_t i = 0; i < one.size(); ++i)
    for (const int shift : {0, 8, 16})
      if (std::abs(int(one[i] >> shift & 255) - int(other[i] >> shift & 255)) > 24) {
        ++count;
        break;
      }
  return count;
}

class Project : public testing::Test {
 protected:
  Project() { Session::CreateFiles(folder, 20'000); }

  const ScratchFolder scratch;
  // Needs scratch, so it has to be declared after it. Both exist before the constructor writes the
  // files.
  const WString folder = scratch.path + u"project";
};

TEST_F(Project, EveryWindowFollowsTheHoleAndTheNextSessionShowsTheSame) {
  std::vector<Pixels> before, changed, saved;
  {
    // This session ends with its block, so the next one can know the new width only from the
    // files.
    Screen screen(folder);
    before = screen.Look();
    screen.session.SetWindowOfBracket(2.2);
    changed = screen.Look();
    screen.session.Save();
    saved = screen.Look();
  }
  EXPECT_LT(Difference(changed[Session::AssemblyWindow], changed[Session::CachedWindow]), c_alongCurves);

  Screen next(folder);
  EXPECT_EQ(next.session.FilesReadForCachedWindow(), std::vector<WString>{RollerStand::c_name});
  const std::vector<Pixels> reopened = next.Look();
  for (const Session::EWindow window : c_windows) {
    SCOPED_TRACE(window);
    const bool isLive = window == Session::PartWindow || window == Session::AssemblyWindow;
    EXPECT_GT(Difference(before[window], changed[window]), c_alongCurves);
    // Saving must not touch a single pixel of the live windows. The two others may differ along
    // curves afterwards.
    EXPECT_LE(Difference(saved[window], changed[window]), isLive ? 0 : c_alongCurves);
    EXPECT_LT(Difference(reopened[window], changed[window]), c_alongCurves);
  }
}

TEST_F(Project, KeepsTheDrawingThatAColleagueHasSaved) {
  const WString path = folder + u"/stand.drawing";
  const auto read = [&] {
    std::vector<std::uint8_t> bytes;
    EXPECT_TRUE(ReadWholeFile(path, bytes));
    return bytes;
  };
  Screen looks(folder), edits(folder);
  looks.Look();
  edits.session.SetWindowOfBracket(2.2);
  edits.session.Save();
  // This session has changed nothing and saves last. The drawing must still have the other's
  // radius of 1.1, half of the 2.2 set there.
  looks.session.Save();
  Drawing saved(read());
  EXPECT_NEAR(saved.Items<sheet::DiamDim>().at(0)->Get().radius, 1.1, 1e-9);

  saved.AddForms({.title = u"Checked"});
  // Stands for a colleague who saves the drawing meanwhile. The next save must throw and leave
  // that file as it is, byte for byte.
  ASSERT_TRUE(ReplaceFile(path, saved.Save()));
  const std::vector<std::uint8_t> checked = read();
  edits.session.SetWindowOfBracket(1.8);
  EXPECT_THROW(edits.session.Save(), std::runtime_error);
  EXPECT_TRUE(read() == checked);
}

TEST_F(Project, APickGoesThroughTheHoleOnceThatIsWide) {
  Screen screen(folder);
  const auto picked = [&](Session::EWindow window) {
    CanvasView& view = screen.session.View(window);
    view.From({0, -1, 0}, BBox({-6, -7, 0}, {6, 7, 10})).Draw();
    const auto hits = PickAt(view, PlaceOf(view.Context().GetCamera(), {0.5, -6.9, 4.3}));  // in front of the gear
    // Without a hit the result is empty, which the checks of the size below turn into a failure.
    return hits.empty() ? InstanceIds() : OccurrenceAlong(hits.front().path);
  };
  // The bracket is found by a path of two instances, the gear behind its hole by one. So the sizes
  // tell which of them was hit, and the cached window must give the same path.
  const InstanceIds bracket = picked(Session::AssemblyWindow);
  EXPECT_EQ(bracket.size(), 2u);
  EXPECT_EQ(picked(Session::CachedWindow), bracket);

  screen.session.SetWindowOfBracket(2.2);
  const InstanceIds gear = picked(Session::AssemblyWindow);
  EXPECT_EQ(gear.size(), 1u);
  EXPECT_EQ(picked(Session::CachedWindow), gear);
}

}  // namespace
