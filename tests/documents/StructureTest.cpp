// Documents whose every value is sound, and whose structure may not be.
#include "app/model/Decal.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "bodydl/analysis/TGxAnalysisColorMapper.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "framework/outlines/PMxPatternOutline.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeRefusal.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "tests/documents/Samples.h"
#include "tests/documents/Trial.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// So many levels, each of which lists the next so often.
TGxSceneNode* Groups(Document& document, std::uint32_t levels, std::int32_t times, TGxSceneNode* below = nullptr) {
  // Objects grow by one a level while the ways through them multiply: 40 levels of 2 are 40
  // groups, with 2^39 ways from the top one to the lowest. The lowest group is given what the
  // caller passed as below, which may be null.
  for (; levels > 0; --levels) {
    auto* group = RSe::New<TGxGroupNode>(document.Graphics());
    for (std::int32_t i = 0; i < times; ++i) group->AddChild(below);
    below = group;
  }
  return below;
}

// The same shape in display lists, where areOwn chooses between Add and AddRemoteItem. The top
// list goes into a new node, which is returned unattached for the caller to place.
TGxSceneNode* Lists(Document& document, std::uint32_t levels, std::int32_t times, bool areOwn) {
  TGxDisplayList* below = nullptr;
  for (; levels > 0; --levels) {
    auto* list = RSe::New<TGxDisplayList>(document.Graphics());
    for (std::int32_t i = 0; i < times; ++i) areOwn ? list->Add(below) : list->AddRemoteItem(below);
    below = list;
  }
  auto* node = RSe::New<TGxDisplayListNode>(document.Graphics());
  node->GetDisplayList()->Add(below);
  return node;
}

// Each pattern claims a million occurrences, so five levels come to 10^30. That case loads only as
// long as nothing on the way unrolls them.
void Patterns(Document& document, std::uint32_t levels, std::int32_t times) {
  constexpr PMxFeatureOutlineCollector* c_noCollector = nullptr;
  PMxFeatureOutline* below = nullptr;
  for (; levels > 0; --levels) {
    auto* pattern = RSe::New<PMxPolarPatternOutline>(document.Graphics(), c_noCollector, nullptr, false);
    pattern->SetOccurrenceCount(1'000'000);
    for (std::int32_t i = 0; i < times; ++i) pattern->AddMember(below);
    below = pattern;
  }
}

void ListsOfABodyInEachOther(Document& document) {
  TGxBodyDLBuilder& body =
      *Part(document).Add(mix::make_box(document.Partition(), {3, 2, 1})).GetBodyDL()->GetBuilder();
  // Saved while the lists are still sound, which makes the triangles. The circle is closed only
  // afterwards.
  Part(document).Save();
  body.GetFaceList()->AddRemoteItem(body.GetEdgeList());
  body.GetEdgeList()->AddRemoteItem(body.GetFaceList());
}

constexpr std::uint32_t c_deep = RSeLinks::c_deepest - 5;  // leaves room for what stands around

// Each case goes two ways: its bytes, which Sample takes even where Save would throw, are tried,
// and the document itself is saved. Both have to agree, so that nothing is written that could not
// be read back.
TEST(Structure, IsSavedAndLoadedOrNeither) {
  // Where a case does not use SceneRoot, its objects just lie in the segment: refusal goes by what
  // is stored, not by what the scene reaches. In the mixed case groups and lists double 20 times
  // each, about a million ways apiece but 2^40 together, so the count has to carry over from one
  // kind to the other.
  const struct {
    const char* what;
    void (*fill)(Document& document);
    Verdict verdict;
  } cases[] = {
      {"deep groups", [](Document& d) { d.SceneRoot()->AddChild(Groups(d, c_deep, 1)); }, Verdict::Loaded},
      {"deep lists", [](Document& d) { d.SceneRoot()->AddChild(Lists(d, c_deep, 1, true)); }, Verdict::Loaded},
      {"patterns of patterns", [](Document& d) { Patterns(d, 5, 1); }, Verdict::Loaded},
      {"groups too deep for a stack", [](Document& d) { Groups(d, 30'000, 1); }, Verdict::Refused},
      {"remote lists too deep", [](Document& d) { Lists(d, 2 * c_deep, 1, false); }, Verdict::Refused},
      {"groups that double", [](Document& d) { Groups(d, 40, 2); }, Verdict::Refused},
      {"lists that double", [](Document& d) { Lists(d, 40, 2, false); }, Verdict::Refused},
      {"groups that double above lists that double", [](Document& d) { Groups(d, 20, 2, Lists(d, 20, 2, false)); },
       Verdict::Refused},
      {"patterns that double", [](Document& d) { Patterns(d, 40, 2); }, Verdict::Refused},
      {"faces and edges in each other", ListsOfABodyInEachOther, Verdict::Refused},
      {"a colour that is no number",
       [](Document& d) { RSe::New<TGxColorBandAnalysisColorMapper>(d.Graphics())->AddColor(GRxColor(NAN, 0, 0, 1)); },
       Verdict::Refused},
      {"a material that is no number",
       [](Document& d) { RSe::New<TGxColorMaterialPrimAttr>(d.Graphics(), GRxMaterial(GRxColor(0, NAN, 0, 1)), 1); },
       Verdict::Refused},
      {"the least integer of bands",
       [](Document& d) { RSe::New<TGxStandardHueAnalysisColorMapper>(d.Graphics(), 0, 1, 0, 1, INT32_MIN); },
       Verdict::Refused},
  };
  for (const auto& [what, fill, verdict] : cases) {
    SCOPED_TRACE(what);
    Document document;
    fill(document);
    EXPECT_EQ(Try(Sample(document).bytes), verdict);
    if (verdict == Verdict::Loaded) EXPECT_NO_THROW(document.Save());
    else EXPECT_THROW(document.Save(), RSeRefusal);
  }
}

// The multi-pass attribute lists the stack as a pass and the stack holds the attribute: a circle
// of two, attached to no node.
TEST(Structure, OfAPassThatHoldsItsOwnAttributeIsRefused) {
  Document document;
  const SmartPtr<TGxPrimAttrStack> pass = RSe::New<TGxPrimAttrStack>(document.Graphics());
  auto* passes = RSe::New<TGxMultiPassPrimAttr>(document.Graphics(), 1);
  passes->AddPass(pass);
  pass->Push(passes);
  EXPECT_EQ(Try(Sample(document).bytes), Verdict::Refused);
  // Opens the circle, so that the two no longer hold each other when the document goes.
  pass->Remove(passes);
}

// The tried bytes name the same picture as the document that is still open, and images are kept in
// one manager for both. Dropping the refused copy must not take the image along.
TEST(Structure, ThatIsRefusedTakesNoPictureFromAnotherDocument) {
  Document document;
  const MIxBODY box = mix::make_box(document.Partition(), {3, 2, 1});
  PushAttr<Decal>(Part(document).Add(box), mix::get_all_faces(box)[0], DrawSign(document.Graphics()), OlGeMatrix3d(),
                  false);
  std::int32_t picture = -1;
  for (document.Graphics()->StartWalk(); const RSePlacement* placement = document.Graphics()->NextPlacement();)
    if (auto* texture = RSe::Cast<TGxDecalTexturePrimAttr>(placement->Object())) picture = texture->GetTextureID();
  // Added after the decal, so that the document is refused for its doubling groups while its
  // picture is sound.
  Groups(document, 40, 2);
  ASSERT_EQ(Try(Sample(document).bytes), Verdict::Refused);
  EXPECT_TRUE(TGxDataUtil::GetSceneManager()
                  ->GetTextureStyleManager()
                  ->GetStyle(TGxTextureStyleManager::Parts)
                  ->GetImage(picture));
}

// Levels 0 to 2 hold 100 instances each, which makes 100^3 or a million occurrences, and the other
// 97 levels hold one. Depth and number are both high here, yet within what is accepted, unlike the
// 2^40 ways above.
TEST(Structure, OfAMillionOccurrencesAHundredLevelsDownLoads) {
  Document document;
  Part part(document);
  part.Add(mix::make_box(document.Partition(), {3, 2, 1}));
  TGxSceneNode* below = &part.Node();
  for (std::int32_t level = 0; level < 100; ++level) {
    auto* assembly = RSe::New<TGxGroupNode>(document.Graphics());
    for (std::int32_t i = 0; i < (level < 3 ? 100 : 1); ++i)
      assembly->AddChild(RSe::New<TGxInstanceNode>(assembly, below));
    below = assembly;
  }
  document.SceneRoot()->AddChild(below);
  // Covers the saving as well as the loading of what was saved.
  EXPECT_NO_THROW(Document{part.Save()});
}

}  // namespace
