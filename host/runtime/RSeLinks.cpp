#include "host/runtime/RSeLinks.h"

#include "host/runtime/RSeMetaType.h"

#include <algorithm>
#include <numeric>

namespace {

// An object as the search sees it.
struct Vertex {
  enum EState : std::uint8_t { Unseen, OnPath, Done };

  const RSeMetaType* family = nullptr;
  std::uint64_t ownFamily = 1;  // objects that a walk from here meets, this one included
  std::uint64_t others = 0;     // of the families that it leads into
  double all = 1;               // of all families; may pass what an integer holds
  std::uint32_t height = 1;
  EState state = Unseen;

  void Add(const Vertex& below) {
    (below.family == family ? ownFamily : others) += below.ownFamily;
    all += below.all;
    height = std::max(height, below.height + 1);
  }
};

}  // namespace

// Depth first, with a path of its own in place of recursion; each object is summed up once, when it is left.
RSeLinks::Findings RSeLinks::Examine(const std::vector<const RSeMetaType*>& classes) const {
  if (m_links.empty()) return {};
  const auto exists = [&](std::uint32_t index) { return index < classes.size() && classes[index]; };

  // The targets of object i stand from first[i] to first[i + 1].
  std::vector<std::size_t> first(classes.size() + 1);
  for (const Link& link : m_links) first[link.from] += exists(link.to);
  std::partial_sum(first.begin(), first.end(), first.begin());
  std::vector<std::uint32_t> targets(first.back());
  for (const Link& link : m_links)
    if (exists(link.to)) targets[--first[link.from]] = link.to;

  const std::uint64_t budget = c_budget + c_budgetPerLink * targets.size();
  const auto stored = static_cast<double>(targets.size());
  double repeats = 0;
  std::vector<Vertex> vertices(classes.size());
  struct Step {
    std::uint32_t object;
    std::size_t next;  // among the targets
  };
  std::vector<Step> path;
  const auto enter = [&](std::uint32_t object) {
    vertices[object].family = classes[object]->Family();
    vertices[object].state = Vertex::OnPath;
    path.push_back({object, first[object]});
  };
  for (std::uint32_t start = 1; start < classes.size(); ++start) {
    if (exists(start) && vertices[start].state == Vertex::Unseen) enter(start);
    while (!path.empty()) {
      auto& [object, next] = path.back();
      Vertex& vertex = vertices[object];
      if (next == first[object + 1]) {
        vertex.state = Vertex::Done;
        path.pop_back();
      } else if (const Vertex& below = vertices[targets[next]]; below.state == Vertex::Unseen) {
        enter(targets[next]);
      } else if (below.state == Vertex::OnPath) {
        return {"contains itself", classes[object]};
      } else {
        vertex.Add(below);
        ++next;
        if (vertex.height > c_deepest) return {"has too many levels below it", classes[object]};
        repeats = std::max(repeats, vertex.all / stored);
        if (std::max({vertex.ownFamily, vertex.others, static_cast<std::uint64_t>(repeats)}) > budget)
          return {"shows too many objects", classes[object]};
      }
    }
  }
  return {.repeats = static_cast<std::uint64_t>(repeats)};
}
