/*
 * Draws each sample scene twice, once in parallel projection and once in perspective from very far
 * away, and demands nearly the same pictures. The scenes hand their pictures to Pictures::Save,
 * which is defined here to collect them by name in s_pictures. SeenFrom empties that map before
 * and after each drawing, so the two sets do not mix.
 */
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "host/platform/ImageFile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <utility>

namespace {

std::map<std::string, GRxFrame> s_pictures;  // of the scene that is being drawn

}  // namespace

// They stay in memory here, but for printed pages, which no camera looks at.
void Pictures::Save(Canvas& canvas, const WString& name, const std::string&) {
  s_pictures[ToUtf8(name)] = canvas.Target().Picture();
}
void Pictures::Save(const std::function<bool(const WString&)>&, const WString&, const std::string&) {}

namespace {

// Counts a pixel once if red, green or blue is more than 12 levels apart: 200 against 212 passes,
// 213 does not. The top byte is not compared. Both pictures need the same size, as the index runs
// over the first alone.
std::ptrdiff_t PixelsOtherThan(const GRxFrame& wanted, const GRxFrame& seen) {
  constexpr int c_asGood = 12;  // levels of a colour
  std::ptrdiff_t count = 0;
  for (std::size_t i = 0; i < wanted.colors.size(); ++i) {
    const auto differ = [&](int shift) {
      return std::abs(int(wanted.colors[i] >> shift & 255) - int(seen.colors[i] >> shift & 255)) > c_asGood;
    };
    count += differ(0) || differ(8) || differ(16);
  }
  return count;
}

void Write(const GRxFrame& picture, const std::string& name) {
  WriteImageFile(FromUtf8("out/" + name + ".png"), picture.width, picture.height, picture.ToImage().data(), 96);
}

class SampleScenes : public testing::TestWithParam<const Scene*> {
 protected:
  static void SetUpTestSuite() { std::filesystem::create_directories("out"); }  // for their documents

  static std::map<std::string, GRxFrame> SeenFrom(Canvas::EEye eye) {
    s_pictures.clear();
    // The eye is shared by all canvases, so it has to be set back before the next test draws.
    Canvas::SetEye(eye);
    Pictures pictures;
    GetParam()->draw(pictures);
    Canvas::SetEye(Canvas::AsAimed);
    return std::exchange(s_pictures, {});
  }
};

TEST_P(SampleScenes, LookTheSameInPerspectiveFromVeryFarAway) {
  const auto wanted = SeenFrom(Canvas::Parallel), seen = SeenFrom(Canvas::VeryFar);
  ASSERT_EQ(seen.size(), wanted.size());
  for (const auto& [name, picture] : wanted) {
    const GRxFrame& other = seen.at(name);
    // Fewer than 100 stray pixels are accepted, as edges may fall differently. Files are written
    // just for pictures that fail.
    if (PixelsOtherThan(picture, other) < 100) continue;
    ADD_FAILURE() << name << ": " << PixelsOtherThan(picture, other) << " other pixels; see out/";
    Write(picture, name + "-parallel");
    Write(other, name + "-perspective");
  }
}

std::vector<const Scene*> ScenesToCompare() {
  constexpr std::string_view c_others[] = {"project",     // starts its own program again
                                           "pointpick"};  // tells what it has measured, down to the last digit
  std::vector<const Scene*> scenes = Scene::All();
  std::erase_if(scenes, [&](const Scene* scene) { return std::ranges::count(c_others, scene->name) > 0; });
  return scenes;
}
INSTANTIATE_TEST_SUITE_P(All, SampleScenes, testing::ValuesIn(ScenesToCompare()),
                         [](const auto& scene) { return std::string(scene.param->name); });

}  // namespace
