#include "bodydl/caps/TGxBodyDLCapper.h"

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/engine/BodyDLSliceCapObject.h"
#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/geometry/OlGePlane.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/IFxMeshContext.h"
#include "host/modeler/MIxMeshUtil.h"
#include "host/platform/System.h"
#include "host/runtime/RSeInterfaces.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/utility/UTxGuidForIFx.h"

namespace {

using Context = TGxCapperContext;

// What lies on the plane's positive side of a convex polygon.
std::vector<OlGePoint3d> ClipPolygon(const std::vector<OlGePoint3d>& polygon, const OlGePlane& plane) {
  std::vector<OlGePoint3d> kept;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const OlGePoint3d &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
    const double heightA = plane.signedDistanceTo(a), heightB = plane.signedDistanceTo(b);
    if (heightA >= 0) kept.push_back(a);
    if ((heightA >= 0) != (heightB >= 0)) kept.push_back(a + (b - a) * (heightA / (heightA - heightB)));
  }
  return kept;
}

// A square in one of the slicing planes, about what a box is nearest to.
struct PlaneSquare {
  OlGePoint3d centre;
  OlGeVector3d u, v;  // to the middles of two sides

  PlaneSquare(const OlGePlane& plane, const BBox& box, double halfSide) : centre(plane.closestPointTo(box.Center())) {
    OlGePoint3d origin;
    plane.getCoordSystem(origin, u, v);
    u = u * halfSide, v = v * halfSide;
  }
};

// Where caps lie in one of the slicing planes: a square around the box, as far as that plane cuts. Counter-clockwise
// about the outward normal.
std::vector<OlGePoint3d> CapRegion(const GRxSlicerCapper& capper, std::int32_t index, const BBox& box) {
  const auto [centre, u, v] = PlaneSquare(capper.GetPlane(index), box, box.Diagonal());
  const std::vector<OlGePoint3d> square{centre - u - v, centre - u + v, centre + u + v, centre + u - v};
  return capper.GetPlaneCount() < 2 ? square : ClipPolygon(square, capper.GetLimit(index));
}

// For a graphics system that makes the caps itself: where they lie.
void NoteGPUPlanes(const GRxSlicerCapper& capper, const BBox& box, Context& context) {
  for (std::int32_t i = 0; i < capper.GetPlaneCount(); ++i) {
    const OlGePlane& plane = capper.GetPlane(i);
    const auto [centre, u, v] = PlaneSquare(plane, box, box.Diagonal() / 2);
    context.SetGPUPlane(i, centre - u - v, centre + u - v, centre - u + v, plane.normal());
  }
}

// Whether the caps are somebody else's business, or nobody's.
bool LeavesCapsOut(bool drawsNow, const TGxGraphicsContext& graphics, const TGxRealizationContext* realization) {
  std::uint8_t state = 0;
  if (graphics.IsFeatureEnabled(TGxGraphicsContext::MakesCaps)) {
    state = Context::LeftToGraphicsSystem | Context::CapsDone;
  } else if (const TGxRenderContext* render = drawsNow && realization ? realization->GetRenderContext() : nullptr) {
    const TGxVisualStyle* style = render->GraphicsContext()->GetVisualStyle();
    if (style && style->GetRenderingMode() == TGxVisualStyle::WithoutCaps) state = Context::CapsDone;
  }
  if (realization) realization->CapperContext()->AddState(state);
  return state;
}

}  // namespace

// --- Cutting ---------------------------------------------------------------------------------------------------------

// The caps of one object.
class TGxBodyDLCapper::Pass {
 public:
  Pass(const TGxBodyDLCapper& settings, const GRxSlicerCapper& capper, const Source& source,
       TGxGraphicsContext* graphics, GRxSliceCapObject& object, Context* context)
      : m_settings(settings),
        m_capper(capper),
        m_source(source),
        m_graphics(graphics),
        m_object(object),
        m_context(context) {}

  bool Close(const OlGeVector3d& outward, std::span<const OlGePoint3d> region) {
    QMTxBlendrixBody* result = nullptr;
    bool isOpen = false;
    if (!MIxMeshUtil::CrossSection(m_source.body, result, m_source.context, outward, region, isOpen)) {
      if (isOpen) AddState(Context::LeftToGraphicsSystem | Context::CapsDone);
      return isOpen;
    }
    const std::unique_ptr<QMTxBlendrixBody> cut(result);
    if (QMM::MESH* mesh = cut->GetMesh()) Take(mesh);
    return true;
  }

 private:
  struct Piece {
    std::vector<float> coordinates;
    std::vector<std::uint32_t> indices;
  };

  void AddState(std::uint8_t state) {
    if (m_context) m_context->AddState(state);
  }

  void Take(QMM::MESH* mesh) {
    Piece faces, outline;
    const std::uint8_t caps = m_settings.m_caps;
    const bool hasFaces = caps & Faces && MIxMeshUtil::GetMeshData(mesh, faces.coordinates, faces.indices);
    if (hasFaces && IsTooSmall(faces)) return;
    if (caps & Outlines && !(m_source.drawsNow && hasFaces))
      MIxMeshUtil::GetMeshOutlines(m_source.context->GetContext(), mesh, outline.coordinates, outline.indices);
    if (faces.indices.empty() && outline.indices.empty()) return;
    if (m_source.drawsNow) Draw(faces, outline);
    else Collect(faces, outline);
    AddState(Context::CapsDone);
  }

  bool IsTooSmall(const Piece& faces) {
    BBox* reference = m_settings.m_referenceBox;
    if (!reference || !m_context) return false;
    BBox box;
    for (std::size_t i = 0; i < faces.coordinates.size(); i += 3)
      box.Extend({faces.coordinates[i], faces.coordinates[i + 1], faces.coordinates[i + 2]});
    if (m_context->State() & Context::RecordsReferenceBox) *reference = box;
    else if (m_context->State() & Context::ComparesReferenceBox) return box.Diagonal() < 0.8 * reference->Diagonal();
    return false;
  }

  void Draw(const Piece& faces, const Piece& outline) {
    GRxDrawTarget* target = m_graphics->GetDrawTarget();
    if (!target) return;
    GRxMaterial material;
    GRxImage* image = nullptr;
    if (!faces.indices.empty()) {
      m_capper.GetCapMaterial(&m_object, material, image);
      const bool innerSidesShow = m_context && m_context->State() & Context::InnerSidesShow;
      Context::DrawFaces(*target, material, image, faces.coordinates, faces.indices, innerSidesShow);
    }
    if (!outline.indices.empty()) {
      m_capper.GetOutlineMaterial(&m_object, nullptr, material);
      Context::DrawOutline(*target, material, outline.coordinates, outline.indices);
    }
  }

  // Behind what this thread has collected already.
  void Collect(const Piece& faces, const Piece& outline) {
    const auto append = [](const Piece& piece, auto& coordinates, auto& indices) {
      std::vector<float>& allCoordinates = coordinates.Own();
      std::vector<std::uint32_t>& allIndices = indices.Own();
      const auto shift = static_cast<std::uint32_t>(allCoordinates.size() / 3);
      for (const std::uint32_t index : piece.indices) allIndices.push_back(shift + index);
      allCoordinates.insert(allCoordinates.end(), piece.coordinates.begin(), piece.coordinates.end());
    };
    append(faces, m_context->TSCapperFaceCoords, m_context->TSCapperFaceConns);
    append(outline, m_context->TSCapperOutlineCoords, m_context->TSCapperOutlineConns);
  }

  const TGxBodyDLCapper& m_settings;
  const GRxSlicerCapper& m_capper;
  const Source& m_source;
  TGxGraphicsContext* m_graphics;
  GRxSliceCapObject& m_object;
  Context* m_context;
};

bool TGxBodyDLCapper::DrawCaps(const GRxSlicerCapper& capper, const Source& source, TGxGraphicsContext* graphics,
                               GRxSliceCapObject& object, TGxRealizationContext* realization) {
  const BBox box = object.GetBoundingBox();
  if (box.IsEmpty() || LeavesCapsOut(source.drawsNow, *graphics, realization)) return true;
  Pass pass(*this, capper, source, graphics, object, realization ? realization->CapperContext() : nullptr);
  bool isClosed = true;
  for (std::int32_t i = 0; i < capper.GetPlaneCount(); ++i) {
    const std::vector<OlGePoint3d> region = CapRegion(capper, i, box);
    if (region.size() > 2) isClosed = pass.Close(-capper.GetPlane(i).normal(), region) && isClosed;
  }
  return isClosed;
}

// --- The caps of solid bodies ----------------------------------------------------------------------------------------

namespace {

constexpr std::int32_t c_mostTrianglesToMend = 200000;

// The service of the body's own document, else that of the one which shows it.
MIxBlendrixContext* BlendrixContextOf(const TGxBodyDLBuilder& builder, const Context& capper) {
  auto* service = RSe::Find<IFxMeshContext>(RSe::InterfaceSet(&builder), UTxGuidForIFxMeshContext);
  if (!service) service = capper.MeshContext(0);
  return service ? service->GetBlendrixContext() : nullptr;
}

QMTxBlendrixContext* GetThreadBlendrixContext(UTxThreading::UTxThreadMapData* contexts) {
  if (!contexts) return nullptr;
  const std::uint32_t thread = GetCurrentThreadId();
  UTxThreading::UTxThreadEntry* known = contexts->Find(thread);
  if (known && known->GetClassId() == QMTxBlendrixContext::C_ID()) return static_cast<QMTxBlendrixContext*>(known);
  auto* made = new QMTxBlendrixContext;
  made->EnableHistory(false);
  contexts->Insert(thread, made);
  return made;
}

// All faces of a level as one closed mesh, made when the cached one is stale; null without any. Hidden faces close the
// body too.
QMTxBlendrixBody* GetCapBody(TGxBodyDLBuilder& builder, std::int32_t level, QMTxBlendrixContext* context) {
  BLxSourceMeshMap& cache = builder.CachedSourceMesh();
  const std::uint32_t facetCount = builder.GetIncFacetCount(level);
  QMTxBlendrixBody* body = cache.FindBlendBody(level, facetCount);
  if (!body) {
    std::vector<float> coordinates;
    std::vector<std::uint32_t> triangles;
    ForEachEntity(builder.GetFaceList(), [&](BodyEntity& face) {
      const auto* mesh = dynamic_cast<const TGxDisplayListMesh*>(face.ItemAt(level));
      if (!mesh) return;
      const auto shift = static_cast<std::uint32_t>(coordinates.size() / 3);
      for (const GRxPoint3f& point : mesh->GetPoints())
        coordinates.insert(coordinates.end(), {point.x, point.y, point.z});
      for (const std::uint32_t index : mesh->GetConnectivity()) triangles.push_back(shift + index);
    });
    auto made = std::make_unique<QMTxBlendrixBody>(context);
    made->InitializeMesh(coordinates, triangles);
    if (builder.IsCribbedLevel(level) && made->GetTriangleCount() < c_mostTrianglesToMend)
      MIxMeshUtil::CloseCracks(*made);
    body = made.get();
    cache.SetBlendBody(level, facetCount, std::move(made));
  }
  return body->GetMesh() ? body : nullptr;
}

bool IsSeeThrough(const TGxBodyDLBuilder& builder) {
  bool isSeeThrough = IsTransparent(*builder.GetFaceList());
  ForEachEntity(builder.GetFaceList(), [&](BodyEntity& face) { isSeeThrough = isSeeThrough || IsTransparent(face); });
  return isSeeThrough;
}

bool DrawCapsOf(TGxBodyDLBuilder& builder, std::int32_t level, const GRxSlicerCapper& capper, bool drawsNow,
                QMTxBlendrixContext* owner, TGxGraphicsContext* graphics, GRxSliceCapObject& object,
                TGxRealizationContext& realization) {
  QMTxBlendrixBody* body = GetCapBody(builder, level, owner);
  if (!body) return true;
  if (IsSeeThrough(builder)) realization.CapperContext()->AddState(Context::InnerSidesShow);
  QMTxBlendrixContext cutting;
  cutting.EnableHistory(false);
  const bool isClosed = TGxBodyDLCapper().DrawCaps(capper, {drawsNow, body, &cutting}, graphics, object, &realization);
  if (builder.NeedAlwaysClearCachedMesh()) {
    realization.CapperContext()->AddState(Context::AlwaysClearsMesh);
    builder.ClearCachedQMTSourceMesh();
  }
  return isClosed;
}

}  // namespace

void CapByBlending(TGxBodyDLBuilder& builder, std::int32_t level, const GRxSlicerCapper& capper,
                   GRxSliceCapObject& object, TGxGraphicsContext* graphics, TGxRealizationContext& realization) {
  Context& context = *realization.CapperContext();
  context.RemoveState(Context::CapsDone);
  const bool wantsCaps = capper.WantsCaps(object);
  if (wantsCaps) NoteGPUPlanes(capper, object.GetBoundingBox(), context);
  if (wantsCaps && !LeavesCapsOut(true, *graphics, &realization)) {
    if (!builder.IsLODComplete(level)) return;
    builder.CleanupCachedQMTSourceMesh();
    QMTxBlendrixContext* owner = BlendrixContextOf(builder, context);
    if (!DrawCapsOf(builder, level, capper, true, owner, graphics, object, realization)) return;
  }
  context.AddState(Context::CapsDone);
}

void CollectCaps(TGxBodyDLBuilder& builder, std::int32_t level, std::int32_t mask, TGxGraphicsContext* graphics,
                 TGxRealizationContext& realization) {
  Context& context = *realization.CapperContext();
  if (!(mask & BodyDrawMask::Faces)) return context.AddState(Context::CapsDone);
  const GRxSlicerCapper* capper = context.SlicerCapper();
  MIxBlendrixContext* contexts = BlendrixContextOf(builder, context);
  QMTxBlendrixContext* owner = GetThreadBlendrixContext(contexts ? contexts->GetMeshContextMap() : nullptr);
  if (!capper || !owner) return;
  BodyDLSliceCapObject object(builder.GetFaceList(), graphics, nullptr, builder.GetBBox());
  DrawCapsOf(builder, level, *capper, false, owner, graphics, object, realization);
}

std::int32_t TGxBodyDisplayList::ChooseCappingLevel(TGxBodyDLBuilder& builder, TGxGraphicsContext* graphics) {
  const TGxBodyDLBuilder::InterruptScope interrupt(builder, graphics);
  const std::int32_t level = builder.EnsureLevelOfDetail(graphics);
  builder.PopulateLevelOfDetail(graphics, level);
  const BodyLevelTable& levels = builder.Levels();
  const bool isReady = levels.IsCoalesced(level) && levels.IsComplete(level);
  if (isReady || !graphics->TestFlagAll(TGxGraphicsContext::FinestSavedLevelWillDo)) return level;
  const std::int32_t saved = builder.FindSuitableSavedLOD(0, -1, 0);
  return levels.IsComplete(saved) ? saved : level;
}
