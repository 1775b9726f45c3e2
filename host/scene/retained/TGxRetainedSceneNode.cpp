/*
 * Screens render items for triangles worth capping and passes cap meshes straight on to a draw
 * target, without using the node's own state.
 */
#include "host/scene/retained/TGxRetainedSceneNode.h"

#include "host/graphics/values/TGxQVRRenderItemData.h"

bool TGxRetainedSceneNode::CheckItems(std::int32_t modifyList, TGxQVRRenderItemData* items) {
  return modifyList > 0 && items && !items->items.empty();
}

void TGxRetainedSceneNode::RecordTriMesh(bool, GRxDrawTarget* target, GRxDrawTarget::Points points,
                                         GRxDrawTarget::Indices triangles, GRxDrawTarget::Normals normals,
                                         GRxDrawTarget::Colors colors, GRxDrawTarget::TexCoords texCoords,
                                         std::int32_t first, std::int32_t count, GRxGeometryResource* resource) {
  // A null target drops the mesh silently, and the cap flag makes no difference here.
  if (target) target->DrawTriMesh(points, triangles, normals, colors, texCoords, first, count, resource);
}
