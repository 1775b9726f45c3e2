// A large assembly from its cache, beside the same from its models. Both are read from files.
#include "app/cached/CachedAssembly.h"
#include "app/cached/CachedWorkspace.h"
#include "app/model/MachineParts.h"
#include "bench/AssemblyScene.h"
#include "bench/Measure.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/platform/Files.h"

#include <filesystem>

namespace {

// Each part occurs ten times in the large assembly, whose 10,000 places fill a square grid of 100
// by 100.
constexpr int c_parts = 1'000, c_occurrences = 10'000, c_side = 100;
constexpr const char16_t *c_large = u"large.assembly", *c_small = u"small.assembly";      // all and a quarter
constexpr const char16_t *c_longRow = u"long.assembly", *c_shortRow = u"short.assembly";  // the same in one pattern

// Numbers past the last part start again, so occurrence 1,234 shows 234.part.
WString PartName(int number) { return Format(u"%d.part", number % c_parts); }

// Turned about its own axis first, then moved: occurrence 250 goes to column 50 of row 2, at (60,
// 2.4, 0), after a turn of 25 radians.
OlGeMatrix3d PlaceOf(int i) {
  return OlGeMatrix3d::translation({InstanceGrid::c_pitch * (i % c_side), InstanceGrid::c_pitch * (i / c_side), 0}) *
         OlGeMatrix3d::rotation(0.1 * i, OlGeVector3d::kZAxis);
}

// Flanges, no two alike. Made once, since that takes longest.
struct Files {
  static const Files& Get() {
    static const Files files;
    return files;
  }

  // The parts are made before the assemblies that name them, and SaveAll comes last, so that it
  // finds them all.
  Files() {
    GetTempPath(folder);
    folder += u"cached";
    CachedWorkspace workspace(folder);
    for (int i = 0; i < c_parts; ++i) {
      Document& part = workspace.New(PartName(i));
      // The length tells the flanges apart, from 0.3 to 0.5997, while the bolt counts go round
      // from 3 to 6.
      const Flange flange{.diameter = 1,
                          .thickness = 0.1,
                          .bore = 0.2,
                          .hub = 0.4,
                          .length = 0.3 + 0.0003 * i,
                          .chamfer = 0.02,
                          .boltCount = 3 + i % 4,
                          .boltCircle = 0.74,
                          .boltHole = 0.1};
      Part(part).Add(MakeBody(part.Partition(), flange));
    }
    // Both sizes use all 1,000 parts, so they differ in their occurrences alone, which CacheSize
    // relies on.
    for (const auto& [name, count] : {std::pair(c_large, c_occurrences), {c_small, c_occurrences / 4}}) {
      Assembly grid = workspace.NewAssembly(name);
      for (int i = 0; i < count; ++i) grid.Place(PartName(i), PlaceOf(i));
    }
    for (const auto& [name, count] : {std::pair(c_longRow, c_occurrences), {c_shortRow, c_occurrences / 4}})
      workspace.NewAssembly(name).Repeat(PartName(0), {},
                                         {Repetition::Row(static_cast<std::uint32_t>(count), {0.01, 0.01, 0})});
    workspace.SaveAll();
  }

  double CacheBytes(const WString& name) const {
    return static_cast<double>(std::filesystem::file_size(ToUtf8(CachedWorkspace(folder).CachePathOf(name))));
  }

  WString folder;
};

// Opened, and drawn once with all in view. Live bodies show the stored level that suits that; none is faceted.
struct Live {
  // Members are initialised in the order of their declaration, so the workspace is there when the
  // view asks it for the assembly. If that can't be opened, value() throws.
  explicit Live(const WString& name = c_large) : view(&workspace.OpenAssembly(name).value().Node(), c_side) {
    view.Context().SetModelTolerance(0);
    view.Frame();
  }

  Workspace workspace{Files::Get().folder};
  GridView view;
};

struct Cached {
  explicit Cached(const WString& name = c_large) : assembly(workspace.OpenLightWeight(name)) {
    // Stops if the cache was not used, since the models would then be compared with themselves.
    if (!assembly->IsFromCache()) throw std::runtime_error("no cache");
    assembly->ShowIn(view.Walk(), view.Context());
    view.Context().SetModelTolerance(0);
    view.Frame();
  }

  CachedWorkspace workspace{Files::Get().folder};
  std::unique_ptr<CachedAssembly> assembly;
  // Declared last of the three, as it takes its root from the assembly, which the workspace has
  // opened.
  GridView view{&assembly->Root(), c_side};
};

template <class Session>
double SecondsToOpen(const WString& name) {
  // Makes the files before the clock starts, if this is their first use.
  Files::Get();
  // Outside of the timed part, so that closing the session is not counted.
  std::optional<Session> session;
  return Seconds([&] { session.emplace(name); });
}

void OpenCached(benchmark::State& state) {
  CompareSeconds(
      state, 0.5, "from the models", [] { return SecondsToOpen<Cached>(c_large); },
      [] { return SecondsToOpen<Live>(c_large); });
}
LINE("10,000 occurrences of 1,000 parts from a cache: opening and the first frame", OpenCached);

template <class Work>
void CompareViews(benchmark::State& state, Work work) {
  // Both sessions stay open through the whole comparison, so the times hold no opening.
  Cached cached;
  Live live;
  const auto often = [&](GridView& view) {
    for (int i = 0; i < 10; ++i) work(view);
  };
  Compare(
      state, 1.5, "from the models", [&] { often(cached.view); }, [&] { often(live.view); });
}

void CachedStill(benchmark::State& state) {
  CompareViews(state, [](GridView& view) { view.Frame(); });
}
LINE("- ten still frames", CachedStill);

void CachedTurned(benchmark::State& state) {
  CompareViews(state, [](GridView& view) {
    view.Turn();
    view.Frame();
  });
}
LINE("- ten turned frames", CachedTurned);

void CachedPick(benchmark::State& state) {
  CompareViews(state, [&](GridView& view) {
    // A point 0.15 from the middle lies between the bore, 0.1 in radius, and the rim of the hub at
    // 0.2, so it is on the flange whatever its turn. Steps of 97 end at 9603, still within the
    // 10,000, and ten rounds make the thousand picks.
    for (int i = 0; i < 100; ++i)
      if (!view.Pick(PlaceOf(i * 97) * OlGePoint3d(0.15, 0, 0))) state.SkipWithError("a pick has missed");
  });
}
LINE("- a thousand picks", CachedPick);

template <class Session>
double BytesOf() {
  Files::Get();
  // Read after the files are made, so that making them adds nothing. The session is still open
  // when the difference is taken and closes on return, so the two kinds are never measured with
  // the other one open.
  const std::size_t before = BytesInUse();
  const Session session;
  return static_cast<double>(BytesInUse() - before);
}

void CachedMemory(benchmark::State& state) {
  double ratio = 0;
  for (auto _ : state) state.SetIterationTime(Seconds([&] { ratio = BytesOf<Cached>() / BytesOf<Live>(); }));
  Report(state, ratio, "x live", 1.5);
}
LINE("- memory", CachedMemory);

void CacheSize(benchmark::State& state) {
  const Files& files = Files::Get();
  for (auto _ : state) state.SetIterationTime(1);
  // What both files hold alike, such as the parts, cancels out, and the rest is shared among the
  // 7,500 further occurrences.
  Report(state, (files.CacheBytes(c_large) - files.CacheBytes(c_small)) / (0.75 * c_occurrences), "bytes", 500);
}
LINE("- what an occurrence adds to the file", CacheSize);

void CompareOpening(benchmark::State& state, const WString& large, const WString& small) {
  CompareSeconds(
      state, 5, "a quarter of them", [&] { return SecondsToOpen<Cached>(large); },
      [&] { return SecondsToOpen<Cached>(small); });
}

void OpenMore(benchmark::State& state) { CompareOpening(state, c_large, c_small); }
LINE("- opening and the first frame", OpenMore);

void OpenLongerPattern(benchmark::State& state) { CompareOpening(state, c_longRow, c_shortRow); }
LINE("- the same for 10,000 in one pattern", OpenLongerPattern);

// One instance is suppressed or comes back, so the library compares all of them with the model.
void CompareRefresh(benchmark::State& state, const WString& large, const WString& small) {
  Cached all(large), quarter(small);
  // Flips the state of the first instance, so that each run is a real change, and draws a frame so
  // that the view takes it up.
  const auto refresh = [](Cached& session) {
    Assembly assembly = session.assembly->Edit();
    const InstanceModel& first = *assembly.Model().Instances().front();
    assembly.SetSuppressed(first.Id(), !first.IsSuppressed());
    session.view.Frame();
  };
  Compare(
      state, 5, "a quarter of them", [&] { refresh(all); }, [&] { refresh(quarter); });
}

void RefreshMore(benchmark::State& state) { CompareRefresh(state, c_large, c_small); }
LINE("- a refresh after a change of structure", RefreshMore);

void RefreshLongerPattern(benchmark::State& state) { CompareRefresh(state, c_longRow, c_shortRow); }
LINE("- the same in one pattern", RefreshLongerPattern);

}  // namespace
