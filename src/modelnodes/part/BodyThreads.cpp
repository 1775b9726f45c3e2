#include "modelnodes/part/BodyThreads.h"

#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/NMxThreadUtil.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxMarkedItem.h"
#include "host/scene/view/TGxTextureStyleManager.h"

#include <cmath>
#include <numbers>

namespace {

constexpr std::int32_t c_priority = 100;  // above all that bodies say of their looks
constexpr std::int32_t c_depth = 6;       // above the face itself

bool IsThread(const NMxThreadData& thread) {
  constexpr double c_noPitch = 1e100;
  const auto isPlane = [&](std::int32_t plane, const OlGeVector3d& normal) {
    return thread.planeCount <= plane || !normal.isZeroLength();
  };
  return thread.valid && std::abs(thread.pitch) > 0 && std::abs(thread.pitch) <= c_noPitch &&
         isPlane(0, thread.startNormal) && isPlane(1, thread.endNormal);
}

// What the planes leave of the face has the thread.
std::vector<OlGePlane> PlanesOf(const NMxThreadData& thread) {
  std::vector<OlGePlane> planes;
  if (thread.planeCount > 0) planes.emplace_back(thread.startPoint, thread.startNormal);
  if (thread.planeCount > 1) planes.emplace_back(thread.endPoint, thread.endNormal);
  return planes;
}

bool IsOnFace(const NMxThreadData& thread, const MIxFACE& face) {
  const BBox box = mix::get_entity_box(face);
  return std::ranges::all_of(PlanesOf(thread), [&](const OlGePlane& plane) {
    return GRxUtil::TestExtentVsPlane2(box, plane) & GRxUtil::c_somePositive;
  });
}

// Looks towards its axis.
bool IsHole(const MIxFACE& face) {
  OlGePoint3d onAxis;
  OlGeVector3d axis;
  if (!mix::get_face_axis(face, onAxis, axis)) return false;
  const OlGePoint2d middle{0.5, 0};
  const OlGeVector3d toAxis = onAxis - mix::face_position(face, middle);
  const OlGeVector3d across = toAxis - axis * (toAxis.dotProduct(axis) / axis.dotProduct(axis));
  return across.dotProduct(mix::face_normal(face, middle)) > 0;
}

void MakeTextured(TGxBodyDisplayList& list, TGxBodyDLEntity& face) {
  if (face.NeedsTexture()) return;
  face.SetNeedsTexture(true);
  list.InvalidateEntity(face.GetEntity());
}

// A level of detail for a question only.
class ShortLivedLevel {
 public:
  ShortLivedLevel(TGxBodyDLBuilder& builder, TGxBodyDLEntity& entity)
      : m_builder(builder), m_level(builder.AddLevel({})) {
    m_builder.PopulateLevelOfDetail(&entity, m_level, true);
  }
  ~ShortLivedLevel() { m_builder.DeleteLevel(m_level); }
  ShortLivedLevel(const ShortLivedLevel&) = delete;
  ShortLivedLevel& operator=(const ShortLivedLevel&) = delete;

  std::int32_t Index() const { return m_level; }

 private:
  TGxBodyDLBuilder& m_builder;
  std::int32_t m_level;
};

// What the texture coordinates of a mesh take for the radius all along the face; 0 without a mesh.
double RadiusOf(const TGxDisplayListItem* item) {
  const auto* mesh = RSe::Cast<TGxDisplayListMesh>(item);
  float along = 0, around = 0;
  if (mesh && !mesh->GetPoints().empty()) mesh->GetTextureCoordinateScales(along, around);
  return around;
}

// Stripes meet where a turn ends only if they count turns as the texture coordinates do; on a cone, however slight,
// only the mesh can tell how. 0 for what is neither cylinder nor cone.
double RadiusOf(TGxBodyDisplayList& list, TGxBodyDLEntity& entity, const MIxFACE& face) {
  if (!mix::is_ConicalFace(face)) return mix::get_def_cone(MIxSURFACE(face)).length();
  TGxBodyDLBuilder& builder = *list.GetBuilder();
  std::int32_t finest = -1;
  builder.Levels().GetIthSmallest(0, finest);
  if (entity.ItemAt(finest)) return RadiusOf(entity.ItemAt(finest));
  const ShortLivedLevel level(builder, entity);
  return RadiusOf(entity.ItemAt(level.Index()));
}

// Has the thread drawn with that stack. The picture shows one turn: from one thread to the next.
void Attach(TGxBodyDisplayList& list, TGxBodyDLEntity& entity, const NMxThreadData& thread, TGxPrimAttrStack& pass) {
  const MIxFACE face(entity.GetEntity().GetEntity());
  MakeTextured(list, entity);
  const double radius = RadiusOf(list, entity, face);
  if (!(radius > 0)) return;

  const double direction = thread.rightHanded != IsHole(face) ? 1 : -1;
  OlGeMatrix3d toTurns;
  toTurns(0, 0) = 1 / (direction * thread.pitch);
  toTurns(0, 1) = 1 / (2 * std::numbers::pi * radius);
  constexpr GRxColor asThePictureSays(1, 1, 1, -1);

  pass.Push(RSe::New<TGxTexturePrimAttr>(&pass, TGxTextureStyleManager::ScrewThread, TGxTextureStyleManager::BuiltIn,
                                         &toTurns, c_priority));
  pass.Push(RSe::New<TGxColorMaterialPrimAttr>(&pass, GRxMaterial(asThePictureSays), c_priority));
  for (const OlGePlane& plane : PlanesOf(thread))
    pass.Push(RSe::New<TGxSlicingPlanePrimAttr>(&pass, plane, c_priority));
  pass.Push(RSe::New<TGxDepthPriorityPrimAttr>(&pass, c_depth, c_priority));
}

// Each thread of a face has a drawing pass to itself, whose planes would cut the others too; the same one when the face
// is processed again. Decals have passes of their own.
TGxPrimAttrStack& PassOfThread(TGxMultiPassPrimAttr& passes, std::int32_t thread) {
  for (std::int32_t i = 0; i < passes.Size(); ++i) {
    const auto texture = passes.At(i)->Find(TGxPrimitiveAttrType::Texture);
    if (!RSe::Cast<TGxDecalTexturePrimAttr>(texture.get()) && thread-- == 0) return *passes.At(i);
  }
  passes.SetMode(TGxMultiPassPrimAttr::PlainFirst);
  passes.AddPass(RSe::New<TGxPrimAttrStack>(&passes));
  return *passes.At(passes.Size() - 1);
}

}  // namespace

bool GetThreadData(std::int32_t index, const MIxFACE& face, NMxThreadData* thread) {
  return NMxThreadUtil::GetThreadData(index, face, thread);
}

void ProcessThreadData(const MIxFACE& face, TGxBodyDisplayList& list) {
  TGxBodyDLEntity* entity = list.GetEntityItem({face, MIxDualCurrency::c_anyType});
  NMxThreadData thread;
  std::int32_t shown = 0;
  for (std::int32_t i = 0; entity && GetThreadData(i, face, &thread); ++i) {
    if (!IsThread(thread) || !IsOnFace(thread, face)) continue;
    const auto passes =
        FindOrPush<TGxMultiPassPrimAttr>(*entity->GetAttributes(true), TGxPrimitiveAttrType::MultiPass, 1);
    if (passes) Attach(list, *entity, thread, PassOfThread(*passes, shown++));
  }
}

bool DrawThreadedFace(TGxBodyDisplayList& list, const MIxDualCurrency& face, const NMxThreadData* thread,
                      TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  const bool isValid = thread && thread->valid && (thread->planeCount == 0 || !thread->startNormal.isZeroLength());
  TGxBodyDLEntity* entity = isValid ? list.GetEntityItem(face) : nullptr;
  if (!entity) return false;
  const SmartPtr<TGxMultiPassPrimAttr> onePass = new TGxMultiPassPrimAttr(1);
  onePass->AddPass(new TGxPrimAttrStack);
  const TGxMarkedItem marked(*entity);
  marked.Push(onePass);
  if (entity->IsActive()) MakeTextured(list, *entity);
  if (entity->IsActive() && IsThread(*thread)) Attach(list, *entity, *thread, *onePass->At(0));
  return list.DrawFace(entity->GetEntity(), graphics, attributes);
}
