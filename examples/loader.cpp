// A viewer that only opens a document and draws it. It has no hooks and names nothing of the library, whose nodes the
// document is made of.

#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <cstdio>
#include <stdexcept>
#include <string>

int main(int count, char** arguments) try {
  if (count != 3) throw std::runtime_error("usage: loader DOCUMENT PICTURE");
  std::vector<std::uint8_t> bytes;
  if (!ReadWholeFile(FromUtf8(arguments[1]), bytes))
    throw std::runtime_error(std::string("cannot read ") + arguments[1]);
  RSeDatabase document;
  for (const WString& name : document.Restore(bytes).skippedClasses) std::printf("skipped %s\n", ToUtf8(name).c_str());
  RSeRef<TGxSceneNode> scene;  // the first root that is a node
  // Only Root(1) of a segment is tried, and the first segment that yields a node wins; later ones
  // are passed over. If none does, the reference stays without a target and the program ends with
  // an error.
  for (const auto& segment : document.Segments())
    if (!scene.HasTarget()) scene = RSeRef<TGxSceneNode>(segment->Root(1));
  if (!scene.HasTarget()) throw std::runtime_error(std::string("there is no scene in ") + arguments[1]);

  GRxDisplay display({0, 0, 400, 300});
  GRxSoftwareTarget target(&display);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(scene, &view);
  // Taken before the camera is set, as Fit needs the box. With an empty one there is nothing to
  // frame, so the program ends before it writes a picture.
  const BBox bounds = walk.Bounds();
  if (bounds.IsEmpty()) throw std::runtime_error(std::string("nothing shows of ") + arguments[1]);
  std::printf("%g wide\n", bounds.max.x - bounds.min.x);
  view.GetCamera().SetPositionTargetUpVector({3, -7, 6}, {0, 0, 0}, {0, 0, 1});
  // 4.0 / 3 is the shape of the display, 400 by 300. Change both together, or the scene is fitted
  // to another shape than the picture has.
  view.GetCamera().Fit(bounds, 4.0 / 3);
  target.Clear(GRxBuffer::ColorAndDepth);
  walk.Frame();
  if (!target.SaveImage(FromUtf8(arguments[2]))) throw std::runtime_error(std::string("cannot write ") + arguments[2]);
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
