#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/SmartPtr.h"
#include "host/scene/nodes/TGxAttributesInForce.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "host/scene/view/TGxValue.h"

#include <memory>
#include <utility>
#include <vector>

class TGxCompiledAttribute;
class TGxGraphicsContext;
class TGxSceneNode;
class TGxSceneSliceCapAttr;

// Where a walk through the scene stands: the path from the root to the node being visited, with the transform and the
// attributes that hold there. Lives on the stack of whoever walks.
class TGxSceneContext {
 public:
  explicit TGxSceneContext(TGxGraphicsContext* graphicsContext = nullptr);
  TGxSceneContext(const TGxSceneContext&) = delete;
  TGxSceneContext& operator=(const TGxSceneContext&) = delete;
  virtual ~TGxSceneContext();

  TGxGraphicsContext* GraphicsContext() const { return m_graphicsContext; }  // may be null

  virtual void Push(RSeRef<TGxSceneNode> node);
  virtual void Pop(RSeRef<TGxSceneNode> node = {});  // drops the last one, whatever is passed
  virtual void EnterGroup(RSeRef<TGxSceneNode>) {}   // told by component and pattern nodes before they are pushed

  // Attributes of no node, in force until they are popped. The pairs nest with those of nodes.
  void PushAttributes(const TGxAttributeStack& attributes) { m_attributes.Push(m_path, &attributes); }
  void PopAttributes() { m_attributes.Pop(); }

  const TGxScenePath& Path() const { return m_path; }
  void Path(const TGxScenePath& path);  // the same as pushing its nodes in turn on an empty context

  // The same by the shortest way: what the two paths have in common holds as it was pushed. A root may have attributes
  // for thousands of occurrences.
  void MoveTo(const TGxScenePath& path);

  // Local to world at the last node, its own matrix included. The reference lasts until that node is popped.
  const OlGeMatrix3d& NetXform() const { return *m_levels.back().transform; }
  const OlGeMatrix3d* NetXformAt(const RSeRef<TGxSceneNode>& node) const;  // null for one that is not on the path

  // The attributes of the nodes on the path that concern this occurrence, outermost first; null while there are none.
  // Those for other occurrences are not among them, unless they are always relevant.
  SmartPtr<TGxAttributeStack> AttributeStack() const { return m_attributes.Stack(); }

  // The attribute of exactly that class that counts for this occurrence; null without.
  TGxAttribute* AttributeInForce(const std::type_info& type) const { return m_attributes.Find(type); }
  const TGxAttributesInForce& Attributes() const { return m_attributes; }

  // Whether an attribute counts for this occurrence: it may be for another one, or leave this one out.
  bool Concerns(TGxAttribute& attribute) const;

  // What TGxSceneNode::Compile left for the occurrence at the end of the path; null without.
  TGxCompiledAttribute* CompiledAttribute() const { return m_levels.back().compiled.get(); }
  void SetCompiledAttribute(SmartPtr<TGxCompiledAttribute> attribute);

  // Hidden by a visibility attribute, or by a node above that is not visible in this context.
  bool IsNodeHidden() const { return m_levels.back().isBelowInvisible || m_attributes.IsHidden(); }
  bool IsNodeShown();    // not hidden, and visible by its own answer
  bool HidesAllBelow();  // nothing below the node can show, so nothing there need be loaded

  // False when the selectability attribute in force says so.
  bool IsNodeSelectable() const;

  TGxSceneSliceCapAttr* SliceAttribute() const;  // in force here; null without

  // Told by a node that has nothing to draw or pick here, from wherever it is seen: the walk does not ask it again
  // until it changes. Of a node without a box it finds that out by itself.
  void NothingHere() { m_isNothingHere = true; }
  bool TakeNothingHere() { return std::exchange(m_isNothingHere, false); }

  TGX_BOTH(BBox, VolumeOfInterest)  // what part of the world the walk is about

 private:
  struct Level {
    const OlGeMatrix3d* transform = &OlGeMatrix3d::kIdentity;  // nodes without a matrix share the one above
    std::uint32_t transforms = 0;                              // how many are in use
    std::uint32_t attributes = 0;                              // their depth above
    bool isBelowInvisible = false;
    bool knowsVisibility = false;  // the next one holds the node's own answer
    bool isVisible = true;
    SmartPtr<TGxCompiledAttribute> compiled;
  };

  bool IsTopInvisible();
  void Place(const OlGeMatrix3d& matrix);

  TGxGraphicsContext* m_graphicsContext;
  TGxScenePath m_path;
  std::vector<Level> m_levels;                              // the first stands for the empty path
  std::vector<std::unique_ptr<OlGeMatrix3d>> m_transforms;  // callers hold references while they push
  TGxAttributesInForce m_attributes;
  bool m_isNothingHere = false;
};
