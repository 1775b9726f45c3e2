/*
 * Cuts a closed body with the planes of a slicer capper and either draws the caps at once or
 * collects them in buffers of the capper context. DrawCaps goes through the planes, Cut makes the
 * cross section for both ways, and the Extract methods turn its mesh into faces and outlines.
 * Progress is kept as state bits in the capper context of the realization, where later steps can
 * read them.
 */
#include "bodydl/caps/TGxBodyDLCapper.h"

#include "bodydl/caps/CapMeshGathering.h"
#include "host/geometry/OlGePlane.h"
#include "host/graphics/targets/GRxCapRegion.h"
#include "host/graphics/targets/GRxSliceCapObject.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/meshes/IFxMeshContext.h"
#include "host/modeler/meshes/MIxMeshUtil.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxRetainedSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"

#include <memory>

namespace {

using Context = TGxCapperContext;

// For a graphics system that makes the caps itself: where they lie.
void NoteGPUPlanes(const GRxSlicerCapper& capper, const BBox& box, Context& context) {
  for (std::int32_t i = 0; i < capper.GetPlaneCount(); ++i) {
    const OlGePlane& plane = capper.GetPlane(i);
    // Three corners are enough to fix the square. With the centre at the origin, u = (5,0,0) and v
    // = (0,5,0), they are (-5,-5,0), (5,-5,0) and (-5,5,0).
    const auto [centre, u, v] = GRxPlaneSquare(plane, box, box.Diagonal() / 2);
    context.SetGPUPlane(i, centre - u - v, centre + u - v, centre - u + v, plane.normal());
  }
}

bool ShowsNoCaps(const TGxRealizationContext* realization) {
  const TGxRenderContext* render = realization ? realization->GetRenderContext() : nullptr;
  const TGxGraphicsContext* view = render ? render->GraphicsContext() : nullptr;
  // Without a view to ask, the answer is false and caps are made.
  return view && !TGxVisualStyle::ShowsCaps(view->GetVisualStyle());
}

// Caps go where the graphics system keeps the rest of the body. Empty when it keeps nothing.
Context::DrawMesh RecorderOf(const TGxRealizationContext* realization, GRxDrawTarget& target) {
  // The callback keeps the node's pointer and a reference to the target, so it must not be used
  // after either is gone.
  TGxRetainedSceneNode* retained = realization ? realization->GetCurrentRetainedNode() : nullptr;
  if (!retained) return {};
  return [retained, &target](auto points, auto triangles, auto normals, auto texCoords) {
    retained->RecordTriMesh(true, &target, points, triangles, normals, {}, texCoords);
  };
}

}  // namespace

TGxBodyDLCapper::Source TGxBodyDLCapper::Source::Direct(QMTxBlendrixBody* body, IFxMeshContext* service) {
  return {true, body, service ? service->GetBlendrixContext() : nullptr};
}

// Without a realization there is nowhere to keep state: it reads as 0, and AddState does nothing.
std::uint8_t TGxBodyDLCapper::State() const { return m_realization ? m_realization->CapperContext()->State() : 0; }

void TGxBodyDLCapper::AddState(std::uint8_t state) {
  if (m_realization) m_realization->CapperContext()->AddState(state);
}

// --- Cutting ---------------------------------------------------------------------------------------------------------

bool TGxBodyDLCapper::DrawCaps(const GRxSlicerCapper& capper, const Source& source, TGxGraphicsContext* graphics,
                               GRxSliceCapObject& object, TGxRealizationContext* realization) {
  // Must be set before any cut, because State, AddState and the collecting of caps all go through
  // it.
  m_realization = realization;
  const BBox box = object.GetBoundingBox();
  if (box.IsEmpty()) return true;
  if (realization) NoteGPUPlanes(capper, box, *realization->CapperContext());

  bool isClosed = true;
  for (std::int32_t i = 0; i < capper.GetPlaneCount(); ++i) {
    const std::vector<OlGePoint3d> region = GRxCapRegion(capper, i, box);
    // Fewer than three corners enclose no area. Such a plane needs no cap and does not spoil the
    // result.
    if (region.size() < 3) continue;
    const OlGeVector3d outward = -capper.GetPlane(i).normal();
    // The &= evaluates its right side even after a failure, so one plane that cannot be closed
    // does not keep the others from getting their caps.
    isClosed &= source.drawsNow ? DrawPlaneCap(capper, source.body, source.context, graphics, object, outward, region)
                                : CollectPlaneCap(source.body, source.context, graphics, outward, region);
  }
  return isClosed;
}

// `take` gets the mesh of the cut, which may be null, and answers whether it has made caps of it.
template <class Take>
bool TGxBodyDLCapper::Cut(QMTxBlendrixBody* body, QMTxBlendrixContext* context, const TGxGraphicsContext& graphics,
                          const OlGeVector3d& normal, std::span<const OlGePoint3d> polygon, Take take) {
  bool isLeft = graphics.IsFeatureEnabled(TGxGraphicsContext::MakesCaps);
  QMTxBlendrixBody* result = nullptr;
  // When the graphics system makes the caps, the test stops at isLeft and no cross section is
  // computed; the state says so and the result is true. A missing body or context, or a failed
  // section, gives false unless isLeft is set.
  if (isLeft || !body || !context || !MIxMeshUtil::CrossSection(body, result, context, normal, polygon, isLeft)) {
    if (isLeft) AddState(Context::LeftToGraphicsSystem | Context::CapsDone);
    return isLeft;
  }
  // The section's body is owned here, so its mesh is valid only while take runs. The result is
  // true even if take made no caps, for the cut itself succeeded; only CapsDone depends on take.
  const std::unique_ptr<QMTxBlendrixBody> cut(result);
  if (take(cut->GetMesh())) AddState(Context::CapsDone);
  return true;
}

bool TGxBodyDLCapper::DrawPlaneCap(const GRxSlicerCapper& capper, QMTxBlendrixBody* body, QMTxBlendrixContext* context,
                                   TGxGraphicsContext* graphics, GRxSliceCapObject& object, const OlGeVector3d& normal,
                                   std::span<const OlGePoint3d> polygon) {
  // Caps that the visual style hides count as done, so no cut is computed for them.
  if (ShowsNoCaps(m_realization)) {
    AddState(Context::CapsDone);
    return true;
  }
  // The lambda may use context without a check, because Cut calls it only when context is not
  // null.
  return Cut(body, context, *graphics, normal, polygon, [&](QMM::MESH* mesh) {
    Piece faces, outline;
    if (!ExtractCap(context->GetContext(), mesh, faces, outline)) return false;
    GRxDrawTarget& target = *graphics->GetDrawTarget();
    GRxMaterial material;
    if (!faces.coordinates.empty()) {
      GRxImage* image = nullptr;
      capper.GetCapMaterial(&object, material, image);
      // State reads 0 without a realization, which would look like hidden inner sides, so that
      // case is tested on its own and shows them.
      const bool innerSidesShow = !m_realization || State() & Context::InnerSidesShow;
      Context::DrawFaces(target, material, image, faces.coordinates, faces.indices, innerSidesShow,
                         RecorderOf(m_realization, target));
    }
    if (!outline.coordinates.empty()) {
      capper.GetOutlineMaterial(&object, nullptr, material);
      Context::DrawOutline(target, material, outline.coordinates, outline.indices);
    }
    return true;
  });
}

bool TGxBodyDLCapper::CollectPlaneCap(QMTxBlendrixBody* body, QMTxBlendrixContext* context,
                                      TGxGraphicsContext* graphics, const OlGeVector3d& normal,
                                      std::span<const OlGePoint3d> polygon) {
  return Cut(body, context, *graphics, normal, polygon,
             [&](QMM::MESH* mesh) { return ExtractCapToThreadBuffers(context->GetContext(), mesh); });
}

// --- What a cut gives ------------------------------------------------------------------------------------------------

bool TGxBodyDLCapper::ExtractCap(QMM::CONTEXT* context, QMM::MESH* mesh, Piece& faces, Piece& outline) {
  if (!mesh) return false;
  const EFaces found = ExtractFaces(mesh, faces);
  // An outline is taken only when there are no faces to take. Rejected faces end in false and do
  // not fall back to the outline.
  return found == EFaces::None ? ExtractOutline(context, mesh, outline) : found == EFaces::Taken;
}

// The walk empties the buffers, for they hold the caps of both planes.
bool TGxBodyDLCapper::ExtractCapToThreadBuffers(QMM::CONTEXT* context, QMM::MESH* mesh) {
  if (!mesh || !m_realization) return false;
  Piece faces, outline;
  const EFaces found = ExtractFaces(mesh, faces);
  // Unlike ExtractCap, this takes the outline along with the faces. Rejected faces drop both,
  // before anything reaches the buffers.
  if (found == EFaces::Rejected) return false;
  const bool hasOutline = ExtractOutline(context, mesh, outline);

  const auto append = [](const Piece& piece, std::vector<float>& coordinates, std::vector<std::uint32_t>& indices) {
    // Indices of a piece start at 0, so they are moved past the points already there: with 12
    // floats in the buffer, which are 4 points, index 0 becomes 4. The shift must be read before
    // the new coordinates go in.
    const auto shift = static_cast<std::uint32_t>(coordinates.size() / 3);
    for (const std::uint32_t index : piece.indices) indices.push_back(shift + index);
    coordinates.insert(coordinates.end(), piece.coordinates.begin(), piece.coordinates.end());
  };
  Context& collected = *m_realization->CapperContext();
  append(faces, collected.TSCapperFaceCoords.Own(), collected.TSCapperFaceConns.Own());
  append(outline, collected.TSCapperOutlineCoords.Own(), collected.TSCapperOutlineConns.Own());
  return found == EFaces::Taken || hasOutline;
}

TGxBodyDLCapper::EFaces TGxBodyDLCapper::ExtractFaces(QMM::MESH* mesh, Piece& faces) {
  faces = {};
  // None means that faces were not asked for or that the mesh gave none; Rejected means that there
  // was data, but without a usable triangle or too small for the reference.
  if (!(m_caps & Faces) || !MIxMeshUtil::GetMeshData(mesh, faces.coordinates, faces.indices)) return EFaces::None;
  faces.indices = WholeTriangles(faces.indices, faces.coordinates.size() / 3);
  if (!faces.indices.empty() && SuitsReference(faces)) return EFaces::Taken;
  faces = {};
  return EFaces::Rejected;
}

bool TGxBodyDLCapper::SuitsReference(const Piece& faces) {
  constexpr double c_smallest = 0.8;  // of the reference's diagonal
  if (!m_referenceBox || !(State() & (Context::RecordsReferenceBox | Context::ComparesReferenceBox))) return true;
  BBox box;
  // Only points that a triangle uses are measured, so stray ones cannot make the cut look larger.
  for (const std::size_t point : faces.indices)
    box.Extend({faces.coordinates[3 * point], faces.coordinates[3 * point + 1], faces.coordinates[3 * point + 2]});
  // A recording pass stores its box first and so compares it with itself, which passes. Later,
  // against a recorded diagonal of 10, a cut of 8.5 is accepted and one of 7.5 is rejected.
  if (State() & Context::RecordsReferenceBox) *m_referenceBox = box;
  return box.Diagonal() >= c_smallest * m_referenceBox->Diagonal();
}

bool TGxBodyDLCapper::ExtractOutline(QMM::CONTEXT* context, QMM::MESH* mesh, Piece& outline) const {
  outline = {};
  if (!(m_caps & Outlines) || !context) return false;
  if (!MIxMeshUtil::GetMeshOutlines(context, mesh, outline.coordinates, outline.indices)) return false;
  std::vector<std::uint32_t>& ends = outline.indices;
  // The indices are read as pairs of ends, and one more pair leads from the last back to the
  // first: 0 1 1 2 becomes 0 1 1 2 2 0. A single segment stays as it is.
  if (ends.size() > 2) {
    ends.push_back(ends.back());
    ends.push_back(ends.front());
  }
  return !outline.coordinates.empty();
}
