#include "host/scene/nodes/TGxSceneContext.h"

#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <algorithm>

TGxSceneContext::TGxSceneContext(TGxGraphicsContext* graphicsContext)
    : m_graphicsContext(graphicsContext), m_transforms(1) {}

TGxSceneContext::~TGxSceneContext() = default;

void TGxSceneContext::Push(RSeRef<TGxSceneNode> node) {
  const bool isBelowInvisible = IsTopInvisible();
  m_path.Push(node);
  Level& level = m_levels.emplace_back();
  level.isBelowInvisible = isBelowInvisible;

  TGxSceneNode* target = node.GetTarget();
  if (!target) return;
  if (const SmartPtr<TGxAttributeStack> own = target->GetAttributeStack(); own && !own->Empty()) {
    if (!m_attributes) m_attributes = new TGxAttributeStack;
    m_attributes->Mark();
    for (const SmartPtr<TGxAttribute>& attribute : *own) m_attributes->Push(attribute);
    level.hasAttributes = true;
  }
  const OlGeMatrix3d& matrix = target->Matrix(this);
  if (&matrix == &OlGeMatrix3d::kIdentity) return;
  m_transforms.push_back(m_transforms.back() * matrix);
  level.hasTransform = true;
}

void TGxSceneContext::Pop(RSeRef<TGxSceneNode>) {
  if (m_levels.empty()) return;
  if (m_levels.back().hasAttributes) m_attributes->PopToMark();
  if (m_levels.back().hasTransform) m_transforms.pop_back();
  m_levels.pop_back();
  m_path.Pop();
}

void TGxSceneContext::Path(const TGxScenePath& path) {
  const TGxScenePath nodes = path;  // it may be this context's own
  while (!m_levels.empty()) Pop();
  for (const RSeRef<TGxSceneNode>& node : nodes) Push(node);
}

TGxCompiledAttribute* TGxSceneContext::CompiledAttribute() const {
  return m_levels.empty() ? nullptr : m_levels.back().compiled.get();
}

void TGxSceneContext::SetCompiledAttribute(SmartPtr<TGxCompiledAttribute> attribute) {
  if (!m_levels.empty()) m_levels.back().compiled = std::move(attribute);
}

bool TGxSceneContext::IsNodeHidden() const {
  if (!m_levels.empty() && m_levels.back().isBelowInvisible) return true;
  auto* attribute = dynamic_cast<TGxSceneVisibilityAttr*>(
      InForce([](const TGxAttribute& candidate) { return candidate.IsVisibilityAttr(); }));
  return attribute && !attribute->IsVisible();
}

bool TGxSceneContext::IsNodeSelectable() const {
  auto* attribute = static_cast<TGxSceneSelectabilityAttr*>(InForce([](const TGxAttribute& candidate) {
    return dynamic_cast<const TGxSceneSelectabilityAttr*>(&candidate) != nullptr;
  }));
  return !attribute || attribute->IsSelectable();
}

TGxAttribute* TGxSceneContext::AttributeInForce(const std::type_info& type) const {
  return InForce([&](const TGxAttribute& candidate) { return candidate.GetTypeId() == type; });
}

TGxSceneSliceCapAttr* TGxSceneContext::SliceAttribute() const {
  return static_cast<TGxSceneSliceCapAttr*>(AttributeInForce(typeid(TGxSceneSliceCapAttr)));
}

// Asked while the node is still the last one on the path, and once only.
bool TGxSceneContext::IsTopInvisible() {
  if (m_levels.empty()) return false;
  if (m_levels.back().isBelowInvisible) return true;
  if (!m_levels.back().knowsVisibility) {
    TGxSceneNode* node = m_path.Top().GetTarget();
    const bool isVisible = !node || node->IsVisible(this);
    m_levels.back().isVisible = isVisible;
    m_levels.back().knowsVisibility = true;
  }
  return !m_levels.back().isVisible;
}

// The highest priority wins, and the last pushed among equals.
template <class Matches>
TGxAttribute* TGxSceneContext::InForce(Matches matches) const {
  if (!m_attributes) return nullptr;
  TGxAttribute* winner = nullptr;
  for (const SmartPtr<TGxAttribute>& attribute : *m_attributes) {
    if (!matches(*attribute) || !Concerns(*attribute)) continue;
    if (!winner || attribute->GetPriority().value >= winner->GetPriority().value) winner = attribute.get();
  }
  return winner;
}

// Position overrides: what stands below a moved node moves with it, and must not be moved once more.
static bool IsForItsLastNodeOnly(TGxAttribute& attribute) {
  auto* specific = dynamic_cast<TGxOccSpecAttribute*>(&attribute);
  return specific && specific->GetInclusionFilter() == TGxOccSpecAttribute::c_lastNodeOnly;
}

// There and below, that is.
bool TGxSceneContext::Concerns(TGxAttribute& attribute) const {
  if (const TGxScenePath* occurrence = attribute.GetOccurrencePath(); occurrence && !occurrence->Empty()) {
    if (!LeadsThrough(*occurrence) || (IsForItsLastNodeOnly(attribute) && !m_path.HasSameTailPath(*occurrence)))
      return false;
  }
  const std::vector<TGxScenePath> exceptions = attribute.GetExceptionPaths();
  return std::none_of(exceptions.begin(), exceptions.end(),
                      [this](const TGxScenePath& path) { return !path.Empty() && LeadsThrough(path); });
}

// Paths of attributes begin below a root, which need not be the one of this walk.
bool TGxSceneContext::LeadsThrough(const TGxScenePath& occurrence) const {
  return occurrence.Empty() ||
         std::search(m_path.begin(), m_path.end(), occurrence.begin(), occurrence.end()) != m_path.end();
}
