/*
 * Builds the scene that the mesh tests share: a document with a part, an imported cube and a view
 * that records what is drawn. The members of MeshTest are initialized in the order of their
 * declaration and rely on it, as the feature is found through the cube and the cube comes from the
 * folder. The free functions make scans and pictures, or reduce a primitive or the registered
 * textures to a number to compare.
 */
#pragma once

#include "app/mesh/MeshFolder.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/platform/ImageFile.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "tests/support/PartFixture.h"
#include "tests/support/Settings.h"

#include <unistd.h>

#include <filesystem>

// A cube of side 2 from that x on, each triangle in a red of its own. Two triangles a face: bottom, top, front, back,
// left, right.
inline Scan CubeScan(float x = 0) {
  Scan scan{
      {}, {0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4, 2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5}};
  // The bits of i choose the coordinates: point 5 is (2, 0, 2) when x is 0.
  for (int i = 0; i < 8; ++i) scan.points.emplace_back(x + float(i & 1) * 2, float(i & 2), float(i & 4) / 2);
  for (int i = 0; i < 12; ++i) scan.colors.emplace_back(float(i) / 12, 0.f, 0.f, 1.f);
  return scan;
}

// A picture of one pixel in a file, while it lives.
class PictureFile {
 public:
  // The name is made of the process and the red, so two pictures of one red in the same process
  // would share a file.
  explicit PictureFile(std::uint8_t red)
      : m_path(testing::TempDir() + "mesh-" + std::to_string(getpid()) + "-" + std::to_string(red) + ".png") {
    const std::uint8_t pixel[] = {red, 0, 0, 255};
    EXPECT_TRUE(WriteImageFile(Path(), 1, 1, pixel, 96));
  }
  ~PictureFile() { std::filesystem::remove(m_path); }
  WString Path() const { return FromUtf8(m_path); }

 private:
  std::string m_path;
};

inline int RedOfTexture(const GRxPrimitive& drawn) {
  // No red can be -1, as a byte holds 0 to 255.
  return drawn.state->texture ? *drawn.state->texture->picture.At(0, 0) : -1;
}

inline int MeshTextureCount() {
  const TGxTextureStyle& style =
      *TGxSceneManager::Get()->GetTextureStyleManager()->GetStyle(TGxTextureStyleManager::Environment);
  int count = 0;
  // Ids without an image are skipped. The style is shared, so callers compare with a count taken
  // earlier.
  for (std::int32_t id = 0; id < style.Size(); ++id) count += style.GetImage(id) != nullptr;
  return count;
}

inline double AreaOf(const GRxPrimitive& drawn) {
  double area = 0;
  // Works on whole triangles, each half the cross product of two sides; indices left over are
  // ignored.
  for (std::size_t i = 0; i + 2 < drawn.indices.size(); i += 3) {
    const auto at = [&](std::size_t k) { return OlGePoint3d(drawn.points[drawn.indices[i + k]]); };
    area += (at(1) - at(0)).crossProduct(at(2) - at(0)).length() / 2;
  }
  return area;
}

inline double LengthOf(const GRxPrimitive& drawn) {
  double length = 0;
  for (std::size_t i = 0; i + 1 < drawn.indices.size(); i += 2)
    length += OlGePoint3d(drawn.points[drawn.indices[i]]).distanceTo(drawn.points[drawn.indices[i + 1]]);
  return length;
}

// A part with one such cube, in a view.
class MeshTest : public SettingsTest {
 protected:
  Document document;
  Part part{document};
  MeshFolder folder{document};
  TGxMeshBodyNode& cube = folder.Import(CubeScan());
  TGxMeshFeatureNode& feature = *cube.GetParent().GetTarget();
  RecordedView view{document};

  GRxPrimitive Triangles() { return view.Frame(GRxPrimitive::Triangles).at(0); }
  void Refresh() { document.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance); }

  // Leaves what lies above that height.
  SmartPtr<TGxSceneSliceCapAttr> CutAt(double z) {
    const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    section->SetPlane(0, OlGePlane({0, 0, z}, OlGeVector3d::kZAxis));
    return section;
  }
};
