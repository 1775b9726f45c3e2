/*
 * Keeps the state of a walk down the scene: the path, the attributes in force, and for each node a
 * level with its net matrix and visibility. Push and Pop keep these in step, with one level more
 * than the path has nodes, the first standing for the empty path. Moving to another path pops back
 * to the common beginning and pushes the rest, so shared levels keep what they know.
 */
#include "host/scene/nodes/TGxSceneContext.h"

#include "host/runtime/RSeMetaType.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>

TGxSceneContext::TGxSceneContext(TGxGraphicsContext* graphicsContext)
    : m_graphicsContext(graphicsContext), m_levels(1) {}

TGxSceneContext::~TGxSceneContext() = default;

void TGxSceneContext::Push(RSeRef<TGxSceneNode> node) {
  TGxSceneNode* target = node.GetTarget();
  // Asked before the path grows, while the top level and the last node still belong together.
  const bool isBelowInvisible = IsTopInvisible();
  if (m_path.Empty() && m_graphicsContext)
    m_attributes.SetLightWeight(m_graphicsContext->TestFlagAny(TGxGraphicsContext::LightWeight));
  m_path.Push(node);
  try {
    const Level& above = m_levels.back();
    // Starts from the matrix above and notes the attribute depth before this node adds its own,
    // which tells Pop how far to unwind.
    m_levels.push_back({above.transform, above.transforms, m_attributes.Depth(), isBelowInvisible, false, true, {}});
    m_attributes.Push(m_path, target ? target->Attributes() : nullptr);
    if (target) Place(target->Matrix(this));
  } catch (...) {
    TGxSceneContext::Pop();
    throw;
  }
}

void TGxSceneContext::Place(const OlGeMatrix3d& matrix) {
  // Compared by address: a node that returns kIdentity itself shares the matrix above and takes no
  // slot.
  if (&matrix == &OlGeMatrix3d::kIdentity) return;
  Level& level = m_levels.back();
  // Slots are reused after a Pop. Each matrix is allocated by itself, so the pointers in the
  // levels stay good when the vector grows.
  if (level.transforms == m_transforms.size()) m_transforms.push_back(std::make_unique<OlGeMatrix3d>());
  OlGeMatrix3d& net = *m_transforms[level.transforms];
  // The first matrix on a path is copied, as nothing stands above it; with one in use, the next
  // product goes into slot 1.
  net = level.transforms++ ? *level.transform * matrix : matrix;
  level.transform = &net;
}

// Of a node that could not be pushed there may be less than the path says.
void TGxSceneContext::Pop(RSeRef<TGxSceneNode>) {
  if (m_path.Empty()) return;
  m_path.Pop();
  // With two nodes left, three levels stay. If Push failed before adding its level, nothing is
  // unwound here.
  for (; m_levels.size() > m_path.Size() + 1; m_levels.pop_back())
    while (m_attributes.Depth() > m_levels.back().attributes) m_attributes.Pop();
}

void TGxSceneContext::Path(const TGxScenePath& path) {
  const TGxScenePath nodes = path;  // it may be this context's own
  while (!m_path.Empty()) Pop();
  MoveTo(nodes);
}

void TGxSceneContext::MoveTo(const TGxScenePath& path) {
  const auto common = std::ranges::mismatch(m_path, path).in2 - path.begin();
  while (m_path.Size() > static_cast<std::size_t>(common)) Pop();
  for (auto node = path.begin() + common; node != path.end(); ++node) Push(*node);
}

const OlGeMatrix3d* TGxSceneContext::NetXformAt(const RSeRef<TGxSceneNode>& node) const {
  const auto found = std::ranges::find(m_path, node);
  // Level 0 belongs to the empty path, so the node at index 0 has level 1.
  return found == m_path.end() ? nullptr : m_levels[static_cast<std::size_t>(found - m_path.begin()) + 1].transform;
}

void TGxSceneContext::SetCompiledAttribute(SmartPtr<TGxCompiledAttribute> attribute) {
  if (!m_path.Empty()) m_levels.back().compiled = std::move(attribute);
}

bool TGxSceneContext::IsNodeShown() { return !IsNodeHidden() && !IsTopInvisible(); }

bool TGxSceneContext::HidesAllBelow() { return m_attributes.HidesAllBelow() || IsTopInvisible(); }

bool TGxSceneContext::IsNodeSelectable() const {
  const auto* attribute = static_cast<TGxSceneSelectabilityAttr*>(m_attributes.Find(
      [](const TGxAttribute& candidate) { return RSe::Cast<TGxSceneSelectabilityAttr>(&candidate) != nullptr; }));
  // Without such an attribute in force, a node can be selected.
  return !attribute || attribute->IsSelectable();
}

TGxSceneSliceCapAttr* TGxSceneContext::SliceAttribute() const {
  return static_cast<TGxSceneSliceCapAttr*>(AttributeInForce(typeid(TGxSceneSliceCapAttr)));
}

// Asked while the node is still the last one on the path, and once only.
bool TGxSceneContext::IsTopInvisible() {
  if (m_levels.back().isBelowInvisible) return true;
  if (!m_levels.back().knowsVisibility) {
    TGxSceneNode* node = m_path.Top().GetTarget();
    // A node whose target is null counts as visible.
    const bool isVisible = !node || node->IsVisible(this);
    m_levels.back().isVisible = isVisible;
    m_levels.back().knowsVisibility = true;
  }
  return !m_levels.back().isVisible;
}

bool TGxSceneContext::Concerns(TGxAttribute& attribute) const {
  const TGxAttribute::Reach reach = attribute.GetReach();
  if (reach.kind == TGxAttribute::Reach::Nobody) return false;
  if (reach.kind == TGxAttribute::Reach::Occurrence && !m_path.LeadsThrough(*reach.path)) return false;
  if (reach.kind == TGxAttribute::Reach::LastNode && !m_path.EndsWith(*reach.path)) return false;
  // Exceptions outweigh the reach: one that the path leads through is enough to rule the attribute
  // out.
  return std::ranges::none_of(attribute.GetExceptionPaths(),
                              [this](const TGxScenePath& exception) { return m_path.LeadsThrough(exception); });
}
