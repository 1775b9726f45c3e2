#pragma once

class TGxScenePath;

// From the root of the active document down to the component that the user edits there, which may be that root. False,
// and nothing changed, while no document is active.
bool FindEditTarget(TGxScenePath& path);
