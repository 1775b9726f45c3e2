/*
 * Hands out sections shared by occurrences with the same slice attribute and frame, and gives a
 * section a new version when its cut or the sides seen change. Of runs while occurrences are
 * compiled and leaves the cut empty; Follow fills it in afterwards. Versions come from one
 * counter, so two sections do not share one.
 */
#include "host/scene/walk/TGxSections.h"

#include "host/graphics/values/GRxCamera.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <cstring>
#include <ranges>

namespace {

// Of two cuts, bodies may cap just those that the eye looks onto.
std::uint8_t SidesSeen(const TGxCut& cut, const GRxCamera& camera) {
  if (cut.Planes().size() < 2) return 0;
  const auto isSeen = [&](const OlGePlane& plane) {
    // In perspective the eye's position decides, otherwise the view direction. At signed distances
    // -2 and 3 from the two planes the result is 1 + 2 * 0 = 1.
    return camera.GetProjectionType() == GRxCamera::Perspective
               ? plane.signedDistanceTo(camera.GetPosition()) < 0
               : plane.normal().dotProduct(camera.GetViewDirection()) > 0;
  };
  return static_cast<std::uint8_t>(isSeen(cut.planes[0]) + 2 * isSeen(cut.planes[1]));
}

}  // namespace

// Neighbours in the tree mostly share theirs, so the latest few are all that is looked at.
std::shared_ptr<const TGxSection> TGxSections::Of(const TGxSceneSliceCapAttr& attribute,
                                                  const TGxSceneContext& context) {
  constexpr std::size_t few = 4;
  const OlGeMatrix3d* frame = attribute.FrameOnPath(context);
  for (const std::shared_ptr<TGxSection>& section : m_sections | std::views::reverse | std::views::take(few)) {
    // Compared bit by bit: a frame that differs only by rounding gets a section of its own. That
    // costs sharing but is not wrong, as each section is followed by itself.
    const bool hasSameFrame =
        frame && section->frame ? std::memcmp(frame, &*section->frame, sizeof *frame) == 0 : !frame && !section->frame;
    if (section->attribute == &attribute && hasSameFrame) return section;
  }
  TGxSection& section = *m_sections.emplace_back(std::make_shared<TGxSection>());
  section.version = ++m_versions;
  section.attribute = &attribute;
  if (frame) section.frame = *frame;
  return m_sections.back();
}

void TGxSections::Follow(const GRxCamera& camera) {
  // A count of 1 means that only this list still holds it. It has to go before the loop, which
  // reads the attribute, and that may have gone with the last occurrence.
  std::erase_if(m_sections, [](const std::shared_ptr<TGxSection>& section) { return section.use_count() == 1; });
  for (const std::shared_ptr<TGxSection>& section : m_sections) {
    const TGxCut cut = section->attribute->CutIn(section->frame ? &*section->frame : nullptr);
    const std::uint8_t sidesSeen = SidesSeen(cut, camera);
    if (cut.IsSameAs(section->cut) && sidesSeen == section->sidesSeen) continue;
    section->cut = cut;
    section->sidesSeen = sidesSeen;
    section->version = ++m_versions;
    m_hasMoved = true;
  }
}
