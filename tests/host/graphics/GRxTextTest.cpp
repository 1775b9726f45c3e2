/*
 * Follows text from the outlines in a font file through layout to drawn pixels, and checks the
 * stages against each other or against text that must look the same. GRxFont yields glyphs,
 * GRxTextStyle places them as letters and measures them, and Ink draws a text on a software target
 * and adds up what came out dark. The default font is shared by the whole process, so a test that
 * points it at another file has to put it back for the tests that run later.
 */
#include "host/graphics/images/GRxFont.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/Files.h"
#include "tests/support/WoundArea.h"

#include <gtest/gtest.h>

namespace {

using Font = GRxTextStyleTemplate;

TEST(GRxFont, FillsEveryGlyphByItsWinding) {
  GRxFont& font = GRxFont::Get();
  int count = 0;
  // The counter is wider than 16 bits: a char16_t would wrap from 0xffff to 0 and the loop would
  // not end.
  for (char32_t character = 0; character < 0x10000; ++character) {
    if (!font.Has(character)) continue;
    ++count;
    const std::int32_t weight = Font::c_normal;
    EXPECT_NEAR(FilledArea(font.Glyph(character, weight).ink),
                WoundArea(font.ReadOutline(character, weight).loops, OlGeRegion::NonZero), 1e-9)
        << std::hex << static_cast<int>(character);
  }
  // A font that knew no characters would skip every turn above, so the count keeps the test from
  // passing on nothing.
  EXPECT_GT(count, 800);
}

TEST(GRxFont, HasTheSymbolsOfDrawings) {
  for (const char32_t symbol : std::u32string_view(
           U"\u2300\u00b0\u00b1\u2032\u2033\u2334\u2335\u21a7\u24c2\u24c1\u24c5\u24ba"
           U"\u23e4\u23e5\u25cb\u232d\u2312\u2313\u2220\u27c2\u22a5\u2225\u2316\u25ce\u232f\u2197\u2330")) {
    EXPECT_TRUE(GRxFont::Get().Has(symbol)) << std::hex << static_cast<int>(symbol);
  }
}

// A copy of the default font that knows its way to one letter only, as fonts of other scripts do to symbols.
TEST(GRxFont, TakesWhatItLacksFromTheDefaultOne) {
  std::vector<std::uint8_t> bytes;
  ASSERT_TRUE(ReadWholeFile(WString(GRxFont::c_defaultFile), bytes));
  const auto entry = std::ranges::search(bytes, std::string_view("cmap")).begin() + 8;  // after a checksum: the place
  // The place is stored with its highest byte first, so the bytes 0, 1, 2, 0 give 65536 + 512 =
  // 66048.
  const std::size_t table = entry[0] << 24 | entry[1] << 16 | entry[2] << 8 | entry[3];
  constexpr std::uint8_t c_onlyH[] = {0, 0, 0, 1,  0, 3, 0, 1,   0, 0, 0, 12,  // one table, of Unicode, which follows
                                      0, 6, 0, 12, 0, 0, 0, 'H', 0, 1, 0, 40};
  // Overwrites the start of the table in place. The file keeps its length, so the places of the
  // other tables still hold.
  std::ranges::copy(c_onlyH, bytes.begin() + table);
  const ScratchFolder folder;
  ASSERT_TRUE(ReplaceFile(folder.path + u"other.ttf", bytes));

  GRxFont other(folder.path + u"other.ttf");
  ASSERT_TRUE(other.Has(U'H'));
  for (const char32_t symbol : {U'\u2300', U'\u2316', U'\u27c2'}) {
    ASSERT_FALSE(other.Has(symbol));
    // Has answers for the font's own characters only, while Glyph goes on to the default font. The
    // weight must be passed along as well, or a regular symbol would stand among bold letters.
    EXPECT_EQ(other.Glyph(symbol, Font::c_bold).ink.points, GRxFont::Get().Glyph(symbol, Font::c_bold).ink.points);
  }
}

// Characters of word processors that the font lacks.
TEST(GRxTextStyle, SetsPastedTextsWithoutBoxes) {
  const GRxTextStyle style;
  const auto outlines = [&](const WString& text) {
    // The width goes first in the list, so two texts with the same ink but a different advance at
    // the end still compare unequal.
    std::vector<OlGePoint2d> points{{style.Width(text), 0}};
    for (const GRxTextStyle::Letter& letter : style.Set(text))
      for (const OlGePoint2d& point : letter.glyph->ink.points) points.push_back(letter.At(point));
    return points;
  };
  // Each pair must give the same width and the same points. A tab becomes one space, and a
  // carriage return with its line feed becomes one space together, not two. The byte order mark,
  // the soft hyphen and the zero width space leave neither ink nor width.
  for (const auto& [pasted, typed] : {std::pair(u"\u201eM8\u201c \u2018a\u2019", u"\"M8\" 'a\u2019"),
                                      {u"\u22125\u2009mm\u00a0\u2011", u"-5 mm -"},
                                      {u"a\tb\r\nc", u"a b c"},
                                      {u"\ufeffschweiss\u00adbar\u200b", u"schweissbar"},
                                      {u"\uff08\uff2d\uff18\uff5e\uff11\uff0e\uff15\uff09", u"(M8~1.5)"},
                                      {u"GRO\u1e9e", u"GRO\u00df"},
                                      {u"Pru\u0308fmaß", u"Prüfmaß"},  // the name of a file from a Mac
                                      {u"e\u0302\u0301", u"ế"},
                                      {u"x\u0308o\u0307\u0304", u"ẍȱ"}})  // which the font lacks
    EXPECT_EQ(outlines(pasted), outlines(typed)) << ToUtf8(typed);
}

TEST(GRxTextStyle, SetsAccentsOverLettersThatNoCharacterHasWithThem) {
  const GRxTextStyle style({.height = 1});
  for (const WString letter : {u"m", u"X"})
    for (const WString accent : {u"\u0302", u"\u0303", u"\u0304", u"\u0305", u"\u0306"}) {
      SCOPED_TRACE(ToUtf8(letter + accent));
      // The digit behind the accent shows that the accent does not push on what follows it.
      EXPECT_EQ(style.Width(letter + accent + u"1"), style.Width(letter + u"1"));
      const std::vector<GRxTextStyle::Letter> set = style.Set(letter + accent);
      ASSERT_EQ(set.size(), 2u);
      const OlGePoint2d low = set[1].At(set[1].glyph->low), high = set[1].At(set[1].glyph->high);
      // At height 1 the glyph's own coordinates serve as the base letter's place. The accent's
      // lower edge stays 0.08 above the letter's top, so it sits higher over X than over m.
      EXPECT_NEAR(low.y, set[0].glyph->high.y + 0.08, 1e-9);
      // Equal sums of left and right mean equal centres: a letter from 0.1 to 0.7 and an accent
      // from 0.3 to 0.5 both give 0.8.
      EXPECT_NEAR(low.x + high.x, set[0].glyph->low.x + set[0].glyph->high.x, 1e-9);
    }
}

TEST(GRxFont, WithoutItsFileLettersAreBoxesAndOneMessageNamesThePackage) {
  const GRxTextStyle style;
  GRxFont::SetFile(u"/no/such/font.ttf");
  // Capturing has to begin before the first measurement, which is when the message is expected.
  // Several letters are then asked for, and still only one line may appear.
  testing::internal::CaptureStderr();
  EXPECT_EQ(style.Width(u"iii"), style.Width(u"WWW"));
  EXPECT_EQ(style.Set(u"i").at(0).glyph->ink.loopEnds.size(), 2u);
  const std::string said = testing::internal::GetCapturedStderr();
  EXPECT_NE(said.find("fonts-osifont"), said.npos);
  EXPECT_EQ(std::ranges::count(said, '\n'), 1);

  // The font is process-wide, so leaving the missing file set would turn the letters of later
  // tests into boxes.
  GRxFont::SetFile(WString(GRxFont::c_defaultFile));
  EXPECT_LT(style.Width(u"iii"), style.Width(u"WWW") / 2);
}

TEST(GRxTextStyle, MeasuresWhatItSets) {
  const GRxTextStyle plain({.height = 2});
  // A width is the sum of its parts wherever the text is split, so callers may measure pieces and
  // add them.
  EXPECT_DOUBLE_EQ(plain.Width(u"M8 x"), plain.Width(u"M8") + plain.Width(u" x"));
  EXPECT_DOUBLE_EQ(GRxTextStyle({.height = 2, .aspect = 0.5f}).Width(u"M8"), plain.Width(u"M8") / 2);
  EXPECT_LT(plain.Box(u"g").min.y, -0.3);
  EXPECT_TRUE(plain.Box(u"").IsEmpty());
  EXPECT_EQ(plain.Set(u"\U0001f529\xd800").size(), 2u) << "a pair of units, and half of one";
}

// What shows of a text on a picture of one pixel a unit.
struct Ink {
  BBox box;
  double area = 0;

  Ink(const WString& text, const Font& font, GRxSoftwareTarget::EEdges edges = GRxSoftwareTarget::Smooth) {
    // The origin lies 30 pixels from the left and lower borders, which leaves room for descenders,
    // underlines and slanted parts. The view is as many units wide as the picture has pixels.
    constexpr std::int32_t c_side = 140, c_origin = 30;
    GRxDisplay display(CRect(0, 0, c_side, c_side));
    GRxSoftwareTarget target(&display, edges);
    GRxWorldCamera camera;
    camera.SetFieldOfView(-c_origin, c_side - c_origin, -c_origin, c_side - c_origin);
    target.SetCamera(camera);
    // The directions have lengths 3 and 2, yet the sizes expected below follow from the height
    // alone, so only where they point may count.
    target.DrawText({}, {3, 0, 0}, {0, 2, 0}, text, GRxTextStyle(font));
    for (std::int32_t y = 0; y < c_side; ++y) {
      for (std::int32_t x = 0; x < c_side; ++x) {
        // Rows of the picture run downwards, so y = 0 reads row 139. A half covered pixel adds
        // about a half, which makes the area finer than a count of pixels.
        const double dark = 1 - target.GetPixel(x, c_side - 1 - y).red;
        area += dark;
        // Faint pixels at smoothed edges stay out of the box. Pixel 30 in both directions covers
        // the unit square from 0 to 1.
        if (dark > 0.4)
          box.Extend(BBox({x - 1.0 * c_origin, y - 1.0 * c_origin, 0}, {x + 1.0 - c_origin, y + 1.0 - c_origin, 0}));
      }
    }
  }
};

TEST(GRxText, ShowsInItsBoxWithCapitalsOfItsHeight) {
  const Ink plain(u"H", {.height = 50}), bold(u"H", {.height = 50, .weight = Font::c_bold});
  for (const Ink& ink : {plain, bold}) {
    EXPECT_NEAR(ink.box.min.y, 0, 1);
    EXPECT_NEAR(ink.box.max.y, 50, 1);
  }
  EXPECT_GT(bold.area, 1.3 * plain.area);
  // Stretching widens the upright strokes and lengthens the bar, so the whole area doubles.
  EXPECT_NEAR(Ink(u"H", {.height = 50, .aspect = 2}).area, 2 * plain.area, 0.1 * plain.area);
  // The slant moves a point by its height times 0.268, so the top corner at 50 goes 13.4 to the
  // right.
  EXPECT_NEAR(Ink(u"H", {.height = 50, .style = Font::Italic}).box.max.x - plain.box.max.x, 50 * 0.268, 1.5);
  EXPECT_LT(Ink(u"H", {.height = 50, .style = Font::Underlined}).box.min.y, -10);

  const Font fancy{.height = 40, .weight = Font::c_bold, .style = Font::Italic};
  const BBox shown = Ink(u"j\u00c4f", fancy).box, box = GRxTextStyle(fancy).Box(u"j\u00c4f");
  // Across, the computed box may be larger than the ink but not smaller. Up and down it has to fit
  // within a pixel.
  EXPECT_GE(shown.min.x, box.min.x - 1);
  EXPECT_LE(shown.max.x, box.max.x + 1);
  EXPECT_NEAR(shown.min.y, box.min.y, 1);
  EXPECT_NEAR(shown.max.y, box.max.y, 1);
}

// With hard edges a stroke that would be thinner is one pixel wide, wherever it lies.
TEST(GRxText, SmallLettersKeepTheirStrokes) {
  // Each turn puts one more space in front, so the stroke starts at another fraction of a pixel.
  for (WString text = u"I"; text.size() < 8; text.insert(0, u" ")) {
    for (const Font& font : {Font{.height = 5}, Font{.height = 7}, Font{.height = 8.5f}, Font{.height = 9.5f},
                             Font{.height = 14, .aspect = 0.5f}, Font{.height = 14, .weight = 100}})
      EXPECT_NEAR(Ink(text, font, GRxSoftwareTarget::Hard).area, font.height, 1) << text.size();
    // A tenth of the height gives a hundredth of the area, also with smooth edges.
    EXPECT_NEAR(Ink(text, {.height = 7}).area, Ink(u"I", {.height = 70}).area / 100, 0.2) << text.size();
  }
}

class WithoutBoxes : public GRxSoftwareTarget {
 public:
  using GRxSoftwareTarget::GRxSoftwareTarget;

 private:
  void Draw(const GRxPrimitive& primitive) override {
    GRxPrimitive unmeasured = primitive;
    // Empties the bounds in a copy, as the primitive itself is const. The base class must then
    // draw everything instead of taking the text to lie outside.
    unmeasured.bounds = {};
    GRxSoftwareTarget::Draw(unmeasured);
  }
};

TEST(GRxText, ShowsWholeWhereItsBoxIsNotKnown) {
  GRxDisplay display(CRect(0, 0, 100, 50));
  GRxSoftwareTarget measured(&display);
  WithoutBoxes unmeasured(&display);
  // The cast gives both entries one type, without which the list could not be deduced.
  for (GRxSoftwareTarget* target : {&measured, static_cast<GRxSoftwareTarget*>(&unmeasured)}) {
    GRxWorldCamera camera;
    camera.SetFieldOfView(10, 110, -10, 40);  // it begins beside the picture
    target->SetCamera(camera);
    target->DrawText({}, {1, 0, 0}, {0, 1, 0}, u"HHH", GRxTextStyle({.height = 30}));
  }
  const std::vector<std::uint32_t>& colors = measured.Picture().colors;
  // Two blank pictures would be equal too, so some black has to be there first.
  EXPECT_NE(std::ranges::count(colors, 0xff000000), 0);
  EXPECT_EQ(unmeasured.Picture().colors, colors);
}

}  // namespace
