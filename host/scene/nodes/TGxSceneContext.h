#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/SmartPtr.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "host/scene/view/TGxValue.h"

#include <deque>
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

  const TGxScenePath& Path() const { return m_path; }
  void Path(const TGxScenePath& path);  // the same as pushing its nodes in turn on an empty context

  // Local to world at the last node, its own matrix included.
  const OlGeMatrix3d& NetXform() const { return m_transforms.back(); }

  // The attributes of all nodes on the path, outermost first; null while there are none.
  SmartPtr<TGxAttributeStack> AttributeStack() const {
    return m_attributes && !m_attributes->Empty() ? m_attributes : SmartPtr<TGxAttributeStack>();
  }

  // The attribute of exactly that class that counts for this occurrence; null without.
  TGxAttribute* AttributeInForce(const std::type_info& type) const;

  // Whether an attribute from the stack counts for this occurrence: it may be for another one, or leave this one out.
  bool Concerns(TGxAttribute& attribute) const;

  // What TGxSceneNode::Compile left for the occurrence at the end of the path; null without.
  TGxCompiledAttribute* CompiledAttribute() const;
  void SetCompiledAttribute(SmartPtr<TGxCompiledAttribute> attribute);

  // Hidden by the visibility attribute in force, or by a node above that is not visible in this context.
  bool IsNodeHidden() const;

  // False when the selectability attribute in force says so.
  bool IsNodeSelectable() const;

  TGxSceneSliceCapAttr* SliceAttribute() const;  // in force here; null without

  // Told by a node that has nothing to draw or pick here: the walk does not ask it again until it changes.
  void NothingHere() { m_isNothingHere = true; }
  bool TakeNothingHere() { return std::exchange(m_isNothingHere, false); }

  TGX_BOTH(BBox, VolumeOfInterest)  // what part of the world the walk is about

 private:
  struct Level {
    SmartPtr<TGxCompiledAttribute> compiled;
    bool hasTransform = false;  // nodes without a matrix share the net transform above
    bool hasAttributes = false;
    bool isBelowInvisible = false;
    bool knowsVisibility = false;  // the next one holds the node's own answer
    bool isVisible = true;
  };

  bool IsTopInvisible();
  template <class Matches>
  TGxAttribute* InForce(Matches matches) const;
  bool LeadsThrough(const TGxScenePath& occurrence) const;

  TGxGraphicsContext* m_graphicsContext;
  TGxScenePath m_path;
  std::vector<Level> m_levels;
  std::deque<OlGeMatrix3d> m_transforms;  // the identity first; callers hold references while they push
  SmartPtr<TGxAttributeStack> m_attributes;
  bool m_isNothingHere = false;
};
