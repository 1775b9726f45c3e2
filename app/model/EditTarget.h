#pragma once

#include "host/utility/Held.h"

class TGxScenePath;

// From the root of the active document down to the component that the user edits there, which may be that root. False,
// and nothing changed, while no document is active.
bool FindEditTarget(TGxScenePath& path);

// While one lives, that is the root, for who asks about the whole: a sheet and a scale are not about what is edited.
class EditTargetSetAside {
 public:
  EditTargetSetAside();

 private:
  Held<bool, Assigning<bool>> m_setAside;
};
