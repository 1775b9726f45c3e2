#pragma once

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/retained/TGxRetainedParameters.h"

#include <cstdint>

class ISpatialDBBridgeNode;
class ISpatialLODNode;
class RSeIDed;
class TGxCompiledSceneNode;
class TGxDrawingCondition;
class TGxRealizationContext;
class TGxRetainedRenderContext;
class TGxSpatialDBBridge;
class TGxSyncRetainedNodeContext;
struct TGxQVRRenderItemData;

// What the graphics system keeps of one occurrence between frames. Owned by its compiled node, or by whoever shows the
// occurrence; its address serves as a key.
//
// Two kinds of nodes have one. A cached body has its caps recorded here, and the class does that by itself. A drawing
// view keeps all its bodies here, which takes a graphics system that derives from the class: by itself it accepts no
// body and is never valid, and the view then draws them in passes.
class TGxRetainedSceneNode {
 public:
  TGxRetainedSceneNode() = default;
  TGxRetainedSceneNode(const TGxRetainedSceneNode&) = delete;
  TGxRetainedSceneNode& operator=(const TGxRetainedSceneNode&) = delete;
  virtual ~TGxRetainedSceneNode() = default;

  enum EFlags : std::uint32_t {
    Ready = 0x1,
    SkipsUpdateTest = 0x2,  // its view is hidden
    ComputesAll = 0x8,
    WasSetUp = 0x10,
    KeepsImage = 0x20,  // of its view, until that is realized
    Preview = 0x200,
  };
  std::uint32_t Flags() const { return m_flags; }
  bool TestFlag(std::uint32_t flags) const { return m_flags & flags; }
  void SetFlag(std::uint32_t flags, bool on) { m_flags = on ? m_flags | flags : m_flags & ~flags; }

  // Its place in the spatial database; null while it has none. Not owned.
  TGX_BOTH(ISpatialDBBridgeNode*, LinkedSpatialDBBridgeNode, nullptr)

  // --- The caps of a cached body -----------------------------------------------------------------------------------

  // Whether these are triangles to make caps of, for the render list of that id.
  virtual bool CheckItems(std::int32_t modifyList, TGxQVRRenderItemData* items);

  // In place of the target's DrawTriMesh. Render lists are where we retain, so it goes to the one that is open.
  virtual void RecordTriMesh(bool isCap, GRxDrawTarget* target, GRxDrawTarget::Points points,
                             GRxDrawTarget::Indices triangles, GRxDrawTarget::Normals normals = {},
                             GRxDrawTarget::Colors colors = {}, GRxDrawTarget::TexCoords texCoords = {},
                             std::int32_t = 0, std::int32_t = -1, GRxGeometryResource* resource = nullptr);

  // --- The bodies of a drawing view --------------------------------------------------------------------------------

  virtual bool Setup(TGxCompiledSceneNode*, TGxSpatialDBBridge*) { return false; }  // the bridge may be null
  virtual bool Realize(TGxCompiledSceneNode*, TGxSpatialDBBridge*, bool /*force*/, TGxRealizationContext*) {
    return false;
  }

  // Without a cached node the body is what `lodNode` holds. That is also where the answer goes.
  virtual bool Add(RSeRef<TGxSceneNode> /*cachedNode*/, const OlGeMatrix3d& /*modelToView*/,
                   const OlGeMatrix3d& /*bodyToModel*/, bool /*hasZones*/, bool /*isReference*/, RSeIDed* /*source*/,
                   ISpatialLODNode*& /*lodNode*/, bool) {
    return false;
  }
  virtual std::int32_t GetBodyCount(std::int32_t& referenceBodies) { return referenceBodies = 0; }  // of both kinds

  enum EClearType : std::int32_t { ClearsBodies = 0, ClearsAll = 1 };
  virtual void Clear(EClearType, std::int32_t) {}
  virtual EClearType Synchronize(TGxSyncRetainedNodeContext*) { return ClearsAll; }  // answers what it had to drop

  virtual bool IsValid(const TGxDrawingCondition*) { return false; }  // null: under any
  virtual bool NeedsUpdate(const TGxDrawingCondition*) { return true; }

  // Changes that cost no body. The parameter may be null.
  enum EEdit : std::int32_t { ViewTransform = 3, NestedImage = 5 };
  virtual void DoImmediateEdit(std::int32_t /*edit*/, TGxUpdateViewTransformParameter*) {}
  virtual bool GetPendingViewTransform(OlGeMatrix3d& /*before*/, OlGeMatrix3d& /*now*/) { return false; }
  virtual void AttributeChange(EAttrChangeOP, TGxRetainedNodeAttr::EAttrType, const TGxRetainedAttrParam*) {}
  virtual void SetOverrideCamera(TGxOverrideCamera&) {}

  // Both null before it was drawn.
  virtual GRxWorldCamera* GetCamera() { return nullptr; }
  virtual TGxRetainedRenderParameters* RenderParameters() { return nullptr; }

  enum EInquiry : std::int32_t { Opacity = 3 };
  virtual void Inquire(std::int32_t /*inquiry*/, TGxInquireOpacityParameter*) {}

  enum EDrawMode : std::int32_t { Identities = 2 };
  virtual bool Render(TGxRetainedRenderContext*, bool /*offScreen*/, bool /*fromSpatialDB*/) { return false; }
  virtual bool Draw(TGxRetainedRenderContext*, std::int32_t /*mode*/, std::int32_t) { return false; }

 private:
  std::uint32_t m_flags = 0;
};
