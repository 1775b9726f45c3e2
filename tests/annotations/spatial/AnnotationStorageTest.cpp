/*
 * Writes annotation nodes the way earlier versions of their classes stored them, loads the bytes
 * and checks what the load fills in. StoreAs sets how one class is written, and recorders made
 * before the load count which migrators were queued. The first test walks the versions of the
 * common annotation class, the second those of the weld symbol, which moves from below the beads
 * to an annotation view.
 */
#include "annotations/spatial/AnnotationNodes.h"
#include "annotations/spatial/KWxWeldSymbolNode.h"
#include "bodydl/solid/TGxBodyDLNode.h"
#include "framework/core/Children.h"
#include "framework/nodes/KWx3daViewNode.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/framework/model/AnnotationObjects.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/runtime/RSeMigration.h"
#include "host/runtime/RSeRow.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "tests/support/OldVersion.h"
#include "tests/support/Settings.h"

namespace {

class OldAnnotations : public SettingsTest {};

TEST_F(OldAnnotations, GetWhatTheirVersionLacked) {
  for (const bool isViewer : {false, true})
    for (std::uint16_t version = 0; version <= 5; ++version) {
      SCOPED_TRACE(testing::Message() << "version " << version << ", viewer " << isViewer);
      Document document;
      auto* composite = RSe::New<KWx3daCompositeNode>(document.Graphics(), RSe::New<DUx3DAnnotation>(document.Model()));
      auto* frame = RSe::New<KWx3daGDTNode>(document.Graphics(), RSe::New<DUx3DAnnotation>(document.Model()));
      composite->AddChild(frame);
      document.SceneRoot()->AddChild(composite);
      // Fields are written in the order in which the versions added them, so a later version holds
      // those of the earlier ones too. Versions 3 and 5 add none here.
      StoreAs<KWx3DAnnotationNode>(document, version, [&](const KWx3DAnnotationNode& node, RSeStream& stream) {
        stream.Write(node.Get3DAnnotation());
        if (version >= 1) stream.Write(node.GetAttachedDisplaylist()), stream.Write(node.GetAnchorNode());
        if (version >= 2) stream.Write(node.GetParentNode());
        if (version >= 4) stream.Write(std::uint32_t{77});
      });
      const RSeBytes stored = document.Save();

      RSeRecordingMigrator nodeIds(u"TGxSceneNodeIdMigrator");
      // The viewer mode is on just while the file loads, as that is when it decides whether ids
      // are queued and masks filled.
      machine.viewer = isViewer;
      Document loaded(stored);
      machine.viewer = false;
      const auto parent = FindChild<KWx3daCompositeNode>(*loaded.SceneRoot().GetTarget());
      ASSERT_TRUE(parent.HasTarget());
      const auto child = FindChild<KWx3daGDTNode>(*parent.GetTarget());
      ASSERT_TRUE(child.HasTarget());
      EXPECT_TRUE(child->IsDisplayListValid());
      EXPECT_TRUE(child->Get3DAnnotation().HasTarget());
      // Version 0 wrote neither of these, so loading has to make them.
      EXPECT_TRUE(child->GetAnchorNode().HasTarget() && child->GetAttachedDisplaylist().HasTarget());
      EXPECT_EQ(child->GetParentNode().GetTarget(), parent.GetTarget());
      EXPECT_EQ(child->GetNodeId(), version >= 4 ? 77u : 0u);
      // Below version 4 the composite and the frame each need an id, hence two. A viewer queues
      // neither.
      EXPECT_EQ(nodeIds.queued.size(), version < 4 && !isViewer ? 2u : 0u);
      EXPECT_EQ(child->MaskList()->GetStencilWindows()->Masks().size(), version < 5 && !isViewer ? 1u : 0u);
    }
}

// The beads of a weldment, with a symbol below them.
struct Weldment {
  Document document{IFxDocument::Assembly};
  KWxComponentNode* root = RSe::New<KWxComponentNode>(document.Graphics());
  KWxComponentNode* beads = RSe::New<KWxWeldbeadNode>(document.Graphics(), RSe::New<RDxWeldbead>(document.Model()));
  DUxWeldFeatureSymConstraint* constraint = RSe::New<DUxWeldFeatureSymConstraint>(document.Model());

  Weldment() {
    document.Graphics()->AddRoot(static_cast<TGxGroupNode*>(root));
    auto* instance = RSe::New<KWxWeldbeadInstanceNode>(
        document.Graphics(), RSe::New<RDxComponentInstance>(document.Model()), RSeRef<AMxDOFNode>(), OlGeMatrix3d());
    // The symbol hangs under the beads, which the root reaches through this instance.
    instance->SetInstancedNode(beads);
    root->AddChild(instance);
    beads->AddChild(RSe::New<KWxWeldSymbolNode>(document.Graphics(), constraint));
  }

  RSeBytes SaveAs(std::uint16_t version) {
    const RSeRef<RSeIDed> model = constraint;
    if (version >= 2) {
      StoreAs<KWxWeldSymbolNode>(document, version, [=](const auto&, RSeStream& stream) { stream.Write(model); });
      return document.Save();
    }
    // Before version 2 the constraint was stored by a class in between, so the record is built in
    // layers: that class writes its own base and then the model, and the symbol adds nothing
    // beyond its base.
    RSeMetaType* former = RSeMeta<KWxFeatureSymNode>::Get();
    document.Database().StoreAs(former, 0, [=](const void* object, RSeStream& stream) {
      former->Parent()->_Save(const_cast<void*>(object), stream);
      stream.Write(model);
    });
    const auto writeBase = [=](const void* object, RSeStream& stream) {
      stream.GetMetaContext().GetBaseMT()->_Save(const_cast<void*>(object), stream);
    };
    document.Database().StoreAs(RSeMeta<KWxWeldSymbolNode>::Get(), version, writeBase, former);
    return document.Save();
  }
};

TEST_F(OldAnnotations, WeldSymbolsMoveToAnAnnotationView) {
  RSe::TieMigrator(u"KWxWeldSymbolNode", 0, u"InOwnSegment");
  RSe::TieMigrator(u"KWxWeldSymbolNode", 1, u"InSegmentOfFeature");
  // The index is the version. Versions 0 and 1 come in without a constraint and queue the tied
  // migrators, version 0 both and version 1 just the second. From version 5 on the symbol stays
  // below the beads.
  const struct {
    bool hasConstraint, isValid, moves;
    std::size_t ownPass, featurePass, nodeIds;
  } byVersion[] = {{false, true, true, 1, 1, 0}, {false, true, true, 0, 1, 0}, {true, false, true, 0, 0, 1},
                   {true, true, true, 0, 0, 1},  {true, false, true, 0, 0, 1}, {true, false, false, 0, 0, 0},
                   {true, true, false, 0, 0, 0}};
  for (std::uint16_t version = 0; const auto& expected : byVersion) {
    SCOPED_TRACE(version);
    RSeRecordingMigrator own(u"InOwnSegment"), feature(u"InSegmentOfFeature"), nodeIds(u"TGxSceneNodeIdMigrator");
    // The version is counted up here, after the trace has taken it.
    Document loaded(Weldment().SaveAs(version++), IFxDocument::Assembly);
    const TGxGroupNode& root = *loaded.SceneRoot().GetTarget();
    const auto& beads = *RSe::Cast<TGxGroupNode>(FindChild<TGxInstanceNode>(root)->InstancedNode().GetTarget());
    const TGxGroupNode* view = FindChild<KWx3daViewNode>(root).GetTarget();
    EXPECT_EQ(view != nullptr, expected.moves);
    EXPECT_EQ(beads.GetChildren().empty(), expected.moves);

    const auto symbol = FindChild<KWxWeldSymbolNode>(view ? *view : beads);
    ASSERT_TRUE(symbol.HasTarget());
    EXPECT_EQ(symbol->GetSymbolConstraint().HasTarget(), expected.hasConstraint);
    // Both are null when the constraint is missing, so this holds for versions 0 and 1 too.
    EXPECT_EQ(symbol->Get3DAnnotation().GetTarget(), symbol->GetSymbolConstraint().GetTarget());
    EXPECT_EQ(symbol->IsDisplayListValid(), expected.isValid);
    EXPECT_EQ(own.queued.size(), expected.ownPass);
    EXPECT_EQ(feature.queued.size(), expected.featurePass);
    EXPECT_EQ(nodeIds.queued.size(), expected.nodeIds);
    // What was loaded is stored once more and must load again.
    EXPECT_NO_THROW(Document(loaded.Save(), IFxDocument::Assembly));
  }
}

}  // namespace
