#include "host/scene/walk/TGxOccurrences.h"

#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <utility>

namespace {

constexpr std::uint8_t c_withAllBelow = TGxOccurrence::Place | TGxOccurrence::All;

bool IsMetFromAbove(const TGxOccurrence& occurrence) {
  for (const TGxOccurrence* above = occurrence.parent; above; above = above->parent)
    if (above->changes & (c_withAllBelow | TGxOccurrence::Gone)) return true;
  return false;
}

}  // namespace

// Visits nodes to compile them, and keeps the occurrences in step with the path that the nodes walk.
class TGxOccurrences::Compiler final : public TGxVisitor {
 public:
  explicit Compiler(TGxOccurrences& tree) : m_tree(tree), m_context(*this, &tree.m_view) {}
  ~Compiler() override { m_isTracking = false; }

  void VisitRoot(TGxSceneNode& root);
  void VisitAgain(TGxOccurrence& occurrence);
  void VisitAppended(TGxOccurrence& parent, const RSeRef<TGxSceneNode>& child);

 private:
  // Some nodes stand on the path without being visited: they count too.
  class TrackedContext final : public TGxCompileContext {
   public:
    TrackedContext(Compiler& compiler, TGxGraphicsContext* view) : TGxCompileContext(view), m_compiler(compiler) {}
    void Push(RSeRef<TGxSceneNode> node) override;
    void Pop(RSeRef<TGxSceneNode> node) override;

   private:
    Compiler& m_compiler;
  };

  // The children of a group that hide themselves, in their order. They are the same wherever the group stands under
  // that priority, until anything is announced.
  struct HiddenChildren {
    std::int64_t priorityToHide = 0;
    std::uint64_t announcements = 0;
    const TGxOccurrence* foundIn = nullptr;
    std::vector<RSeRef<TGxSceneNode>> nodes;
  };

  // A node on the context's path. Its children before `expected` have been met again.
  struct Level {
    TGxOccurrence* occurrence = nullptr;  // null where none is kept
    TGxOccurrence* expected = nullptr;
    std::uint32_t nextRank = 0;
    std::uint8_t changes = 0;  // its own, and those that hold for all below one above
    bool goesBelow = false;
    std::optional<std::int64_t> priorityToHide = {};         // once a child has needed it
    std::span<const RSeRef<TGxSceneNode>> knownHidden = {};  // those that have not come by yet
  };

  TGxSceneContext* Context() override { return &m_context; }
  std::int32_t VisitorType() override { return Rendering; }
  void Visit(RSeRef<TGxInstanceNode>) override { CompileTop(); }
  void Visit(RSeRef<TGxGroupNode>) override { CompileTop(); }
  void Visit(RSeRef<TGxSceneNode>) override { CompileTop(); }
  bool GoesBelow() override { return m_levels.back().goesBelow; }
  void VisitBelow(const RSeRef<TGxSceneNode>& below) override;

  void StartBelow(TGxOccurrence* parent, TGxOccurrence* expected, std::uint32_t rank);
  void Open(TGxSceneNode* node);
  void Close();
  TGxOccurrence* MeetAgain(Level& parent, const TGxSceneNode& node);
  bool PassOver(Level& parent, TGxSceneNode& node);
  bool PassOverAtOnce(Level& parent, const RSeRef<TGxSceneNode>& child);
  void CompileTop();
  void PreCompile(TGxOccurrence& occurrence);

  TGxOccurrences& m_tree;
  bool m_isTracking = true;  // false: the context is somebody else's, and the path that it takes makes no occurrences
  std::vector<Level> m_levels;
  std::unordered_map<const TGxSceneNode*, HiddenChildren> m_hidden;  // by their group
  TrackedContext m_context;
  TGxOccurrenceCursor m_cursor{m_context};
};

// --- Where a visit begins --------------------------------------------------------------------------------------------

void TGxOccurrences::Compiler::StartBelow(TGxOccurrence* parent, TGxOccurrence* expected, std::uint32_t rank) {
  const Held untracked(m_isTracking, false);
  m_cursor.MoveTo(parent);
  m_levels.assign(1, {parent, expected, rank, 0, !m_context.HidesAllBelow()});
}

void TGxOccurrences::Compiler::VisitRoot(TGxSceneNode& root) {
  StartBelow(nullptr, m_tree.m_root, 0);
  root.Accept(this);
}

void TGxOccurrences::Compiler::VisitAgain(TGxOccurrence& occurrence) {
  const bool hasNewBox = occurrence.changes & TGxOccurrence::Box && !(occurrence.changes & c_withAllBelow);
  occurrence.changes &= ~TGxOccurrence::Box;
  if (hasNewBox && !occurrence.isHidden) {
    const Held untracked(m_isTracking, false);
    m_cursor.Enter(occurrence);
    m_tree.m_listener.OnBoxChanged(occurrence, m_context);
  }
  if (!occurrence.changes || !occurrence.node) return;
  StartBelow(occurrence.parent, &occurrence, occurrence.rank);
  occurrence.node->Accept(this);
}

void TGxOccurrences::Compiler::VisitAppended(TGxOccurrence& parent, const RSeRef<TGxSceneNode>& child) {
  StartBelow(&parent, nullptr, parent.lastChild ? parent.lastChild->rank + 1 : 0);
  if (GoesBelow()) VisitBelow(child);
}

// --- Following the nodes ---------------------------------------------------------------------------------------------

void TGxOccurrences::Compiler::TrackedContext::Push(RSeRef<TGxSceneNode> node) {
  const bool isTracking = m_compiler.m_isTracking;
  const Held untracked(m_compiler.m_isTracking, false);
  TGxCompileContext::Push(node);
  if (isTracking) m_compiler.Open(node.GetTarget());
}

void TGxOccurrences::Compiler::TrackedContext::Pop(RSeRef<TGxSceneNode> node) {
  if (m_compiler.m_isTracking) m_compiler.Close();
  TGxCompileContext::Pop(node);
}

// Decides as much as it can without the node on the path: that is the dear part.
void TGxOccurrences::Compiler::VisitBelow(const RSeRef<TGxSceneNode>& below) {
  if (!below.HasTarget()) return;  // it may have come and gone since the last frame
  if (m_tree.m_leavesOut && m_tree.m_leavesOut(m_context.Path(), below)) return;
  TGxSceneNode* node = below.GetTarget();
  if (!node) return;
  Level& parent = m_levels.back();
  if (!(parent.changes & c_withAllBelow) && MeetAgain(parent, *node)) return;
  if (node->Attributes() && PassOverAtOnce(parent, below)) return;
  const bool containsItself = m_context.Path().Contains(node);  // by way of other documents
  if (!containsItself) node->Accept(this);
}

void TGxOccurrences::Compiler::Open(TGxSceneNode* node) {
  const bool isMet = node && m_levels.back().goesBelow;
  const bool isShown = isMet && m_context.IsNodeShown();
  const bool goesBelow = isShown || (isMet && !m_context.HidesAllBelow());
  Level& parent = m_levels.back();
  if (!isMet || (!goesBelow && PassOver(parent, *node))) return m_levels.push_back({});

  TGxOccurrence* occurrence = MeetAgain(parent, *node);
  if (!occurrence) {
    occurrence = &m_tree.Make(*node, parent.occurrence, parent.expected);
    occurrence->rank = parent.nextRank++;
    occurrence->changes = TGxOccurrence::All;
  }
  auto changes = static_cast<std::uint8_t>(std::exchange(occurrence->changes, 0) | (parent.changes & c_withAllBelow));
  if (std::exchange(occurrence->isHidden, !isShown) == isShown) changes |= TGxOccurrence::All;
  occurrence->hasHiddenChildren = false;
  occurrence->listedAt = m_tree.m_appendCount;
  if (!isShown) {
    m_tree.m_listener.OnGone(*occurrence);
    occurrence->compiled = {};
    occurrence->others.clear();
  }
  m_levels.push_back({occurrence, occurrence->firstChild, 0, changes, goesBelow});
}

// What was not met is gone.
void TGxOccurrences::Compiler::Close() {
  for (TGxOccurrence* rest = m_levels.back().expected; rest;) m_tree.Drop(*std::exchange(rest, rest->next));
  m_levels.pop_back();
}

// The node's former occurrence, if it is the next in the order. Children that change their order count as new.
TGxOccurrence* TGxOccurrences::Compiler::MeetAgain(Level& parent, const TGxSceneNode& node) {
  while (parent.expected && parent.expected->changes & TGxOccurrence::Gone)
    m_tree.Drop(*std::exchange(parent.expected, parent.expected->next));
  if (!parent.expected || parent.expected->node != &node) return nullptr;
  parent.expected->rank = parent.nextRank++;
  return std::exchange(parent.expected, parent.expected->next);
}

// Keeps nothing of a hidden node. False where its occurrence is needed.
bool TGxOccurrences::Compiler::PassOver(Level& parent, TGxSceneNode& node) {
  if (!parent.occurrence || node.SceneRole() == TGxSceneNode::ESceneRole::Instance) return false;
  if (!node.PassOverIn(parent.occurrence->node)) return false;
  parent.occurrence->hasHiddenChildren = true;
  if (TGxOccurrence* former = MeetAgain(parent, node)) m_tree.Drop(*former);
  return true;
}

// The same for a child that is seen to hide itself without being pushed. Ten thousand occurrences of a part ask its
// hidden nodes once.
bool TGxOccurrences::Compiler::PassOverAtOnce(Level& parent, const RSeRef<TGxSceneNode>& child) {
  if (!parent.occurrence) return false;
  if (!parent.priorityToHide) {
    parent.priorityToHide = m_context.Attributes().PriorityToHide();
    const auto known = m_hidden.find(parent.occurrence->node);
    if (known != m_hidden.end() && known->second.priorityToHide == parent.priorityToHide &&
        known->second.announcements == m_tree.m_announcements)
      parent.knownHidden = known->second.nodes;
  }
  if (!parent.knownHidden.empty() && parent.knownHidden.front() == child) {
    parent.knownHidden = parent.knownHidden.subspan(1);
    parent.occurrence->hasHiddenChildren = true;
    if (TGxOccurrence* former = parent.expected ? MeetAgain(parent, *child.GetTarget()) : nullptr) m_tree.Drop(*former);
    return true;
  }

  TGxSceneNode& node = *child.GetTarget();
  if (!TGxAttributesInForce::WouldHide(node.Attributes(), *parent.priorityToHide) || !PassOver(parent, node))
    return false;
  HiddenChildren& found = m_hidden[parent.occurrence->node];
  if (found.foundIn != parent.occurrence)
    found = {*parent.priorityToHide, m_tree.m_announcements, parent.occurrence, {}};
  found.nodes.push_back(child);
  parent.knownHidden = {};
  return true;
}

// --- Compiling -------------------------------------------------------------------------------------------------------

void TGxOccurrences::Compiler::CompileTop() {
  TGxOccurrence* occurrence = m_levels.back().occurrence;
  if (!occurrence || occurrence->isHidden || !occurrence->node) return;
  const Held untracked(m_isTracking, false);
  if (!(m_levels.back().changes & c_withAllBelow)) {
    return m_tree.Announce(*occurrence, m_levels.back().changes & TGxOccurrence::Box);
  }

  PreCompile(*occurrence);
  if (!occurrence->node) return;
  m_context.SetCompiledAttribute({});
  m_context.SetShape(nullptr);
  m_context.Watched().clear();
  m_tree.m_listener.Compile(*occurrence, m_context, !(m_levels.back().changes & TGxOccurrence::All));
  occurrence->compiled = m_context.CompiledAttribute();
  occurrence->others.clear();
  for (const RSeRef<TGxSceneNode>& other : m_context.Watched())
    if (other.IsLoaded()) occurrence->others.emplace_front(*occurrence, *other.GetTarget());

  // What the node has announced meanwhile is met by this very visit.
  occurrence->changes &= TGxOccurrence::Gone;
  occurrence->listedAt = m_tree.m_appendCount;
}

// A node may give itself attributes here, which have to be in force for itself and for all below it.
void TGxOccurrences::Compiler::PreCompile(TGxOccurrence& occurrence) {
  occurrence.node->PreCompile(&m_context);
  if (!occurrence.node || !(occurrence.changes & c_withAllBelow)) return;
  m_levels.back().changes |= TGxOccurrence::All;
  m_context.Pop({});
  m_context.Push(occurrence.node);
}

// --- The tree --------------------------------------------------------------------------------------------------------

TGxOccurrences::TGxOccurrences(RSeRef<TGxSceneNode> root, TGxGraphicsContext& view, TGxOccurrenceListener& listener)
    : m_rootNode(root), m_view(view), m_listener(listener) {}

TGxOccurrences::~TGxOccurrences() {
  if (m_root) Drop(*m_root);
}

void TGxOccurrences::LeaveOut(TGxSceneWalk::Test test) {
  m_leavesOut = std::move(test);
  ChangeAll();
}

void TGxOccurrences::ChangeAll() { m_isAllDue = true; }

void TGxOccurrences::Announce(TGxOccurrence& occurrence, std::uint8_t changes) {
  occurrence.changes |= changes;
  m_announcements += changes != 0;
  if (changes && !std::exchange(occurrence.isAnnounced, true)) m_announced.push_back(&occurrence);
}

// In a view that nobody draws the notes would pile up. So many of them give way to one for each group, which then lists
// all its children again.
void TGxOccurrences::AnnounceChild(TGxOccurrence& parent, const RSeRef<TGxSceneNode>& child) {
  m_appended.push_back({&parent, child, ++m_appendCount});
  if (m_appended.size() <= m_pool.Size()) return;
  for (const Appended& note : std::exchange(m_appended, {}))
    if (note.parent->node) Announce(*note.parent, TGxOccurrence::Children);
}

void TGxOccurrences::Update() {
  const std::vector<TGxOccurrence*> announced = std::exchange(m_announced, {});
  const std::vector<Appended> appended = std::exchange(m_appended, {});
  const bool isAllDue = std::exchange(m_isAllDue, true);  // until the end is reached
  for (TGxOccurrence* occurrence : announced) {
    occurrence->isAnnounced = false;
    if (occurrence->changes & TGxOccurrence::Gone) Drop(*occurrence);
  }

  Compiler compiler(*this);
  if (TGxSceneNode* root = isAllDue ? m_rootNode.GetTarget() : nullptr) {
    if (m_root) m_root->changes |= TGxOccurrence::All;
    compiler.VisitRoot(*root);
  }
  for (TGxOccurrence* occurrence : announced) {
    const bool isDue = occurrence->changes && !(occurrence->changes & TGxOccurrence::Gone);
    if (isDue && !IsMetFromAbove(*occurrence)) compiler.VisitAgain(*occurrence);
  }
  for (const auto& [parent, child, count] : appended) {
    const bool isListedLater = parent->changes & ~TGxOccurrence::Box || IsMetFromAbove(*parent);
    if (parent->node && count > parent->listedAt && !isListedLater) compiler.VisitAppended(*parent, child);
  }
  m_isAllDue = false;
  if (m_appended.empty()) m_pool.Recycle();
}

// Without `before` it becomes the last child.
TGxOccurrence& TGxOccurrences::Make(TGxSceneNode& node, TGxOccurrence* parent, TGxOccurrence* before) {
  TGxOccurrence& occurrence = m_pool.Take();
  occurrence.owner = this;
  occurrence.node = &node;
  occurrence.parent = parent;
  node.Watches().Add(occurrence);
  if (!parent) {
    occurrence.depth = 0;
    return *(m_root = &occurrence);
  }
  occurrence.depth = parent->depth + 1;
  occurrence.next = before;
  occurrence.previous = before ? before->previous : parent->lastChild;
  (occurrence.previous ? occurrence.previous->next : parent->firstChild) = &occurrence;
  (before ? before->previous : parent->lastChild) = &occurrence;
  return occurrence;
}

void TGxOccurrences::Drop(TGxOccurrence& occurrence) {
  while (occurrence.firstChild) Drop(*occurrence.firstChild);
  m_listener.OnGone(occurrence);
  if (occurrence.node) occurrence.node->Watches().Remove(occurrence);
  if (TGxOccurrence* parent = occurrence.parent) {
    (occurrence.previous ? occurrence.previous->next : parent->firstChild) = occurrence.next;
    (occurrence.next ? occurrence.next->previous : parent->lastChild) = occurrence.previous;
  } else {
    m_root = nullptr;
  }
  occurrence.node = nullptr;
  occurrence.parent = occurrence.previous = occurrence.next = nullptr;
  occurrence.compiled = {};
  occurrence.others.clear();
  occurrence.changes = 0;
  occurrence.isHidden = false;
  m_pool.GiveBack(occurrence);
}
