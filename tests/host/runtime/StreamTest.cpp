/*
 * Sends values through a stream and back and compares what arrives. Back does this for one value
 * with RSeCodec, and can cut bytes off the end to provoke a failure; curves go through their own
 * pair of functions, several in one stream. The assertions at the top are settled at compile time.
 */
#include "host/runtime/RSeCodec.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

// Only members that need a step take part in it.
using Ref = RSeRef<RSeIDed>;
// References need a fixing step after loading, also inside a container, and plain values do not.
// Only owning pointers are seeded.
static_assert(RSeIsFixed<std::vector<Ref>> && RSeIsFixed<std::map<int, Ref>> && RSeIsFixed<std::list<Ref>>);
static_assert(!RSeIsFixed<std::vector<double>> && !RSeIsFixed<std::map<int, WString>>);
static_assert(RSeIsSeeded<std::vector<RSeOwned<RSeIDed>>> && !RSeIsSeeded<std::vector<Ref>>);

template <class M>
M Back(const M& value, std::size_t bytesLost = 0) {
  RSeMetaContext context;
  RSeStream out(context);
  RSeCodec<M>::Save(value, out);
  // With bytes missing, Load is expected to throw, so the check for an empty rest matters for
  // whole streams.
  RSeStream in(std::span(out.Bytes().data(), out.Bytes().size() - bytesLost), context);
  M back{};
  RSeCodec<M>::Load(back, in);
  EXPECT_EQ(in.Remaining(), 0u);
  return back;
}

TEST(Stream, CarriesEachKindOfValue) {
  const std::vector<WString> texts{u"", u"Größe", WString(300, u'x')};
  const std::vector<std::vector<std::int16_t>> nested{{1, 2}, {}, {-3}};
  const std::map<std::int32_t, double> map{{-1, 0.1}, {7, 1e300}};
  // Comparison goes element by element, so the two entries under key 1 must also keep their order.
  const std::multimap<std::int32_t, bool> multimap{{1, true}, {1, false}, {2, true}};
  EXPECT_EQ(Back(texts), texts);
  EXPECT_EQ(Back(nested), nested);
  EXPECT_EQ(Back(map), map);
  EXPECT_EQ(Back(multimap), multimap);
  EXPECT_EQ(Back(UTxGUID::FromName(u"a")), UTxGUID::FromName(u"a"));
  EXPECT_THROW(Back(texts, 1), UTxException);
  EXPECT_THROW(Back(map, 1), UTxException);
}

TEST(Stream, CarriesCurvesToTheLastBit) {
  const OlGePoint3d a(0.1, 0.2, 0.3), b(1.0 / 3, 1e-9, 7e8);
  const OlGeLine3d line(a, b);
  const OlGeLineSeg3d segment(a, b);
  const OlGeCircArc3d arc(a, {0.1, 0, 0}, {0, 0.3, 0}, 0.7, 2.9);
  const OlGeExternalCurve3d external;
  RSeMetaContext context;
  RSeStream out(context);
  const OlGeCurve3d* const curves[] = {&line, &segment, nullptr, &arc, &external};
  for (const OlGeCurve3d* curve : curves) SaveOlGeCurve3dObject(curve, out);
  // Stands behind the five curves, so the load after the loop meets it and has to throw.
  out.Write(std::int32_t{99});  // no curve that exists
  RSeStream in(out.Bytes(), context);
  for (const OlGeCurve3d* curve : curves) {
    const std::unique_ptr<OlGeCurve3d> back(LoadOlGeCurve3dObject(in, nullptr));
    ASSERT_EQ(back != nullptr, curve != nullptr);
    if (!curve) continue;
    EXPECT_EQ(back->type(), curve->type());
    for (double t : {0.0, 0.3, 1.0}) {
      const OlGePoint3d p = back->evalPoint(t), q = curve->evalPoint(t);
      // Exact equality is meant: a rounding of the stored numbers would show here.
      EXPECT_TRUE(p.x == q.x && p.y == q.y && p.z == q.z);
    }
  }
  EXPECT_THROW(LoadOlGeCurve3dObject(in, nullptr), UTxException);
}

}  // namespace
