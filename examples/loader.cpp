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

int main(int count, char** arguments) {
  std::vector<std::uint8_t> bytes;
  if (count != 3 || !ReadWholeFile(FromUtf8(arguments[1]), bytes)) return 2;
  RSeDatabase document;
  for (const WString& name : document.Restore(bytes).skippedClasses) std::printf("skipped %s\n", ToUtf8(name).c_str());
  const RSeSegment* graphics = document.FindSegment(u"PmGraphicsSegment");
  if (!graphics) return 1;

  GRxDisplay display({0, 0, 400, 300});
  GRxSoftwareTarget target(&display);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(RSeRef<TGxSceneNode>(graphics->Root(1)), &view);
  const BBox bounds = walk.Bounds();
  std::printf("%g wide\n", bounds.max.x - bounds.min.x);
  view.GetCamera().SetPositionTargetUpVector({3, -7, 6}, {0, 0, 0}, {0, 0, 1});
  view.GetCamera().Fit(bounds, 4.0 / 3);
  target.Clear(GRxBuffer::ColorAndDepth);
  walk.Frame();
  return target.SaveImage(FromUtf8(arguments[2])) ? 0 : 1;
}
