/*
 * Keeps the number of nodes and levels that each document shows, so that a component is admitted
 * only while every assembly above it stays within the limits. Measure counts a document's loaded
 * nodes and notes, by file name, the instances in it that wait for a component. Admit then works
 * out how an assembly and its users would grow, and stores the sizes and the new link only if all
 * of them fit. Measured objects point to each other, so they must stay where they are in memory.
 */
#include "app/assembly/ShownSizes.h"

#include "app/assembly/AssemblyModel.h"
#include "host/runtime/RSeLinks.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"

#include <algorithm>

static const ComponentFile* FileShownBy(const TGxSceneNode& node) {
  const auto* instance = RSe::Cast<AMxComponentInstanceNode>(&node);
  const auto* model = instance ? RSe::Cast<InstanceModel>(instance->ComponentInstance().GetTarget()) : nullptr;
  return model ? model->File() : nullptr;
}

// Each node as often as it is reached, which loading has bounded.
void ShownSizes::Count(const TGxSceneNode& node, std::uint32_t level, Measured& into) {
  // Adds one node and keeps the deepest level seen. It serves the whole document as well as the
  // instances of one file.
  const auto countIn = [&](Extent& extent) { extent = {extent.count + 1, std::max(extent.levels, level)}; };
  const auto goDown = [&](const RSeRef<TGxSceneNode>& below) {
    if (below.IsLoaded()) Count(*below.GetTarget(), level + 1, into);
  };
  countIn(into.size);
  if (const ComponentFile* file = FileShownBy(node)) countIn(into.waiting[file->Name()]);
  if (const auto* group = RSe::Cast<TGxGroupNode>(&node)) std::ranges::for_each(group->GetChildren(), goDown);
  if (const auto* instance = RSe::Cast<TGxInstanceNode>(&node)) goDown(instance->InstancedNode());
}

void ShownSizes::Measure(const WString& name, const TGxSceneNode& component, std::uint64_t repeats) {
  Measured& document = m_documents[name];
  Count(component, 1, document);
  // `repeats` is a lower bound for the count: 40 nodes with 100 repeats count as 100.
  document.size.count = std::max(document.size.count, repeats);
}

// From the assembly and from each one above it. None has more ways than nodes, so that no count overflows.
ShownSizes::Ways ShownSizes::WaysDownTo(Measured& assembly, const Extent& inIt) {
  Ways ways;
  std::vector<Measured*> usersFirst;
  const auto meet = [&](const auto& self, Measured* document) -> void {
    if (!ways.try_emplace(document).second) return;
    for (const auto& [user, step] : document->users) self(self, user);
    // Added after its users, so that the reversed list has a document before those that use it.
    // Its ways are then complete when they are passed on below.
    usersFirst.push_back(document);
  };
  meet(meet, &assembly);

  ways[&assembly] = inIt;
  for (auto below = usersFirst.rbegin(); below != usersFirst.rend(); ++below)
    for (const auto& [user, step] : (*below)->users) {
      const Extent& further = ways[*below];
      Extent& way = ways[user];
      // Ways multiply along a path and add up over several paths. If the assembly holds 3
      // instances and a user places it twice, that user gains 6 ways; the levels of the two steps
      // are added.
      way = {way.count + step.count * further.count, std::max(way.levels, step.levels + further.levels)};
    }
  return ways;
}

bool ShownSizes::Admit(const WString& placed, const WString& assembly) {
  Measured &inner = m_documents[placed], &outer = m_documents[assembly];
  const auto instances = outer.waiting.find(placed);
  // Nothing waits for this file here, either because Measure found no such instance or because it
  // was already admitted.
  if (instances == outer.waiting.end()) return true;

  Ways grown = WaysDownTo(outer, instances->second);
  if (grown.contains(&inner)) return false;  // a circle, by way of what is suppressed
  for (auto& [document, extent] : grown) {
    // With 10 nodes so far, 3 ways and 20 nodes in the placed document, the new count is 10 + 3 *
    // 20 = 70. Only the copy in `grown` changes, so a refusal leaves the stored sizes as they
    // were.
    extent = {document->size.count + extent.count * inner.size.count,
              std::max(document->size.levels, extent.levels + inner.size.levels)};
    if (extent.count > c_mostNodes || extent.levels > RSeLinks::c_deepest) return false;
  }
  for (const auto& [document, size] : grown) document->size = size;
  // The link lets later growth of the placed document reach this assembly. It has to be made
  // before the entry it is copied from is erased, and the erasing keeps the same instances from
  // being counted twice.
  inner.users.emplace_back(&outer, instances->second);
  outer.waiting.erase(instances);
  return true;
}
