/*
 * Draws client graphics groups, limits them to the frames they list, and cuts them where a section
 * applies. OnRender chooses between the base node's plain drawing and a capper made for that one
 * draw; Draw then wraps the display list as a cap object for DrawCutAndCapped. There the cut
 * drawing passes through a collector that notes its triangles, a body is built from them, and its
 * cross-section at each plane is drawn as a cap. That body is rebuilt at each capped draw, so it
 * needs no invalidation when the list changes.
 */
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"

#include "host/graphics/targets/GRxCapRegion.h"
#include "host/graphics/targets/GRxDrawTargetSurrogate.h"
#include "host/graphics/targets/GRxFiltered.h"
#include "host/graphics/targets/GRxSliceCapObject.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/meshes/MIxMeshUtil.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
#include "host/platform/CWnd.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>

RSE_REGISTER_PLAIN(TGxClientGraphicsCollectionNode, TGxGroupNode)
RSE_REGISTER_FIELDS(TGxCustomGraphicsNode, TGxGroupNode, RSeField(&Self::m_clientId), RSeField(&Self::m_nodeId))

RSE_REGISTER_FIELDS(TGxCustomGraphicsGroupDLNode, TGxDisplayListNode, RSeField(&Self::m_allowSlicing),
                    RSeField(&Self::m_onlyInEditContext), RSeField(&Self::m_nodeId))

void TGxCustomGraphicsGroupDLNode::SetVisibleViews(std::vector<CWnd*> frames) {
  m_visibleViews = std::move(frames);
  Invalidate(true, Appearance);
}

bool TGxCustomGraphicsGroupDLNode::IsVisibleInView(CWnd* frame) const {
  // An empty list accepts any frame, null included; a filled one accepts only what it holds.
  return m_visibleViews.empty() || std::ranges::find(m_visibleViews, frame) != m_visibleViews.end();
}

bool TGxCustomGraphicsGroupDLNode::IsVisible(TGxSceneContext* context) {
  const TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  if (m_visibleViews.empty() || !view) return true;
  const CWnd* window = view->GetDisplay() ? CWnd::FromHandle(view->GetDisplay()->GetWindow()) : nullptr;
  const CWnd* frame = window ? window->GetParentFrame() : nullptr;
  return IsVisibleInView(frame ? frame->m_hWnd : nullptr);
}

void TGxCustomGraphicsGroupDLNode::InitSlicerCapper(GRxSlicerCapper1Q1H3Q& capper, TGxSceneSliceCapAttr* attribute,
                                                    TGxRenderContext* context, const GRxMaterial& cap) {
  TGxDataUtil::InitSlicerCapper(capper, attribute, context, cap, true);
}

void TGxCustomGraphicsGroupDLNode::OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  if (!context || !context->GraphicsContext()) return;
  // Without leave to slice the attribute is not even asked for; that case and a slicing mode of
  // zero both end in the base node's drawing.
  TGxSceneSliceCapAttr* section = m_allowSlicing ? context->SliceAttribute() : nullptr;
  if (!section || !section->GetSlicingMode()) return TGxDisplayListNode::OnRender(context, attributes);
  GRxSlicerCapper1Q1H3Q capper;
  InitSlicerCapper(capper, section, context, GRxMaterial(c_capColor));
  Draw(context, attributes, &capper);
}

// What cuts its list has closed it too.
void TGxCustomGraphicsGroupDLNode::RealizeNode(TGxRealizationContext* context) {
  TGxDisplayListNode::RealizeNode(context);
  // Added, not assigned, so the bits that others have put into the shared state survive.
  if (context) context->CapperContext()->AddState(TGxCapperContext::CapsDone);
}

namespace {

class SlicedList : public GRxSliceCapObject {
 public:
  // Keeps references only, so it must not outlive the draw that it is made for.
  SlicedList(TGxDisplayList& list, TGxGraphicsContext& view, TGxPrimAttrCtx* attributes)
      : m_list(list), m_view(view), m_attributes(attributes) {}

  // The target passed in is not used: the list draws through the view, whose target stack is the
  // one that DrawCutAndCapped filters.
  void Draw(GRxDrawTarget*) override { m_list.Draw(&m_view, m_attributes); }
  BBox GetBoundingBox() override {
    TGxDLContext request(&m_view, m_attributes);
    return m_list.BoundingBox(&request);
  }
  bool DrawsCapFaces() override { return true; }
  bool IsCappable() override { return true; }

 private:
  TGxDisplayList& m_list;
  TGxGraphicsContext& m_view;
  TGxPrimAttrCtx* m_attributes;
};

// Notes the triangles that pass, whatever items they come from, in the frame of that modeling matrix.
class TriangleCollector : public GRxDrawTargetSurrogate {
 public:
  explicit TriangleCollector(const OlGeMatrix3d& modeling) : m_toModel(modeling.inverse()) {}

  void DrawIndexedMesh(Points points, Indices triangles, Normals normals, Colors colors, TexCoords texCoords,
                       std::int32_t first, std::int32_t last, GRxGeometryResource* resource) override {
    // Passes the mesh on first, so that collecting does not keep it from being drawn.
    GRxDrawTargetSurrogate::DrawIndexedMesh(points, triangles, normals, colors, texCoords, first, last, resource);
    // Worked out for each mesh, since items may draw under matrices of their own. If the collector
    // was made under a shift of 10 and an item draws under 13, its point at 1 is noted at 4.
    const OlGeMatrix3d toModel = m_toModel * GetModelingMatrix();
    // Indices count from 0 in each mesh, so they are shifted by the points already noted: after a
    // mesh of 4 points, index 2 becomes 6.
    const auto before = static_cast<std::uint32_t>(values.size() / 3);
    for (const GRxPoint3f& point : points) {
      const GRxPoint3f placed(toModel * OlGePoint3d(point));
      values.insert(values.end(), {placed.x, placed.y, placed.z});
    }
    // Leftover indices are cut off, 8 becoming 6, to keep the groups of three aligned for the next
    // mesh. An index out of range is marked, not dropped, for the same reason; shifted like the
    // others it could hit a point of a later mesh.
    for (const std::uint32_t index : triangles.first(triangles.size() / 3 * 3))
      indices.push_back(index < points.size() ? before + index : ~0u);
  }

  std::vector<float> values;
  std::vector<std::uint32_t> indices;

 private:
  OlGeMatrix3d m_toModel;
};

void DrawCaps(QMTxBlendrixBody& body, const GRxSlicerCapper& capper, GRxSliceCapObject& object, GRxDrawTarget& target) {
  GRxMaterial material;
  GRxImage* image = nullptr;
  capper.GetCapMaterial(&object, material, image);
  // Each plane cuts the whole body anew, and material and image are fetched once for all of them.
  for (std::int32_t plane = 0; plane < capper.GetPlaneCount(); ++plane) {
    QMTxBlendrixBody* made = nullptr;
    bool isOpen = false;
    MIxMeshUtil::CrossSection(&body, made, nullptr, -capper.GetPlane(plane).normal(),
                              GRxCapRegion(capper, plane, object.GetBoundingBox()), isOpen);
    // Takes ownership at once, so the section is freed at the end of each round; it may be null.
    const std::unique_ptr<QMTxBlendrixBody> cut(made);
    std::vector<float> values;
    std::vector<std::uint32_t> triangles;
    // A plane that yields no section, no mesh data or no triangles simply gets no cap.
    if (cut && MIxMeshUtil::GetMeshData(cut->GetMesh(), values, triangles) && !triangles.empty())
      TGxCapperContext::DrawFaces(target, material, image, values, triangles, true);
  }
}

}  // namespace

// The context must not be null; OnRender has checked that before it calls.
void TGxCustomGraphicsGroupDLNode::Draw(TGxRenderContext* context, TGxPrimAttrCtx* attributes,
                                        GRxSlicerCapper1Q1H3Q* capper) {
  TGxDisplayList* list = GetDisplayList().GetTarget();
  TGxGraphicsContext* graphics = context->GraphicsContext();
  if (!list || !graphics) return;
  // Null means uncut, so a caller can use this one method for both cases.
  if (!capper) return list->Draw(graphics, attributes);

  SlicedList sliced(*list, *graphics, attributes);
  DrawCutAndCapped(*capper, sliced, graphics->GetDrawTargetStack());
}

void DrawCutAndCapped(GRxSlicerCapper& capper, GRxSliceCapObject& object, GRxDrawTargetStack& targets) {
  // Without caps the triangles are not needed, which spares the collecting and the body.
  if (!capper.WantsCaps(object)) return capper.Draw(targets, object);

  // Made before anything is drawn, so that it captures the matrix under which the caps are drawn
  // later.
  TriangleCollector drawn(targets.Top()->GetModelingMatrix());
  {
    // The filter must end with this block: the caps then go to the real target and are not
    // collected themselves.
    const GRxFiltered collecting(targets, drawn);
    capper.Draw(targets, object);
  }
  QMTxBlendrixBody body(nullptr);
  body.InitializeScan(drawn.values, drawn.indices);
  // Comes last, as the body is complete only once the whole object has been drawn.
  DrawCaps(body, capper, object, *targets.Top());
}
