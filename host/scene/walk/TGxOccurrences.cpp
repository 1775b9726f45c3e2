#include "host/scene/walk/TGxOccurrences.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxGraphicsContext.h"

TGxRenderList::TGxRenderList(TGxGraphicsContext* view, std::int32_t id) {
  if (id > 0) m_list.reset(new List{view, id});
}
TGxRenderList::List::~List() { view->GetDrawTarget()->DeleteList(id); }

TGxRenderList TGxRenderList::MovedBy(const OlGeMatrix3d& movement) const {
  TGxRenderList moved = *this;
  moved.m_movement = std::make_shared<const OlGeMatrix3d>(m_movement ? movement * *m_movement : movement);
  return moved;
}

void TGxOccurrence::OnNodeChanged(bool childrenOnly) {
  owner->Announce(*this, childrenOnly ? ChildrenChanged : Changed);
}

void TGxOccurrence::OnLevelsDropped(std::span<const std::int32_t> levels) {
  for (std::int32_t level : levels) {
    if (drawn.levelMap) drawn.levelMap->erase(level);
    std::erase_if(drawn.otherLevels, [level](const auto& other) { return other.level == level; });
  }
}

// The next Update finds out: it goes through the whole tree after a deletion.
void TGxOccurrence::OnNodeGone() {
  node = nullptr;
  compiled = {};
}

void TGxOccurrenceCursor::MoveTo(const TGxOccurrence* occurrence) {
  m_ahead.clear();
  while (occurrence && (occurrence->depth >= m_path.size() || m_path[occurrence->depth] != occurrence)) {
    m_ahead.push_back(occurrence);
    occurrence = occurrence->parent;
  }
  for (const std::size_t common = occurrence ? occurrence->depth + 1 : 0; m_path.size() > common; m_path.pop_back()) {
    m_context.Pop();
  }
  for (; !m_ahead.empty(); m_ahead.pop_back()) {
    m_context.Push(m_ahead.back()->node);
    m_path.push_back(m_ahead.back());
  }
}

// Visits nodes to compile them, and keeps the occurrences in step with the path that the nodes walk.
class TGxOccurrences::Compiler : public TGxVisitor {
 public:
  Compiler(TGxOccurrences& tree, bool compilesAll, std::vector<TGxOccurrence*>& changed,
           std::vector<std::uint32_t>& gone)
      : m_tree(tree), m_compilesAll(compilesAll), m_changed(changed), m_gone(gone), m_context(*this, tree.m_view) {}

  TGxSceneContext* Context() override { return &m_context; }
  std::int32_t VisitorType() override { return Rendering; }
  using TGxVisitor::Visit;
  void Visit(RSeRef<TGxSceneNode> node) override;

  void VisitAgain(TGxOccurrence& occurrence);

 private:
  // Some nodes stand on the path without being visited: they count too.
  class TrackedContext : public TGxCompileContext {
   public:
    TrackedContext(Compiler& compiler, TGxGraphicsContext* view) : TGxCompileContext(view), m_compiler(compiler) {}
    void Push(RSeRef<TGxSceneNode> node) override {
      TGxCompileContext::Push(node);
      if (m_compiler.m_isTracking) m_compiler.Open(node.GetTarget());
    }
    void Pop(RSeRef<TGxSceneNode> node) override {
      if (m_compiler.m_isTracking) m_compiler.Close();
      TGxCompileContext::Pop(node);
    }

   private:
    Compiler& m_compiler;
  };

  // An occurrence on the context's path. Its children before `expected` have been met again.
  struct Level {
    TGxOccurrence* occurrence;
    TGxOccurrence* expected;
    bool isChanged = false;  // with all below it
    bool isChangedItself = false;
  };

  void Open(TGxSceneNode* node);
  void Close();
  TGxOccurrence* MeetAgain(Level& parent, TGxSceneNode* node);
  void VisitNewChildren(TGxGroupNode& group);

  TGxOccurrences& m_tree;
  bool m_compilesAll;
  std::vector<TGxOccurrence*>& m_changed;
  std::vector<std::uint32_t>& m_gone;
  bool m_isTracking = true;
  std::vector<Level> m_levels;
  TrackedContext m_context;
  TGxOccurrenceCursor m_cursor{m_context};
};

void TGxOccurrences::Compiler::VisitAgain(TGxOccurrence& occurrence) {
  m_isTracking = false;
  m_cursor.MoveTo(occurrence.parent);
  m_isTracking = true;
  m_levels.resize(occurrence.depth);
  for (TGxOccurrence* above = occurrence.parent; above; above = above->parent)
    m_levels[above->depth] = {above, nullptr};
  if (occurrence.parent) m_levels.back().expected = &occurrence;

  auto* group =
      occurrence.change == TGxOccurrence::ChildrenChanged ? dynamic_cast<TGxGroupNode*>(occurrence.node) : nullptr;
  if (group) {
    VisitNewChildren(*group);
  } else {
    occurrence.node->Accept(this);
  }
  m_isTracking = false;  // until the next one: the cursor goes on from here
}

// What Accept does, except that children which stood there before are left as they are.
void TGxOccurrences::Compiler::VisitNewChildren(TGxGroupNode& group) {
  const TGxVisitedNode visited(&m_context, &group);
  Visit(RSeRef<TGxSceneNode>(&group));
  const std::vector<RSeRef<TGxSceneNode>> children = group.GetChildren();
  for (const RSeRef<TGxSceneNode>& child : children) {
    TGxSceneNode* node = child.GetTarget();
    if (node && !MeetAgain(m_levels.back(), node)) node->Accept(this);
  }
}

void TGxOccurrences::Compiler::Visit(RSeRef<TGxSceneNode> node) {
  if (m_levels.empty() || !node.GetTarget()) return;
  const Level& level = m_levels.back();
  TGxOccurrence& occurrence = *level.occurrence;
  if (!level.isChangedItself && !m_compilesAll) return;
  m_isTracking = false;
  node->PreCompile(&m_context);
  m_context.SetCompiledAttribute({});
  if (node.GetTarget()) node->Compile(&m_context);
  m_isTracking = true;
  occurrence.compiled = m_context.CompiledAttribute();
  occurrence.change = TGxOccurrence::Unchanged;  // what the node announced meanwhile is met by this very visit
  if (level.isChangedItself) m_changed.push_back(&occurrence);
}

void TGxOccurrences::Compiler::Open(TGxSceneNode* node) {
  Level* above = m_levels.empty() ? nullptr : &m_levels.back();
  TGxOccurrence* occurrence = above ? MeetAgain(*above, node) : m_tree.m_root;
  const bool isNew = !occurrence;
  if (isNew) {
    occurrence = &m_tree.Make(node, above ? above->occurrence : nullptr, above ? above->expected : nullptr);
  }
  const auto change = std::exchange(occurrence->change, TGxOccurrence::Unchanged);
  const bool isChanged = isNew || change == TGxOccurrence::Changed || (above && above->isChanged);
  m_levels.push_back({occurrence, occurrence->firstChild, isChanged, isChanged || change != TGxOccurrence::Unchanged});
}

// What was not met is gone.
void TGxOccurrences::Compiler::Close() {
  if (m_levels.empty()) return;
  for (TGxOccurrence* rest = m_levels.back().expected; rest;) m_tree.Drop(*std::exchange(rest, rest->next), m_gone);
  m_levels.pop_back();
}

// The node's former occurrence below the parent, brought to its new place in the order; null for a new child.
TGxOccurrence* TGxOccurrences::Compiler::MeetAgain(Level& parent, TGxSceneNode* node) {
  TGxOccurrence* expected = parent.expected;
  if (expected && expected->node == node) {
    parent.expected = expected->next;
    return expected;
  }
  if (!node || node->Watches().IsEmpty()) return nullptr;
  TGxOccurrence* found = expected;
  while (found && found->node != node) found = found->next;
  if (found) {
    m_tree.Unlink(*found);
    m_tree.Link(*found, parent.occurrence, expected);
  }
  return found;
}

TGxOccurrences::TGxOccurrences(RSeRef<TGxSceneNode> root, TGxGraphicsContext* view)
    : m_rootNode(root), m_view(view), m_deletions(TGxNodeWatches::Deletions()) {}

TGxOccurrences::~TGxOccurrences() {
  std::vector<std::uint32_t> gone;
  if (m_root) Drop(*m_root, gone);
}

void TGxOccurrences::Update(std::vector<TGxOccurrence*>& changed, std::vector<std::uint32_t>& gone) {
  const bool wasLeftUndone = m_isCompiling;
  const bool compilesAll = !m_root || wasLeftUndone || m_deletions != TGxNodeWatches::Deletions();
  if (!compilesAll && m_announced.empty()) return;
  m_deletions = TGxNodeWatches::Deletions();
  if (m_root && wasLeftUndone) m_root->change = TGxOccurrence::Changed;
  m_isCompiling = true;
  Compile(compilesAll, changed, gone);
  m_isCompiling = false;
}

void TGxOccurrences::Compile(bool compilesAll, std::vector<TGxOccurrence*>& changed, std::vector<std::uint32_t>& gone) {
  std::vector<TGxOccurrence*> announced;
  announced.swap(m_announced);
  for (TGxOccurrence* occurrence : announced) occurrence->isAnnounced = false;

  TGxSceneNode* root = m_rootNode.GetTarget();
  if (!root) {
    if (m_root) Drop(*m_root, gone);
    return;
  }
  Compiler compiler(*this, compilesAll, changed, gone);
  if (compilesAll) return root->Accept(&compiler);
  for (TGxOccurrence* occurrence : announced) {
    const TGxOccurrence* above = occurrence->parent;
    while (above && above->change != TGxOccurrence::Changed) above = above->parent;
    if (occurrence->node && occurrence->change != TGxOccurrence::Unchanged && !above) compiler.VisitAgain(*occurrence);
  }
}

void TGxOccurrences::Announce(TGxOccurrence& occurrence, TGxOccurrence::EChange change) {
  if (change > occurrence.change) occurrence.change = change;
  if (!std::exchange(occurrence.isAnnounced, true)) m_announced.push_back(&occurrence);
}

TGxOccurrence& TGxOccurrences::Make(TGxSceneNode* node, TGxOccurrence* parent, TGxOccurrence* before) {
  if (m_free.empty()) {
    const auto first = static_cast<std::uint32_t>(m_blocks.size()) * c_blockSize;
    m_blocks.push_back(std::make_unique<TGxOccurrence[]>(c_blockSize));
    for (std::uint32_t i = c_blockSize; i-- > 0;) {
      TGxOccurrence& occurrence = m_blocks.back()[i];
      occurrence.owner = this;
      occurrence.number = first + i;
      m_free.push_back(&occurrence);
    }
  }
  TGxOccurrence& occurrence = *m_free.back();
  m_free.pop_back();
  occurrence.node = node;
  occurrence.depth = parent ? parent->depth + 1 : 0;
  if (node) node->Watches().Add(occurrence);
  Link(occurrence, parent, before);
  return occurrence;
}

// Without `before` it becomes the last child.
void TGxOccurrences::Link(TGxOccurrence& occurrence, TGxOccurrence* parent, TGxOccurrence* before) {
  ++m_shape;
  occurrence.parent = parent;
  occurrence.next = before;
  if (!parent) {
    m_root = &occurrence;
    return;
  }
  occurrence.previous = before ? before->previous : parent->lastChild;
  (occurrence.previous ? occurrence.previous->next : parent->firstChild) = &occurrence;
  (before ? before->previous : parent->lastChild) = &occurrence;
}

void TGxOccurrences::Unlink(TGxOccurrence& occurrence) {
  ++m_shape;
  TGxOccurrence* parent = occurrence.parent;
  if (parent) {
    (occurrence.previous ? occurrence.previous->next : parent->firstChild) = occurrence.next;
    (occurrence.next ? occurrence.next->previous : parent->lastChild) = occurrence.previous;
  } else {
    m_root = nullptr;
  }
  occurrence.parent = occurrence.previous = occurrence.next = nullptr;
}

void TGxOccurrences::Drop(TGxOccurrence& occurrence, std::vector<std::uint32_t>& gone) {
  while (occurrence.firstChild) Drop(*occurrence.firstChild, gone);
  if (occurrence.node) occurrence.node->Watches().Remove(occurrence);
  Unlink(occurrence);
  occurrence.node = nullptr;
  occurrence.change = TGxOccurrence::Unchanged;
  occurrence.compiled = {};
  occurrence.isToRealize = occurrence.isToBound = occurrence.isWithoutExtent = false;
  occurrence.drawn = {};
  gone.push_back(occurrence.number);
  m_free.push_back(&occurrence);
}

TGxOccurrence* TGxOccurrences::Next(const TGxOccurrence* occurrence) {
  if (occurrence->firstChild) return occurrence->firstChild;
  while (occurrence && !occurrence->next) occurrence = occurrence->parent;
  return occurrence ? occurrence->next : nullptr;
}
