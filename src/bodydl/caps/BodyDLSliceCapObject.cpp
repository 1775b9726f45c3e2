/*
 * Provides the closed mesh from which the caps of a display list are cut. GetCapBody takes it from
 * the source mesh map when it is current, and otherwise gathers the triangles of the level, fills
 * a new or reused body and records what it was made from.
 */
#include "bodydl/caps/BodyDLSliceCapObject.h"

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/caps/CapMeshGathering.h"
#include "bodydl/engine/BodyDLEngine.h"
#include "host/modeler/meshes/MIxMeshData.h"
#include "host/modeler/meshes/MIxMeshUtil.h"
#include "host/platform/System.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/utility/UTxGuidForIFx.h"

#include <memory>

const UTxGUID& BodyDLSliceCapObject::InterimMIMeshContext::GetInterfaceGuid() const { return UTxGuidForIFxMeshContext; }

QMTxBlendrixContext* GetThreadBlendrixContext(UTxThreading::UTxThreadMapData* threads) {
  if (!threads) return nullptr;
  const std::uint32_t thread = GetCurrentThreadId();
  UTxThreading::UTxThreadEntry* known = threads->Find(thread);
  // The map holds entries of a common base type, so the class is checked before the downcast.
  if (known && known->GetClassId() == QMTxBlendrixContext::C_ID()) return static_cast<QMTxBlendrixContext*>(known);
  auto* made = new QMTxBlendrixContext;
  made->EnableHistory(false);
  threads->Insert(thread, made);
  return made;
}

std::int32_t BodyDLSliceCapObject::Level() const {
  // An explicit level wins; without a switch-case attribute the level is 0.
  if (m_level >= 0) return m_level;
  const auto* shown = static_cast<TGxSwitchCasePrimAttr*>(m_attributes->Find(TGxPrimitiveAttrType::SwitchCase));
  return shown ? shown->GetCase() : 0;
}

QMTxBlendrixBody* BodyDLSliceCapObject::GetCapBody(BLxSourceMeshMap& cache, UTxThreading::UTxThreadMapData* threads) {
  if (!m_builder) return nullptr;
  const BodyLevelTable& levels = m_builder->Levels();
  const BLxSourceMeshMap::BlendKey key{m_list, Level()};
  QMTxBlendrixBody* body = cache.FindBlendBody(key);
  if (cache.IsBlendBodyCurrent(key, levels) && body->GetMesh()) return body;
  if (body) body->InvalidateMesh();

  MIxMeshData mesh;
  GatherMeshData(m_list, key.level, mesh);
  if (mesh.GetValues().empty()) return nullptr;

  QMTxBlendrixContext* context = GetThreadBlendrixContext(threads);
  // The thread's own context comes first; the mesh service only steps in when there is no thread
  // map.
  if (!context && m_meshContext) context = m_meshContext->GetBlendrixContext();
  if (!body) {
    if (m_meshContext) cache.SetBlendBody(key, std::make_unique<MIxBlendrixBody>(context));
    else cache.SetBlendBody(key, std::make_unique<QMTxBlendrixBody>(context));
    body = cache.FindBlendBody(key);
  }
  // A reused body may have been filled under another context, so it gets the present one before
  // its mesh is made.
  body->SetContext(context);
  body->InitializeMesh(mesh.GetValues(), mesh.GetIndices());
  cache.SetBlendBodyCurrent(key, levels);

  // Faces that were subdivided one by one no longer meet exactly.
  constexpr std::int32_t c_mostTrianglesToMend = 200000;
  // Only levels with a source level of detail are mended, and only below the limit: 199999
  // triangles are mended, 200000 are not.
  if (levels.GetSourceLOD(key.level) >= 0 && body->GetTriangleCount() < c_mostTrianglesToMend)
    MIxMeshUtil::CloseCracks(*body);
  return body->GetMesh() ? body : nullptr;
}
