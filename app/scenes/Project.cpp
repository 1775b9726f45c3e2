/*
 * Runs one scene in two processes to show that a project survives saving. The first process
 * creates the files, draws them, widens the bracket's window, saves, and starts its own program
 * again with an environment variable set. That variable sends the second process into a short
 * branch which only opens the files and draws them. The first then compares the two pictures pixel
 * by pixel and throws if they differ too much.
 */
#include "app/project/ProjectSession.h"
#include "app/scenes/Scenes.h"
#include "host/graphics/images/GRxImage.h"

#include <spawn.h>
#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <stdexcept>

namespace {

constexpr const char16_t* c_folder = u"out/project";
constexpr const char* c_onlyOpen = "KWTG_ONLY_OPEN_PROJECT";  // in the environment of the other process

void Draw(ProjectSession& session, Canvas& canvas) {
  session.Draw();
  const auto read = static_cast<std::uint32_t>(session.FilesReadForCachedWindow().size());
  canvas.Caption(ProjectSession::PartWindow, u"the bracket with its sketch, work geometry and annotations");
  canvas.Caption(ProjectSession::AssemblyWindow, u"the stand on a mesh, in the scan of a machine table");
  canvas.Caption(ProjectSession::CachedWindow, Format(u"the same from its cache; documents read to open it: %u", read));
}

void OpenInAnotherProcess() {
  // The strings own the buffers that the argument arrays point into, so they have to live until
  // the spawn. The environment holds this one variable and nothing else is inherited.
  std::string program = "/proc/self/exe", scene = "project", variable = c_onlyOpen + std::string("=1");
  char *arguments[] = {program.data(), scene.data(), nullptr}, *environment[] = {variable.data(), nullptr};
  pid_t process = 0;
  int status = 0;
  // Buffered lines go out first, or the child's output could appear before them.
  std::fflush(stdout);
  if (posix_spawn(&process, program.c_str(), nullptr, nullptr, arguments, environment) != 0 ||
      waitpid(process, &status, 0) != process || status != 0)
    throw std::runtime_error("the other process has failed");
}

std::size_t PixelsThatDiffer(const WString& onePath, const WString& otherPath) {
  const auto pixelsOf = [](const WString& path) {
    GRxImage image;
    if (!image.LoadFile(path)) throw std::runtime_error("cannot read " + ToUtf8(path));
    return image.SharedPixels();
  };
  const auto one = pixelsOf(onePath), other = pixelsOf(otherPath);
  std::size_t count = 0;
  // Steps by four bytes, so a pixel counts once however many of its channels differ.
  for (std::size_t i = 0; i < one->size(); i += 4) count += std::memcmp(&one->at(i), &other->at(i), 4) != 0;
  return count;
}

}  // namespace

SCENE(project, "one product from part to drawing: a hole is changed, all is saved, and another process opens it") {
  Canvas canvas(2, 2, 1050, 750);
  if (std::getenv(c_onlyOpen)) {
    // CreateFiles is not called on this path, since it would replace the saved state that is to be
    // shown.
    ProjectSession session(c_folder, canvas);
    Draw(session, canvas);
    return pictures.Save(canvas, u"project-reopened", "in another process, from the files");
  }

  ProjectSession::CreateFiles(c_folder, 1'500'000);
  ProjectSession session(c_folder, canvas);
  Draw(session, canvas);
  pictures.Save(canvas, u"project", "part, assembly, cached assembly and drawing");

  session.SetWindowOfBracket(2.2);
  Draw(session, canvas);
  // Has to come before the other process starts, which knows the change only from the files.
  session.Save();
  pictures.Save(canvas, u"project-changed", "the window of the bracket is wider in all four");

  OpenInAnotherProcess();
  constexpr std::size_t c_alongCurves = 1000;  // stored triangles are not those of every view
  const std::size_t others = PixelsThatDiffer(u"out/project-changed.png", u"out/project-reopened.png");
  std::printf("  the last two differ in %zu pixels of 3 million\n", others);
  if (others > c_alongCurves) throw std::runtime_error("the other process shows something else");
}
