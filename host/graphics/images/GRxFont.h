#pragma once

#include "host/geometry/OlGeRegion.h"
#include "host/utility/WString.h"

#include <map>
#include <memory>
#include <mutex>

// One character. Capitals stand on the x axis and are 1 high.
struct GRxGlyph {
  OlGeRegion ink;
  double advance = 0;      // to the start of the next one
  OlGePoint2d low, high;   // around the ink
  bool isMissing = false;  // no font has it, so it is a box

  GRxGlyph(std::span<const OlGeLoop> outline, double advance);
};

// The letters of a font file. Any thread may ask for them.
class GRxFont {
 public:
  // The font of all text: by default ISO 3098 lettering with the symbols of technical drawings. Set another file before
  // anything is measured or drawn; what has been keeps the old letters until it is made again.
  static constexpr UTxLiteralStr c_defaultFile = u"/usr/share/fonts/truetype/osifont/osifont.ttf";
  static void SetFile(const WString& path);
  static GRxFont& Get();  // lives as long as the program

  explicit GRxFont(const WString& path);  // unreadable: says so on the error stream, and all its letters are boxes
  ~GRxFont();

  // Made when first asked for, and kept. What the font lacks, such as the symbols of drawings, comes from the default
  // one, and is a box where that lacks it too. Weight 400 is normal, 700 bold.
  const GRxGlyph& Glyph(char32_t character, std::int32_t weight);

  static double StrokeOf(std::int32_t weight);  // how wide strokes are, in heights of a capital

  // What a glyph is made from: loops that may overlap.
  struct Outline {
    std::vector<OlGeLoop> loops;
    double advance = 0;
    bool isMissing = false;
  };
  Outline ReadOutline(char32_t character, std::int32_t weight);
  bool Has(char32_t character);  // by itself

 private:
  class File;
  static GRxFont& Default();

  std::recursive_mutex m_mutex;
  std::unique_ptr<File> m_file;
  std::map<std::pair<char32_t, std::int32_t>, GRxGlyph> m_glyphs;  // by character and weight
};
