#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/values/GRxChangeData.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/runtime/RSeRef.h"
#include "host/scene/view/TGxValue.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

struct GRxColor;
class ISpatialDBBridgeNode;
class ISpatialLODNode;
class TGxCapperContext;
class TGxInstancingStatistic;
class TGxModelLighting;
struct TGxQVRRenderItemData;
class TGxRenderContext;
class TGxRetainedSceneNode;
class TGxSceneNode;
class TGxSectionViewAttr;
class TGxSpatialDBBridge;
class UFRxRep;

// What is known of one level of detail since it was last realized.
struct CompactLODInfo {
  std::uint32_t facetCount = 0;  // the level's incremental facet count at that time
  bool isComplete = false;       // nothing is left to tessellate or record
  bool isHiddenLineDone = false;
};

// What a node reports of one realize call.
class TGxRealizationReport {
 public:
  enum ERenderingMode : std::int32_t { DrawsList = 0, RendersEveryFrame = 1 };
  enum EDisplayMode : std::int32_t { DisplaysPlain = 0, DisplaysBody = 2, DisplaysWithoutEdges = 4 };

  TGX_GET(std::int32_t, RenderList, -1)  // -1: none
  TGX_BOTH(std::int32_t, RenderingMode, DrawsList)
  TGX_GET(std::int32_t, ActiveLOD, -1)  // -1: none
  TGX_BOTH(bool, IsActiveLODComplete, false)
  TGX_GET(std::uint32_t, ActiveLODIncFacetCount, 0)
  // Set wherever a level is named: until the node is realized with ForceRefaceting, it may stand in for a finer one.
  TGX_BOTH(bool, HasRunOutOfTime, false)
  TGX_BOTH(bool, IsLODNode, false)
  // Under the same attributes the node would draw the same elsewhere, moved.
  TGX_BOTH(bool, SuitsOtherPlaces, false)
  TGX_BOTH(std::int32_t, DisplayMode, DisplaysPlain)
  std::vector<std::int32_t>& GetDeletedLODs() { return m_deletedLevels; }

  TGX_BOTH(std::int32_t, ComponentRole, 0)
  TGX_BOTH(OlGeMatrix3d, CurrentWorldTransform)
  TGX_BOTH(OlGeMatrix3d, DLBodyTransform)
  GRxChangeData& GraphicsChangeData() { return m_changes; }
  TGX_BOTH(std::int32_t, PostRealizeAction, 0)  // 0 or 2
  TGX_GET(std::int32_t, PartVisualStyle, 0)
  TGX_GET(TGxSectionViewAttr*, SectionViewAttr, nullptr)
  TGX_BOTH(bool, IsAnalysisEnabled, false)
  TGX_BOTH(bool, WireWeldNode, false)
  TGX_GET(bool, CapperRemoveAll, false)
  TGX_BOTH(std::int32_t, CapperState, 0)
  TGX_BOTH(std::int32_t, NeedNodeCleanup, 0)
  TGX_BOTH(bool, InvisibleDueToSlicing, false)
  TGX_BOTH(std::int32_t, NodeVisibilityID, 0)

  // Of shared nodes; none is owned.
  TGX_BOTH(RSeRef<TGxSceneNode>, CurrentBodyNode)
  TGX_BOTH(TGxRetainedSceneNode*, CurrentRetainedNode, nullptr)
  TGxRetainedSceneNode* GetCurrentRetainedNode() const { return CurrentRetainedNode(); }
  TGX_BOTH(ISpatialLODNode*, CurrentSpatialLODNode, nullptr)
  TGX_BOTH(ISpatialDBBridgeNode*, CurrentSpatialDBBridgeNode, nullptr)
  TGX_BOTH(TGxQVRRenderItemData*, SubNodeData, nullptr)
  // `isDue` is switched off unless the bridge waits for an update of the node.
  TGxSpatialDBBridge* GetSpatialDBBridge(bool& isDue) const { return isDue = isDue && m_isBridgeDue, m_bridge; }
  void SetSpatialDBBridge(TGxSpatialDBBridge* bridge, bool isDue = false) { m_bridge = bridge, m_isBridgeDue = isDue; }

  struct TessellationInfo {
    bool valid = false;
    RSeIDed* source = nullptr;
  };
  TessellationInfo& GetTessellationInfo() { return m_tessellation; }

 private:
  std::vector<std::int32_t> m_deletedLevels;
  GRxChangeData m_changes;
  TGxSpatialDBBridge* m_bridge = nullptr;
  bool m_isBridgeDue = false;
  TessellationInfo m_tessellation;
};

// One call of TGxSceneNode::RealizeNode: what is asked of the node goes in, what it has done comes out.
class TGxRealizationContext : public TGxRealizationReport {
 public:
  enum ERealizeAction : std::int32_t {
    Nothing = 0,
    Realize = 1,            // draw into a render list
    EnsureAndPopulate = 2,  // ensure a level and draw only when that is needed; the node then leaves Realize
    DeleteOldCribbedLevels = 3,
    EnsureLevel = 4,
    QueryLevel = 5,
    MakeCaps = 6,
    ImageMadeFromRetained = 7,
    CappingMaterial = 8,  // and hand over what is to be capped
    RealizeWithoutList = 9,
    ClearSourceMesh = 10,
    KeepSharedNode = 13,
    OfferSharedNode = 14,
    CheckLighting = 15,
    ColorOfSharedGeometry = 16,
    DropCachedNode = 17,
  };

  explicit TGxRealizationContext(TGxRenderContext* renderContext = nullptr);
  TGxRealizationContext(const TGxRealizationContext&) = delete;
  TGxRealizationContext& operator=(const TGxRealizationContext&) = delete;
  ~TGxRealizationContext();

  enum EFeature : std::int32_t { RetainedSynchronisation = 1, SharedLevels = 2 };
  static bool IsFeatureOn(std::int32_t feature) { return s_features >> (feature & 31) & 1; }
  static void EnableFeature(EFeature feature, bool on) {
    s_features = on ? s_features | 1u << feature : s_features & ~(1u << feature);
  }

  // --- Asked of the node -------------------------------------------------------------------------------------------
  TGxRenderContext* GetRenderContext() const { return m_renderContext; }
  void SetRenderContext(TGxRenderContext* context) { m_renderContext = context; }
  TGX_GET(ERealizeAction, RealizeAction, Nothing)  // nodes change it: set it before every call

  enum EFlags : std::uint32_t {
    WantsRetainedImage = 0x1,
    RetainedSceneServesNestedView = 0x2,
    NestedViewDrawsNothing = 0x4,
    RetainedSceneStandsForView = 0x8,
    NoCameraOnlyUpdate = 0x10,
    MayRetain = 0x20,
    NoCullingWithoutLevel = 0x40,
    ForceRefaceting = 0x80,
    NoCapping = 0x200,
    WantsCribbedLevelForCapping = 0x400,  // written by the node
    MayShareGeometry = 0x800,
    SharesPerDrawAttribute = 0x1000,
    DrawAttributeNodeChosen = 0x2000,
    SharingOn = 0x4000,
    ImmediateEdit = 0x8000,
    ViewLabelIsVisible = 0x10000,  // written by the node
  };
  bool TestFlag(std::uint32_t flags) const { return m_flags & flags; }
  void SetFlag(std::uint32_t flags, bool on) { m_flags = on ? m_flags | flags : m_flags & ~flags; }

  enum EFlags2 : std::uint32_t { NoSectionCaps = 0x1, OverridesMeshContext = 0x40 };
  bool TestFlag2(std::uint32_t flags) const { return m_flags2 & flags; }
  void SetFlag2(std::uint32_t flags, bool on) { m_flags2 = on ? m_flags2 | flags : m_flags2 & ~flags; }

  TGX_GET(std::int32_t, Index, -1)  // -1: none, as in the next two
  TGX_GET(std::int32_t, IndexRef, -1)
  TGX_GET(std::int32_t, ZoneIndex, -1)
  enum EState : std::int32_t { NoBodyDue = 0, BodyMayRealize = 1, BodyDone = 2 };
  TGX_GET(std::int32_t, State, NoBodyDue)
  TGX_BOTH(bool, IsNestedViewNode, false)
  TGX_BOTH(std::int32_t, ItemIDToRealize, 0)
  TGX_BOTH(std::uint32_t, BodyHashCode, 0)  // 0: none
  TGX_BOTH(UFRxRep*, CurrentUFRxRootRep, nullptr)
  TGX_BOTH(bool, IsRealizeHiddenline, false)
  TGX_BOTH(bool, IsRealizeSilhouettes, false)
  TGX_BOTH(bool, IsTransient, false)
  enum ESceneNodeFlags : std::int32_t { UsesNodeFlags = 0x1, BodyTypeBits = 0x6, OneOfSeveralBodies = 0x10 };
  TGX_BOTH(std::int32_t, SceneNodeFlags, 0)
  TGX_BOTH(double, CappingPlaneOffset, 0)
  TGX_BOTH(std::int32_t, ModifyList, 0)
  enum ECappingMode : std::uint8_t { CapsDirectly = 1, WithoutCapFaces = 2 };
  TGX_BOTH(std::uint8_t, CappingMode, 0)
  TGX_BOTH(TGxInstancingStatistic*, InstancingStatistic, nullptr)

  TGxCapperContext* CapperContext() const { return m_capper.get(); }  // never null

  // What a view knows of its capping planes: zero for a new view, then kept over all bodies and frames.
  enum ECapperInfo {
    Initialised = 0,
    TwoPlaneTest = 1,
    FirstPlaneVisible = 2,
    SecondPlaneVisible = 3,
    CapState = 4,       // has c_cappingIsOff where nothing is capped
    StateOfLevels = 5,  // 16 bytes: 0 both planes, 3 none, 5 the first, 6 the second
    CapperInfoSize = 21,
  };
  static constexpr std::uint8_t c_cappingIsOff = 64;
  std::uint8_t* GetCapperInfo() { return m_capperInfo.data(); }

  // By level index; nodes only read it.
  std::map<std::int32_t, CompactLODInfo>& GetCompactLODMap() { return *m_levels; }
  void UseCompactLODMap(std::map<std::int32_t, CompactLODInfo>* levels) { m_levels = levels ? levels : &m_ownLevels; }

  // --- Copied in by a drawing view ---------------------------------------------------------------------------------
  TGX_BOTH(bool, IsDoReferenceNode, false)
  TGX_BOTH(bool, IsRefUnRefSeparate, false)
  TGX_BOTH(bool, IsRefLineStyle, false)
  TGX_BOTH(bool, IsShadedView, false)
  TGX_BOTH(bool, IsHLR, false)
  TGX_BOTH(bool, IsRefBodyShaded, false)
  TGX_BOTH(double, HLRViewScale, 1)
  TGX_BOTH(GRxColor, DrawingHiddenLineColor)
  TGX_BOTH(GRxColor, DrawingVisibleLineColor)
  TGX_BOTH(GRxColor, DrawingRefLineColor)
  TGX_BOTH(GRxLineStyle, DrawingHiddenLineLS)
  TGX_BOTH(GRxLineStyle, DrawingVisibleLineLS)
  TGX_BOTH(GRxLineStyle, DrawingRefLineLS)
  TGX_BOTH(bool, IsHiddenLineVisible, false)
  TGX_BOTH(bool, IsVisibleLineVisible, false)
  TGX_BOTH(bool, IsRefLineVisible, false)
  void ClearOcclusionFlag() { m_occlusionFlags.clear(); }
  void AppendOcclusionFlag(bool flag) { m_occlusionFlags.push_back(flag); }
  const std::vector<bool>& OcclusionFlags() const { return m_occlusionFlags; }

  // --- For CheckLighting -------------------------------------------------------------------------------------------
  enum ELightingChange : std::uint8_t {
    Filled = 0x1,  // in: fill the lighting directly
    Lights = 0x2,
    Texture = 0x4,
    Exposure = 0x8,  // or brightness or rotation
    NotFound = 0x10,
  };
  TGX_BOTH(TGxModelLighting*, ModelLighting, nullptr)
  TGX_BOTH(std::uint8_t, LightingResult, 0)
  TGX_BOTH(std::uint8_t, LightingChanges, 0)

  // Forgets what was reported, so that the context serves the next call.
  void ClearReport() { static_cast<TGxRealizationReport&>(*this) = {}; }

 private:
  static std::uint32_t s_features;

  TGxRenderContext* m_renderContext;
  std::uint32_t m_flags = 0, m_flags2 = 0;
  std::unique_ptr<TGxCapperContext> m_capper;
  std::array<std::uint8_t, CapperInfoSize> m_capperInfo{};
  std::map<std::int32_t, CompactLODInfo> m_ownLevels;
  std::map<std::int32_t, CompactLODInfo>* m_levels = &m_ownLevels;
  std::vector<bool> m_occlusionFlags;
};
