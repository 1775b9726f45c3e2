#pragma once

#include "host/scene/view/TGxDisplayPreferences.h"

class Document;

// What the user has chosen. Holds for all views while it lives; the former choices come back afterwards.
class UserSettings {
 public:
  UserSettings() = default;
  ~UserSettings() { DisplayPreferences() = m_former; }
  UserSettings(const UserSettings&) = delete;
  UserSettings& operator=(const UserSettings&) = delete;

  // A loaded part gets rounder from near, although the modeller is not asked. Its document must have been made with
  // this choice, which stores how the finest triangles bend.
  void SetRefinesLoadedParts(bool refines);

  // However small a hole is beside its body, it has so many sides: more than 5, or 0. For what is tessellated next.
  void SetLeastCircleSides(std::int32_t sides) { DisplayPreferences().SetMinCircleSegments(sides); }

  // How long a view that allows it tessellates before it makes do with a coarser level; 0: no limit.
  void SetFacetingTimeout(std::int32_t seconds) { DisplayPreferences().SetRefacetingTimeout(seconds); }

  // Before it gets bodies: a new document, and a loaded one too, which does not remember the choice.
  void ApplyTo(Document& document) const;

 private:
  TGxDisplayPreferences m_former = DisplayPreferences();
};
