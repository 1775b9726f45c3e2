/*
 * Checks how text, ids and paths are written and read back. Most tests take a value to its text
 * form and back again and expect it unchanged, or give faulty text and expect a refusal or a fixed
 * replacement. The formatting test changes the locale of the whole process and has to restore it
 * at its end.
 */
#include "host/utility/UFRxPassiveOccPath.h"
#include "host/utility/UTx.h"
#include "host/utility/UTxGUID.h"

#include <gtest/gtest.h>

#include <clocale>
#include <set>

TEST(Format, WritesLikePrintfInTheCLocale) {
  // German writes 1.5 with a comma, so output that followed the locale would fail. Where this
  // locale is not installed, setlocale changes nothing.
  std::setlocale(LC_ALL, "de_DE.UTF-8");
  const struct {
    WString made, expected;
  } cases[] = {
      {Format(u"%d|%5d|%-5d|%05d|%+d", -7, -7, -7, -7, 7), u"-7|   -7|-7   |-0007|+7"},
      {Format(u"%08x %08lx %lu %u", 0xbeefu, 0xfeedf00du, 4294967295u, 0u), u"0000beef feedf00d 4294967295 0"},
      {Format(u"%Iu", 18446744073709551615ull), u"18446744073709551615"},
      {Format(u"%f %2.1f %g %g", 1.5, 0.25, 0.1, 1e20), u"1.500000 0.2 0.1 1e+20"},
      {Format(u"[%s] [%6s] 100%%", u"naïve €", u"ab"), u"[naïve €] [    ab] 100%"},
      {Format(u"%.0f", 1e300).substr(0, 5), u"10000"},
      {Format(u"%s", WString(5000, u'x').c_str()), WString(5000, u'x')},
      {Format(u"50% of %q"), u"50% of %q"},
  };
  for (const auto& c : cases) EXPECT_EQ(ToUtf8(c.made), ToUtf8(c.expected));
  std::setlocale(LC_ALL, "C");
}

TEST(Text, SurvivesUtf8) {
  // Characters of one, two, three and four bytes in UTF-8, 10 in all; the last is a surrogate pair
  // in UTF-16.
  const WString text = u"a\u00e9\u20ac\U0001F600";
  EXPECT_EQ(ToUtf8(text), "a\xc3\xa9\xe2\x82\xac\xf0\x9f\x98\x80");
  EXPECT_EQ(FromUtf8(ToUtf8(text)), text);
  EXPECT_EQ(ToUtf8(WString(1, char16_t{0xd800})), "\xef\xbf\xbd");
  std::set<WString> names;  // as old archives have them
  // None of these is valid UTF-8, yet each has to come back byte for byte and differ from the
  // others. One common replacement character would make the first two names equal.
  for (const char* name : {"M\xfcller", "M\xf6ller", "\x80", "\xc3", "\xc0\x80", "\xed\xa0\x80", "\xf5\x80\x80\x80"}) {
    EXPECT_EQ(ToUtf8(FromUtf8(name)), name);
    EXPECT_TRUE(names.insert(FromUtf8(name)).second);
  }
}

TEST(UTxGUID, TextForm) {
  const UTxGUID guid(0x0000010d, 0x12, 0xabcd, {0xc0, 0, 1, 2, 3, 4, 5, 0x46});
  EXPECT_EQ(guid.ToText(), u"{0000010d-0012-abcd-c000-010203040546}");
  UTxGUID read;
  EXPECT_TRUE(UTxGUID::FromText(u"{0000010D-0012-ABCD-C000-010203040546}", read));
  EXPECT_EQ(read, guid);
  for (const WString& text : {WString(u"0000010d-0012-abcd-c000-010203040546"), WString(u""),
                              WString(u"{0000010d-0012-abcd-c000-01020304054g}")}) {
    EXPECT_FALSE(UTxGUID::FromText(text, read));
    // A refused text leaves the earlier value in place.
    EXPECT_EQ(read, guid);
  }
  // The second field fills the low half and the third the high half. In Word(3) the first byte is
  // the lowest.
  EXPECT_EQ(guid.Word(1), 0xabcd0012u);
  EXPECT_EQ(guid.Word(3), 0x46050403u);
  EXPECT_NE(UTxGUID::New(), UTxGUID::New());
}

TEST(UFRxPassiveOccPath, KeysLeadBackToThePath) {
  for (const WString& key : {WString(), WString(u"0"), WString(u"5:3:4"), WString(u"4294967295:1")}) {
    const UFRxPassiveOccPath path(key);
    EXPECT_EQ(path.MakePassiveKey(), key);
    EXPECT_EQ(UFRxPassiveOccPath(path.MakePassiveKey()), path);
  }
  UFRxPassiveOccPath path(u"5_3:4");
  EXPECT_EQ(path.InstanceIds(), (std::vector<std::uint32_t>{5, 3, 4}));
  // The path is its own argument, so it must not be read while it is being changed: 3 ids become
  // 6, then 12.
  path.PushFront(path);
  path.PushBack(path);
  EXPECT_EQ(path.MakePassiveKey(), u"5:3:4:5:3:4:5:3:4:5:3:4");
  EXPECT_EQ(RDxPassiveOccPath(u"1:2").Capacity(), 7u);
  EXPECT_GE(RDxPassiveOccPath(path).Capacity(), 12u);

  // Shorter first, then by number, not by text.
  const WString ordered[] = {u"", u"2", u"2:1", u"2:10", u"10"};
  // Each pair is tried both ways, and each path with itself. 2:10 comes before 10 because the
  // first ids decide.
  for (std::size_t i = 0; i < std::size(ordered); ++i)
    for (std::size_t j = 0; j < std::size(ordered); ++j) {
      const UFRxPassiveOccPath a(ordered[i]), b(ordered[j]);
      EXPECT_EQ(a < b, i < j);
      EXPECT_EQ(a.compare(b) < 0, i < j);
    }
}

TEST(UTxPath, TakesBothSeparators) {
  EXPECT_EQ(UTxPath::FileName(u"C:\\parts/bolt.7.PART"), u"bolt.7.PART");
  EXPECT_EQ(UTxPath::FileName(u""), u"");
  // The dot in the folder name does not count.
  EXPECT_EQ(UTxPath(u"a.b\\bolt.PART").Extension(), u".PART");
  EXPECT_EQ(UTxPath(u"a.b\\bolt").Extension(), u"");
}
