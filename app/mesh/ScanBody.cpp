/*
 * Keeps a scan as the stored content of a mesh body and builds the toolkit's mesh from it on
 * request.
 */
#include "app/mesh/ScanBody.h"

#include "app/model/Announce.h"
#include "app/model/Features.h"
#include "host/runtime/RSeRow.h"

RSE_REGISTER_FIELDS(ScanBody, RDxMeshBody, RSeField(&Self::m_scan))

void ScanBody::SetScan(Scan scan) {
  m_scan.Edit() = std::move(scan);
  // Before the announcement, since observers such as FindEdges ask for the toolkit's mesh while
  // they are being told.
  if (m_forToolkit.Get()) m_forToolkit.Get()->InvalidateMesh();
  AnnounceChange(this);
}

MIxBlendrixBody& ScanBody::ForToolkit() {
  if (!m_forToolkit.Get()) m_forToolkit.Set(new MIxBlendrixBody(nullptr));
  MIxBlendrixBody& body = *m_forToolkit.Get();
  if (body.GetMesh()) return body;
  std::vector<float> values;
  values.reserve(3 * m_scan->points.size());
  for (const GRxPoint3f& point : m_scan->points) values.insert(values.end(), {point.x, point.y, point.z});
  body.InitializeScan(values, m_scan->triangles);
  return body;
}
