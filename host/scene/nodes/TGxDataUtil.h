#pragma once

#include "host/graphics/targets/TGxCut.h"

#include <cstdint>

class GRxDrawTarget;
class GRxGraphicsFactory;
class GRxMaterial;
class GRxSlicerCapper1Q1H3Q;
class TGxDisplayListNode;
class TGxGraphicsContext;
class TGxRenderContext;
class TGxSceneContext;
class TGxSceneManager;
class TGxScenePath;
class TGxSceneSliceCapAttr;
class TGxSceneTagMap;
class TGxSectionViewAttr;
struct OlGeMatrix3d;

// What nodes need of the scene around them. No pointer is null.
struct TGxDataUtil {
  // For those who know this header alone. Here one asks `TGxSceneManager::Get` and `TGxSceneTagMap::Get`.
  static TGxSceneManager* GetSceneManager();
  static TGxSceneTagMap* GetSceneTagMap();

  static GRxGraphicsFactory* GetGraphicsFactory();
  static TGxGraphicsContext* GetGlobalGraphicsContext();  // for questions without a view; shows nothing

  static BBox BBoxTransformBy(const BBox& box, const OlGeMatrix3d& matrix) { return box.TransformedBy(matrix); }
  static bool IsBBoxFinite(const BBox& box);  // false for the empty box
  static OlGeMatrix3d LeafNetXform(const TGxScenePath& path);

  // A cut as it goes through what shows at an occurrence, where that has this box: all in world space.
  static TGxCut CutThrough(const TGxCut& cut, const BBox& box, const TGxSceneContext& occurrence);

  // What is drawn from now on stands where the occurrence does, and may be cut as it is: a face that is lit up, say.
  // False while the view does not show the occurrence, but for what a walk leaves out by LeaveOut. The caller pushes
  // the target's state before, and pops it. Whoever lights up many hands one context of the view from each to the next;
  // it stands at the occurrence then.
  [[nodiscard]] static bool EnterOccurrence(const TGxScenePath& path, TGxGraphicsContext& view, bool isCut = true);
  [[nodiscard]] static bool EnterOccurrence(const TGxScenePath& path, TGxSceneContext& occurrence, bool isCut = true);

  // Counts the frames of all views; compare two values by their signed difference.
  static std::int32_t GetFrameCounter() { return s_frameCounter; }

  // Hands the capper the attribute's planes in world space, their mode and the material of the caps. A section view
  // attribute that slices stands in for an attribute that does not.
  static void InitSlicerCapper(GRxSlicerCapper1Q1H3Q& capper, TGxSceneSliceCapAttr* attribute,
                               TGxRenderContext* context, const GRxMaterial& cap, bool capping,
                               TGxSectionViewAttr* sectionView = nullptr);

  // Draws the node's list as any display-list node does, whatever its own class does.
  static void RenderSketch(TGxDisplayListNode* node, TGxRenderContext* context);

 private:
  friend class TGxSceneWalk;
  static std::int32_t s_frameCounter;
};
