#include "app/Document.h"
#include "app/Scenes.h"
#include "app/Sheet.h"

#include "host/graphics/GRxColor.h"
#include "host/modeler/MIxFACET.h"
#include "host/modeler/MIxMake.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/TGxColorMaterialPrimAttr.h"
#include "host/scene/TGxDisplayList.h"
#include "host/scene/TGxDisplayListMesh.h"
#include "host/scene/TGxDisplayListNode.h"
#include "host/scene/TGxDisplayListPolyLine.h"

namespace {

// Fills a display list from the modeller: a mesh for each face and a line for each edge.
class BodyGraphics : public mix::MixTriMesh {
 public:
  explicit BodyGraphics(RSeRef<TGxDisplayList> list) : m_list(list) {}

  void Add(const MIxBODY& body) {
    const std::vector<MIxFACE> faces = mix::get_all_faces(body);
    mix::MIxFACET facet(this);
    facet.set_refinement(body, 0.01, 0, 0, 0, true);
    facet.compute(faces);
    for (const MIxEDGE& edge : mix::get_all_edges(body)) AddEdge(edge);
  }

  bool OnCounts(std::int32_t, std::int32_t points, std::int32_t indices) override {
    m_face->SetCounts(points, indices, true);
    return true;
  }
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d& normal,
                       const OlGePoint2d&) override {
    m_face->AddPoint(point);
    m_face->AddNormal(normal);
    return index;
  }
  void OnIndex(std::int32_t, std::int32_t, std::int32_t point) override { m_face->AddConnectivity(point); }
  void OnEdge(const MIxEDGE&, std::int32_t, std::int32_t, std::int32_t, std::int32_t) override {}
  void OnBeginFace(const MIxFACE&) override {
    m_face = RSe::New<TGxDisplayListMesh>(m_list);
    m_face->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(m_list, GRxColor(0.36f, 0.56f, 0.74f, 1), 1));
    m_list->Add(m_face);
  }
  void OnEndFace() override { m_face = nullptr; }

 private:
  void AddEdge(const MIxEDGE& edge) {
    std::vector<OlGePoint3d> points;
    mix::tessellate_edge(edge, points, 0.01, 1000);
    auto* line = RSe::New<TGxDisplayListPolyLine>(m_list);
    line->SetPoints(points);
    line->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(m_list, GRxColor(0.1f, 0.13f, 0.2f, 1), 1));
    m_list->Add(line);
  }

  RSeRef<TGxDisplayList> m_list;
  TGxDisplayListMesh* m_face = nullptr;
};

}  // namespace

SCENE(box, "a box from the modeller, beside the same box after saving and loading") {
  Document part;
  auto* node = RSe::New<TGxDisplayListNode>(part.Graphics());
  part.SceneRoot()->AddChild(node);
  BodyGraphics(node->GetDisplayList()).Add(mix::make_box(part.Partition(), {3, 2, 1}));

  const RSeBytes stored = part.Save();
  Document loaded(stored);

  Sheet sheet(2);
  View(sheet, 0, part.SceneRoot()).From({1, -1.6, 1.1}).Draw();
  View(sheet, 1, loaded.SceneRoot()).From({1, -1.6, 1.1}).Draw();
  sheet.Caption(0, u"modelled");
  sheet.Caption(1, u"saved and loaded");
  pictures.Save(sheet, u"box", "6 faces and 12 edges, " + std::to_string(stored.size()) + " bytes stored");
}
