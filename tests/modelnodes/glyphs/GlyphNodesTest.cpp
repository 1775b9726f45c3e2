// The nodes of glyphs and their attributes by themselves, and what older documents hold of them.
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/runtime/RSeClone.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "modelnodes/assembly/AMxDOFNode.h"
#include "modelnodes/glyphs/AMxConstraintNode.h"
#include "modelnodes/glyphs/InterfaceAttributes.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"
#include "tests/support/OldPart.h"

#include <optional>

namespace {

using Interface = KWxCompInterfaceNode;
using Composite = KWxCompositeCompInterfaceNode;

// Hangs nodes under the top assembly's own node and compares them with a clone in the same
// document or with what a new document reads from the saved bytes. The reloaded document lives in
// the fixture and the next reload replaces it, so a reference taken from one reload ends with the
// following one. Hooks are plain local objects: constructing one is enough to have the nodes call
// it, and its scope decides which steps it answers.
class GlyphNodesTest : public MachineTest {
 protected:
  template <class Node, class... A>
  Node& Add(A&&... arguments) {
    // The parent goes to the constructor as its first argument, and AddChild links the node as
    // well, so that FindChild can meet it after a reload.
    Node* node = RSe::New<Node>(&root, std::forward<A>(arguments)...);
    root.AddChild(node);
    return *node;
  }
  template <class T>
  T* CloneOf(T& source) {
    // One source goes in, so its copy is the front one. The cast gives null if the copy has
    // another type.
    return dynamic_cast<T*>(RSeCloneCommander().Copy({&source}, document.Graphics()).front());
  }
  TGxGroupNode& ReloadedRoot() {
    // The new document is complete before the assignment drops the former one.
    loaded = std::make_unique<Document>(document.Save(), IFxDocument::Assembly);
    return *loaded->SceneRoot().GetTarget();
  }

  AMxAssmNode& root = top.Node();
  const RSeRef<RDxComponentInstance> instance = top.NodeOf(single)->ComponentInstance();
  const RSeRef<RDxAssyConstraint> constraint = RSe::New<RDxAssyConstraint>(document.Model());
  std::unique_ptr<Document> loaded;
};

// --- Constraints -----------------------------------------------------------------------------------------------------

TEST(RelationshipsManager, EachGeometryOfEachOccurrenceHasItsOwnRow) {
  // Each call answers where the next picture of its row begins, in widths of a picture, and then
  // moves the end of the row on: by 1.2 after a narrow one, by 2.2 after a wide one. So narrow,
  // wide, narrow stand at 0, 1.2 and 3.4. The five rows differ in occurrence, kind of geometry or
  // names; were two of them one row, the later call of a round would already get a larger offset.
  AMxRelationshipsManager manager;
  RDxPassiveOccPath here, there;
  there.PushBack(1);
  for (const auto& [narrow, offset] : {std::pair{true, 0.0}, {false, 1.2}, {true, 3.4}}) {
    EXPECT_DOUBLE_EQ(manager.GetRGeometryOffset(here, 7, narrow), offset);
    EXPECT_DOUBLE_EQ(manager.GetRGeometryOffset(there, 7, narrow), offset);
    EXPECT_DOUBLE_EQ(manager.GetXGeometryOffset(here, {0, 7}, narrow), offset);
    EXPECT_DOUBLE_EQ(manager.GetOrlaGeometryOffset(here, 7, {{u"A", u"B"}}, narrow), offset);
    EXPECT_DOUBLE_EQ(manager.GetOrlaGeometryOffset(here, 7, {{u"A", u"C"}}, narrow), offset);
  }
  manager.ResetStatus();
  // The row begins at 0 again; without the reset this call would give 3.4 + 1.2 = 4.6.
  EXPECT_EQ(manager.GetRGeometryOffset(here, 7, true), 0);
}

TEST_F(GlyphNodesTest, AConstraintIsFilledOnceAndItsBoxIsItsAnchor) {
  struct : AMxConstraintNode::Extra {
    int fills = 0;
    void PopulateGlyph(AMxConstraintNode* node, TGxSceneContext*) override {
      ++fills;
      // This transform is the anchor. The line to 5 5 5 is there to show that contents do not
      // enlarge the box.
      node->GetDisplayList()->SetTransform(At(1, 2));
      TGxDisplayListBuilder::GenItemLine(node->GetDisplayList(), {}, {5, 5, 5});
    }
  } hook;
  auto& group = Add<AMxConstraintGroupNode>();
  AMxConstraintNode glyph(constraint);
  group.AddChild(&glyph);
  // The group takes constraint nodes and leaves a component's node out, so the count below stays
  // 1.
  group.AddChild(top.NodeOf(single));
  EXPECT_EQ(group.GetChildren().size(), 1u);
  EXPECT_EQ(root.GetConstraintGroupNode()->GetConstraintNode(constraint), &glyph);
  EXPECT_FALSE(group.GetConstraintNode({}).HasTarget());

  group.SetTransform(At(10));
  TGxSceneContext context;
  // With the group on the path, its transform takes part in the box of the glyph.
  context.Push(&group);
  glyph.BoundingBox(&context);
  glyph.BoundingBox(&context);
  EXPECT_EQ(hook.fills, 1);
  // A filled list is kept from one box to the next, and a rebuild of the group reaches down to the
  // glyph and has it filled a second time.
  group.Invalidate(false, TGxSceneNode::Rebuild);
  glyph.BoundingBox(&context);
  EXPECT_EQ(hook.fills, 2);
  glyph.SetVisibility(false);
  const BBox box = glyph.BoundingBox(&context);
  // The group's 10 0 and the glyph's own 1 2 add up to 11 2. A hidden glyph still has this point
  // as its box, although its list is empty.
  EXPECT_TRUE(box.min == OlGePoint3d(11, 2, 0) && box.max == box.min);
  EXPECT_EQ(glyph.GetDisplayList()->Size(), 0);

  // The glyph is a local object while the group lives on in the document, so it has to leave the
  // group before the test ends.
  group.RemoveChild(&glyph);
  // A clone keeps the transform of the group, but a file does not: the reloaded group is back at
  // the origin.
  EXPECT_EQ(CloneOf(group)->Matrix(nullptr), At(10));
  EXPECT_EQ(FindChild<AMxConstraintGroupNode>(ReloadedRoot())->Matrix(nullptr), At(0));
}

// --- Freedoms --------------------------------------------------------------------------------------------------------

struct FreedomsHook : AMxDOFNode::Extra {
  bool IsAdaptive(RSeRef<RDxComponentInstance>) override { return isAdaptive; }
  bool IsAssembly(RSeRef<RDxComponentInstance>) override { return isAssembly; }
  bool IsExcluded(RSeRef<RDxComponentInstance>) override { return isExcluded; }
  void PopulateDOF(AMxDOFNode*, TGxSceneContext*) override { ++fills; }
  // Counts just the calls whose instance can be reached, so a node that is told before its
  // reference is resolved does not count.
  void InitializeForComponent(AMxDOFNode*, RSeRef<RDxComponentInstance> of) override { told += of.HasTarget(); }

  bool isAdaptive = false, isAssembly = false, isExcluded = false;
  int fills = 0, told = 0;
};

// Being adaptive or being an assembly does not keep the arrows away; both together do, and so does
// being excluded.
TEST_F(GlyphNodesTest, FreedomsOfAdaptiveAssembliesAndExcludedInstancesStayEmpty) {
  const struct {
    bool isAdaptive, isAssembly, isExcluded;
    int fills;
    const char* firstFlag;
  } cases[] = {{true, false, false, 1, "(none)"},
               {false, true, false, 1, "(none)"},
               {true, true, false, 0, "AdaptiveAssembly"},
               {false, false, true, 0, "Excluded"}};
  for (const auto& c : cases) {
    FreedomsHook hook;
    hook.isAdaptive = c.isAdaptive, hook.isAssembly = c.isAssembly, hook.isExcluded = c.isExcluded;
    auto& node = Add<AMxDOFNode>(instance);
    // The node has asked about exclusion while it was made. Taking the answer back before
    // MigrateExcluded shows that a flag once set is not cleared by it.
    hook.isExcluded = false;
    node.MigrateExcluded();
    EXPECT_EQ(DumpedAttribute(node, u"Flags"), c.firstFlag);
    node.BoundingBox(nullptr);
    // The second box must not fill again, so one call is the most that any case allows.
    node.BoundingBox(nullptr);
    EXPECT_EQ(hook.fills, c.fills);
    // The list counts as populated even in the two cases where the hook was never called, which
    // keeps later boxes from asking again.
    EXPECT_EQ(DumpedAttribute(node, u"Flags"), "DLPopulated");

    const AMxDOFNode* clone = CloneOf(node);
    // A clone starts without flags and so without the mark of being filled, but it refers to the
    // same instance.
    EXPECT_FALSE(clone->IsFlagOn(~0u));
    EXPECT_EQ(clone->ComponentInstance(), instance);
  }
}

// Their hook may place them each time, once or never. No document holds the place that it gives them.
TEST_F(GlyphNodesTest, FreedomsStandWhereTheyWerePutLast) {
  struct : AMxDOFNode::Extra {
    void PopulateDOF(AMxDOFNode* node, TGxSceneContext*) override {
      // Without a place the transform of the list stays as it was, which is why the last case
      // below still shows 6.
      if (place) node->GetDisplayList()->SetTransform(*place);
    }
    std::optional<OlGeMatrix3d> place;
  } hook;
  auto& node = Add<AMxDOFNode>(instance);
  const auto placeOf = [](AMxDOFNode& node) { return node.BoundingBox(nullptr).min.x; };
  for (const double own : {0, 3}) {
    // In the round with 0 nothing is set, so the node has no place of its own to store. In the
    // round with 3 this replaces the 6 that the hook left behind.
    if (own) node.GetDisplayList()->SetTransform(At(own));
    const struct {
      std::optional<OlGeMatrix3d> byHook;
      double shown;
    } cases[] = {{{}, own}, {At(5), 5}, {At(6), 6}, {{}, 6}};
    for (const auto& [byHook, shown] : cases) {
      node.Invalidate(false, TGxSceneNode::Rebuild);
      hook.place = byHook;
      EXPECT_EQ(placeOf(node), shown);
      AMxDOFNode& copy = *CloneOf(node);
      AMxDOFNode& stored = *FindChild<AMxDOFNode>(ReloadedRoot()).GetTarget();
      // The hook would also place the loaded node when its box is asked for. With the place gone,
      // that box shows what the file holds: 0 or 3, never 5 or 6.
      hook.place.reset();
      EXPECT_EQ(placeOf(stored), own);
      EXPECT_EQ(copy.GetDisplayList()->StoredTransform().has_value(), own != 0);
      // Neither cloning nor saving may move the node that is on show back to its own place.
      EXPECT_EQ(placeOf(node), shown) << "saved";
    }
  }
}

// Version 0 ends after the two bytes, and version 1 adds the flags, of which Excluded is kept and
// DLPopulated dropped. Version 2 keeps both. Nodes of the first two are queued for the migrator,
// but only in the full application.
TEST_F(GlyphNodesTest, OldFreedomsKeepWhatTheirVersionKnew) {
  using enum AMxDOFNode::EFlag;
  Add<AMxDOFNode>(instance);
  const struct {
    std::uint16_t version;
    bool isPopulated, isExcluded, waits;
  } cases[] = {{0, false, false, true}, {1, false, true, true}, {2, true, true, false}};
  for (const bool isFull : {false, true})
    for (const auto& c : cases) {
      SCOPED_TRACE(c.version);
      machine.fullApplication = isFull;
      FreedomsHook hook;
      RSeRecordingMigrator migrator(u"CMxSetExcludeFlagToDOFNodeMigrator");
      // The record is written by hand in the layout of that version; the reload below then reads
      // it.
      StoreAs<AMxDOFNode>(document, c.version, [&](const AMxDOFNode&, RSeStream& stream) {
        Write(stream, instance, std::uint8_t{9}, std::uint8_t{200});
        if (c.version >= 1) Write(stream, std::uint32_t{DLPopulated | Excluded});
      });
      AMxDOFNode& node = *FindChild<AMxDOFNode>(ReloadedRoot()).GetTarget();
      // The second of the two bytes, shown as a number without a sign.
      EXPECT_EQ(DumpedAttribute(node, u"RelativeId"), "200");
      EXPECT_EQ(node.IsFlagOn(DLPopulated), c.isPopulated);
      EXPECT_EQ(node.IsFlagOn(Excluded), c.isExcluded);
      EXPECT_EQ(hook.told, 1);
      EXPECT_EQ(migrator.queued.size(), c.waits && isFull);
    }
}

// --- Interfaces ------------------------------------------------------------------------------------------------------

TEST_F(GlyphNodesTest, UnknownKindsOfInterfacesShowTheFirstPicture) {
  // Kinds 6 and 7 share a picture. 9 and the largest value have none of their own and fall back to
  // 16.
  for (const auto& [type, picture] : {std::pair{5u, 21}, {6u, 22}, {7u, 22}, {8u, 23}, {9u, 16}, {~0u, 16}})
    EXPECT_EQ(Interface(nullptr, nullptr, {}, Interface::EConstraintType{type}).ImageID(nullptr), picture);
}

TEST_F(GlyphNodesTest, InterfacesCastShadowsOnlyIfTheUserWants) {
  RecordedView view(document);
  TGxRenderContext context(&view.context);
  view.context.SetRenderStyle(TGxRenderStyle::ShadowPass, true);
  // One target records both rounds, so the one that must draw nothing comes first.
  for (const bool wanted : {false, true}) {
    preferences.SetShadowOption(TGxDisplayPreferences::GlyphShadow, wanted);
    Interface().Render(&context);
    EXPECT_EQ(view.target.Find("DrawMarker2D").size(), wanted);
  }
}

TEST_F(GlyphNodesTest, TheActivePartsOwnInterfacesAreUpToTheHookAndFitNoSearch) {
  auto* glyph = RSe::New<Interface>(&cube.Node());
  // The path is pushed by hand, from the scene's root to the glyph, as the glyph was not added to
  // the part as a child. A new context for each question lets a changed role take effect.
  const auto shows = [&] {
    TGxSceneContext context;
    for (TGxSceneNode* node :
         std::initializer_list<TGxSceneNode*>{cubeDocument.SceneRoot().GetTarget(), &cube.Node(), glyph})
      context.Push(node);
    return glyph->IsVisible(&context);
  };
  EXPECT_FALSE(glyph->IsVisible(nullptr));
  const auto role = PushAttr<PMxPartRoleAttr>(cube.Node(), PMxPartRoleAttr::Background);
  EXPECT_FALSE(shows());
  role->SetRole(PMxPartRoleAttr::Active);
  EXPECT_TRUE(shows());
  {
    // The default answers of the hook are enough to hide the glyph. The braces end it here, so
    // that the last refusal below is due to the attribute.
    const Interface::Extra unwilling;
    EXPECT_FALSE(shows());
  }
  // A search for this very type is on, but the part's own glyph is no partner in it and
  // disappears.
  PushAttr<KWxConstraintInterfaceVisAttribute>(cube.Node(), glyph->GetInterfaceType(), top.PathOf({left}));
  EXPECT_FALSE(shows());
}

TEST_F(GlyphNodesTest, ACompositeListsItsMembersAsTheyWereAdded) {
  auto &a = Add<Interface>(nullptr, instance, OlGePoint3d(), Interface::EConstraintType{1}), &b = Add<Interface>();
  auto& composite = Add<Composite>(nullptr, instance, OlGePoint3d(1, 2, 3));
  // The list takes duplicates: types 1, 0, 1. Removing the first member takes away its first entry
  // alone and leaves 0, 1; removing the composite, which is no member of itself, changes nothing.
  for (Interface* member : {&a, &b, &a}) composite.AddMember(member);
  composite.RemoveMember(&a);
  composite.RemoveMember(&composite);
  const auto typesIn = [](Interface& node) {
    Interface::Members members;
    node.GetMembers(members);
    std::string types;
    for (const RSeRef<Interface>& member : members) types += std::to_string(member->GetInterfaceType());
    return types;
  };
  EXPECT_EQ(typesIn(composite), "01");
  EXPECT_EQ(typesIn(*CloneOf(composite)), "01");
  Composite& again = *FindChild<Composite>(ReloadedRoot()).GetTarget();
  EXPECT_EQ(typesIn(again), "01");
  EXPECT_EQ(again.GetInterfaceType(), Interface::Composite);
  EXPECT_EQ(again.GetLocation(), OlGePoint3d(1, 2, 3));
  const RSeRef<Interface> member = &a;
  // The composite refers to its members without owning them, so they outlive it.
  composite.Destroy(true);
  EXPECT_TRUE(member.HasTarget());
}

TEST_F(GlyphNodesTest, AnOldInterfaceWaitsForTheApplication) {
  Add<Interface>();
  for (const bool isViewer : {false, true}) {
    machine.viewer = isViewer;
    RSeRecordingMigrator migrator(u"OldInterfaces");
    // The tie is by class name and version, and it has to stand before the reload that reads the
    // old record.
    RSe::TieMigrator(u"KWxCompInterfaceNode", 0, migrator.Name());
    StoreAs<Interface>(document, 0, [&](const Interface&, RSeStream& stream) {
      Write(stream, instance, BBox({}, {1, 2, 3}), std::uint32_t{4});
    });
    Interface& node = *FindChild<Interface>(ReloadedRoot()).GetTarget();
    // The reference written from this document leads to the instance in the loaded one.
    EXPECT_EQ(node.GetLogical(), Assembly::In(*loaded).Model().Find(single));
    EXPECT_EQ(node.GetBoundingBox().max, OlGePoint3d(1, 2, 3));
    EXPECT_EQ(node.GetInterfaceType(), 4u);
    EXPECT_EQ(migrator.queued.size(), !isViewer);
  }
}

// --- Their attributes ------------------------------------------------------------------------------------------------

TEST_F(GlyphNodesTest, AUsedInterfaceIsHiddenUnlessTheDocumentIgnoresThat) {
  constraint->SetName(u"Mate:1");
  const auto hidden = PushAttr<KWxInterfaceNeverVisibleAttr>(root, constraint, false, 3);
  // The attribute sits on the root, and this path narrows it to the single cube; the others stay.
  hidden->PersistentPath().LocalPath() = top.PathOf({single});
  const auto cubes = [&] {
    RecordedView view(document);
    return CubesIn(view);
  };
  EXPECT_EQ(cubes(), AsPlacedBut({"0 0"}));
  EXPECT_TRUE(DumpOf(*hidden).ends_with("|Participating constraint|Mate:1|"));
  std::list<IDumpObj*> children;
  hidden->Dump_Children(IDumpObj::AllChildren, {}, children);
  EXPECT_EQ(std::ranges::count(children, static_cast<IDumpObj*>(constraint.GetTarget())), 1);

  document.SceneDoc().SetIgnoresNeverVisible(true);
  EXPECT_EQ(cubes(), c_asPlaced);
  // While the document ignores the attribute, its path does not resolve to an occurrence.
  EXPECT_TRUE(hidden->GetOccurrencePath()->Empty() && hidden->HasBadPendingPathTarget());
  // Set back, so that the cube returning further down is the work of SetUse alone.
  document.SceneDoc().SetIgnoresNeverVisible(false);

  // A clone loses its constraint and hides nothing.
  const SmartPtr<KWxInterfaceNeverVisibleAttr> clone = CloneOf(*hidden);
  EXPECT_TRUE(clone->IsVisible());
  EXPECT_TRUE(DumpOf(*clone).ends_with("|Participating constraint||"));

  hidden->SetUse(false);
  EXPECT_EQ(cubes(), c_asPlaced);
  EXPECT_EQ(DumpedAttribute(*hidden, u"Used"), "false");
  // Saved while out of use, yet it hides again after loading. Its priority is 0 until SetUse
  // raises it to 5.
  const auto again = FindAttr<KWxInterfaceNeverVisibleAttr>(ReloadedRoot());
  EXPECT_FALSE(again->IsVisible()) << "what is loaded is in use";
  EXPECT_EQ(again->GetPriority().value, 0);
  EXPECT_EQ(again->GetConstraint()->GetName(), u"Mate:1");
  again->SetUse(true);
  EXPECT_EQ(again->GetPriority().value, 5);
}

TEST_F(GlyphNodesTest, LoadedAttributesOfInterfacesAreInUseAndOfTheLowestPriority) {
  const auto result = PushAttr<KWxInterfaceResultAttr>(root, constraint);
  PushAttr<KWxInterfaceVisibilityAttr>(root, false, 7);
  // The current layout goes first, because StoreAs changes what later saves of the document write.
  for (const bool isOld : {false, true}) {
    if (isOld) {
      // Version 0 held nothing, so the loaded attributes show their defaults: no constraint, and
      // visible.
      StoreAs<KWxInterfaceResultAttr>(document, 0, [](auto&, RSeStream&) {});
      StoreAs<KWxInterfaceVisibilityAttr>(document, 0, [](auto&, RSeStream&) {});
    }
    const TGxGroupNode& again = ReloadedRoot();
    EXPECT_TRUE(FindAttr<KWxInterfaceResultAttr>(again)->IsUsed());
    EXPECT_EQ(FindAttr<KWxInterfaceResultAttr>(again)->GetAssyConstraint().HasTarget(), !isOld);
    EXPECT_EQ(FindAttr<KWxInterfaceVisibilityAttr>(again)->IsVisible(), isOld);
    // The 7 from above is not stored in either layout.
    EXPECT_EQ(FindAttr<KWxInterfaceVisibilityAttr>(again)->GetPriority().value, -1);
  }
  result->SetUse(true);
  const SmartPtr<KWxInterfaceResultAttr> clone = CloneOf(*result);
  EXPECT_FALSE(clone->IsUsed() || clone->GetAssyConstraint().HasTarget());
}

}  // namespace
