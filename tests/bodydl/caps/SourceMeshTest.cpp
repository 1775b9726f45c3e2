/*
 * Tests the store that keeps meshes and spatial nodes of a body between draws: when an entry is
 * made, when it is dropped and which look or number it is found under. SpatialNode counts its
 * living instances, which shows whether the store has deleted a node it was given. The first tests
 * drive the store through the builder and the transaction manager; the others use the maps and the
 * style data directly.
 */
#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "tests/support/BodyDL.h"

#include <gtest/gtest.h>

namespace {

// Tells whether it still exists.
class SpatialNode : public ISpatialLODNode {
 public:
  // The counter is held by reference, so it must be declared before whatever keeps the node.
  explicit SpatialNode(int& count) : m_count(count) { ++m_count; }
  ~SpatialNode() override { --m_count; }

 private:
  int& m_count;
};

TEST(SourceMesh, IsMadeOnFirstUseAndFollowsUndo) {
  int nodes = 0;
  ShownBody box;
  EXPECT_EQ(box.builder.GetCachedSourceMesh(), nullptr);
  EXPECT_FALSE(box.builder.DirtyCachedQVRNodeAndSourceMesh());

  // Calling this after a step also checks that step: the old node must be gone from the cache, and
  // a count of exactly 1 shows that it was deleted as well.
  const auto cache = [&] {
    EXPECT_FALSE(box.builder.HasCachedQVRNode());
    EXPECT_TRUE(box.builder.CachedSourceMesh().SetCachedQVRNode(new SpatialNode(nodes)));
    EXPECT_TRUE(box.builder.HasCachedQVRNode());
    EXPECT_EQ(nodes, 1);
  };
  RSeTxnMgr::Begin();
  cache();
  RSeTxnMgr::Commit();
  EXPECT_TRUE(box.builder.HasCachedQVRNode());
  // A commit keeps the node, while undo and redo each drop it, as the first check in cache()
  // confirms.
  RSeTxnMgr::Undo();
  cache();
  RSeTxnMgr::Redo();
  cache();
  EXPECT_TRUE(box.builder.DirtyCachedQVRNodeAndSourceMesh());
  cache();

  // The node was cached before this transaction and nothing is changed within it, yet the abort
  // drops it.
  RSeTxnMgr::Begin();
  EXPECT_TRUE(box.builder.HasCachedQVRNode());
  RSeTxnMgr::Abort();
  EXPECT_FALSE(box.builder.HasCachedQVRNode());
  EXPECT_EQ(nodes, 0);
}

TEST(SourceMesh, MayGoBeforeItsTransaction) {
  int nodes = 0;
  // The body is destroyed while the transaction is still open. The commit and the undo that follow
  // must cope with a store that no longer exists.
  RSeTxnMgr::Begin();
  {
    ShownBody box;
    box.builder.CachedSourceMesh().SetCachedQVRNode(new SpatialNode(nodes));
  }
  EXPECT_EQ(nodes, 0);
  RSeTxnMgr::Commit();
  RSeTxnMgr::Undo();
}

TEST(SourceMesh, KeepsTheDrawingOfOneLook) {
  Document part;
  const auto style = FWxRenderingStyle::CreateStyle(part.Graphics(), u"Steel", 0, {});
  const auto other = FWxRenderingStyle::CreateStyle(part.Graphics(), u"Brass", 0, {});
  other->SetRenderAttributes(GRxMaterial(GRxColor(1, 0.8f, 0, 1)));
  // The first two looks share a style and differ in the draw mode alone; the third has the same
  // mode as the first but another colour.
  const SmartPtr<PMxPartDrawAttr> look(new PMxPartDrawAttr(style, {})), wire(new PMxPartDrawAttr(style, {}));
  const SmartPtr<PMxPartDrawAttr> brass(new PMxPartDrawAttr(other, {}));
  wire->SetDrawMode(PMxPartDrawAttr::WireFrame);

  int nodes = 0;
  BLxSourceMeshMap map;
  bool matches = true;
  EXPECT_EQ(map.GetCachedPatternQVRNode(nullptr, matches), nullptr);
  EXPECT_FALSE(matches);
  // An empty map reports a match for a real look although it has no node to return. For a null
  // look it reports none.
  EXPECT_EQ(map.GetCachedPatternQVRNode(look.get(), matches), nullptr);
  EXPECT_TRUE(matches);

  auto* node = new SpatialNode(nodes);
  map.SetCachedPatternQVRNode(look.get(), node);
  EXPECT_EQ(map.GetCachedPatternQVRNode(look.get(), matches), node);
  // A look that differs gets neither the node nor a match, but it does not push the node out:
  // clearing afterwards still finds something to delete.
  for (const auto& stranger : {wire, brass}) {
    EXPECT_EQ(map.GetCachedPatternQVRNode(stranger.get(), matches), nullptr);
    EXPECT_FALSE(matches);
  }
  EXPECT_TRUE(map.ClearPatternQVRNode());
  EXPECT_EQ(nodes, 0);
  EXPECT_EQ(map.GetCachedPatternQVRNode(brass.get(), matches), nullptr);
  EXPECT_TRUE(matches);
}

TEST(SourceMesh, LooksAreComparedByWhatTheyShow) {
  using Data = FWxRenderingStyleData;
  const struct {
    // Each row changes one field in a copy of the same data. Name, cutout file and an unused mask
    // do not count, nor does a shift of 5e-7 in the texture scale, while the bump amount counts
    // down to 1e-11.
    void (*change)(Data& data);
    bool looksAlike;
  } cases[] = {
      {[](Data& data) { data.name = u"other"; }, true},
      {[](Data& data) { data.cutoutFile = u"other.png"; }, true},
      {[](Data& data) { data.textureOpacity += 1e-5f; }, false},
      {[](Data& data) { data.textureScale += 5e-7f; }, true},
      {[](Data& data) { data.textureMask = GRxColor(1, 1, 1, 1); }, true},  // while it is not masked
      {[](Data& data) { data.isTextureMasked = true; }, false},
      {[](Data& data) { data.bumpAmount += 1e-11; }, false},
      {[](Data& data) { data.cutoutScale = 2; }, false},
      {[](Data& data) { data.refraction = 1.5; }, false},
      {[](Data& data) { data.category = u"Metal"; }, false},
      {[](Data& data) { data.textureFile = u"other.png"; }, false},
  };
  Data plain;
  plain.textureFile = plain.bumpFile = plain.cutoutFile = u"wood.png";
  for (const auto& test : cases) {
    Data changed = plain;
    test.change(changed);
    EXPECT_EQ(plain.LooksLike(changed), test.looksAlike) << &test - cases;
  }
}

TEST(SourceMesh, OfCachedBodiesAreFoundByNumber) {
  BLxCGSourceMeshMap map;
  QMTxBlendrixBody* found = nullptr;
  // The number 2 to the power of 40 does not fit into 32 bits, so a key that was cut short would
  // become 0.
  EXPECT_FALSE(map.FindSourceMesh(1ull << 40, found));
  auto* mesh = new QMTxBlendrixBody(nullptr);
  EXPECT_TRUE(map.InsertSourceMesh(1ull << 40, nullptr));
  EXPECT_TRUE(map.InsertSourceMesh(1ull << 40, mesh));
  // Inserting null succeeds but does not replace the mesh already stored under the number, whereas
  // the mesh did replace the null entered before it.
  EXPECT_TRUE(map.InsertSourceMesh(1ull << 40, nullptr));
  EXPECT_TRUE(map.FindSourceMesh(1ull << 40, found));
  EXPECT_EQ(found, mesh);
  map.InvalidateData();
  EXPECT_FALSE(map.FindSourceMesh(1ull << 40, found));
}

}  // namespace
