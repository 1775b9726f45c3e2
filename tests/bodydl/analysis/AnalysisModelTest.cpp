/*
 * Checks analysis styles, setups and draft axes as data, without drawing anything. Entities of a
 * box are marked with numbers, and setups and axes then find their faces or directions by the
 * number they hold. What a setup has found stays valid within a transaction, so tests that add
 * marks later force a new search or run an empty transaction. The last group stores one object of
 * each kind, brings it back by loading, by cloning or from older formats, and compares what
 * arrives with what was put in.
 */
#include "app/model/Document.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxClientGraphicsTexturePrimAttr.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "host/framework/model/ATxAttribManager.h"
#include "host/framework/model/SketchObjects.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeTransactions.h"
#include "tests/bodydl/analysis/StyleFlags.h"
#include "tests/support/Objects.h"
#include "tests/support/OldVersion.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>

namespace {

// A document with a box, whose entities can be marked.
struct MarkedPart {
  Document part;
  // Made in the document's partition and then asked for its faces, so the order of these members
  // matters.
  MIxBODY box = mix::make_box(part.Partition(), {3, 2, 1});
  std::vector<MIxFACE> faces = mix::get_all_faces(box);
  std::deque<FBxPathedObject> objects;  // stay where they are

  template <class Object>
  void Mark(const char* set, const char* attribute, const Object& object, std::int32_t number) {
    // The manager gets a pointer into the deque. Adding at the end of a deque leaves references to
    // its elements valid, so pointers from earlier calls still hold; a vector would move its
    // elements when it grows.
    part.SceneDoc().GetManager()->Set(&objects.emplace_back(object), set, attribute, number);
  }
  void Analyse(const MIxENTITY& entity, std::int32_t index) {
    Mark("com.velmora.tessaly.FaceAnalysisAttributes", "FaceAnalysis", entity, index);
  }
  template <class Object>
  void PullAlong(const Object& object, std::int32_t index) {
    Mark("com.velmora.tessaly.AnalysisDraftAxisAttributes", "AnalysisDraftAxis", object, index);
  }
};

// --- Setups ----------------------------------------------------------------------------------------------------------

class AnalysisSetups : public testing::Test, protected MarkedPart {
 protected:
  // The base with the document is built before this member, which needs its graphics segment. The
  // index 7 is what the marks in the tests must match.
  TGxAnalysisSetup& setup = *RSe::New<TGxAnalysisSetup>(part.Graphics(), u"setup", c_noFlag, 7);

  // With force the search runs again, even if this transaction already has a result. The list
  // starts empty each time, so its size is what this call has found.
  std::size_t Count(bool force = false) {
    TGxAnalysisSetup::Faces found;
    setup.GetFaceList(found, force);
    return found.size();
  }
};

TEST_F(AnalysisSetups, FindTheFacesThatCarryTheirIndex) {
  Analyse(faces[2], 7);
  Analyse(faces[3], 8);
  // An edge with the right number does not count, nor does the face marked 8: of these three marks
  // one remains.
  Analyse(mix::get_all_edges(box)[0], 7);
  EXPECT_EQ(Count(), 1u);

  Analyse(box, 7);
  EXPECT_EQ(Count(), 1u);  // within one transaction they are looked up once
  // The marked body brings its six faces, and the face marked by itself comes on top: 6 + 1 = 7. A
  // face reached in both ways is thus counted twice.
  EXPECT_EQ(Count(true), 7u);
  Analyse(faces[0], 7);
  // An empty transaction is enough to make the next search look again, here without force: 7 and
  // the newly marked face make 8.
  RSeTxnMgr::Begin();
  RSeTxnMgr::Commit();
  EXPECT_EQ(Count(), 8u);

  TGxAnalysisSetup::Faces marked;
  std::vector<MIxBODY> bodies;
  setup.GetFaceBody(marked, bodies);
  // Here the faces of the marked body are not spread out: two faces carry the mark themselves, and
  // the body is handed over separately.
  EXPECT_EQ(marked.size(), 2u);
  EXPECT_EQ(bodies, std::vector{box});

  setup.SetInCE(true);
  // From here on the given list counts and the marks do not, so even a forced search finds
  // nothing.
  setup.SetFaceList({});
  EXPECT_EQ(Count(true), 0u);
}

TEST_F(AnalysisSetups, ThatCannotAskLeaveTheListAlone) {
  // Made without a segment, so there is no model to search. The three entries put in beforehand
  // show that the list is neither cleared nor filled.
  TGxAnalysisSetup homeless(u"setup", c_noFlag, 7);
  TGxAnalysisSetup::Faces found(3);
  homeless.GetFaceList(found, true);
  EXPECT_EQ(found.size(), 3u);
  EXPECT_EQ(homeless.GetMaxFacetLength(), 0);  // without a style
}

TEST_F(AnalysisSetups, CompareFacesAndStyle) {
  const auto areEqual = [](TGxAnalysisSetup& a, TGxAnalysisSetup& b) { return a == b; };
  auto& other = *RSe::New<TGxAnalysisSetup>(part.Graphics(), u"other", c_noFlag, 7);
  Analyse(faces[2], 7);
  // Different names do not make setups different, as long as index, faces and style agree.
  EXPECT_TRUE(areEqual(setup, other));
  setup.SetStyle(RSe::New<TGxCurvatureAnalysisStyle>(part.Graphics(), u"a"));
  // A style on one side alone does not count as a difference; two styles that differ do, as the
  // next step shows.
  EXPECT_TRUE(areEqual(setup, other));
  other.SetStyle(RSe::New<TGxCurvatureAnalysisStyle>(part.Graphics(), u"b"));
  EXPECT_FALSE(areEqual(setup, other));
  other.SetStyle(setup.GetStyle());
  other.SetInCE(true);
  other.SetFaceList({});
  // The style is shared again, so what separates the two is the list: one marked face here, an
  // empty list there.
  EXPECT_FALSE(areEqual(setup, other));
}

TEST_F(AnalysisSetups, AreUsedByTheAttributesThatBindThem) {
  const RSeRef<TGxCurvatureAnalysisStyle> style = RSe::New<TGxCurvatureAnalysisStyle>(part.Graphics(), u"style");
  {
    // Each of the two binders adds one use to the style and one to the setup, and gives both back
    // when the block ends. These counts are separate from the references held by the test, which
    // is why they can return to 0 while the style is still held.
    const TGxAnalysisStyleAttribute attribute(style, &setup, {});
    const TGxAnalysisStylePrimAttr look(style, &setup, 100);
    EXPECT_EQ(style->GetUseCount(), 2);
    EXPECT_EQ(setup.GetUseCount(), 2);
  }
  EXPECT_EQ(style->GetUseCount(), 0);
  EXPECT_EQ(setup.GetUseCount(), 0);

  const MIxDualCurrency a(faces[0], 255), b(faces[1], 255);
  // The first two differ in their setup and in the order of their faces and are still equal;
  // leaving out a face makes a difference.
  const TGxAnalysisStyleAttribute first(style, &setup, {a, b}), second(style, nullptr, {b, a}),
      third(style, nullptr, {a});
  EXPECT_TRUE(first == second);
  EXPECT_FALSE(first == third);
}

// --- Pull directions -------------------------------------------------------------------------------------------------

class AnalysisUtil : public IFxAnalysisUtil {
 public:
  // Answers for one kind of object and leaves the reference null for any other, so the caller
  // learns from the result whether the object was a work axis.
  bool GetWorkAxis(FBxPathedObject* object, RSeRef<RDxLine3>& axis) override {
    axis = dynamic_cast<RDxLine3*>(object->RDxObj().GetTarget());
    return axis.HasTarget();
  }
  bool GetWorkPlane(FBxPathedObject* object, RSeRef<RDxPlane>& plane) override {
    plane = dynamic_cast<RDxPlane*>(object->RDxObj().GetTarget());
    return plane.HasTarget();
  }
  // Five units long, as is the plane's normal below, while the test expects directions of length
  // 1. So it also shows that the style normalises what it is given.
  void GetAxisDirection(const RSeRef<RDxLine3>&, OlGeVector3d& direction) override { direction = {0, 5, 0}; }
  void GetPlaneNormal(const RSeRef<RDxPlane>&, OlGeVector3d& normal) override { normal = {5, 0, 0}; }
};

TEST(DraftAxis, GivesThePullDirection) {
  using Axis = TGxDraftAxisData;
  AnalysisUtil util;
  MarkedPart model;
  RSeInterfaceSet& services = model.part.Database().Interfaces();
  // Registered by the address of a local variable, and therefore removed again at the end of the
  // test.
  services.Add(UTxGuidForIFxAnalysisUtil, &util);
  const MIxEDGE edge = mix::get_all_edges(model.box)[0];
  const MIxCOEDGE coedge = mix::get_first_coedge(edge);
  // Equal radii make a cylinder. It is tilted by 1.5 radians about y so that its axis cannot be
  // mistaken for the z axis, which is the answer when nothing is found.
  const MIxFACE cylinder =
      mix::get_all_faces(mix::make_cone(model.part.Partition(), 1, 1, 3, OlGeMatrix3d::rotation(1.5, {0, 1, 0})))[0];
  OlGePoint3d point;
  OlGeVector3d axis;
  mix::get_face_axis(cylinder, point, axis);

  // Each mark has a number of its own, so the index of a case picks one kind of object: coedge,
  // plane face, cylinder, work axis or work plane.
  model.PullAlong(coedge, 0);
  model.PullAlong(model.faces[3], 1);
  model.PullAlong(cylinder, 2);
  model.PullAlong(RSeRef<RDxNode>(RSe::New<RDxLine3>(model.part.Model())), 3);
  model.PullAlong(RSeRef<RDxNode>(RSe::New<RDxPlane>(model.part.Model())), 4);
  // A direction is found when the index is marked and the marked object fits the type. If either
  // fails, or the type is NoAxis, z comes out. Index 0 shows both: z for NoAxis, the edge's
  // direction for EdgeAxis.
  struct {
    std::int32_t index;
    Axis::EDraftAxisType type;
    OlGeVector3d direction;
  } const c_cases[] = {
      {-1, Axis::EdgeAxis, OlGeVector3d::kZAxis},
      {0, Axis::NoAxis, OlGeVector3d::kZAxis},
      {0, Axis::EdgeAxis, mix::edge_start_direction(edge)},
      {1, Axis::EdgeAxis, OlGeVector3d::kZAxis},  // it is a face
      {1, Axis::FaceAxis, mix::plane_normal(model.faces[3])},
      {2, Axis::FaceAxis, axis},
      {3, Axis::WorkAxis, {0, 1, 0}},
      {4, Axis::WorkPlaneAxis, {1, 0, 0}},
      {5, Axis::FaceAxis, OlGeVector3d::kZAxis},  // nothing carries it
  };
  for (const auto& [index, type, direction] : c_cases) {
    SCOPED_TRACE(testing::Message() << "index " << index << ", type " << type);
    // A new style for each case, so that no direction set or found in the case before can show
    // through.
    const RSeRef<TGxDraftAnalysisStyle> style =
        RSe::New<TGxDraftAnalysisStyle>(model.part.Graphics(), u"draft", c_noFlag, nullptr);
    style->SetDraftAxisIndex(index);
    style->SetDraftAxisType(type);
    EXPECT_EQ(style->GetPullDirection(), direction);
    // A direction set by hand wins over the mark that was just found, and it too is brought to
    // length 1.
    style->SetPullDirection({0, 0, -2});  // until the next transaction
    EXPECT_EQ(style->GetPullDirection(), -OlGeVector3d::kZAxis);
  }
  services.Remove(UTxGuidForIFxAnalysisUtil);
}

TEST(DraftAxis, HoldsOneReferenceAndNamesItsKind) {
  MarkedPart model;
  TGxDraftAnalysisStyle style(u"draft", c_noFlag, nullptr), other(u"draft", c_noFlag, nullptr);
  TGxDraftAxisData& axis = style.GetDraftAxisData();
  axis.SetAxisAsEdge(mix::get_first_coedge(mix::get_all_edges(model.box)[0]));
  EXPECT_TRUE(axis.isEdge());
  // The face takes the place of the edge: the type follows, and the edge's reference is cleared.
  axis.SetAxisAsFace(model.faces[1]);
  EXPECT_EQ(style.GetDraftAxisType(), TGxDraftAxisData::FaceAxis);
  EXPECT_TRUE(axis.Edge().IsNULL());
  // An empty coedge changes nothing, so the face stays the axis.
  axis.SetAxisAsEdge({});
  EXPECT_TRUE(axis.isFace());

  other.SetDraftAxisData(axis);
  // Copying the data takes over the reference but not the owner; the copy must go on pointing to
  // the style it lies in.
  EXPECT_EQ(other.GetDraftAxisData().GetStyle(), &other);
  EXPECT_EQ(other.GetDraftAxisData().Face(), model.faces[1]);
  EXPECT_FALSE(TGxDraftAxisData().isEdge());  // without a style there is no axis
}

TEST(DraftAxis, CountsOnlyTheReferenceOfItsKind) {
  MarkedPart model;
  TGxDraftAnalysisStyle style(u"draft", c_noFlag, nullptr), other(u"draft", c_noFlag, nullptr);
  // A face across x is chosen because z is the answer without an axis. If the face were used in
  // spite of the type WorkAxis, the direction would be x.
  style.GetDraftAxisData().SetAxisAsFace(*std::ranges::find_if(
      model.faces, [](const MIxFACE& face) { return mix::plane_normal(face) == OlGeVector3d::kXAxis; }));
  for (TGxDraftAnalysisStyle* each : {&style, &other}) {
    each->SetDraftAxisIndex(1);
    each->SetDraftAxisType(TGxDraftAxisData::WorkAxis);
  }
  EXPECT_EQ(style.GetPullDirection(), OlGeVector3d::kZAxis);
  // One style still holds a face and the other holds none, but neither reference fits the type
  // WorkAxis, so they are equal. Copying the data drops such a reference.
  EXPECT_TRUE(style.operator==(other));
  EXPECT_TRUE(TGxDraftAxisData(style.GetDraftAxisData()).Face().IsNULL());
}

TEST(DraftAxis, IsNotChangedByComparing) {
  MarkedPart model;
  const auto make = [&] {
    auto* style = RSe::New<TGxDraftAnalysisStyle>(model.part.Graphics(), u"draft", c_noFlag, nullptr);
    style->SetDraftAxisIndex(1);
    style->GetDraftAxisData().SetAxisAsFace(model.faces[1]);
    return style;
  };
  TGxDraftAnalysisStyle *style = make(), *other = make();
  // Both hold the same face and the same index and are still unequal while the search finds
  // nothing. The line after it makes sure that the failed search has not cleared the reference.
  EXPECT_FALSE(style->operator==(*other)) << "nothing in the model carries the index";
  EXPECT_EQ(style->GetDraftAxisData().Face(), model.faces[1]);
  model.PullAlong(model.faces[1], 1);
  EXPECT_TRUE(style->operator==(*other));
}

TEST(DraftAxis, GoesAlongWithItsDirectionToWhereItIsNotAtHand) {
  MarkedPart model;
  const OlGeVector3d across = mix::plane_normal(model.faces[3]);
  // With a direction along z, one that was lost on the way would look the same as one that
  // arrived.
  ASSERT_FALSE(across.isParallelTo(OlGeVector3d::kZAxis));
  auto* style = RSe::New<TGxDraftAnalysisStyle>(model.part.Graphics(), u"draft", c_noFlag, nullptr);
  style->SetDraftAxisIndex(1);
  style->GetDraftAxisData().SetAxisAsFace(model.faces[3]);
  model.part.Save();  // which does not count as a look
  model.PullAlong(model.faces[3], 1);
  const auto check = [](Document& document, const OlGeVector3d& direction) {
    const std::vector<TGxDraftAnalysisStyle*> styles = ObjectsIn<TGxDraftAnalysisStyle>(document.Graphics());
    ASSERT_EQ(styles.size(), 1u);
    EXPECT_EQ(styles[0]->GetPullDirection(), direction);
  };
  Document copy;  // of a style that nobody has looked at, as is what is saved
  RSeCloneCommander commander;
  commander.Copy({style}, copy.Graphics());
  // The copy and the stored bytes are both made before any check, since asking for the direction
  // is itself a look. Their direction must have been worked out while copying and saving.
  Document loaded(model.part.Save());
  for (Document* document : {&copy, &loaded, &model.part}) check(*document, across);
  // Saved a second time from the loaded document, to see that the direction does not depend on the
  // original model being there.
  Document savedAgain(loaded.Save());
  check(savedAgain, across);

  // Unlike in the test with marks, a direction set by hand here outlasts the transaction and the
  // next save.
  ObjectsIn<TGxDraftAnalysisStyle>(savedAgain.Graphics()).at(0)->SetPullDirection(OlGeVector3d::kXAxis);
  RSeTxnMgr::Begin();
  RSeTxnMgr::Commit();
  check(savedAgain, OlGeVector3d::kXAxis);
  Document edited(savedAgain.Save());
  check(edited, OlGeVector3d::kXAxis);

  // The mark has the right number, but no direction can be had from it. The style must then keep
  // its last direction and not fall back to z.
  FBxPathedObject gone(MIxENTITY(~0ull));  // marked, but the modeller does not know it
  edited.SceneDoc().GetManager()->Set(&gone, "com.velmora.tessaly.AnalysisDraftAxisAttributes", "AnalysisDraftAxis", 1);
  RSeTxnMgr::Begin();
  RSeTxnMgr::Commit();
  check(edited, OlGeVector3d::kXAxis);
}

// --- Documents -------------------------------------------------------------------------------------------------------

template <class T>
T* Only(RSeSegment* segment) {
  const std::vector<T*> all = ObjectsIn<T>(segment);
  // A failed EXPECT does not end the function, so a null pointer goes back to the caller, who has
  // to test for it.
  EXPECT_EQ(all.size(), 1u);
  return all.size() == 1 ? all[0] : nullptr;
}

// One of everything.
struct StoredAnalyses {
  // Comes first because New creates the objects below in this document's segment.
  Document part;
  RSeRef<TGxDraftAnalysisStyle> draft = New<TGxDraftAnalysisStyle>(u"draft", c_noFlag, nullptr);
  RSeRef<TGxCurvatureAnalysisStyle> curvature = New<TGxCurvatureAnalysisStyle>(u"curvature");
  RSeRef<TGxZebraAnalysisStyle> zebra = New<TGxZebraAnalysisStyle>(u"zebra", c_noFlag, TGxZebraAnalysisStyle::RingsY);
  RSeRef<TGxCurvatureCombAnalysisStyle> comb = New<TGxCurvatureCombAnalysisStyle>(u"comb");
  // Has the same name as the curvature style on purpose: loading styles of version 0 depends on a
  // setup of their name.
  RSeRef<TGxAnalysisSetup> setup = New<TGxAnalysisSetup>(u"curvature", c_noFlag, 4);

  template <class T, class... A>
  T* New(A&&... arguments) {
    return RSe::New<T>(part.Graphics(), std::forward<A>(arguments)...);
  }
  StoredAnalyses() {
    draft->SetPullDirection({0, 1, 0});
    draft->SetFlip(true);
    draft->SetDraftAxisIndex(3);
    draft->SetDraftAxisType(TGxDraftAxisData::WorkPlaneAxis);
    curvature->SetMinMaxCurvatures(-2, 5);
    curvature->SetDisplayChannel(TGxCurvatureAnalysisStyle::SecondPrincipal);
    curvature->SetMaxFacetLength(0.25);
    comb->SetCombScale(2);
    comb->SetDirTwo(true);
    setup->SetStyle(curvature);
  }
};

void ExpectSame(TGxAnalysisStyle& a, TGxAnalysisStyle& b) {
  EXPECT_EQ(a.GetStyleName(), b.GetStyleName());
  EXPECT_TRUE(a == b);
  // Checked by itself, so that the test does not rely on the comparison above to cover it.
  EXPECT_EQ(a.GetMaxFacetLength(), b.GetMaxFacetLength());
}

// The copies lie in the segment, one of each.
void ExpectCopies(StoredAnalyses& stored, RSeSegment* segment) {
  auto* draft = Only<TGxDraftAnalysisStyle>(segment);
  auto* curvature = Only<TGxCurvatureAnalysisStyle>(segment);
  auto* zebra = Only<TGxZebraAnalysisStyle>(segment);
  auto* comb = Only<TGxCurvatureCombAnalysisStyle>(segment);
  auto* setup = Only<TGxAnalysisSetup>(segment);
  // ASSERT leaves this function and not the test that called it; it keeps the lines below from
  // using null pointers.
  ASSERT_TRUE(draft && curvature && zebra && comb && setup);
  EXPECT_EQ(draft->GetDraftAxisIndex(), 3);
  EXPECT_EQ(draft->GetDraftAxisType(), TGxDraftAxisData::WorkPlaneAxis);
  EXPECT_TRUE(draft->IsFlip());
  ExpectSame(*stored.curvature.GetTarget(), *curvature);
  ExpectSame(*stored.zebra.GetTarget(), *zebra);
  double minimum, maximum;
  curvature->GetMinMaxCurvatures(minimum, maximum);
  EXPECT_EQ(minimum, -2);
  EXPECT_EQ(maximum, 5);
  EXPECT_EQ(curvature->GetDisplayChannel(), TGxCurvatureAnalysisStyle::SecondPrincipal);
  EXPECT_EQ(comb->GetcombScale(), 2);
  EXPECT_TRUE(comb->GetDirTwo());
  EXPECT_EQ(setup->GetIndex(), 4);
  EXPECT_TRUE(setup->GetActive());
  // The reference must lead to the copy in the same segment and not back to the original style.
  EXPECT_EQ(setup->GetStyle().GetTarget(), curvature);
}

TEST(StoredAnalysis, ComesBackAndCanBeCloned) {
  StoredAnalyses stored;
  Document loaded(stored.part.Save());
  ExpectCopies(stored, loaded.Graphics());

  Document other;
  RSeCloneCommander commander;
  // All five go in one call, so that the setup's reference to the curvature style can be turned to
  // the copy.
  commander.Copy({stored.draft.GetTarget(), stored.curvature.GetTarget(), stored.zebra.GetTarget(),
                  stored.comb.GetTarget(), stored.setup.GetTarget()},
                 other.Graphics());
  ExpectCopies(stored, other.Graphics());
}

TEST(StoredAnalysis, OfOlderVersions) {
  const auto reload = [](StoredAnalyses& stored) { return std::make_unique<Document>(stored.part.Save()); };
  // Each writer below replaces what its class stores, so the file gets just the fields of the
  // older format. Fields that are missing there must come back with defaults: the channel as
  // Gaussian, the facet length as 0, the setup without a style.
  for (const std::uint16_t version : {0, 1}) {
    SCOPED_TRACE(version);
    StoredAnalyses stored;
    GRxMaterial dark = stored.curvature->GetBaseMaterial();
    // Stored as black, but expected as a grey of 0.2 after loading: for these versions the
    // emissive colour is replaced.
    dark.SetColor({0, 0, 0, 1}, GRxMaterial::Emissive);
    stored.curvature->SetBaseMaterial(dark);
    StoreAs<TGxAnalysisStyle>(stored.part, version, [](const auto&, RSeStream&) {});
    StoreAs<TGxTexturedAnalysisStyle>(stored.part, version, [&](const auto& style, RSeStream& stream) {
      stream._WriteHelper(style.GetTextureGenerator());
      stream._WriteHelper(style.GetColorMapper());
      RSeCodec<GRxMaterial>::Save(style.GetBaseMaterial(), stream);
      // Version 1 has one more value than version 0. Writer and reader must agree on this, or
      // everything after it would be read from the wrong place.
      if (version) stream.Write(false);
    });
    StoreAs<TGxCurvatureAnalysisStyle>(stored.part, 0, [](const auto& style, RSeStream& stream) {
      double range[2];
      style.GetMinMaxCurvatures(range[0], range[1]);
      stream.Write(range[0]);
      stream.Write(range[1]);
    });
    // The type of the axis is not written, so WorkPlaneAxis comes back as NoAxis although the
    // index is stored.
    StoreAs<TGxDraftAnalysisStyle>(stored.part, 0, [](const auto& style, RSeStream& stream) {
      stream.Write(OlGeVector3d(0, 1, 0));
      stream.Write(style.IsFlip());
      stream.Write(style.GetDraftAxisIndex());
    });
    StoreAs<TGxAnalysisSetup>(stored.part, version, [](const auto& setup, RSeStream& stream) {
      stream.Write(setup.GetIndex());
      stream.Write(setup.GetActive());
      stream.Write(setup.IsPart());
    });
    stored.part.SceneDoc()
        .GetStylesManager()
        ->MakeCollection("AnalysisStyle", stored.part.Graphics())
        ->AddStyle(stored.curvature.GetTarget());
    const auto loaded = reload(stored);
    auto* curvature = Only<TGxCurvatureAnalysisStyle>(loaded->Graphics());
    auto* setup = Only<TGxAnalysisSetup>(loaded->Graphics());
    ASSERT_TRUE(curvature && setup);
    EXPECT_EQ(curvature->GetMaxFacetLength(), 0);
    EXPECT_EQ(curvature->GetDisplayChannel(), TGxCurvatureAnalysisStyle::Gaussian);
    EXPECT_EQ(curvature->GetBaseMaterial().GetColor(GRxMaterial::Emissive), GRxColor(0.2f, 0.2f, 0.2f, 1));
    ASSERT_TRUE(curvature->GetColorMapper());
    EXPECT_EQ(setup->GetIndex(), 4);
    EXPECT_EQ(setup->GetActive(), version > 0);
    EXPECT_FALSE(setup->GetStyle().HasTarget());
    // Styles of version 0 need a setup of their name to survive.
    const std::vector<TGxDraftAnalysisStyle*> drafts = ObjectsIn<TGxDraftAnalysisStyle>(loaded->Graphics());
    // The number of drafts equals the version: no setup is called "draft", so the style is gone
    // after version 0 and still there after version 1. The curvature style has its setup and
    // survives both.
    ASSERT_EQ(drafts.size(), version);
    for (TGxDraftAnalysisStyle* draft : drafts) EXPECT_EQ(draft->GetDraftAxisType(), TGxDraftAxisData::NoAxis);
  }
}

TEST(StoredAnalysis, SurplusSetupsLeaveTheirCollection) {
  StoredAnalyses stored;
  FBxStylesManager& styles = *stored.part.SceneDoc().GetStylesManager();
  FWxStylesCollection* setups = styles.MakeCollection("AnalysisSetup", stored.part.Graphics());
  setups->AddStyle(stored.setup.GetTarget());
  // No style has this name, so this setup is surplus once styles of version 0 are loaded. The one
  // called "curvature" has a partner and stays.
  setups->AddStyle(stored.New<TGxAnalysisSetup>(u"alone", c_noFlag, 5));
  StoreAs<TGxAnalysisStyle>(stored.part, 0, [](const auto&, RSeStream&) {});
  StoreAs<TGxAnalysisSetup>(stored.part, 1, [](const auto& setup, RSeStream& stream) {
    stream.Write(setup.GetIndex());
    stream.Write(setup.GetActive());
    stream.Write(setup.IsPart());
  });
  Document loaded(stored.part.Save());
  const FWxStylesCollection* left = loaded.SceneDoc().GetStylesManager()->GetCollection("AnalysisSetup");
  ASSERT_TRUE(left);
  EXPECT_TRUE(left->GetStyleByName(u"curvature"));
  EXPECT_FALSE(left->GetStyleByName(u"alone"));
  // The surplus setup must be gone from the segment too, not just from the collection.
  EXPECT_TRUE(Only<TGxAnalysisSetup>(loaded.Graphics()));
}

TEST(StoredAnalysis, AttributesKeepWhatTheyDrawWith) {
  Document part;
  const RSeRef<TGxClientGrColorMapper> mapper = RSe::New<TGxClientGrColorMapper>(part.Graphics());
  // One limit and two colours: below 3 it is red, from there on blue, so the value 4 checked later
  // must give blue.
  mapper->AddValue(3);
  mapper->AddColor({1, 0, 0, 1});
  mapper->AddColor({0, 0, 1, 1});
  const SmartPtr<TGxClientGraphicsTexturePrimAttr> client =
      RSe::New<TGxClientGraphicsTexturePrimAttr>(part.Graphics(), mapper, 1);
  const RSeRef<TGxCurvatureAnalysisStyle> style = RSe::New<TGxCurvatureAnalysisStyle>(part.Graphics(), u"style");
  const SmartPtr<TGxAnalysisStylePrimAttr> look =
      RSe::New<TGxAnalysisStylePrimAttr>(part.Graphics(), style, nullptr, 100);

  const auto check = [](RSeSegment* segment) {
    auto* client = Only<TGxClientGraphicsTexturePrimAttr>(segment);
    auto* style = Only<TGxCurvatureAnalysisStyle>(segment);
    ASSERT_TRUE(client && style);
    ASSERT_TRUE(client->GetColorMapper().HasTarget());
    // The mapper that was loaded or copied must belong to the new attribute and not to the old
    // one.
    EXPECT_EQ(client->GetColorMapper()->GetParent(), client);
    EXPECT_EQ(client->GetColorMapper()->GetMappedColor(4), GRxColor(0, 0, 1, 1));
    // The count has to be built up again from the one attribute that uses the style, neither lost
    // nor doubled.
    EXPECT_EQ(style->GetUseCount(), 1);
  };
  Document loaded(part.Save());
  check(loaded.Graphics());
  Document other;
  RSeCloneCommander commander;
  // The mapper is not in the list and must come along with the attribute that owns it.
  commander.Copy({client.get(), look.get(), style.GetTarget()}, other.Graphics());
  check(other.Graphics());
}

}  // namespace
