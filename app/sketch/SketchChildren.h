#pragma once

#include "app/sketch/SketchEntities.h"

#include <vector>

class SCxRigidSetInstanceNode;
class SCxSketchNode;

// The pictures and blocks of a planar sketch have nodes of their own, below the sketch's. Each follows its model object
// and goes with it. All placements of a block share the node of its definition, which stands in no group.

void AddMissingChildren(SCxSketchNode& node, const std::vector<EntityRef>& entities);

// Destroys the children that show nothing of the node's sketch: those of a former one, and what cloning has left.
void DropStrayChildren(SCxSketchNode& node);

// The node of a block that stands in the sketch of that node; empty for any other.
RSeRef<SCxRigidSetInstanceNode> BlockNodeOf(const SCxSketchNode& node, EntityRef block);

// Moves a block of the definition in this one placement, which stands in the sketch of that node. `place` stands for
// the block's own, in the definition's frame, until the next call; the block goes along when the placement moves.
void OverrideInPlacement(SCxSketchNode& node, EntityRef placement, EntityRef block, const OlGeMatrix3d& place);
