// What is not saved because it would not load, and what is not loaded.
#include "host/runtime/RSeLayout.h"
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRefusal.h"
#include "host/runtime/RSeRow.h"
#include "tests/host/runtime/Shapes.h"

#include <gtest/gtest.h>

#include <cmath>

// Walks go down a branch and into its leaves, but never up.
class Branch : public RSeIDed {
  RSE_CLASS(Branch)
 public:
  // Starts at 1, so a season of zero is no enumerator; one case below relies on that.
  enum ESeason : std::int16_t { Spring = 1, Summer, Autumn };

  Branch() = default;
  explicit Branch(const RSeStream* stream) : RSeIDed(stream) {}

  std::vector<RSeRef<RSeIDed>> below;
  RSeRef<Branch> above;
  RSeOwningRef<Branch> graft;
  ESeason season = Spring;
  float length = 0;
  std::vector<std::int32_t> buds;
  // Stored with the object, so a loaded branch tells how many saves were begun, its own included.
  std::int32_t saves = 0;
  // Static, because a refused load leaves no object that could be asked.
  static inline std::int32_t s_postRestored = 0;

 private:
  // Runs before the fields are written, so the new count is already in the bytes.
  void BeforeSave(RSeStream&) { ++saves; }
  UTxResult PostRestore(RSeMetaContext&) { return ++s_postRestored, UTxResult(); }
};

template <>
struct RSeRow<Branch> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"Branch";
  // Following is what makes a field count for depth, size and circles. A branch may therefore name
  // itself in `above` but not in `below`. Ranges include both ends and hold for each element of a
  // list.
  static constexpr std::tuple fields{RSeField(&Branch::below).Followed(),
                                     RSeField(&Branch::above),
                                     RSeField(&Branch::graft),
                                     RSeField(&Branch::season).Within(Branch::Spring, Branch::Autumn),
                                     RSeField(&Branch::length).Finite(),
                                     RSeField(&Branch::buds).Within(0, 9),
                                     RSeField(&Branch::saves)};
  static constexpr auto BeforeSave = &Branch::BeforeSave;
  static constexpr auto PostRestore = &Branch::PostRestore;
};
RSE_REGISTER(Branch)

class Foliage : public RSeIDed {
  // Lists objects just as Branch does but is not related to it beyond RSeIDed, so chains can pass
  // from one family to another.
  RSE_CLASS(Foliage)
 public:
  Foliage() = default;
  explicit Foliage(const RSeStream* stream) : RSeIDed(stream) {}

  std::vector<RSeRef<RSeIDed>> below;
};

RSE_REGISTER_FIELDS(Foliage, RSeIDed, RSeField(&Self::below).Followed())

namespace {

// So many objects, each of which lists the next so often; the last lists `end`.
template <class T>
T* Chain(RSeSegment* segment, std::uint32_t levels, std::size_t times, RSeIDed* end = nullptr) {
  // Builds from the bottom up and returns the top. With the top of a chain as `end`, the numbers
  // multiply: three levels that list a hundred each bring `end` in at 100 * 100 * 100 places. With
  // no levels, `end` itself comes back.
  for (; levels > 0; --levels) {
    auto* above = RSe::New<T>(segment);
    above->below.assign(times, end);
    end = above;
  }
  return static_cast<T*>(end);
}

// The message, or nothing when all went well.
template <class F>
std::string RefusalOf(F f) {
  // Catches refusals alone; another kind of exception passes through and fails the test.
  try {
    f();
    return "";
  } catch (const RSeRefusal& refusal) {
    return refusal.what();
  }
}

TEST(Limits, AreTheSameForSavingAndLoading) {
  constexpr std::uint32_t c_deepest = RSeLinks::c_deepest;
  const char* circle = "Branch contains itself";
  const char* deep = "Branch has too many levels below it";
  const char* large = "Branch shows too many objects";
  const char* range = "Branch holds a number that is out of range";
  // A null flaw means that both saving and loading must succeed; otherwise both must give the same
  // reason. Forty objects that each list the next twice are few to store, but the last of them
  // occurs in 2^39 places, so what counts is the occurrences and not the objects.
  const struct {
    const char* what;
    void (*make)(RSeSegment* segment, Branch& top);
    const char* flaw;
  } cases[] = {
      {"looking up", [](RSeSegment*, Branch& top) { top.above = &top; }, nullptr},
      {"below itself", [](RSeSegment*, Branch& top) { top.below = {&top}; }, circle},
      {"a ring", [](RSeSegment* s, Branch& top) { top.below = {Chain<Branch>(s, 5, 1, &top)}; }, circle},
      {"as deep as may be", [](RSeSegment* s, Branch&) { Chain<Branch>(s, c_deepest, 1); }, nullptr},
      {"one deeper", [](RSeSegment* s, Branch&) { Chain<Branch>(s, c_deepest + 1, 1); }, deep},
      {"forty times twice", [](RSeSegment* s, Branch&) { Chain<Branch>(s, 40, 2); }, large},
      {"a million occurrences of five objects, a hundred levels down",
       [](RSeSegment* s, Branch&) { Chain<Branch>(s, 100, 1, Chain<Branch>(s, 2, 1000, Chain<Branch>(s, 5, 1))); },
       nullptr},
      {"a million that share a million of another family",
       [](RSeSegment* s, Branch&) { Chain<Branch>(s, 3, 100, Chain<Branch>(s, 1, 1, Chain<Foliage>(s, 4, 100))); },
       large},
      {"a million that share ten thousand of another family, which are all stored",
       [](RSeSegment* s, Branch&) {
         // Ten thousand separate objects, whereas the chains of Foliage reach their million places
         // with four.
         auto* list = RSe::New<Foliage>(s);
         while (list->below.size() < 10'000) list->below.push_back(RSe::New<Foliage>(s));
         Chain<Branch>(s, 3, 100, Chain<Branch>(s, 1, 1, list));
       },
       nullptr},
      {"one that lists a million of another family a hundred times",
       [](RSeSegment* s, Branch&) { Chain<Branch>(s, 1, 100, Chain<Foliage>(s, 4, 100)); }, large},
      {"the ends of the ranges",
       [](RSeSegment*, Branch& top) {
         // The upper end of the seasons and both ends of the buds; Spring, the lower one, is what
         // a new branch has.
         top.season = Branch::Autumn, top.buds = {0, 9};
       },
       nullptr},
      {"no such enumerator", [](RSeSegment*, Branch& top) { top.season = {}; }, range},
      {"no number", [](RSeSegment*, Branch& top) { top.length = NAN; }, range},
      {"infinity", [](RSeSegment*, Branch& top) { top.length = -INFINITY; }, range},
      {"one element too large",
       [](RSeSegment*, Branch& top) {
         // The bad number stands between good ones, so checking just the first or last would miss
         // it.
         top.buds = {1, 10, 2};
       },
       range},
  };
  for (const auto& [what, make, flaw] : cases) {
    SCOPED_TRACE(what);
    RSeDatabase saved, loaded;
    RSeSegment* segment = saved.CreateSegment(u"Tree");
    // Each case gets one branch to change; those that build chains of their own leave it as it is.
    make(segment, *RSe::New<Branch>(segment));
    EXPECT_EQ(RefusalOf([&] { saved.Save(); }), flaw ? std::string("cannot be saved: ") + flaw : "");

    RSeLayout layout;
    Branch::s_postRestored = 0;
    // Writes the flawed objects without the checks that Save makes, so loading has to find the
    // flaw by itself.
    EXPECT_EQ(RefusalOf([&] { loaded.Restore(saved.SaveUnchecked(layout)); }),
              flaw ? std::string("stored data cannot be read: ") + flaw : "");
    // No PostRestore may run before the whole document has been accepted.
    EXPECT_EQ(Branch::s_postRestored == 0, flaw != nullptr);
    EXPECT_EQ(loaded.Segments().empty(), flaw != nullptr);
  }
}

TEST(Limits, ADocumentIsOnlyLoadedIntoAnEmptyDatabase) {
  RSeDatabase saved, used;
  RSe::New<Branch>(saved.CreateSegment(u"Tree"));
  const RSeSegment* segment = used.CreateSegment(u"Tree");
  // Both databases have a segment of the same name, and the one in use must neither be replaced
  // nor filled.
  EXPECT_EQ(RefusalOf([&] { used.Restore(saved.Save()); }), "stored data cannot be read: it needs an empty database");
  EXPECT_EQ(used.Segments().size(), 1u);
  EXPECT_EQ(used.FindSegment(u"Tree"), segment);
}

TEST(Limits, LeaveNothingOfObjectsThatHoldOrDeleteEachOther) {
  RSeDatabase saved;
  RSeSegment* segment = saved.CreateSegment(u"Tree");
  RSeLayout layout;
  const auto expectRefused = [&] {
    // The paints of the saved document are alive all the time, so the count is compared with
    // itself and not with zero.
    const std::int32_t paints = Paint::s_alive;
    EXPECT_THROW(saved.Save(), RSeRefusal);
    EXPECT_THROW(RSeDatabase().Restore(saved.SaveUnchecked(layout)), RSeRefusal);
    EXPECT_EQ(Paint::s_alive, paints);
  };

  const SmartPtr<Paint> paint = RSe::New<Paint>(segment);
  paint->undercoat = RSe::New<Paint>(segment);
  // The two paints now hold each other, and counting references alone would never free them.
  paint->undercoat->undercoat = paint;
  expectRefused();
  // Opens the ring again, or these paints would outlive the test and upset the counters that
  // others check.
  paint->undercoat->undercoat = nullptr;

  auto* branch = RSe::New<Branch>(segment);
  branch->graft.Reset(RSe::New<Branch>(segment));
  // Each branch now owns the other, so deleting one would come back to itself.
  branch->graft->graft.Reset(branch);
  expectRefused();
  // Opens the ring before the database ends, so the branches are not deleted twice.
  branch->graft->graft.Exchange({});
}

// A plain pointer does not notice that another owner has ended the object. In either order of loading.
TEST(Limits, AllowNobodyElseToEndWhatAPointerOwns) {
  for (const bool ownsByReference : {false, true})
    for (const bool isFrameFirst : {false, true}) {
      RSeDatabase saved, loaded;
      RSeSegment* segment = saved.CreateSegment(u"Parts");
      Frame* frame = isFrameFirst ? RSe::New<Frame>(segment) : nullptr;
      auto* shape = RSe::New<Shape>(segment);
      // Creates the frame after the shape in half of the cases, which turns the order of loading
      // round.
      if (!frame) frame = RSe::New<Frame>(segment);
      shape->label.reset(RSe::New<Label>(segment));
      if (ownsByReference) frame->title.Reset(shape->label.get());
      else frame->notes = {shape->label.get()};
      const RSeBytes bytes = saved.Save();
      // Leaves the shape as sole owner of the label before the saved document ends.
      frame->title.Exchange({});
      EXPECT_THROW(loaded.Restore(bytes), UTxException) << ownsByReference << isFrameFirst;
    }
}

TEST(Limits, EndASaveForItsObserversToo) {
  struct Observer : RSeObjectObserver {
    // Adds one when an event begins and takes it off when it ends, so zero means that each
    // beginning had its end.
    bool OnEvent(const RSeEvent* event) override { return underWay += event->IsPre() ? 1 : -1; }
    std::int32_t underWay = 0;
  } observer;
  RSeDatabase saved, loaded;
  // The two bits ask for both the beginning and the end of the event.
  RSeNotifier::NotifyOnEventTo(&saved, 3, &observer);
  RSeSegment* segment = saved.CreateSegment(u"Tree");
  auto* branch = RSe::New<Branch>(segment);
  segment->AddRoot(branch);
  branch->length = NAN;
  EXPECT_THROW(saved.Save(), RSeRefusal);
  EXPECT_EQ(observer.underWay, 0);

  branch->length = 1;
  loaded.Restore(saved.Save());
  // The refused save had already counted, and the stored number includes the save that wrote it.
  EXPECT_EQ(RSeRef<Branch>(loaded.Segments()[0]->Root(1))->saves, 2);
}

// One object of the last of so many unknown classes, each derived from the one before.
RSeBytes WithUnknownClasses(std::uint32_t count) {
  RSeMetaContext context;
  RSeStream stream(context);
  // Writes the values from left to right. Their types decide how many bytes each takes, so the
  // suffixes and casts below are part of the format.
  const auto write = [&](const auto&... values) { (stream.Write(values), ...); };
  write(0x44655352u, 1u, std::uint64_t{36});
  write(1u, count, 0u, std::uint64_t{0});
  write(1u, 1u, WString(u"Tree"), 0u, count);
  // Codes start at 1 and the last value names the class derived from: the first gets 0 for none,
  // the thirtieth gets 29.
  for (std::uint32_t code = 1; code <= count; ++code)
    write(Format(u"Stranger%u", code), UTxGUID{code, 1, 2, {}}, std::uint16_t{0}, code - 1);
  write(1u);
  return stream.TakeBytes();
}

TEST(Limits, OfUnknownClasses) {
  const RSeRestoreResult result = RSeDatabase().Restore(WithUnknownClasses(30));
  EXPECT_FALSE(result.IsError());
  // Names the class of the skipped object, not the 29 it is derived from.
  EXPECT_EQ(result.skippedClasses, std::vector<WString>{u"Stranger30"});
  // A line of a thousand classes is too long and refused, rather than skipped like the shorter
  // one.
  EXPECT_THROW(RSeDatabase().Restore(WithUnknownClasses(1000)), UTxException);
}

}  // namespace
