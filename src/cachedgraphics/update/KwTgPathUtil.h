#pragma once

#include "framework/core/Export.h"

class RDxPassiveOccPath;
class TGxScenePath;
class UFRxActiveOccPath;

// Says which occurrence a scene path leads to, in live scenes and in cached ones. Both forms append to `out`, and
// answer whether it then holds anything.
class KWTG_API KwTgPathUtil {
 public:
  // The ids are those of the instance nodes, as cached scenes have them, or else those of the occurrence model's
  // instances. False at once at a node that cannot be found.
  static bool PathToPath(const TGxScenePath& path, RDxPassiveOccPath& out, bool useNodeIds);

  // Without the instance of the last node. A node that stands for a whole occurrence replaces what came before.
  static bool PathToPath(const TGxScenePath& path, UFRxActiveOccPath& out);
};
