// Draws the sample scenes into out/: all of them, or those named on the command line.

#include "app/model/UserSettings.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <exception>
#include <filesystem>

namespace {

using Clock = std::chrono::steady_clock;
// Start of the time that the next picture is charged with. Draw sets it for each scene, and Save
// sets it again after a picture is written.
Clock::time_point s_started;

// A standard exception ends just this scene: it is printed and counts as a failure, and main goes
// on.
bool Draw(const Scene& scene) {
  std::printf("%s: %s\n", scene.name, scene.about);
  s_started = Clock::now();
  Pictures pictures;
  try {
    scene.draw(pictures);
  } catch (const std::exception& error) {
    std::printf("  failed: %s\n", error.what());
    return false;
  }
  return pictures.AreWritten();
}

// A folder in the picture's place outranks the error passed in. With no error at all, encoding is
// taken as the cause.
const char* WhyNotWritten(const std::string& path, int error) {
  std::error_code ignored;
  if (std::filesystem::is_directory(path, ignored)) error = EISDIR;
  return error ? std::strerror(error) : "the picture cannot be encoded";
}

}  // namespace

void Pictures::Save(Canvas& canvas, const WString& name, const std::string& what) {
  Save([&](const WString& path) { return canvas.Save(path); }, name, what);
}

void Pictures::Save(const std::function<bool(const WString&)>& write, const WString& name, const std::string& what) {
  // Measured before writing, so that the time covers drawing alone.
  const auto drawn = std::chrono::duration<double, std::milli>(Clock::now() - s_started).count();
  const WString path = u"out/" + name + u".png";
  // Successful calls needn't reset errno, so an old value could pass for the reason of this
  // failure.
  errno = 0;
  if (!write(path)) {
    std::printf("  cannot write %s: %s\n", ToUtf8(path).c_str(), WhyNotWritten(ToUtf8(path), errno));
    m_hasFailed = true;
    return;
  }
  std::printf("  %s: %s, %.1f ms\n", ToUtf8(path).c_str(), what.c_str(), drawn);
  ++m_count;
  s_started = Clock::now();
}

int main(int count, char** names) {
  std::setvbuf(stdout, nullptr, _IOFBF, BUFSIZ);  // `./run` draws side by side: what one scene tells stays together
  Canvas::SetFinish(Canvas::Presentable);
  UserSettings settings;
  settings.SetLeastCircleSides(16);
  std::vector<const Scene*> scenes = Scene::All();
  std::sort(scenes.begin(), scenes.end(), [](auto* a, auto* b) { return std::strcmp(a->name, b->name) < 0; });

  bool ok = true;
  for (int i = 1; i < count; ++i) {
    auto named =
        std::find_if(scenes.begin(), scenes.end(), [&](auto* scene) { return !std::strcmp(scene->name, names[i]); });
    if (named == scenes.end()) {
      std::printf("There is no scene '%s'. There are:", names[i]);
      for (const Scene* scene : scenes) std::printf(" %s", scene->name);
      std::printf("\n");
      // 2 stands for an unknown name, 1 for a scene that failed. Names are looked up one at a
      // time, so scenes named before the wrong one have been drawn already.
      return 2;
    }
    // Unlike &&, this still calls Draw after an earlier failure.
    ok &= Draw(**named);
  }
  if (count == 1)
    for (const Scene* scene : scenes) ok &= Draw(*scene);
  return ok ? 0 : 1;
}
