/*
 * Turns characters into filled shapes, measured in heights of a capital. Glyph() looks into the
 * cache of the font; on a miss, ReadOutline() asks File, which loads the outline through FreeType,
 * emboldens it and lets Tracer make straight sides of its curves, and GRxGlyph then fills them.
 * What the file lacks comes from the default font, and in the end from Box(). The opened fonts
 * live in one Fonts object with a mutex of its own.
 */
#include "host/graphics/images/GRxFont.h"

#include "host/utility/UTx.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>
#include <string_view>

namespace {

constexpr double c_curveTolerance = 0.002;  // of the height of capitals

// In steps of a hundred, as fonts have them.
std::int32_t NearestWeight(std::int32_t weight) {
  // Zero or less counts as normal, 400. Halves go up: 449 gives 400, 450 gives 500.
  return weight <= 0 ? 400 : (std::clamp(weight, 100, 900) + 50) / 100 * 100;
}

// By how much strokes grow. Bold ones are half as wide again as normal ones.
constexpr double c_normalStroke = 0.1;
// Has a sign: 700 adds 0.05 to the normal stroke of 0.1, and 100 takes as much away.
double Boldness(std::int32_t weight) { return (weight - 400) / 300.0 * 0.05; }

// What fonts for drawings have at another place, and the characters of word processors that look like simpler ones.
char32_t StandIn(char32_t character) {
  constexpr struct {
    std::u32string_view characters;
    char32_t standIn;
  } c_standIns[] = {
      {U"\t\n\u00a0\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u2028\u2029\u202f\u205f\u3000",
       U' '},
      {U"\u2010\u2011\u2012\u2212", U'-'},  // hyphens, minus
      {U"\u2015", U'\u2014'},
      {U"\u2018\u2019\u201a\u201b\u2032", U'\''},  // quotation marks, minutes
      {U"\u201c\u201d\u201e\u201f\u2033", U'"'},   // and seconds
      {U"\u2039", U'<'},
      {U"\u203a", U'>'},
      {U"\u2044\u2215", U'/'},
      {U"\u2236", U':'},
      {U"\u2217", U'*'},
      {U"\u00ba", U'\u00b0'},        // often typed for degrees
      {U"\u2126", U'\u03a9'},        // ohm
      {U"\u2206", U'\u0394'},        // increment
      {U"\u27c2\u22a5", U'\u23ca'},  // perpendicular
      {U"\u2225", U'\u2afd'},        // parallel
      {U"\u1e9e", U'\u00df'},        // the capital of the sharp s
      {U"\u0300", U'`'},             // accents
      {U"\u0303", U'~'},
      {U"\u0305", U'\u0304'},
      {U"\u030a", U'\u02da'},
      {U"\u030b", U'"'},
  };
  // This block runs parallel to ASCII: U+FF21 lies 0x20 after U+FF01, and '!' + 0x20 is 'A'.
  if (character >= U'\uff01' && character <= U'\uff5e') return character - U'\uff01' + U'!';  // in full width
  for (const auto& [characters, standIn] : c_standIns)
    if (characters.find(character) != characters.npos) return standIn;
  return character;
}

// Without ink or width in any font: controls, soft hyphens, joiners, marks of direction and of byte order.
bool IsInvisible(char32_t character) {
  // Tab and line feed are left out of the ranges because StandIn() makes spaces of them.
  constexpr std::pair<char32_t, char32_t> c_ranges[] = {{0, 8},           {0xb, 0x1f},      {0x7f, 0x9f},
                                                        {0xad, 0xad},     {0x200b, 0x200f}, {0x202a, 0x202e},
                                                        {0x2060, 0x206f}, {0xfe00, 0xfe0f}, {0xfeff, 0xfeff}};
  return std::ranges::any_of(c_ranges,
                             [&](const auto& range) { return character >= range.first && character <= range.second; });
}

GRxFont::Outline Box(char32_t character) {
  constexpr double c_advance = 0.8, c_left = 0.1, c_right = 0.7, c_stroke = 0.1;
  if (StandIn(character) == U' ') return {{}, c_advance, true};
  const OlGeLoop outer{{c_left, 0}, {c_right, 0}, {c_right, 1}, {c_left, 1}};
  // Runs clockwise, against the outer loop, so the two windings cancel and the middle stays open.
  const OlGeLoop inner{{c_left + c_stroke, c_stroke},
                       {c_left + c_stroke, 1 - c_stroke},
                       {c_right - c_stroke, 1 - c_stroke},
                       {c_right - c_stroke, c_stroke}};
  return {{outer, inner}, c_advance, true};
}

// Turns the curves of an outline into loops of straight sides.
class Tracer {
 public:
  static std::vector<OlGeLoop> Trace(FT_Outline& outline, double unit) {
    static constexpr FT_Outline_Funcs c_steps{
        [](const FT_Vector* to, void* self) {
          // FreeType begins each contour with this step, so Curve() has a loop and a last point to
          // go on from. Returning 0 lets the walk continue.
          static_cast<Tracer*>(self)->m_loops.push_back({static_cast<Tracer*>(self)->Point(to)});
          return 0;
        },
        [](const FT_Vector* to, void* self) { return static_cast<Tracer*>(self)->Curve({to}); },
        [](const FT_Vector* a, const FT_Vector* to, void* self) {
          return static_cast<Tracer*>(self)->Curve({a, to});
        },
        [](const FT_Vector* a, const FT_Vector* b, const FT_Vector* to, void* self) {
          return static_cast<Tracer*>(self)->Curve({a, b, to});
        },
        0,
        0};
    Tracer tracer(unit);
    FT_Outline_Decompose(&outline, &c_steps, &tracer);
    return std::move(tracer.m_loops);
  }

 private:
  explicit Tracer(double unit) : m_unit(unit) {}

  OlGePoint2d Point(const FT_Vector* p) const {
    return {static_cast<double>(p->x) * m_unit, static_cast<double>(p->y) * m_unit};
  }

  // A Bezier curve of any degree from the last point on.
  int Curve(std::initializer_list<const FT_Vector*> further) {
    std::vector<OlGePoint2d> controls{m_loops.back().back()};
    for (const FT_Vector* point : further) controls.push_back(Point(point));
    double bend = 0;
    for (std::size_t i = 2; i < controls.size(); ++i) {
      const OlGeVector2d first = controls[i - 1] - controls[i - 2], second = controls[i] - controls[i - 1];
      bend = std::max(bend, std::hypot(second.x - first.x, second.y - first.y));
    }
    // A chord strays from the curve by at most degree * (degree - 1) * bend / (8 * steps^2). A
    // curve of degree 2 with bend 0.4 needs sqrt(0.8 / 0.016) = 7.07, hence 8 steps; a straight
    // side has bend 0 and takes 1.
    const auto degree = static_cast<double>(further.size());
    const double steps =
        std::clamp(std::ceil(std::sqrt(degree * (degree - 1) * bend / (8 * c_curveTolerance))), 1.0, 64.0);
    for (double step = 1; step <= steps; ++step) m_loops.back().push_back(PointOn(controls, step / steps));
    return 0;
  }

  // Each round mixes neighbours until one point is left. It overwrites the points, hence the copy.
  // At t = 1 std::lerp gives the far end exactly, so a curve ends on its last control point.
  static OlGePoint2d PointOn(std::vector<OlGePoint2d> p, double t) {
    for (; p.size() > 1; p.pop_back()) {
      for (std::size_t i = 0; i + 1 < p.size(); ++i)
        p[i] = {std::lerp(p[i].x, p[i + 1].x, t), std::lerp(p[i].y, p[i + 1].y, t)};
    }
    return p.front();
  }

  double m_unit;
  std::vector<OlGeLoop> m_loops;
};

// Every font that has been in use: letters that were set point into them.
struct Fonts {
  std::mutex mutex;
  WString file{GRxFont::c_defaultFile};
  std::map<WString, GRxFont> byFile;
  GRxFont* inUse = nullptr;  // null: not opened yet

  // Opens a file only the first time its path is asked for. Entries of a std::map stay in place
  // and none is removed, so fonts handed out remain valid after SetFile(). The caller must hold
  // the mutex.
  GRxFont& Open(const WString& path) { return byFile.try_emplace(path, path).first->second; }
  static Fonts& Get() {
    static Fonts fonts;
    return fonts;
  }
};

}  // namespace

// NonZero merges overlapping strokes and accepts contours of either direction, in which TrueType
// and PostScript fonts differ.
GRxGlyph::GRxGlyph(std::span<const OlGeLoop> outline, double advance)
    : ink(outline, OlGeRegion::NonZero), advance(advance) {
  if (!ink.points.empty()) low = high = ink.points.front();
  for (const OlGePoint2d& p : ink.points) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y)};
  }
}

class GRxFont::File {
 public:
  explicit File(const WString& path) {
    // A failure leaves m_unit at 0, which is what IsReadable() tests.
    if (FT_Init_FreeType(&m_library) || FT_New_Face(m_library, ToNativePath(path).c_str(), 0, &m_face)) return;
    constexpr double c_usualCapital = 0.7;  // of the em, where a script has none
    const FT_GlyphSlot capital = Load(U'H');
    const double height = capital ? static_cast<double>(capital->metrics.horiBearingY) : 0;
    // An H that is 1400 units high gives 1 / 1400. Without one, an em of 2048 units gives 1 / (0.7
    // * 2048) = 1 / 1433.6.
    if (height > 0) m_unit = 1 / height;
    else if (FT_IS_SCALABLE(m_face)) m_unit = 1 / (c_usualCapital * m_face->units_per_EM);
  }
  ~File() { FT_Done_FreeType(m_library); }  // and its face
  File(const File&) = delete;
  File& operator=(const File&) = delete;

  bool IsReadable() const { return m_unit > 0; }
  bool Has(char32_t character) const { return IsReadable() && Index(character); }

  std::optional<Outline> Read(char32_t character, double boldness) {
    const FT_GlyphSlot glyph = IsReadable() ? Load(character) : nullptr;
    if (!glyph) return {};
    Outline outline{{}, static_cast<double>(glyph->metrics.horiAdvance) * m_unit + boldness};
    // FreeType wants the strength in units of the file: 0.05 with a unit of 1 / 1400 is 70. A
    // capital is then 1.05 high, and the division by 1 + boldness below brings it back to 1.
    if (boldness != 0) FT_Outline_Embolden(&glyph->outline, std::lround(boldness / m_unit));
    outline.loops = Tracer::Trace(glyph->outline, m_unit);
    for (OlGeLoop& loop : outline.loops) {
      for (OlGePoint2d& point : loop) point.y /= 1 + boldness;  // it has grown upwards
    }
    return outline;
  }

 private:
  FT_UInt Index(char32_t character) const {  // 0: none
    const FT_UInt own = FT_Get_Char_Index(m_face, character);
    return own ? own : FT_Get_Char_Index(m_face, StandIn(character));
  }

  // The slot belongs to the face and the next load overwrites it, so its content must be used
  // before that. Without scaling, the numbers are in units of the file. Glyphs that are no
  // outlines, such as bitmaps, count as not there.
  FT_GlyphSlot Load(char32_t character) {
    const FT_UInt index = Index(character);
    if (!index || FT_Load_Glyph(m_face, index, FT_LOAD_NO_SCALE)) return nullptr;
    return m_face->glyph->format == FT_GLYPH_FORMAT_OUTLINE ? m_face->glyph : nullptr;
  }

  FT_Library m_library = nullptr;
  FT_Face m_face = nullptr;
  double m_unit = 0;  // of the file, in heights of a capital
};

void GRxFont::SetFile(const WString& path) {
  Fonts& fonts = Fonts::Get();
  const std::lock_guard lock(fonts.mutex);
  fonts.file = path;
  // Only forgets the choice; the next Get() opens the new file.
  fonts.inUse = nullptr;
}

GRxFont& GRxFont::Get() {
  Fonts& fonts = Fonts::Get();
  const std::lock_guard lock(fonts.mutex);
  if (!fonts.inUse) fonts.inUse = &fonts.Open(fonts.file);
  return *fonts.inUse;
}

GRxFont& GRxFont::Default() {
  Fonts& fonts = Fonts::Get();
  const std::lock_guard lock(fonts.mutex);
  return fonts.Open(WString(c_defaultFile));
}

GRxFont::GRxFont(const WString& path) : m_file(std::make_unique<File>(path)) {
  if (m_file->IsReadable()) return;
  std::fprintf(stderr, "The font %s cannot be read, so letters are boxes. The package fonts-osifont has one.\n",
               ToUtf8(path).c_str());
}

// Must stand where File is complete, because the unique_ptr deletes it here.
GRxFont::~GRxFont() = default;

const GRxGlyph& GRxFont::Glyph(char32_t character, std::int32_t weight) {
  // The rounded weight is the key, so 690 and 700 share one glyph.
  const std::pair key(character, NearestWeight(weight));
  const std::lock_guard lock(m_mutex);
  if (const auto found = m_glyphs.find(key); found != m_glyphs.end()) return found->second;
  const Outline outline = ReadOutline(character, weight);
  GRxGlyph& glyph = m_glyphs.try_emplace(key, outline.loops, outline.advance).first->second;
  glyph.isMissing = outline.isMissing;
  return glyph;
}

GRxFont::Outline GRxFont::ReadOutline(char32_t character, std::int32_t weight) {
  if (IsInvisible(character)) return {};
  const std::lock_guard lock(m_mutex);
  if (std::optional<Outline> own = m_file->Read(character, Boldness(NearestWeight(weight)))) return *std::move(own);
  // An unreadable file leads straight to boxes. Otherwise the default font is asked, which never
  // asks further, so the call nests just once. Default() takes the mutex of Fonts while this font
  // is locked, so no code may lock a font while holding that one.
  GRxFont& other = m_file->IsReadable() ? Default() : *this;
  return &other == this ? Box(character) : other.ReadOutline(character, weight);
}

double GRxFont::StrokeOf(std::int32_t weight) { return c_normalStroke + Boldness(NearestWeight(weight)); }

bool GRxFont::Has(char32_t character) {
  const std::lock_guard lock(m_mutex);
  return m_file->Has(character);
}
