#pragma once

#include "host/runtime/SmartPtr.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/nodes/TGxNodeWatches.h"

#include <cstdint>
#include <forward_list>
#include <vector>

class TGxOccurrences;
class TGxSceneContext;
struct TGxShown;

// One place where a node shows, as one view keeps it. It takes note of the node's changes; TGxOccurrences acts on them.
struct TGxOccurrence final : TGxNodeWatch {
  // Each of the last two takes in those before it.
  enum EChange : std::uint8_t { Box = 0x1, Children = 0x2, Place = 0x4, All = 0x8, Gone = 0x10 };

  // Of a node that is not its own (TGxCompileContext::Watch).
  struct OtherWatch final : TGxNodeWatch {
    OtherWatch(TGxOccurrence& occurrence, TGxSceneNode& node);
    ~OtherWatch();
    void OnNodeChanged(const TGxNodeChange& change) override;
    void OnNodeGone() override;

    TGxOccurrence& occurrence;
    TGxSceneNode* node;  // null once it is gone
  };

  TGxOccurrences* owner = nullptr;
  TGxSceneNode* node = nullptr;  // null once it is gone
  TGxOccurrence* parent = nullptr;
  TGxOccurrence* firstChild = nullptr;
  TGxOccurrence* lastChild = nullptr;
  TGxOccurrence* previous = nullptr;
  TGxOccurrence* next = nullptr;
  SmartPtr<TGxCompiledAttribute> compiled;
  TGxShown* shown = nullptr;  // null for one that shows nothing itself
  std::forward_list<OtherWatch> others;

  std::uint32_t number = 0;
  std::uint32_t depth = 0;     // of the root: 0
  std::uint32_t rank = 0;      // rises from one child to the next
  std::uint32_t listedAt = 0;  // how many children had been appended anywhere when its own were last listed
  std::uint8_t changes = 0;
  bool isAnnounced = false;  // stands in the owner's list of changes
  bool isHidden = false;
  bool hasHiddenChildren = false;  // that have no occurrence
  bool isToProbe = false;          // a group or instance of which nobody knows yet whether it draws

  bool IsBefore(const TGxOccurrence& other) const;  // in the order of the tree

  void OnNodeChanged(const TGxNodeChange& change) override;
  void OnNodeGone() override;
};

// Moves a context from one occurrence to another by the shortest way: it pushes and pops what differs.
class TGxOccurrenceCursor {
 public:
  explicit TGxOccurrenceCursor(TGxSceneContext& context) : m_context(context) {}
  ~TGxOccurrenceCursor() { MoveTo(nullptr); }
  TGxOccurrenceCursor(const TGxOccurrenceCursor&) = delete;
  TGxOccurrenceCursor& operator=(const TGxOccurrenceCursor&) = delete;

  void MoveTo(const TGxOccurrence* occurrence);  // null: out of the tree
  void Enter(const TGxOccurrence& occurrence);   // and hands the context what was compiled there

 private:
  TGxSceneContext& m_context;
  std::vector<const TGxOccurrence*> m_path;
};
