#pragma once

#include "app/sketch/SketchEntities.h"
#include "host/runtime/RSeNotifier.h"

#include <functional>
#include <utility>
#include <vector>

class SCxRigidSetInstanceNode;
class SCxSketchNode;
class TGxSceneNode;

// The pictures and blocks of a planar sketch have nodes of their own, below the sketch's. Each follows its model object
// and goes with it. All placements of a block share the node of its definition, which stands in no group, or in the
// component that hides it for cached scenes.

void AddMissingChildren(SCxSketchNode& node, const std::vector<EntityRef>& entities);

// Destroys the children that show nothing of the node's sketch: those of a former one, and what cloning has left.
void DropStrayChildren(SCxSketchNode& node);

// The node of a block that stands in the sketch of that node; empty for any other.
RSeRef<SCxRigidSetInstanceNode> BlockNodeOf(const SCxSketchNode& node, EntityRef block);

// Moves a block of the definition in this one placement, which stands in the sketch of that node. `place` stands for
// the block's own, in the definition's frame, until the next call; the block goes along when the placement moves.
void OverrideInPlacement(SCxSketchNode& node, EntityRef placement, EntityRef block, const OlGeMatrix3d& place);

// Asks all nodes that show a sketch, picture or block for one that fits. The tag map knows just the latest, which may
// be that of another window and close with it; but each observes its model.
class SketchNodeSearch : public RSeEvent {
 public:
  using Test = std::function<bool(const TGxSceneNode&)>;

  static RSeRef<TGxSceneNode> First(const RSeRef<RSeIDed>& model, Test fits);  // empty without one
  static bool Answer(const TGxSceneNode& node, const RSeEvent* event);         // for the hooks; false for other events

 private:
  static constexpr std::int32_t c_code = 1600;  // who only waits for changes does not hear of it

  SketchNodeSearch(const RSeRef<RSeIDed>& model, Test fits) : RSeEvent(model, c_code, true), m_fits(std::move(fits)) {}

  Test m_fits;
  mutable RSeRef<TGxSceneNode> m_found;
};
