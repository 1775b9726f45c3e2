#pragma once

#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/core/Hook.h"

struct TGxRepresentationExtraData;

// What a drawing view asks the application. The defaults answer from what the node has stored, as a viewer without the
// drawing's model needs it. What is marked as retained is asked only for a graphics system that keeps scenes between
// frames (drawingviews/retained/RetainedView.h).
class KWTG_API DLxHLRViewNode::Extra : public HookChain<DLxHLRViewNode::Extra, DLxHLRViewNode::c_pExtra, true>,
                                       public DLxViewEnums {
 public:
  using HookChain::HookChain;
  virtual bool IsTessaly() const { return false; }

  virtual RSeRef<TGxDisplayListItem> GetBorderDisplay(DLxHLRViewNode*) { return {}; }
  virtual void GetEdgeItems(DLxHLRViewNode*, DLxEdgeProxy*, std::vector<RSeRef<TGxDisplayListItem>>*) {}
  virtual void PopulateTesselations(DLxHLRViewNode*) {}               // retained
  virtual bool LoadCachedGraphics(DLxHLRViewNode*) { return false; }  // into the model root
  virtual bool IsRasterView(const DLxHLRViewNode& view) { return view.IsViewFlagOn(Raster); }
  virtual OlGeMatrix3d GetViewPlacementXform(DLxHLRViewNode*) { return {}; }

  // The view camera's viewing matrix; scaled, it leads on into the node's frame.
  virtual OlGeMatrix3d GetViewModelXform(DLxHLRViewNode*, bool /*scaled*/) { return {}; }
  virtual EViewStyleEnumValue GetViewStyle(DLxHLRViewNode* view) { return view->m_eViewStyle; }
  virtual bool GetOptimizeViewDisplay(DLxHLRViewNode*, std::int32_t) { return false; }
  virtual bool HasZones(const DLxHLRViewNode&) { return false; }  // it is a broken view
  virtual bool IsPreview(const DLxHLRViewNode&) { return false; }
  virtual bool IsViewLabelVisible(DLxHLRViewNode*) { return false; }  // retained
  virtual double GetPrintScale(DLxHLRViewNode*) { return 1; }
  virtual void GetSheetInfo(DLxHLRViewNode* view, double& zMax, double& zMin, double& width, double& height);
  virtual bool GetViewInfo(DLxHLRViewNode*, double&, double&, double&, double&, double& /*scale*/) { return false; }
  virtual bool GetCropRegionCorners(DLxHLRViewNode*, OlGePoint2d* /*lowerLeft*/, OlGePoint2d* /*upperRight*/) {
    return false;
  }
  virtual double GetReferenceDataCullPercent(const DLxHLRViewNode&) { return 0; }  // how far around the model they show

  // Draws a broken view, or something in it, piece by piece: through DoRender, or one of the highlights.
  virtual std::int32_t DrawClipBrokenShadedZones(DLxHLRViewNode*, TGxRenderContext*, TGxGraphicsContext*,
                                                 TGxPrimAttrCtx*, bool /*isShaded*/, bool /*isOffScreen*/,
                                                 RSeRef<DLxBodyDisplayList>, RSeRef<TGxSceneNode>,
                                                 const MIxDualCurrency&, OlGeCurve3d*, RSeRef<TGxOccurrenceTree>,
                                                 TGxCachedRenderItem*, EDrawMethod) {
    return 0;
  }
  virtual const WString& GetBrowserViewName(const DLxHLRViewNode& view) { return view.m_browserViewName; }
  virtual std::int32_t DrawToIDBuffer(DLxHLRViewNode*, RSeRef<DLxViewInstance>) { return 0; }  // retained
  virtual GRxColor GetChromaKey(DLxHLRViewNode* view);  // the colour that is see-through in the picture
  virtual std::int32_t GetPreferCachedImageResolution(DLxHLRViewNode*) { return 50; }  // dots per inch
  virtual bool HasDeadBodies(DLxHLRViewNode*) { return true; }                         // the model is not there
  virtual bool IsShaded(DLxHLRViewNode* view) { return view->IsViewFlagOn(Shaded); }
  virtual bool IsCached(DLxHLRViewNode*) { return false; }  // the model is shown from cached graphics
  virtual bool IsOverlay(DLxHLRViewNode*) { return false; }
  virtual void SynchronizeCameraSettings(DLxHLRViewNode*) {}  // sets camera, scale and centre

  // From the view camera's eye into the node's frame.
  virtual BBox TransformModelBBoxInViewSpace(const DLxHLRViewNode&, const BBox&, bool, bool /*hasHiddenLines*/) {
    return {};
  }
  virtual bool IsPreR12View(DLxHLRViewNode*) { return true; }
  virtual bool IsViewVisible(DLxHLRViewNode*) { return true; }
  virtual bool IsNoAHLCompute(const DLxHLRViewNode&) { return false; }  // nobody works out lines: bodies draw theirs
  virtual void Select(DLxHLRViewNode*, TGxSelectionContextBase*) {}     // in a raster view, through SelectBodies

  // The line styles are taken as they are: for a raster view, widths and dashes come divided by its scale.
  virtual RSeRef<FBxLayerStyle> GetVisibleEdgeStyle(DLxHLRViewNode*) { return {}; }
  virtual RSeRef<FBxLayerStyle> GetHiddenEdgeStyle(DLxHLRViewNode*) { return {}; }
  virtual RSeRef<FBxLayerStyle> GetReferenceBodyEdgeStyle(DLxHLRViewNode*) { return {}; }
  virtual bool IsRefAndNonRefTreatmentSeparate(DLxHLRViewNode*) { return false; }  // neither hides the other
  virtual EViewReferenceDataState GetReferenceDataState(DLxHLRViewNode*) { return ReferenceDataAsModel; }

  // These six: retained.
  virtual RSeRef<TGxGroupNode> GetModelRoot(DLxHLRViewNode*) { return {}; }
  virtual RSeRef<TGxGroupNode> InitializeModelRoot(DLxHLRViewNode*) { return {}; }
  virtual void SetModelRoot(DLxHLRViewNode*) {}
  virtual void RebuildRetainedNode(DLxHLRViewNode*, bool, EClearType, std::int32_t, TGxCompiledSceneNode*) {}
  virtual bool GetViewNodeDesignIntentDirty(const DLxHLRViewNode*) { return false; }
  virtual void GetRepresentationData(DLxHLRViewNode*, TGxRepresentationExtraData&) {}

  virtual bool IsRefBodyShaded(const DLxHLRViewNode*) { return false; }
  virtual UFRxInstance* GetUFRxInstance(const DLxHLRViewNode*) { return nullptr; }  // of the model; retained
  virtual bool IsDeferredUpdateDocument(const DLxHLRViewNode*) { return false; }
};
