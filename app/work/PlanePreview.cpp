/*
 * Puts a transient plane node under a part, sized to one of its flat faces. The constructor finds
 * the four corners in the face's own frame and adds the node; the destructor takes it away again.
 * On a face that is not flat no node is made, and the destructor has nothing to do.
 */
#include "app/work/PlanePreview.h"

#include "app/work/WorkFeatures.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/mix.h"
#include "sketchnodes/work/KWxTransientWorkplaneNode.h"

#include <vector>

// Around the face, with a margin, in the order that turns the plane's front out of the material.
static std::vector<OlGePoint3d> CornersAround(const MIxFACE& face, const OlGeMatrix3d& frame) {
  constexpr double c_margin = 0.08, c_tolerance = 0.01;  // of its size
  const OlGeMatrix3d toFrame = frame.inverse();
  const double size = mix::get_entity_box(face).Diagonal(), margin = c_margin * size;
  BBox box;
  // Edges are measured in the frame of the face, since a box along the component's axes would not
  // fit a slanted one. Curved edges count by points along them. For a size of 10 the tolerance is
  // 0.1 and the margin 0.8.
  for (const MIxEDGE& edge : mix::get_all_edges(face)) {
    std::vector<OlGePoint3d> points;
    mix::tessellate_edge(edge, points, c_tolerance * size, 100);
    for (const OlGePoint3d& point : points) box.Extend(toFrame * point);
  }
  const double left = box.min.x - margin, right = box.max.x + margin, bottom = box.min.y - margin,
               top = box.max.y + margin;
  return {frame * OlGePoint3d(left, bottom, 0), frame * OlGePoint3d(left, top, 0), frame * OlGePoint3d(right, top, 0),
          frame * OlGePoint3d(right, bottom, 0)};
}

PlanePreview::PlanePreview(KWxComponentNode& part, const MIxFACE& face) {
  if (!mix::is_PlanarFace(face)) return;
  const RSeFailuresDropped dropped;
  // The frame surely has a value here, as FrameOf gives one for each planar face.
  m_node = RSe::New<KWxTransientWorkplaneNode>(&part, CornersAround(face, FrameOf(face).value()), face);
  part.AddChild(m_node);
}

PlanePreview::~PlanePreview() {
  // The node may have gone before the preview, so it is asked for first.
  if (m_node.HasTarget()) m_node->Destroy(true);
}
