// A document with everything that can stand in one comes back as it was. Damaged, it is refused, or what is left of it
// can be used.

#include "app/model/Decal.h"
#include "app/model/Features.h"
#include "app/model/Review.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "bodydl/solid/TGxBodyDLNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/NMxThreadUtil.h"
#include "host/runtime/RSeMigration.h"
#include "tests/support/OldPart.h"
#include "tests/support/Settings.h"

#include <gtest/gtest.h>

#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <limits>
#include <map>
#include <random>

namespace {

// Builds sample documents in memory, saves them to bytes and loads those bytes again, whole or
// changed by Vandal. A whole document is compared with its reloaded copy by a census of saved
// objects and by a drawn picture. A changed one goes through LoadAndUse, where a UTxException
// while loading counts as a refusal; whatever loads is drawn, picked at, activated, saved and
// loaded once more. Vandal first reads the layout of the whole sample, so that many of its changes
// land on object numbers, versions and reals, and it works from a seed, so that a failure can be
// repeated.
template <class F>
void ForEachObject(RSeDatabase& database, F f) {
  for (const auto& segment : database.Segments()) {
    // The segment keeps the place of the walk, so f must not start another walk over the same
    // segment.
    segment->StartWalk();
    while (const RSePlacement* placement = segment->NextPlacement()) f(placement->Object());
  }
}

// One object of every class, as it is made for loading.
void AddEveryClass(Document& document) {
  auto* group = RSe::New<TGxGroupNode>(document.Graphics());
  document.SceneRoot()->AddChild(group);
  const SmartPtr<TGxAttributeStack> attributes = RSe::New<TGxAttributeStack>(group);
  group->SetAttributeStack(attributes);
  for (RSeMetaType* type : RSeMetaType::All()) {
    if (!type->IsPersistent() || !type->IsObject() || type->IsRoot() || type->Flags() & RSeMetaType::Abstract) continue;
    auto* object = static_cast<RSeVMeta*>(type->Construct(document.Graphics()));
    // Nodes go into the scene and attributes onto the group's stack, where drawing can meet them.
    // An object that is neither just stays in the segment.
    if (auto* node = RSe::Cast<TGxSceneNode>(object)) group->AddChild(node);
    else if (auto* attribute = RSe::Cast<TGxAttribute>(object)) attributes->Push(attribute);
  }
}

void AddAnalyses(Document& document) {
  RSeSegment* segment = document.Graphics();
  const RSeRef<TGxCurvatureAnalysisStyle> curvature = RSe::New<TGxCurvatureAnalysisStyle>(segment, u"curvature");
  curvature->SetMinMaxCurvatures(-2, 5);
  RSe::New<TGxCurvatureCombAnalysisStyle>(segment, u"comb");
  RSe::New<TGxDraftAnalysisStyle>(segment, u"draft", FWxStyle::FWxStyleEditFlag{}, nullptr);
  RSe::New<TGxZebraAnalysisStyle>(segment, u"zebra", FWxStyle::FWxStyleEditFlag{}, TGxZebraAnalysisStyle::BarsX);
  // The setup refers to the curvature style made above, so the document also holds a reference
  // from one analysis object to another.
  RSe::New<TGxAnalysisSetup>(segment, u"setup", FWxStyle::FWxStyleEditFlag{}, 4)->SetStyle(curvature);
}

// A reviewed part with several bodies, threads, a picture on a face, and analyses.
RSeBytes ReviewedPart(int feet) {
  Document document;
  MakeReview(document);
  Part part(document);
  // The feet stand in a row 0.6 apart. With 20 of them the last is moved by 0.6 * 19 = 11.4, still
  // within the plate's length of 12.
  for (int i = 0; i < feet; ++i)
    part.Add(mix::make_box(document.Partition(), {0.4, 0.4, 1}, OlGeMatrix3d::translation({0.6 * i, 0, -1})));
  PMxBodyNode& plate = part.Add(mix::make_box(document.Partition(), {12, 8, 1.6}));
  part.SetHole(plate, 1.2);
  PushAttr<Decal>(plate, mix::get_all_faces(plate.GetModelerBody())[1], DrawSign(document.Graphics()),
                  Placed({9.2, 2, 1.6}, OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, 2.4), false);
  const MIxBODY shaft = mix::make_cone(document.Partition(), 1, 1, 3.4, OlGeMatrix3d::translation({2, 2, 1.6}));
  NMxThreadUtil::SetThreads(mix::get_all_faces(shaft).front(), {{0.35, 1, {0, 0, 2.4}, {0, 0, 1}, {}, {}, true, true}});
  part.Add(shaft, {0.9, 0.6, 0.3, 1});
  part.Add(mix::make_torus(document.Partition(), 1.4, 0.5, OlGeMatrix3d::translation({9.6, 5.6, 1.6})));
  // The shaft is now used twice, by a body of the part and by this node, so two holders of one
  // body are stored.
  document.SceneRoot()->AddChild(RSe::New<TGxBodyDLNode>(document.Graphics(), shaft));
  AddAnalyses(document);
  return part.Save();
}

RSeBytes WithSegmentsForLevels() {
  // The switch is static and outlives this function. It has to be on before the part is built and
  // stay on until it is saved, then go off so that later samples are built without it.
  TGxDebugPreferences::s_useMultiSeg = true;
  ShownPart shown;
  RSeBytes bytes = shown.part.Save();
  TGxDebugPreferences::s_useMultiSeg = false;
  return bytes;
}

RSeBytes WithEveryClass() {
  Document document;
  AddEveryClass(document);
  return document.Save();
}

// Parts as older versions stored them, which find their bodies and outlines while they load.
RSeBytes OldParts(std::uint16_t partVersion, std::uint16_t bodyVersion) {
  OldDocument old;
  old.AddPart(mix::make_cone(old.document.Partition(), 1, 0.5, 2));
  // Of the samples below, those with body versions 0 and 4 take this step; those with 5 and 7 skip
  // it.
  if (bodyVersion < 5) old.StorePlaces();
  old.StoreBody(bodyVersion);
  old.StorePart(partVersion);
  return old.document.Save();
}

// Changes a document where it hurts. The same seed always does the same damage.
class Vandal {
 public:
  explicit Vandal(std::span<const std::uint8_t> whole) : m_whole(whole) {
    // A head that tells where the tables begin; then each object's number, class, segment, size and data.
    constexpr std::size_t c_head = 16, c_objectHead = 20;
    m_tables = At<std::uint64_t>(c_head - 8);
    // The size is the last 8 bytes of the 20-byte object head and counts only the data. An object
    // at 16 with 100 bytes of data puts the next one at 16 + 20 + 100 = 136.
    for (std::size_t i = c_head; i < m_tables; i += c_objectHead + At<std::uint64_t>(i + c_objectHead - 8)) {
      m_objects.push_back(i);
      m_classes[At<std::uint32_t>(i)] = At<std::uint32_t>(i + 4);
      m_kin[At<std::uint32_t>(i + 4)].push_back(At<std::uint32_t>(i));
    }
  }

  RSeBytes Damage(std::uint32_t seed) {
    m_random.seed(seed);
    // One time in sixteen the document is cut off at some place instead, and nothing else is
    // changed.
    if (Any(16) == 0) return RSeBytes(m_whole.first(AnyPlace()));
    RSeBytes bytes(m_whole);
    // One or two changes, which may hit the same place. Of ten draws, four go to references, two
    // to numbers and one to each of the other kinds.
    for (std::size_t times = 1 + Any(2); times > 0; --times) switch (Any(10)) {
        case 0:
          bytes[AnyPlace()] = static_cast<std::uint8_t>(Any(256));
          break;
        case 1:
          bytes[AnyPlace()] ^= 1 << Any(8);
          break;
        case 2:
          ChangeVersion(bytes);
          break;
        case 3:
          ChangeReal(bytes);
          break;
        case 4:
        case 5:
          ChangeNumber(bytes);
          break;
        default:
          ChangeReference(bytes);
      }
    return bytes;
  }

 private:
  template <class T>
  T At(std::size_t place) const {
    T value;
    std::memcpy(&value, &m_whole[place], sizeof(value));
    return value;
  }
  // The upper end is included, hence the - 1. A bound of 0 would wrap around to the largest
  // number, so callers must pass at least 1; this is why a sample needs at least one object.
  std::size_t Any(std::size_t below) { return std::uniform_int_distribution<std::size_t>(0, below - 1)(m_random); }

  // Mostly near the beginning of an object, since triangles and pictures make up most of the data.
  std::size_t AnyPlace() {
    constexpr std::size_t c_near = 200;
    switch (Any(8)) {
      case 0:
        return Any(m_whole.size());
      case 1:
        return m_tables + Any(m_whole.size() - m_tables);
      default:
        // The last object may be shorter than 200 bytes, so the place is held to the last byte of
        // the document.
        return std::min(m_objects[Any(m_objects.size())] + Any(c_near), m_whole.size() - 1);
    }
  }

  // Counts, indices, sizes and the codes of classes are small numbers.
  std::uint8_t* AnyNumber(RSeBytes& bytes) {
    // Looks for four bytes, at any alignment, whose upper two are zero and whose lower two are not
    // both zero: a little-endian number from 1 to 65535. When none follows, the beginning of the
    // document is taken.
    for (std::size_t i = AnyPlace(); i + 4 < bytes.size(); ++i)
      if ((bytes[i] || bytes[i + 1]) && !bytes[i + 2] && !bytes[i + 3]) return &bytes[i];
    return bytes.data();
  }
  void ChangeNumber(RSeBytes& bytes) {
    constexpr std::uint32_t c_extremes[] = {0, 1, 0x10000, 0x1000000, 0x10000000, 0x7fffffff, 0x80000000, 0xffffffff};
    std::uint8_t* place = AnyNumber(bytes);
    std::uint32_t number;
    // The place need not be aligned for a 32-bit number, so it is copied out and back rather than
    // accessed through a pointer.
    std::memcpy(&number, place, sizeof(number));
    switch (Any(4)) {
      case 0:
        ++number;
        break;
      case 1:
        --number;
        break;
      case 2:
        number = c_extremes[Any(std::size(c_extremes))];
        break;
      default:
        std::memcpy(&number, AnyNumber(bytes), sizeof(number));
    }
    std::memcpy(place, &number, sizeof(number));
  }

  // To another object of the same class.
  void ChangeReference(RSeBytes& bytes) {
    for (int tries = 0; tries < 100; ++tries) {
      std::uint8_t* place = AnyNumber(bytes);
      std::uint32_t number;
      std::memcpy(&number, place, sizeof(number));
      const auto found = m_classes.find(number);
      // A small number may be no object's number, or belong to the only object of its class. Then
      // another place is tried; after 100 misses the bytes stay as they are.
      if (found == m_classes.end() || m_kin[found->second].size() < 2) continue;
      const std::vector<std::uint32_t>& kin = m_kin[found->second];
      // The draw can return the number that was there already, so this change may have no effect.
      number = kin[Any(kin.size())];
      std::memcpy(place, &number, sizeof(number));
      return;
    }
  }

  // The version of a class follows its identifier. Other code then reads its data.
  void ChangeVersion(RSeBytes& bytes) {
    const std::vector<RSeMetaType*>& types = RSeMetaType::All();
    // The class is drawn from all that are registered, not just those in the document. If its
    // identifier is not found in the tables, nothing changes.
    const UTxGUID& wanted = types[Any(types.size())]->Class();
    const auto* raw = reinterpret_cast<const std::uint8_t*>(&wanted);
    std::uint8_t* end = bytes.data() + bytes.size();
    std::uint8_t* found = std::search(&bytes[m_tables], end, raw, raw + sizeof(wanted));
    if (found != end) found[sizeof(wanted)] = static_cast<std::uint8_t>(Any(9));
  }

  // Numbers around 1 have such a last byte, in single precision as in double.
  void ChangeReal(RSeBytes& bytes) {
    using Real = std::numeric_limits<double>;
    constexpr double c_extremes[] = {0, -1, 1e-30, 1e9, -1e30, 1e300, Real::infinity(), Real::quiet_NaN()};
    // end is one past the last byte of the number. Starting eight bytes on leaves room to write a
    // double backwards from it. The mask drops the sign: 1.0 ends in 0x3f, 2.0 in 0x40 and -1.0 in
    // 0xbf, which all match.
    std::size_t end = AnyPlace() + sizeof(double);
    while (end < bytes.size() && (bytes[end - 1] & 0x7f) != 0x3f && (bytes[end - 1] & 0x7f) != 0x40) ++end;
    if (end >= bytes.size()) return;
    const double value = c_extremes[Any(std::size(c_extremes))];
    // A double beyond the range of float must not be cast, so 1e300 becomes infinity. The
    // comparison is also false for NaN, so in single precision that turns into infinity too.
    const float single = std::abs(value) < 1e38 ? static_cast<float>(value) : std::numeric_limits<float>::infinity();
    if (Any(2)) std::memcpy(&bytes[end - sizeof(value)], &value, sizeof(value));
    else std::memcpy(&bytes[end - sizeof(single)], &single, sizeof(single));
  }

  // Only a view: the bytes given to the constructor must outlive the Vandal. Damage works on a
  // copy, so each seed starts from the whole document.
  std::span<const std::uint8_t> m_whole;
  std::size_t m_tables = 0;
  std::vector<std::size_t> m_objects;
  std::map<std::uint32_t, std::uint32_t> m_classes;           // by the object's number
  std::map<std::uint32_t, std::vector<std::uint32_t>> m_kin;  // the numbers of each class
  std::mt19937 m_random;
};

template <class T>
std::vector<RSeRef<T>> All(Document& document) {
  // The references are gathered before the caller acts on them, so Use can add attributes and draw
  // without disturbing a walk.
  std::vector<RSeRef<T>> all;
  ForEachObject(document.Database(), [&](RSeVMeta* object) {
    if (T* found = RSe::Cast<T>(object)) all.push_back(found);
  });
  return all;
}

// What a user does first: look, with each analysis there is, point at something, begin to edit, and save.
void Use(Document& document) {
  Canvas canvas(1, 1, 96, 72);
  CanvasView view(canvas, 0, document.SceneRoot());
  view.From({0.7, -1.5, 1.2}).Draw();
  for (const RSeRef<TGxAnalysisStyle>& style : All<TGxAnalysisStyle>(document)) {
    const auto analysis = PushAttr<TGxAnalysisStyleAttribute>(*document.SceneRoot().GetTarget(), style, nullptr,
                                                              TGxAnalysisSetup::Faces());
    document.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
    view.Draw();
    // Taken off again so that the next style is drawn without this one.
    document.SceneRoot()->GetAttributeStack()->Remove(analysis.get());
  }
  PickAt(view, {0.5, 0.5});
  for (const RSeRef<KWxComponentNode>& component : All<KWxComponentNode>(document)) component->Activate();
  view.Draw();
  // What was saved after use must load too. An exception here is not caught by LoadAndUse and
  // fails the test.
  Document again(document.Save());
}

std::map<WString, int> Census(RSeDatabase& database) {
  std::map<WString, int> census;
  ForEachObject(database, [&](RSeVMeta* object) {
    // Objects with another kind of storage are left out, since the census is compared across
    // saving and loading.
    if (object->Placement()->storage == RSe::Saved) ++census[object->GetMeta()->Name()];
  });
  return census;
}

int SizeOf(const std::map<WString, int>& census) {
  int size = 0;
  for (const auto& [name, count] : census) size += count;
  return size;
}

std::vector<std::uint32_t> PictureOf(Document& document) {
  Canvas canvas(1, 1, 240, 180);
  CanvasView(canvas, 0, document.SceneRoot()).From({0.7, -1.5, 1.2}).Draw();
  return canvas.Target().Picture().colors;
}

// Whether it loaded.
bool LoadAndUse(std::span<const std::uint8_t> stored) {
  std::unique_ptr<Document> document;
  try {
    document = std::make_unique<Document>(stored);
  } catch (const UTxException&) {
    return false;
  }
  // Outside the try block on purpose: once a document has loaded, an exception during use is no
  // longer a refusal.
  Use(*document);
  return true;
}

struct Specimen {
  const char* name;
  RSeBytes (*make)();
};
constexpr Specimen c_samples[] = {
    {"reviewed part", [] { return ReviewedPart(1); }},          {"every class", WithEveryClass},
    {"levels in segments of their own", WithSegmentsForLevels}, {"parts of version 0", [] { return OldParts(0, 0); }},
    {"parts of version 3", [] { return OldParts(3, 4); }},      {"parts of version 4", [] { return OldParts(4, 5); }},
    {"parts of version 5", [] { return OldParts(5, 7); }},
};

// Counts the segments in which it has something to do, and the objects.
struct CountingMigrator : RSeSegmentMigrator {
  using RSeSegmentMigrator::RSeSegmentMigrator;
  std::vector<int> objects;  // of each run
  void Migrate(RSeSegmentMigrationContext* context) override {
    objects.push_back(static_cast<RSeSegmentMigrationContextRSeRef*>(context)->Objects());
  }
};

class WholeDocumentTest : public SettingsTest {};

TEST_F(WholeDocumentTest, ComesBackAsItWas) {
  Document loaded(ReviewedPart(20));
  const auto census = Census(loaded.Database());
  // Guards against two nearly empty documents being found equal.
  EXPECT_GT(SizeOf(census), 1000);
  Document again(loaded.Save());
  EXPECT_EQ(Census(again.Database()), census);
  EXPECT_EQ(PictureOf(again), PictureOf(loaded));
}

TEST_F(WholeDocumentTest, OfAnOlderVersionIsMigratedOnce) {
  constexpr int c_parts = 20;
  CountingMigrator bodies(u"CountsParts");
  RSe::TieMigrator(u"PMxPartNode", 3, bodies.Name());
  OldDocument old;
  // The loop adds 19 parts; the 20 expected below include one that the old document has from the
  // start.
  for (int i = 1; i < c_parts; ++i)
    old.AddPart(mix::make_box(old.document.Partition(), {1, 1, 1}, OlGeMatrix3d::translation({2.0 * i, 0, 0})));
  old.StorePart(2);
  Document loaded(old.document.Save());
  // One entry of 20: a single run that saw all the parts together, not 20 runs with one each.
  EXPECT_EQ(bodies.objects, std::vector{c_parts});
  const auto census = Census(loaded.Database());
  EXPECT_GT(SizeOf(census), 1000);

  Document again(loaded.Save());
  EXPECT_EQ(bodies.objects.size(), 1u) << "today's version needs no migration";
  EXPECT_EQ(Census(again.Database()), census);
  EXPECT_EQ(PictureOf(again), PictureOf(loaded));
}

long PeakMegabytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives kilobytes here. The value is a peak and never falls, so the test can only compare
  // it with an earlier one.
  return usage.ru_maxrss / 1024;
}

TEST_F(WholeDocumentTest, IsRefusedOrCanBeUsedWhenItIsDamaged) {
  using Clock = std::chrono::steady_clock;
  constexpr std::uint32_t c_times = 30;  // each
  const long before = PeakMegabytes();
  for (const auto& [name, make] : c_samples) {
    const RSeBytes whole = make();
    ASSERT_TRUE(LoadAndUse(whole)) << name;
    Vandal vandal(whole);
    for (std::uint32_t seed = 0; seed < c_times; ++seed) {
      SCOPED_TRACE(std::string(name) + ", damage " + std::to_string(seed));
      const Clock::time_point start = Clock::now();
      // The result is ignored because both answers are fine. The time is checked after the call
      // returns, so an endless loop is not cut short.
      LoadAndUse(vandal.Damage(seed));
      EXPECT_LT(Clock::now() - start, std::chrono::seconds(20));
    }
  }
  EXPECT_LT(PeakMegabytes() - before, 1000);
}

}  // namespace
