#pragma once

#include "host/graphics/targets/TGxCut.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

class GRxCamera;
class TGxSceneContext;
class TGxSceneSliceCapAttr;

// The planes of one slice attribute in world space.
struct TGxSection {
  TGxCut cut;
  std::uint32_t version = 0;  // another one whenever what is cut has to be drawn anew

  const TGxSceneSliceCapAttr* attribute = nullptr;  // lives as long as the occurrences that it cuts are unchanged
  std::optional<OlGeMatrix3d> frame;                // of the reference node, where that stands above them
  std::uint8_t sidesSeen = 0;
};

// The sections that cut the occurrences of a view, followed as their planes move.
//
// A section cuts the nodes whose Compile leaves SlicingOn in the section state; the walk has set it beforehand for
// bodies and custom graphics. Others stay whole, in picks too. By its box an occurrence is then
// - gone: neither realized nor picked;
// - kept: realized under NoCapping. If that SuitsOtherPlaces it is shared, and stays while the planes move;
// - cut: realized with the state SlicingOn | CompleteLevelsOnly, for any camera, and never with EnsureAndPopulate.
//   Unless it leaves CapsDone, the two capping passes follow, with its list as the ModifyList, and the walk draws the
//   caps that they leave in the capper context. A node that answers a call by leaving the action MakeCaps is called
//   once more with all that it has put into the context: so a cached leaf hands on its render items and flags.
class TGxSections {
 public:
  std::shared_ptr<const TGxSection> Of(const TGxSceneSliceCapAttr& attribute, const TGxSceneContext& context);

  // Only while the occurrences are up to date.
  void Follow(const GRxCamera& camera);
  bool TakeHasMoved() { return std::exchange(m_hasMoved, false); }

 private:
  std::vector<std::shared_ptr<TGxSection>> m_sections;
  std::uint32_t m_versions = 0;
  bool m_hasMoved = false;
};
