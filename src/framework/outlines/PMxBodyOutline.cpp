/*
 * Describes the outline of a body to the runtime for saving and loading, and passes Refresh on to
 * the hook, which hands wires and box back through SetGeometry.
 */
#include "framework/outlines/PMxBodyOutline.h"

#include "framework/core/Registry.h"
#include "host/framework/model/ModelObjects.h"

template <>
struct RSeRow<PMxBodyOutline> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"PMxBodyOutline";
  static constexpr UTxGUID guid{0x6A6931DC, 0x46C9, 0xC8BF, {0x6E, 0x15, 0x38, 0x8E, 0xF6, 0x75, 0x47, 0xF2}};
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&PMxBodyOutline::m_body), RSeField(&PMxBodyOutline::m_wires),
                                     RSeField(&PMxBodyOutline::m_box)};
  static constexpr auto LoadMigrate = &PMxBodyOutline::LoadMigrate;
};
RSE_REGISTER(PMxBodyOutline)
KWTG_HOOK(PMxBodyOutline, c_pExtra)

void PMxBodyOutline::LoadMigrate(RSeStream& stream) {
  // The body comes before the curves. No box is read here, so m_box stays as constructed until
  // SetGeometry runs.
  stream.Read(m_body);
  RSeCodec<WireGeometry>::LoadCurves(m_wires, stream);
}

void PMxBodyOutline::Refresh() { c_pExtra->Refresh(this); }

void PMxBodyOutline::SetGeometry(WireGeometry wires, const BBox& box) {
  m_wires = std::move(wires);
  m_box = box;
}
