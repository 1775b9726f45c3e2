#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/scene/nodes/TGxRealizationContext.h"

#include <cstdint>
#include <limits>
#include <map>
#include <memory>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

class TGxGraphicsContext;

// Owns a render list of a view's draw target.
class TGxRenderList {
 public:
  TGxRenderList() = default;
  TGxRenderList(TGxGraphicsContext& view, std::int32_t id) : m_view(&view), m_id(id > 0 ? id : 0) {}
  TGxRenderList(TGxRenderList&& other) noexcept : m_view(other.m_view), m_id(std::exchange(other.m_id, 0)) {}
  TGxRenderList& operator=(TGxRenderList other) noexcept {
    std::swap(m_view, other.m_view);
    std::swap(m_id, other.m_id);
    return *this;
  }
  ~TGxRenderList();

  std::int32_t Id() const { return m_id; }  // 0: none
  explicit operator bool() const { return m_id != 0; }

 private:
  TGxGraphicsContext* m_view = nullptr;
  std::int32_t m_id = 0;
};

// What one call had a node draw: a level of detail, or all there is of a node without levels.
struct TGxRecording {
  // The node has chosen this level at both these tolerances, and so it would in between.
  double finest = std::numeric_limits<double>::infinity(), coarsest = -finest;
  bool HoldsAt(double tolerance) const { return tolerance >= finest && tolerance <= coarsest; }
  void ForgetRange() { coarsest = -(finest = std::numeric_limits<double>::infinity()); }

  TGxRenderList list;
  TGxRenderList caps;  // of a section, where they are not in the list itself
  OlGeMatrix3d modelToWorld, worldToModel;
  std::int32_t level = -1;
  CompactLODInfo info;
  std::uint32_t askedIn = 0;  // the last frame that tried to complete it

  bool hasLevels = false;
  bool suitsOtherPlaces = false;
  bool ranOutOfTime = false;
  bool rendersEveryFrame = false;
  bool hasDrawn = false;  // anything, into the list or beside it
  bool hasSaidNothingHere = false;
};

// The levels of detail that are recorded of one shape with one look. Belongs to the occurrences that draw it.
class TGxDrawing {
 public:
  using Level = std::shared_ptr<TGxRecording>;  // who draws one keeps it until he has another

  const Level& LevelAt(double tolerance) const;  // null where the node has to be asked
  const Level& Find(std::int32_t level) const;   // null for one that is not recorded

  void Add(const Level& recording);                       // in place of the former one of its level
  void Learn(TGxRecording& recording, double tolerance);  // unless it is out of time or no number
  void Drop(std::span<const std::int32_t> levels);

  std::map<std::int32_t, CompactLODInfo>* LevelMap() { return &m_map; }

  bool suitsOtherPlaces = false;  // as all its levels do
  // The node has run out of time: the levels that it names may stand in for finer ones. So nothing is learnt from them,
  // and nobody who draws one is done with it, until an idle frame records what is wanted to the end.
  bool isOutOfTime = false;
  std::uint32_t madeIn = 0;  // the update of the occurrences that its first recording followed
  std::uint32_t tendedIn = 0;

 private:
  std::vector<Level> m_levels;
  std::map<std::int32_t, CompactLODInfo> m_map;
};

// Ten thousand equal bolts take one list: the drawings of a view that suit other places, by what they show.
class TGxSharedDrawings {
 public:
  struct Key {
    const void* shape = nullptr;
    std::uint64_t look = 0;
    bool operator==(const Key&) const = default;
  };

  // Nothing tells what a change of a node or an attribute does to a drawing: only one that is younger than the
  // occurrence's last change will do. Null without.
  std::shared_ptr<TGxDrawing> Find(const Key& key, std::uint32_t changedIn) const;
  void Offer(const Key& key, const std::shared_ptr<TGxDrawing>& drawing);

 private:
  struct Hash {
    std::size_t operator()(const Key& key) const noexcept { return std::hash<const void*>()(key.shape) + key.look; }
  };

  std::unordered_map<Key, std::weak_ptr<TGxDrawing>, Hash> m_drawings;
  std::size_t m_tidySize = 0;  // after the dead ones were last taken out
};
