/*
 * Renders a live box and a cached node built from the shape taken from it, and compares the two
 * pictures byte for byte. The constructor takes the shape along the path from the part to the box
 * and puts it in a cache leaf; Picture then shows whichever node it is given in the same view and
 * place. The lookup of the bridge is static state shared by all, so the fixture replaces it for
 * the length of a test.
 */
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/retained/TGxRenderDataUtil.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "tests/drawingviews/ViewFixture.h"

namespace {

struct CachedBody : TGxCachedGraphicsSceneNode {
  ENodeType NodeType() const override { return Body; }
};

class CachedBodyInAView : public ViewTest {
 protected:
  SheetWindow<GRxSoftwareTarget> screen;
  TGxRenderContext context{&screen.graphics};
  TGxSpatialDBBridge bridge;
  // Initialised before the constructor's body runs, so it holds the lookup that was there before
  // the replacement.
  const decltype(TGxRenderDataUtil::s_bridgeOf) formerBridgeOf = TGxRenderDataUtil::s_bridgeOf;
  PMxBodyNode& live = Box();
  CachedBody cached;

  CachedBodyInAView() {
    TGxRenderDataUtil::s_bridgeOf = [this](IFxDocument&) { return &bridge; };
    TGxScenePath path;
    path.Push(&part.Node()), path.Push(&live);
    cached.SetCacheLeaf(std::make_shared<TGxCacheLeaf>(TGxCacheLeaf{.shape = TGxCacheShape::Take(path, graphics)}));
    cached.SetDbBridge(&bridge);
    LookFrom({6, -10, 4});
  }
  // The replacement captures this fixture, so it must not stay behind when the fixture is gone.
  ~CachedBodyInAView() override { TGxRenderDataUtil::s_bridgeOf = formerBridgeOf; }

  std::vector<std::uint8_t> Picture(TGxSceneNode& body, bool ofHighlight = false) {
    view.DeleteBodies();
    // Cleared along with the bodies, so that nothing measured for the previous picture is carried
    // into this one.
    view.ClearPersistentShadedModelBBox();
    Add(body, {1, 0, -2});
    TGxPrimAttrCtx* attributes = screen.graphics.GetPrimAttrCtx();
    screen.target.Clear(GRxBuffer::ColorAndDepth);
    view.DoRender(&context, attributes, true, {}, false, {}, {}, true, false, -1);
    if (ofHighlight) {
      // Wipes the ordinary picture, so that the image returned holds the highlight alone.
      screen.target.Clear(GRxBuffer::ColorAndDepth);
      view.DrawBodies(&screen.graphics, attributes, view.GetFaceList(), {}, false);
    }
    return screen.target.Picture().ToImage();
  }
};

TEST_F(CachedBodyInAView, LooksLikeTheLiveOne) {
  for (const bool isShaded : {true, false})
    for (const auto style : {DLxViewEnums::eHiddenLine, DLxViewEnums::eHiddenLineRemoved}) {
      hook.isShaded = isShaded, hook.style = style;
      const std::vector<std::uint8_t> expected = Picture(live);
      EXPECT_TRUE(Picture(cached) == expected) << isShaded << style;
    }
}

TEST_F(CachedBodyInAView, IsHighlightedWhereItIsDrawn) {
  Picture(cached, true);
  const GRxColor inside = screen.target.GetPixel(250, 165);
  EXPECT_GT(inside.blue, inside.red + 0.5f);
  // These two pixels lie to the left and right of the body and show that the highlight does not
  // spill over.
  EXPECT_EQ(screen.target.GetPixel(210, 165), screen.target.GetBackgroundColor());
  EXPECT_EQ(screen.target.GetPixel(315, 165), screen.target.GetBackgroundColor());
}

}  // namespace
