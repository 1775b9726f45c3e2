#pragma once

#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/values/GRxColor.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

class Assembly;
class KWxCachedGraphicsSceneBuilder;
class TGxSceneNode;
namespace CGx {
class CacheFile;
}

// Hidden and coloured occurrences, those in which some kinds of things are switched off, and those that stand
// elsewhere, work features among them. The live scene has attributes for them, of which the library carries only some
// over into a cached one: the application keeps them in the cache, and lays them on the cached nodes.

struct OccurrenceLook {
  bool isHidden = false;
  std::optional<GRxColor> color;
  std::int32_t colorPriority = 0;  // the assembly further out has the last word
  std::optional<OlGeMatrix3d> place;
  // In the assembly's positional state; wins over the other one, but only where the assembly is shown by itself.
  std::optional<OlGeMatrix3d> placeInState;
  std::uint32_t switchedOff = 0;  // below it: see KindsSwitchedOffBy

  bool operator==(const OccurrenceLook&) const = default;
};
using Looks = std::map<UFRxPassiveOccPath, OccurrenceLook>;

// What it says by itself; with an empty path that is about all that it shows. Loads nothing.
Looks LooksOf(const Assembly& assembly);
Looks LooksInFileOf(const Assembly& assembly);  // without what is on only for a while, as a colour that marks something

// Adds what a sub-assembly at that occurrence says, to what the assemblies around it have said.
void AddLooks(Looks& all, const UFRxPassiveOccPath& at, const Looks& inner);

// By the places of the assemblies among the cache's documents, in the application's data. Reading answers nothing for
// data that makes no sense.
using LooksByDocument = std::map<std::uint32_t, Looks>;
void StoreLooks(const LooksByDocument& looks, CGx::CacheFile& cache);
std::optional<LooksByDocument> StoredLooks(const CGx::CacheFile& cache);

// The looks that lie on the nodes of one cached scene. Nodes are told only of what differs.
class ShownLooks {
 public:
  void Show(Looks looks, KWxCachedGraphicsSceneBuilder& scene);  // in place of the former ones

 private:
  void ShowColor(TGxSceneNode& instance, const OccurrenceLook& look);
  FWxRenderingStyle* StyleOf(const GRxColor& color);

  Looks m_looks;
  std::vector<std::unique_ptr<FWxRenderingStyle>> m_styles;
};
