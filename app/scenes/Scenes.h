#pragma once

#include "host/utility/WString.h"

#include <functional>
#include <string>
#include <vector>

// A sample scene: draws one picture or several into out/ and tells what it drew. The file is named after its theme:
//
//   SCENE(box, "a box from the modeller, beside the same box after saving and loading") {
//     ...
//     pictures.Save(canvas, u"box", "24 triangles");
//   }
class Canvas;

class Pictures {
 public:
  // Writes out/<name>.png and prints a line about it.
  void Save(Canvas& canvas, const WString& name, const std::string& what);
  void Save(const std::function<bool(const WString& path)>& write, const WString& name, const std::string& what);
  bool AreWritten() const { return m_count > 0 && !m_hasFailed; }  // all of them, and one at least

 private:
  int m_count = 0;
  bool m_hasFailed = false;
};

struct Scene {
  const char* name;
  const char* about;
  void (*draw)(Pictures& pictures);

  Scene(const char* name, const char* about, void (*draw)(Pictures&)) : name(name), about(about), draw(draw) {
    All().push_back(this);
  }
  static std::vector<const Scene*>& All() {
    static std::vector<const Scene*> all;
    return all;
  }
};

#define SCENE(name, about)                                       \
  static void Draw_##name(Pictures& pictures);                   \
  static const Scene s_scene_##name(#name, about, &Draw_##name); \
  static void Draw_##name([[maybe_unused]] Pictures& pictures)
