/*
 * Exercises the view node directly: how bodies are sorted, drawn and ended, how boxes are
 * computed, what a change does to the cached picture, how picks find their way back, and what it
 * reports about sheet, document and style. The hooks of the fixture stand in for the application;
 * tests flip their fields between calls on the same view and compare the outcome. Several checks
 * build on earlier steps of their test, so the order of the statements matters. In the box tests
 * the camera doubles the model's x and z for the sheet and turns y into a depth of -10 - y.
 */
#include "annotations/sheet/DLxSheetInstanceNode.h"
#include "drawingviews/view/DLxHLRBodyDataNode.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxXMLContext.h"
#include "tests/drawingviews/ViewFixture.h"

namespace {

using ViewNode = ViewTest;

// Compares the two corners separately, so a failure tells which end is off.
void ExpectBox(const BBox& box, const OlGePoint3d& min, const OlGePoint3d& max) {
  EXPECT_EQ(box.min, min);
  EXPECT_EQ(box.max, max);
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

TEST_F(ViewNode, SortsBodiesByKindAndEndsAllOfThem) {
  // Four bodies are added but only three appear in the two lists checked below. The visibility ID
  // is the kind plus 100, which makes it possible to tell which body ended up where.
  for (const std::int32_t kind : {5, 0, -10, -2})
    view.AddBody(RSe::New<DLxBodySurrogateRef>(drawing.Model()), {}, kind + 100, kind, true, true, true);
  ASSERT_EQ(view.GetFaceList().size(), 2u);
  ASSERT_EQ(view.GetReferenceBodyList().size(), 1u);
  const RSeRef<DLxBodyDisplayList> list = view.GetFaceList()[1];
  // Both trailing arguments were true for each body, but only the model body turns them into
  // flags; the reference body keeps 0.
  EXPECT_EQ(list->GetFlags(), 0x60u);
  EXPECT_EQ(view.GetReferenceBodyList()[0]->GetFlags(), 0u);
  // 90 = -10 + 100, so the second model body is the one of kind -10.
  EXPECT_EQ(view.GetBodyDisplayListVisibilityID(list), 90);
  EXPECT_TRUE(view.HasReferenceData() && view.IsViewFlagOn(View::HasContent));

  view.UseParent(true);
  // Taking the parent's content ends the three listed bodies. The fourth one lasts until Destroy,
  // which brings the count to 4.
  EXPECT_EQ(bodyHook.destroyed, 3);
  EXPECT_EQ(view.GetBodyDisplayListVisibilityID(list), -1);
  EXPECT_TRUE(view.GetUseParent() && view.IsViewFlagOn(View::BodiesAreNew) && !view.HasReferenceData());
  view.UseParent(false);
  EXPECT_TRUE(!view.GetUseParent() && view.IsViewFlagOn(View::BodiesAreNew));
  view.Destroy(true);
  EXPECT_EQ(bodyHook.destroyed, 4);
}

TEST_F(ViewNode, StillDrawsItsOldBodiesWhenOneIsAddedAfterSaving) {
  hook.isRaster = false, hook.isShaded = true;
  Add(Box());
  drawing.Save();
  // Saving leaves the raster node out of date; drawing the bodies below makes it valid again, with
  // the saved body and the new one both in it.
  EXPECT_FALSE(view.IsRasterNodeValid(&graphics));
  Add(Box());
  DrawBodies();
  EXPECT_EQ(Drawn().size(), 2u);
  EXPECT_TRUE(view.IsRasterNodeValid(&graphics));
}

TEST_F(ViewNode, ShowsEveryBodyUntilOneIsNamed) {
  auto *named = RSe::New<DLxBodySurrogate>(drawing.Model()), *other = RSe::New<DLxBodySurrogate>(drawing.Model());
  // With no body named there is nothing to filter by, so any body counts as visible. The first
  // name turns the list into a filter.
  EXPECT_TRUE(view.IsBodyVisible(other));
  view.AddVisibleBody(named);
  EXPECT_TRUE(view.IsBodyVisible(named) && !view.IsBodyVisible(other));
}

TEST_F(ViewNode, BodyListsWaitForTheHookAfterSavingAndGoQuietWithTheirBody) {
  DLxBodyDisplayList& list = Add(Box(), {1, 0, 0});
  const auto draws = [&] {
    Balanced([&] { view.DrawBody(&graphics, graphics.GetPrimAttrCtx(), 0); });
    return !Drawn().empty();
  };
  drawing.Save();
  // After a save the list asks the hook again for its body. As long as the kind is KindNotAsked it
  // draws nothing and has an empty box, and it recovers as soon as the hook gives a real kind.
  bodyHook.bodies.begin()->second.kind = DLxViewEnums::KindNotAsked;
  EXPECT_FALSE(draws());
  EXPECT_TRUE(list.BoundingBox().IsEmpty());

  bodyHook.bodies.begin()->second.kind = DLxViewEnums::ModelBody;
  EXPECT_TRUE(draws());
  // The body measures 4 by 2 by 3 and is moved by 1 in x.
  ExpectBox(list.BoundingBox(), {1, 0, 0}, {5, 2, 3});

  // Index 1 is past the only body, and the call must simply return.
  view.DrawBody(&graphics, graphics.GetPrimAttrCtx(), 1);
  // The list outlives the surrogate it refers to and has to notice that the target is gone.
  delete list.GetBodySurrogateRef().GetTarget();
  EXPECT_FALSE(draws());
}

TEST_F(ViewNode, BodiesTakeTheMaterialOfAShadedViewElseTheirOwnLook) {
  PMxBodyNode& body = Box();
  body.AttachAttribute(RSe::New<KWxOpacityAttr>(&body));
  DLxBodyDisplayList& list = Add(body);
  const RSeRef<FWxRenderingStyle> material = bodyHook.look->GetPartMaterial();
  struct Case {
    bool isShaded, hasMaterial, usesLevels, hasNewLook, isPartsOwn;
  };
  // A new look is made only for a shaded view that has a material. The mark for the part's own
  // look needs levels in use and no material from the hook, which leaves the second and fourth
  // cases.
  for (const Case& c : {Case{true, true, true, true, false},
                        {true, false, true, false, true},
                        {true, false, false, false, false},
                        {false, false, true, false, true},
                        {false, true, true, false, false}}) {
    hook.isShaded = c.isShaded;
    bodyHook.shadedMaterial = c.hasMaterial ? material : nullptr;
    TGxRenderContext context(&graphics);
    list.ApplyAttributes(&context, &body, c.usesLevels, false);
    const SmartPtr<PMxPartDrawAttr> look = FindAttr<PMxPartDrawAttr>(&context);
    // The hook's material is the very one from the original look, so comparing materials could not
    // reveal a replacement; only the identity of the look can.
    EXPECT_EQ(look.get() != bodyHook.look.get(), c.hasNewLook);
    EXPECT_EQ(look->GetPartMaterial(), material);
    EXPECT_EQ(look->GetEdgeMaterial(), bodyHook.look->GetEdgeMaterial());
    EXPECT_EQ(context.GetStatistics()->flags, c.isPartsOwn ? TGxRenderStatistics::DrawAttributeIsParts : 0u);
    EXPECT_TRUE(FindAttr<PMxPartRoleAttr>(&context) && FindAttr<KWxOpacityAttr>(&context));
    // The role was pushed onto the context's stack and must not stick to the body, which other
    // views may draw too.
    EXPECT_FALSE(FindAttr<PMxPartRoleAttr>(body));
    // A single pop has to take back everything that ApplyAttributes pushed.
    context.PopAttributes();
    EXPECT_FALSE(context.AttributeStack());
  }
}

// --- Boxes -----------------------------------------------------------------------------------------------------------

TEST_F(ViewNode, IsBoundedByItsModelAndTheReferenceBodiesNearIt) {
  // Without the margin the expected corners are plain multiples of the model's sizes.
  hook.boxMargin = 0;
  EXPECT_TRUE(view.GetRenderSceneBounds(true).IsEmpty());
  Add(Box({1, 1, 1}), {-1, 0, 0}, DLxViewEnums::SeparatelyBoundedBody);
  // A separately bounded body alone gives no box. Once a model body is there it does count: its x
  // of -1 becomes the -2 below.
  EXPECT_TRUE(view.GetRenderSceneBounds(true).IsEmpty());

  Add(Box(), {2, 5, 0}, DLxViewEnums::ReferenceBody);
  Add(Box());
  hook.cullMargin = 2;
  ExpectBox(view.GetRenderSceneBounds(false), {-2, 0, -12}, {8, 6, -10});
  // The reference body spans x from 2 to 6, on the sheet 4 to 12, but widens the model's 8 only to
  // 9. Its depth is taken in full: -10 - 7 = -17.
  ExpectBox(view.GetRenderSceneBounds(true), {-2, 0, -17}, {9, 6, -10});
  hook.drawsOwnLines = true;
  ExpectBox(view.GetRenderSceneBounds(true), {-2, 0, -12}, {8, 6, -10});

  view.DeleteBodies();
  Add(Box(), {2, 5, 0}, DLxViewEnums::ReferenceBody);
  // With no model body left to cut it to, the reference body's box is used whole, from 4 to 12.
  ExpectBox(view.GetPersistentShadedModelBBox(), {4, 0, -17}, {12, 6, -15});
}

TEST(ViewBoxes, MergeWhereTheyOverlapOnTheSheet) {
  const auto merged = [](const BBox& reference) {
    BBox box({0, 0, 0}, {2, 2, 1});
    DLxHLRViewNode::MergeRefBox(box, reference);
    return box;
  };
  // On the sheet only the overlap is left, x from 1 to 2 and y from 0 to 1, while the depth grows
  // to take in both, 0 to 6. If x or y do not meet, the result is empty instead of the original
  // box.
  ExpectBox(merged({{1, -1, 5}, {3, 1, 6}}), {1, 0, 0}, {2, 1, 6});
  EXPECT_TRUE(merged({{3, 0, 0}, {4, 1, 1}}).IsEmpty());
  EXPECT_TRUE(merged({{0, 3, 0}, {1, 4, 1}}).IsEmpty());
  EXPECT_TRUE(merged({}).IsEmpty());
}

TEST_F(ViewNode, OfAnOldDrawingIsBoundedWithoutLabelAndBorder) {
  Add(Box());
  // The three lengths differ so that the result shows which lines were counted: 6 is expected,
  // whereas the label or border would have pushed x to 50 or more.
  Line(6), Line(50, DLxViewEnums::LabelItem), Line(60, DLxViewEnums::BorderItem);
  view.UnsetViewFlag(View::HasLegacyBounds);
  view.ComputeModelBoundsForLegacyDrawing(&render);
  ExpectBox(view.GetPersistentShadedModelBBox(), {0, 0, -12}, {6, 3, 0});
  EXPECT_TRUE(view.IsViewFlagOn(View::HasLegacyBounds));
  EXPECT_EQ(view.BoundingBox(&render).max.x, 80);
  // Label and border are left out of the sum only; the items themselves must still be in the
  // display list, and the full bounding box still reaches 80.
  EXPECT_TRUE(view.GetDisplayList()->FindItem(std::uint32_t(DLxViewEnums::LabelItem)).HasTarget());
}

// --- Changes ---------------------------------------------------------------------------------------------------------

TEST_F(ViewNode, KeepsItsPictureThroughAChangeOnlyWithoutItsModel) {
  enum EPicture { Gone, Stale, Kept };
  struct Case {
    bool isShaded, isRaster, isDead;
    EPicture picture;
  };
  // A view without its model cannot make the picture again, so it keeps it whatever its kind. With
  // the model, a shaded or raster view keeps the image object but marks it invalid, and any other
  // view gives the object up.
  for (const Case& c : {Case{true, false, false, Stale},
                        {false, true, false, Stale},
                        {false, false, false, Gone},
                        {true, true, true, Kept},
                        {true, false, true, Kept},
                        {false, false, true, Kept}}) {
    // Puts the view back into a state in which Invalidate provides an image, since the case before
    // may have removed it.
    hook.isShaded = true, hook.isDead = false;
    view.Invalidate(false, TGxSceneNode::Rebuild);
    const RSeRef<TGxPersistentImage> image = view.GetCachedImage();
    image->GetNewBlankImage()->SetSize(1, 1);
    image->SetValid(true);
    view.SetViewFlag(View::ImageIsValid);

    hook.isShaded = c.isShaded, hook.isRaster = c.isRaster, hook.isDead = c.isDead;
    view.Invalidate(false, TGxSceneNode::Rebuild);
    EXPECT_EQ(!image.HasTarget() ? Gone : image->IsValid() ? Kept : Stale, c.picture);
    // The view's own flag is cleared even where the image stays valid, so the two must not be
    // taken for one another.
    EXPECT_FALSE(view.IsViewFlagOn(View::ImageIsValid));
  }
}

// --- Picks -----------------------------------------------------------------------------------------------------------

TEST_F(ViewNode, PicksItsBodiesAndLeadsBackFromTheHit) {
  PMxBodyNode& body = Box();
  DLxBodyDisplayList& list = Add(body, {10, 0, 0});
  Add(Box(), {10, 5, 0}, DLxViewEnums::ReferenceBody);
  DrawBodies();
  drawing.Save();
  const auto pick = [&] {
    TGxSelectionContextBase context(&graphics);
    // The ray starts in front of both bodies and runs along y. It meets the model body at y = 0,
    // which gives the point (12, 0, 1), and the reference body at y = 5 behind it, so the model
    // body comes first.
    context.PickPoint({12, -20, 1}), context.PickDirection({0, 1, 0}), context.Aperture(0.01);
    view.SelectBodies(&context);
    return context.Hits();
  };
  const auto hits = pick();
  ASSERT_EQ(hits.size(), 2u);
  EXPECT_EQ(hits[0].selection->GetPoint(), OlGePoint3d(12, 0, 1));
  // The top of the path is a node made for the hit, from which the list, the view, the body and
  // the instance can all be reached.
  const RSeRef<DLxHLRBodyDataNode> place(hits[0].path.Top());
  ASSERT_TRUE(place.HasTarget());
  EXPECT_TRUE(place->GetBodyDisplayList() == &list && place->GetHLRViewNode() == &view &&
              place->GetPMxBodyNode() == &body && place->GetViewInstance() == view.Logical());

  hook.references = DLxViewEnums::ReferenceDataNotShown;
  EXPECT_EQ(pick().size(), 1u);
  hook.isRaster = false;
  EXPECT_TRUE(pick().empty());
}

TEST_F(ViewNode, HasItsHookPickOnlyInARasterViewWithItsModel) {
  TGxSelectionContextBase context(&graphics);
  for (const auto& [isRaster, isDead] : {std::pair(true, false), {true, true}, {false, false}}) {
    hook.isRaster = isRaster, hook.isDead = isDead;
    view.Select(&context);
    // The count is not reset between rounds: the first case raises it to 1, and the other two must
    // leave it there.
    EXPECT_EQ(hook.picks, 1);
  }
}

// --- The rest --------------------------------------------------------------------------------------------------------

TEST_F(ViewNode, FindsTheDocumentBehindAMember) {
  UFRxDocument member, behind;
  member.SetSceneDocFinder([&](std::int32_t) { return &model.SceneDoc(); });
  // Answers only when asked with an option other than 0, so the last check also proves that the
  // view passes one.
  behind.SetSceneDocFinder([&](std::int32_t option) { return option ? &drawing.SceneDoc() : nullptr; });
  member.SetFactory(&behind), member.SetEditingLODMember(&behind);
  EXPECT_EQ(view.GetModelDoc(member.Rep()), &model.SceneDoc());
  member.Rep()->IsLODMemberRep(true);
  EXPECT_EQ(view.GetModelDoc(member.Rep()), &model.SceneDoc()) << "a level of detail is not loaded for it";
  member.Rep()->IsiComponentMemberRep(true);
  // The document behind is used only for an iComponent member; being a level of detail alone, as
  // above, still leads to the member's own document.
  EXPECT_EQ(view.GetModelDoc(member.Rep()), &drawing.SceneDoc());
}

TEST_F(ViewNode, TakesSizeAndKeyColourFromItsSheetByDefault) {
  double zMax = -1, zMin = -1, width = -1, height = -1;
  view.GetSheetInfo(zMax, zMin, width, height);
  // Without a sheet the arguments are left untouched, so callers have to give them starting
  // values.
  EXPECT_EQ(width, -1);
  EXPECT_EQ(view.GetBackgroundColor(), c_white);

  auto* sheet = RSe::New<DLxSheetInstanceNode>(drawing.Graphics(), RSe::New<DLxSheetInstance>(drawing.Model()));
  // The view hangs below the root at first and is taken off before it gets the sheet as its
  // parent, through which size and colour are then found.
  drawing.SceneRoot()->RemoveChild(&view);
  sheet->AddChild(&view);
  view.GetSheetInfo(zMax, zMin, width, height);
  EXPECT_EQ(std::tuple(zMax, zMin, width, height), std::tuple(100.0, 0.0, 40.0, 40.0));
  EXPECT_EQ(view.GetBackgroundColor(), sheet->GetSheetColor());
}

TEST_F(ViewNode, NamesItsStyleInXml) {
  // 7 is a number for which no style name is known, and the text falls back to none.
  for (const auto& [style, text] : {std::pair(1, u"eHiddenLine"), {7, u"none"}}) {
    hook.style = static_cast<DLxViewEnums::EViewStyleEnumValue>(style);
    TGxXMLContext xml;
    view.AddToXML(&xml);
    const TGxXMLContext::Node& node = *xml.Root().children[0];
    EXPECT_EQ(*node.children[0]->Attribute(u"type"), u"DLxAnnotationInstanceNode");
    EXPECT_EQ(node.children.back()->text, text);
    EXPECT_FALSE(xml.SortsDisplayLists());
  }
}

}  // namespace
