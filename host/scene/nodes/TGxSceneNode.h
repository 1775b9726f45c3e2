#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"
#include "host/scene/nodes/TGxNodeWatches.h"

#include <cstdint>
#include <typeinfo>
#include <vector>

class CStringArray;
class TGxAttribute;
class TGxAttributeStack;
class TGxCompileContext;
class TGxGroupNode;
class TGxNodeVisitFilter;
class TGxOccurrenceTree;
class TGxRealizationContext;
class TGxRenderContext;
class TGxSceneContext;
class TGxScenePath;
class TGxSelectionContextBase;
class TGxVisitor;
class TGxXMLContext;
class UFRxInstance;
class UFRxOccurrence;
struct PassiveOccConstRange;

// A node of the scene: draws, bounds and picks one thing of a document. Nodes live in a segment and belong to it until
// Destroy; groups and instances only refer to them, so one node may show in many places. Each place is an occurrence,
// named by the path that leads there.
//
// Visitors hand a context to the node, with the node as the last on its path. Queries without a context are about the
// node by itself. Other libraries are built against the order of the virtual operations.
class TGxSceneNode : public RSeIDed {
  RSE_CLASS(TGxSceneNode)
 public:
  enum ENodeType : std::int32_t {
    Plain = 0,
    Body = 3,
    ClientFeature = 4,
    CustomBody = 5,
    CustomGraphics = 6,
    CustomGraphicsGroup = 7,  // a group's display list, and their container
    PointCloud = 8,
    MeshBody = 10,
    MeshGroup = 11,
    MeshFeature = 13,
    WorkPoint = 14,
    WorkAxis = 15,
    WorkPlane = 16,
    OrlaEntity = 17,
    PlanarSketch = 18,
    Sketch3D = 19,
    SketchImage = 20,
    Annotation3D = 21,
    RigidSetInstance = 22,
    CachedSketch = 24,
    PatternInstance = 25,
  };

  // What a change is about.
  enum EChange : std::int32_t {
    Structure = 0,
    Geometry = 2,  // moved or resized
    Transform = 3,
    Color = 4,
    Appearance = 5,  // visibility too
    Rebuild = 6,     // from the model
    ConstructionSurfaces = 10,
    RetainedGraphics = 11,
    DropSource = 12,
    DropCachedNode = 21,  // as 22 does
    RebuiltWithoutContext = 23,
  };

  // None of them initialises the node. A copy has attributes of its own and stands in no group.
  explicit TGxSceneNode(bool = false);
  explicit TGxSceneNode(const RSeStream* stream);
  TGxSceneNode(const TGxSceneNode& other);
  TGxSceneNode& operator=(const TGxSceneNode& other);
  ~TGxSceneNode() override;

  // Pushes the node on the visitor's context, has it visited, then all below it, and pops it.
  virtual void Accept(TGxVisitor* visitor);
  virtual void Render(TGxRenderContext* context);  // the base has nothing to draw or pick
  virtual void Select(TGxSelectionContextBase* context);

  // In world space, or in the node's own frame without a context. A view neither draws nor picks a node outside its
  // box, unless that is empty or the node Has2DComponent.
  virtual BBox BoundingBox(TGxSceneContext*) { return {}; }
  virtual BBox BoundingBoxViewDependent(TGxSceneContext* context) { return BoundingBox(context); }
  virtual BBox NetBoundingBox(TGxSceneContext* context) { return BoundingBox(context); }  // with all below it

  // Find an occurrence below the node. Paths grow from the deepest node up; the caller reverses them.
  virtual void FillInstanceScenePath(PassiveOccConstRange&, TGxScenePath&) {}
  virtual void FillNodeScenePath(std::uint32_t /*id*/, TGxScenePath&) {}

  // Before the node is drawn, and after each change. What PreCompile adds below the node is compiled too.
  virtual void Compile(TGxCompileContext*) {}
  virtual void PreCompile(TGxCompileContext*) {}

  virtual std::uint32_t GetNodeId() const { return 0; }  // 0: not assigned
  virtual void SetNodeId(std::uint32_t) {}

  // Tells everybody who shows the node that it changed, with all below it. Never descends to children.
  virtual void Invalidate(bool deep, std::int32_t code);

  // The reference outlives the call.
  virtual const OlGeMatrix3d& Matrix(TGxSceneContext*) { return OlGeMatrix3d::kIdentity; }
  virtual bool IsMatrixContextSensitive() const { return false; }
  virtual bool Has2DComponent() const { return m_sceneFlags & c_has2DComponent; }

  // Takes the node out of every group and deletes it; `deep`: with its children or its instanced node, unless that
  // is shared or another document's.
  virtual void Destroy(bool deep);

  virtual void AddToDump(CStringArray& lines);
  virtual void AddToXML(TGxXMLContext* context) const;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;

  // What the node counts as in look-ups. Whole families answer one base class's type.
  virtual const std::type_info& GetTypeId() const;
  virtual std::int32_t GetDrawHints(TGxRenderContext*) { return -1; }  // every hint
  virtual bool PassesVisitFilter(TGxNodeVisitFilter*) { return true; }
  virtual bool IsVisible(TGxSceneContext*) { return true; }
  virtual bool IsRoot() const { return false; }

  virtual bool IsUFRxInstancing() const { return false; }
  virtual UFRxInstance* GetUFRxInstance() const { return nullptr; }
  virtual bool IsUFRxOccurrencing() const { return false; }
  virtual UFRxOccurrence* GetUFRxOccurrence() const { return nullptr; }

  virtual void OnInitialize(RSeRef<RSeIDed>) {}
  virtual void OnTerminate() {}

  // Does what the context's action asks and reports there. To realize, the base renders into a new list; a point cloud
  // it has rendered in every frame.
  virtual void RealizeNode(TGxRealizationContext* context);

  virtual ENodeType NodeType() const { return Plain; }
  virtual std::int32_t SecondaryNodeType() const { return 0; }
  virtual std::uint8_t GetFlags() const { return 0; }
  virtual bool IsSlicingIgnored() const { return false; }
  virtual bool GetOnlyVisibleInEditTarget() const { return false; }
  virtual bool IsCachedNode() const { return false; }
  virtual WString CacheId() const { return {}; }  // empty except on cached leaves

  // Groups and instances are there for what is below them: views keep nothing of them, unless they draw something.
  enum class ESceneRole : std::uint8_t { Content, Group, Instance };
  virtual ESceneRole SceneRole() const { return ESceneRole::Content; }

  // Ties the node to its model object, by which the tag map finds it. May be called again at each level of a class,
  // and with an empty reference.
  void Initialize(RSeRef<RSeIDed> model);
  // Ends the tie; nothing for a node that has none. Each destructor whose class overrides OnTerminate calls it.
  void Terminate();

  // The same as Invalidate, past all overrides.
  void NotifyChanges(std::int32_t kind);
  // Only the extent has changed; what views have drawn stays. They ask for it once more after the first draw anyway.
  void NotifyBoxChanged() { m_watches.Tell({TGxNodeChange::Box}); }

  // May be null. Set again after every change of the stack: with the path of the one occurrence that the change is
  // about, or else all below the node is compiled anew.
  SmartPtr<TGxAttributeStack> GetAttributeStack() const;
  void SetAttributeStack(SmartPtr<TGxAttributeStack> stack, const TGxScenePath* only = nullptr, bool = true);
  const TGxAttributeStack* Attributes() const { return m_attributes.get(); }

  // These tell just the occurrences that the attribute concerns. To change its path, detach it first.
  void AttachAttribute(const SmartPtr<TGxAttribute>& attribute);  // makes the stack where there is none
  void DetachAttribute(const SmartPtr<TGxAttribute>& attribute);
  void NotifyAttributeChanged(TGxAttribute& attribute);

  // For views. One that keeps nothing of a hidden child has the group's watchers told of the child's next change;
  // false when the node does not know that it stands there.
  TGxNodeWatches& Watches() { return m_watches; }
  bool PassOverIn(const RSeRef<TGxSceneNode>& group);

  // On what has a size or place on the screen rather than in the model: it is drawn in every view and asked at every
  // pick.
  void Enable2DComponent(bool enable) { SetSceneFlag(c_has2DComponent, enable); }

  enum EAccessFlag : std::uint8_t {
    IgnoresInvalidation = 0x1,  // of an assembly root, unless the next one is on
    HeedsInvalidation = 0x2,
    CapperNeedsMatrix = 0x4,
    DummyPassWanted = 0x8,  // on groups: visited already; on a view's 3D child: force
    CachesNetBox = 0x10,    // on that child: needs no test
  };
  void SetAccessFlag(std::uint8_t flag, bool on) {
    m_accessFlags = static_cast<std::uint8_t>(on ? m_accessFlags | flag : m_accessFlags & ~flag);
  }
  bool IsAccessFlagOn(std::uint8_t flag) const { return m_accessFlags & flag; }

  RSeRef<TGxGroupNode> GetParent() const;          // the first group that the node was added to and still stands in
  bool StandsIn(const TGxGroupNode& group) const;  // was added and not removed; never goes through its children
  RSeSegment* TransientSegment() const;            // the document's; null when it has none

  // How the scene below a root was compiled for retained drawing; may be empty.
  RSeRef<TGxOccurrenceTree> GetOccurrenceTree() const { return m_occurrenceTree; }
  void SetOccurrenceTree(RSeRef<TGxOccurrenceTree> tree) { m_occurrenceTree = tree; }

 protected:
  // Stored with the node. The bits 0x1 to 0x20, 0x80000, 0x40000000 and 0x80000000 belong to derived classes.
  std::uint32_t m_sceneFlags = 0;

  bool TestSceneFlag(std::uint32_t flag) const { return m_sceneFlags & flag; }
  void SetSceneFlag(std::uint32_t flag, bool on) { m_sceneFlags = on ? m_sceneFlags | flag : m_sceneFlags & ~flag; }

  // For nodes that draw nothing themselves: Render runs for the realize action that asks for drawing, without a list.
  void RealizeWithoutList(TGxRealizationContext* context);

  // The box of a node that stands below this one, as that node answers the query, in this node's terms.
  using BoxQuery = BBox (TGxSceneNode::*)(TGxSceneContext*);
  static BBox BoxBelow(const RSeRef<TGxSceneNode>& below, TGxSceneContext* context, BoxQuery query);

 private:
  friend class TGxGroupNode;     // keeps m_groups
  friend class TGxInstanceNode;  // keeps m_instances and m_isShared

  void Announce(const TGxNodeChange& change);
  void AnnounceAt(const TGxScenePath& occurrence, TGxNodeChange::EKind kind);
  void PostChanged();
  void StoreAttributes();

  static constexpr std::uint32_t c_has2DComponent = 0x100;

  std::uint8_t m_accessFlags = 0;
  bool m_isInitialized = false;
  bool m_isPassedOver = false;
  bool m_isShared = false;  // has outlived one of its instances, so the last one does not own it either
  std::uint32_t m_instances = 0;
  SmartPtr<TGxAttributeStack> m_attributes;
  std::vector<RSeRef<TGxGroupNode>> m_groups;  // that the node was added to; some may have dropped it since
  RSeRef<TGxOccurrenceTree> m_occurrenceTree;
  TGxNodeWatches m_watches;
};
