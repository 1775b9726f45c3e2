#pragma once

#include "bodydl/caps/TGxBodyDLCapper.h"
#include "host/graphics/targets/GRxSliceCapObject.h"

class TGxSceneSliceCapAttr;

// A cached body as a slicer capper sees it. Its triangles are in a render list already, the modify list, so it draws
// nothing: it tells the draw target how that list is to be sliced. Lives on the stack for one realization.
class KWTG_API CacheGraphicsSliceCapObject : public GRxSliceCapObject {
 public:
  static constexpr std::int32_t c_noList = -1;

  // View and section may be null. The new list is the one that is open for the caps.
  CacheGraphicsSliceCapObject(TGxGraphicsContext* graphics, TGxSceneSliceCapAttr* section, const BBox& box,
                              bool drawsCapFaces, std::int32_t modifyList, std::int32_t newList)
      : m_graphics(graphics),
        m_section(section),
        m_box(box),
        m_drawsCapFaces(drawsCapFaces),
        m_modifyList(modifyList),
        m_newList(newList) {}

  // Asks the draw target for the body's material, and mixes that of the caps from it and the section's.
  void ReadBodyColors();

  void ApplySlicing(GRxDrawTarget* target);
  enum ESlicingResult : std::int32_t { NotAsked = -1, Sliced = 0, Whole = 1 };
  ESlicingResult SlicingResult() const { return m_result; }

  void Draw(GRxDrawTarget* target) override { ApplySlicing(target); }
  BBox GetBoundingBox() override { return m_box; }
  GRxMaterial GetCapMaterial() override { return m_capMaterial; }
  bool IsTransparent() override { return m_bodyMaterial.GetTransparency() < 1; }
  bool DrawsCapFaces() override { return m_drawsCapFaces; }

  TGxBodyDLCapper& Capper() { return m_capper; }

 private:
  TGxGraphicsContext* m_graphics;
  TGxSceneSliceCapAttr* m_section;
  BBox m_box;
  bool m_drawsCapFaces;
  std::int32_t m_modifyList, m_newList;
  ESlicingResult m_result = NotAsked;
  GRxMaterial m_capMaterial, m_bodyMaterial;
  TGxBodyDLCapper m_capper;
};
