/*
 * Follows client feature nodes from creation to destruction by the log of a hook, then loads
 * documents in an old format, in which nodes may turn out to be parts of meshes. Nodes of a mesh
 * go to the mesh service, which records them as a head with its members, while the rest are
 * initialized through the hook. Log and record are both emptied when read, so an expectation
 * covers what happened since the last reading.
 */
#include "framework/nodes/KWxClientFeatureNode.h"

#include "app/model/Document.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/runtime/RSeClone.h"

#include <gtest/gtest.h>

namespace {

struct FeatureHook : KWxClientFeatureNode::Extra {
  std::string log;
  void SetVisible(RSeRef<RDxClientFeature>) override { log += "visible "; }
  void SetSelector(KWxClientFeatureNode*) override { log += "selector "; }
  void OnInitialize(KWxClientFeatureNode* node, RSeRef<RSeIDed>) override {
    // The id tells when the call came: a new node still has 0, a loaded one has the id it was
    // saved with.
    log += "initialize" + std::to_string(node->GetNodeId()) + " ";
  }
  void OnTerminate(KWxClientFeatureNode*, RSeRef<RDxClientFeature> of) override {
    log += of.HasTarget() ? "terminate " : "terminate-empty ";
  }
  std::string Take() { return std::exchange(log, {}); }
};

class KWxClientFeatureNodeTest : public testing::Test {
 protected:
  // Sets the id after construction, so the hook has already seen the node with 0. Each client id
  // becomes a custom graphics child, and these children are what decides about meshes when an old
  // document is loaded.
  KWxClientFeatureNode* MakeNode(std::uint32_t id, std::initializer_list<WString> clients = {}) {
    auto* node = RSe::New<KWxClientFeatureNode>(document.Graphics(), nullptr, feature);
    node->SetNodeId(id);
    for (const WString& client : clients) {
      auto* graphics = RSe::New<TGxCustomGraphicsNode>(node);
      graphics->SetClientID(client);
      node->AddChild(graphics);
    }
    document.SceneRoot()->AddChild(node);
    return node;
  }
  const KWxClientFeatureNode& NodeOf(const Document& from, std::size_t child) {
    return static_cast<const KWxClientFeatureNode&>(*from.SceneRoot()->GetChildren().at(child).GetTarget());
  }

  // The ids of the nodes that make up each mesh, the head first; 0 without one.
  std::vector<std::vector<std::uint32_t>> MendedMeshes() {
    std::vector<std::vector<std::uint32_t>> meshes;
    // The service outlives the test, so its record is taken out and left empty for the next load.
    for (const auto& [head, members] : std::exchange(util.fixed, {})) {
      meshes.push_back({head.HasTarget() ? head->GetNodeId() : 0});
      for (const auto& member : members) meshes.back().push_back(member->GetNodeId());
    }
    return meshes;
  }

  Document document;
  RDxClientFeature* feature = RSe::New<RDxClientFeature>(document.Model());
  FWxMeshUtil& util = FWxMeshUtil::Get();
  FeatureHook hook;
};

TEST_F(KWxClientFeatureNodeTest, IsVisibleAndInitializedFromTheStart) {
  KWxClientFeatureNode* node = MakeNode(7);
  EXPECT_EQ(hook.Take(), "selector visible initialize0 ");
  ASSERT_TRUE(FindAttr<KWxUserVisibilityAttr>(*node));
  EXPECT_TRUE(FindAttr<KWxUserVisibilityAttr>(*node)->IsVisible());
  EXPECT_EQ(document.SceneRoot()->FindChildNode(7, TGxSceneNode::ClientFeature), RSeRef<TGxSceneNode>(node));
  EXPECT_FALSE(KWxClientFeatureNode::BuildSceneNode({}, nullptr, feature, true).HasTarget()) << "no hook makes one";

  const auto copies = RSeCloneCommander().Copy({node}, document.Graphics());
  EXPECT_EQ(static_cast<KWxClientFeatureNode*>(copies.at(0))->GetNodeId(), 7u);
  EXPECT_EQ(static_cast<KWxClientFeatureNode*>(copies.at(0))->GetClientFeature(), node->GetClientFeature());
  // Copying calls no hook. The copy is not below the scene root either, yet it is saved with its
  // segment and initialized on loading.
  EXPECT_EQ(hook.Take(), "");

  Document loaded(document.Save());
  EXPECT_EQ(hook.Take(), "initialize7 initialize7 ") << "the node and its copy";
  EXPECT_TRUE(NodeOf(loaded, 0).GetClientFeature().HasTarget());
  node->Destroy(true);
  EXPECT_EQ(hook.Take(), "terminate ");

  // Never added to the scene, so the test has to delete it itself.
  const std::unique_ptr<KWxClientFeatureNode> empty(
      RSe::New<KWxClientFeatureNode>(document.Graphics(), nullptr, nullptr));
  // Without a feature the hook is not asked about visibility, but the node gets its visibility
  // attribute all the same.
  EXPECT_EQ(hook.Take(), "selector initialize0 ");
  EXPECT_TRUE(FindAttr<KWxUserVisibilityAttr>(*empty));
}

TEST_F(KWxClientFeatureNodeTest, OfOldDocumentsMayBecomeMeshes) {
  const WString member = util.GetClientId(IFxMeshUtil::MemberClient), head = util.GetClientId(IFxMeshUtil::HeadClient);
  MakeNode(1, {member});
  MakeNode(2, {head});
  MakeNode(3, {member});
  MakeNode(4, {u"somebody", member, member});
  MakeNode(5, {u"somebody"});
  MakeNode(6);
  MakeNode(7, {head});
  const auto store = [&] {
    // Writes the layout of version 0: the part of the base class, then component, feature and id.
    // The reader expects this order.
    document.Database().StoreAs(RSeMeta<KWxClientFeatureNode>::Get(), 0, [](const void* object, RSeStream& stream) {
      const auto* node = static_cast<const KWxClientFeatureNode*>(object);
      stream.GetMetaContext().GetBaseMT()->_Save(const_cast<void*>(object), stream);
      stream.Write(node->GetComponent());
      stream.Write(node->GetClientFeature());
      stream.Write(node->GetNodeId());
    });
    return document.Save();
  };
  const RSeBytes old = store();
  hook.Take();
  {
    const Document loaded(old);
    // Node 1 is a member with no head before it, so its mesh has head 0. Node 2 is a head and
    // gathers 3 and 4, the latter twice for its two member children. Node 7 is a head without
    // members; 5 and 6 have no mesh graphics and stay out.
    EXPECT_EQ(MendedMeshes(), (std::vector<std::vector<std::uint32_t>>{{0, 1}, {2, 3, 4, 4}, {7}}));
    EXPECT_EQ(hook.Take(), "initialize5 initialize6 ") << "the others are the application's";
  }

  // Without the service no mesh can be mended, so all seven nodes are initialized like ordinary
  // ones.
  RSe::StaticInterfaceSet()->Remove(UTxGuidForIFxMeshUtil);
  hook.Take();
  const Document loaded(old);
  // Put back right after loading, because the set is static and other tests need the service.
  RSe::StaticInterfaceSet()->Add(UTxGuidForIFxMeshUtil, &util);
  EXPECT_TRUE(MendedMeshes().empty());
  EXPECT_EQ(hook.Take(), "initialize1 initialize2 initialize3 initialize4 initialize5 initialize6 initialize7 ");
}

}  // namespace
