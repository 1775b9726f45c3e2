#pragma once

#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/nodes/TGxNodeWatches.h"
#include "host/scene/nodes/TGxRealizationContext.h"

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

class TGxGraphicsContext;
class TGxOccurrences;
class TGxSceneContext;
class TGxSceneNode;

// A render list of a view's draw target, or the same one drawn at another place. The last of them deletes it.
class TGxRenderList {
 public:
  TGxRenderList() = default;
  TGxRenderList(TGxGraphicsContext* view, std::int32_t id);  // takes it over; without an id there is none

  std::int32_t Id() const { return m_list ? m_list->id : 0; }
  explicit operator bool() const { return m_list != nullptr; }

  TGxRenderList MovedBy(const OlGeMatrix3d& movement) const;                          // in world space
  const std::shared_ptr<const OlGeMatrix3d>& Movement() const { return m_movement; }  // null: as it was recorded

 private:
  struct List {
    TGxGraphicsContext* view;
    std::int32_t id;
    ~List();
  };
  std::shared_ptr<const List> m_list;
  std::shared_ptr<const OlGeMatrix3d> m_movement;
};

// How one occurrence is drawn: a render list of its level of detail, or one list where the node has no levels.
struct TGxDrawnForm {
  enum EWay : std::uint8_t { NotAtAll, ByList, ByRender };
  static constexpr std::uint32_t c_noEntry = ~0u;

  EWay way = NotAtAll;
  bool hasLevels = false;
  bool isComplete = true;         // the level
  bool ranOutOfTime = false;      // a finer form is due
  bool suitsOtherPlaces = false;  // the list
  std::int32_t level = -1;
  TGxRenderList list;
  TGxRenderList caps;  // of a section, where they are not in the list itself
  struct OtherLevel {
    std::int32_t level;
    TGxRenderList list, caps;
  };
  std::vector<OtherLevel> otherLevels;  // drawn before and still good
  std::unique_ptr<std::map<std::int32_t, CompactLODInfo>> levelMap;
  std::uint32_t frameEntry = c_noEntry;
};

// One place where a node shows, as one view keeps it.
struct TGxOccurrence final : TGxNodeWatch {
  enum EChange : std::uint8_t { Unchanged, ChildrenChanged, Changed };

  TGxOccurrences* owner = nullptr;
  std::uint32_t number = 0;  // for as long as it exists
  std::uint32_t depth = 0;   // of the root: 0

  TGxSceneNode* node = nullptr;  // null once it is gone
  TGxOccurrence* parent = nullptr;
  TGxOccurrence* firstChild = nullptr;
  TGxOccurrence* lastChild = nullptr;
  TGxOccurrence* previous = nullptr;
  TGxOccurrence* next = nullptr;

  EChange change = Unchanged;
  bool isAnnounced = false;  // stands in the owner's list of changes
  SmartPtr<TGxCompiledAttribute> compiled;

  // For the walk: what is out of date, and how the occurrence is drawn.
  bool isToRealize = false;
  bool isToBound = false;
  bool isWithoutExtent = false;  // may be picked anywhere
  TGxDrawnForm drawn;

  void OnNodeChanged(bool childrenOnly) override;
  void OnLevelsDropped(std::span<const std::int32_t> levels) override;
  void OnNodeGone() override;
};

// All occurrences below a root, in the order of the tree. Nodes announce their changes; Update looks at these only.
class TGxOccurrences {
 public:
  TGxOccurrences(RSeRef<TGxSceneNode> root, TGxGraphicsContext* view);
  TGxOccurrences(const TGxOccurrences&) = delete;
  TGxOccurrences& operator=(const TGxOccurrences&) = delete;
  ~TGxOccurrences();

  // Takes over what changed in the tree and has it compiled: new and changed nodes with all below them, and every node
  // after one was deleted, since compiled attributes hold plain pointers. Changes that come meanwhile wait for the next
  // call; after a node has thrown it does all again. Appends what is to be shown anew, of which some may be gone again,
  // and the numbers of what is gone.
  void Update(std::vector<TGxOccurrence*>& changed, std::vector<std::uint32_t>& gone);

  TGxOccurrence& At(std::uint32_t number) { return m_blocks[number / c_blockSize][number % c_blockSize]; }

  // Changes whenever an occurrence comes, goes or finds another place.
  std::uint64_t Shape() const { return m_shape; }

  // The root first; null without one, and after the last.
  TGxOccurrence* First() const { return m_root; }
  static TGxOccurrence* Next(const TGxOccurrence* occurrence);

 private:
  friend struct TGxOccurrence;
  class Compiler;

  static constexpr std::uint32_t c_blockSize = 256;

  void Compile(bool compilesAll, std::vector<TGxOccurrence*>& changed, std::vector<std::uint32_t>& gone);
  void Announce(TGxOccurrence& occurrence, TGxOccurrence::EChange change);
  TGxOccurrence& Make(TGxSceneNode* node, TGxOccurrence* parent, TGxOccurrence* before);
  void Link(TGxOccurrence& occurrence, TGxOccurrence* parent, TGxOccurrence* before);
  void Unlink(TGxOccurrence& occurrence);
  void Drop(TGxOccurrence& occurrence, std::vector<std::uint32_t>& gone);

  RSeRef<TGxSceneNode> m_rootNode;
  TGxGraphicsContext* m_view;
  TGxOccurrence* m_root = nullptr;
  std::vector<std::unique_ptr<TGxOccurrence[]>> m_blocks;
  std::vector<TGxOccurrence*> m_free;
  std::vector<TGxOccurrence*> m_announced;
  std::uint64_t m_shape = 0;
  std::uint64_t m_deletions;  // of nodes, when all was compiled last
  bool m_isCompiling = false;
};

// Moves a context from one occurrence to another by the shortest way: it pushes and pops what differs.
class TGxOccurrenceCursor {
 public:
  explicit TGxOccurrenceCursor(TGxSceneContext& context) : m_context(context) {}
  ~TGxOccurrenceCursor() { MoveTo(nullptr); }
  TGxOccurrenceCursor(const TGxOccurrenceCursor&) = delete;
  TGxOccurrenceCursor& operator=(const TGxOccurrenceCursor&) = delete;

  void MoveTo(const TGxOccurrence* occurrence);  // null: out of the tree

  // Leaves the tree at its end: what is pushed there may change before the next one.
  class Trip {
   public:
    explicit Trip(TGxOccurrenceCursor& cursor) : m_cursor(cursor) {}
    ~Trip() { m_cursor.MoveTo(nullptr); }

   private:
    TGxOccurrenceCursor& m_cursor;
  };

 private:
  TGxSceneContext& m_context;
  std::vector<const TGxOccurrence*> m_path;
  std::vector<const TGxOccurrence*> m_ahead;
};
