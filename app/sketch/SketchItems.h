#pragma once

#include "app/sketch/Sketch.h"
#include "host/runtime/RSeNew.h"

class S3xSketch3dNode;
class SCxSketchNode;
class TGxDisplayList;

// What the entities of a sketch look like: their items, with proxies and entered in the node's maps. Pictures and
// blocks have nodes of their own.

// All of them, into the node's empty list.
void BuildItems(SCxSketchNode& node, const Sketch& sketch);
void BuildItems(S3xSketch3dNode& node, const SpaceSketch& sketch);

// Makes, changes or deletes the items of these entities. An item that stays keeps its identity and its proxy.
void UpdateItems(SCxSketchNode& node, const std::vector<EntityRef>& entities);
void UpdateItems(S3xSketch3dNode& node, const std::vector<EntityRef>& entities);

// Of a node that was loaded: enters the items whose maps are not stored.
void FindUnmappedItems(SCxSketchNode& node);
void FindUnmappedItems(S3xSketch3dNode& node);

// The bar along which a spline leaves one of its points, with a grip at each end.
void DrawSplineHandle(TGxDisplayList& list, const SketchCurve& spline, std::size_t point);
