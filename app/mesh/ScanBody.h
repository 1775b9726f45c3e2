#pragma once

#include "host/framework/model/PartObjects.h"
#include "host/graphics/values/GRxColor.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
#include "host/scene/lists/TGxSharedArrays.h"

// Triangles as a scanner or a file gives them: they may be open or cracked, and an index may lead nowhere.
struct Scan {
  std::vector<GRxPoint3f> points;
  std::vector<std::uint32_t> triangles;
  std::vector<GRxColor> colors = {};         // one a triangle, or none
  std::vector<GRxTexCoord2> texCoords = {};  // one for each index, or none

  std::size_t TriangleCount() const { return triangles.size() / 3; }

  template <class S, class F>
  static void ForEach(S& scan, F f) {
    f(scan.points), f(scan.triangles), f(scan.colors), f(scan.texCoords);
  }
};

// A mesh body of the model. It is stored with its scan.
class ScanBody : public RDxMeshBody {
  RSE_CLASS(ScanBody)
 public:
  explicit ScanBody(Scan scan) { m_scan.Edit() = std::move(scan); }
  explicit ScanBody(const RSeStream* stream) : RDxMeshBody(stream) {}

  const Scan& GetScan() const { return *m_scan; }
  void SetScan(Scan scan);  // whoever observes the body is told

  MIxBlendrixBody& ForToolkit();  // to be cut and searched; made at the first request

 private:
  TGxSharedArrays<Scan> m_scan;
  RSeTransactedPtr<MIxBlendrixBody> m_forToolkit;
};
