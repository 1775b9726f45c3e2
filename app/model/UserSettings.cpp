#include "app/model/UserSettings.h"

#include "app/model/Document.h"

// Bodies are subdivided only while they may look at the memory that it takes.
constexpr std::uint32_t c_refines = TGxDisplayPreferences::ChecksCribbingMemory;

void UserSettings::SetRefinesLoadedParts(bool refines) {
  const std::uint32_t others = DisplayPreferences().GetFacetingOptions() & ~c_refines;
  DisplayPreferences().SetFacetingOptions(refines ? others | c_refines : others);
}

void UserSettings::ApplyTo(Document& document) const {
  document.SceneDoc().GetStylesManager()->SetUseEnhancedMeshes(DisplayPreferences().GetFacetingOptions() & c_refines);
}
