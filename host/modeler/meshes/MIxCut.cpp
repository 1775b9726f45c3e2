#include "host/modeler/meshes/MIxCut.h"

#include "host/modeler/meshes/QMMesh.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>
#include <utility>

namespace {

struct Flattener {
  OlGePoint3d origin;
  OlGeVector3d u, v;

  explicit Flattener(const OlGePlane& plane) { plane.getCoordSystem(origin, u, v); }
  OlGePoint2d operator()(const OlGePoint3d& p) const {
    return {(p - origin).dotProduct(u), (p - origin).dotProduct(v)};
  }
  OlGePoint3d operator()(const OlGePoint2d& p) const { return origin + u * p.x + v * p.y; }
};

// The border's part in each triangle that the plane goes through, two ends a segment: the first is where the triangle
// goes below the plane. An end is named by the side that it lies on, and that by its two points, the lower number
// first, so both its triangles mean the same.
std::vector<std::uint64_t> FindSegments(const QMM::MESH& mesh, const std::vector<double>& heights) {
  std::vector<std::array<std::uint64_t, 2>> segments;
  for (std::size_t i = 0; i + 2 < mesh.triangles.size(); i += 3) {
    const std::uint32_t* corner = &mesh.triangles[i];
    const bool below[] = {heights[corner[0]] < 0, heights[corner[1]] < 0, heights[corner[2]] < 0};
    if (below[0] == below[1] && below[1] == below[2]) continue;
    std::array<std::uint64_t, 2>& ends = segments.emplace_back();
    for (int k = 0; k < 3; ++k) {
      const int next = (k + 1) % 3;
      if (below[k] == below[next]) continue;
      const auto [low, high] = std::minmax(corner[k], corner[next]);
      ends[below[next] ? 0 : 1] = std::uint64_t{low} << 32 | high;
    }
  }
  std::ranges::sort(segments);  // or where a loop begins would depend on the order of the triangles
  const auto repeated = std::ranges::unique(segments);  // of triangles that are there twice
  segments.erase(repeated.begin(), repeated.end());
  std::vector<std::uint64_t> all;
  for (const auto& ends : segments) all.insert(all.end(), ends.begin(), ends.end());
  return all;
}

// For each end the one that it meets: itself where the mesh is open. On each side first ends meet second ones. What is
// left of either meets its like, since a triangle was turned inside out.
std::vector<std::size_t> FindMeeting(const std::vector<std::uint64_t>& ends) {
  std::vector<std::size_t> order(ends.size()), meeting(ends.size());
  std::iota(order.begin(), order.end(), 0);
  // By side: first ends, then second ones backwards. So those at the front meet those at the back.
  std::ranges::sort(order, {}, [&](std::size_t end) { return std::pair(ends[end], end % 2 ? ~end : end); });
  for (auto first = order.begin(); first != order.end();) {
    const auto last = std::find_if(first, order.end(), [&](std::size_t end) { return ends[end] != ends[*first]; });
    for (auto end = first; end != last; ++end) meeting[*end] = *(last - 1 - (end - first));
    first = last;
  }
  return meeting;
}

// The loops go around all that has the body just below the plane. Where a face lies in the plane and looks up, the body
// ends there, and nothing was cut.
void DropFlatFaces(const QMM::MESH& mesh, const std::vector<double>& heights, const Flattener& flatten,
                   std::vector<MIxLoop>& loops) {
  const std::size_t count = loops.size();
  for (std::size_t i = 0; i + 2 < mesh.triangles.size(); i += 3) {
    const std::uint32_t* corner = &mesh.triangles[i];
    if (heights[corner[0]] != 0 || heights[corner[1]] != 0 || heights[corner[2]] != 0) continue;
    MIxLoop hole;
    for (int k : {2, 1, 0}) hole.push_back(flatten(mesh.points[corner[k]]));
    if (MIxAreaOf(hole) < 0) loops.push_back(std::move(hole));
  }
  if (loops.size() > count) loops = OlGeRegion(loops, OlGeRegion::Positive).Loops();
}

// Points so near to the plane count as on it, and those on it as above. So a face in the plane, whose corners never lie
// in it exactly, gets no cap on parts of it.
std::vector<double> HeightsAbove(const OlGePlane& plane, const QMM::MESH& mesh) {
  std::vector<double> heights(mesh.points.size());
  for (std::size_t i = 0; i < heights.size(); ++i) {
    heights[i] = plane.signedDistanceTo(mesh.points[i]);
    if (std::abs(heights[i]) < QMM::c_samePlace * mesh.size) heights[i] = 0;
  }
  return heights;
}

double Distance(const OlGePoint2d& a, const OlGePoint2d& b) { return std::hypot(a.x - b.x, a.y - b.y); }

// Where the plane goes through a side of a triangle.
OlGePoint2d PointOn(std::uint64_t side, const QMM::MESH& mesh, const std::vector<double>& heights,
                    const Flattener& flatten) {
  const auto low = static_cast<std::uint32_t>(side >> 32), high = static_cast<std::uint32_t>(side);
  if (heights[low] == 0) return flatten(mesh.points[low]);  // to the last bit, as DropFlatFaces finds it
  if (heights[high] == 0) return flatten(mesh.points[high]);
  const double share = heights[low] / (heights[low] - heights[high]);
  return flatten(mesh.points[low] + (mesh.points[high] - mesh.points[low]) * share);
}

// The border from segment to segment and across narrow cracks, which faces leave that divide a common edge differently:
// as loops where it comes back and as chains where it does not. Each goes the way that most of its length does: a
// triangle that was turned inside out never decides.
struct Border {
  std::vector<MIxLoop> loops, chains;

  Border(const QMM::MESH& mesh, const std::vector<double>& heights, const Flattener& flatten) {
    const std::vector<std::uint64_t> ends = FindSegments(mesh, heights);
    const std::vector<std::size_t> meeting = FindMeeting(ends);
    std::vector<bool> used(ends.size());
    const auto isSame = [&](const OlGePoint2d& a, const OlGePoint2d& b) { return Distance(a, b) <= 1e-9 * mesh.size; };
    const auto follow = [&](std::size_t start) {
      MIxLoop line;
      double forward = 0;  // length of the segments that are followed from their first end, less that of the others
      std::size_t end = start;
      do {
        const std::size_t other = end ^ 1;
        used[end] = used[other] = true;
        const OlGePoint2d from = PointOn(ends[end], mesh, heights, flatten);
        const OlGePoint2d to = PointOn(ends[other], mesh, heights, flatten);
        if (line.empty()) line.push_back(from);
        if (!isSame(line.back(), to)) line.push_back(to);
        forward += end < other ? Distance(from, to) : -Distance(from, to);
        end = meeting[other];
      } while (!used[end]);
      if (forward < 0) std::ranges::reverse(line);
      if (end != start) return chains.push_back(std::move(line));
      while (line.size() > 1 && isSame(line.front(), line.back())) line.pop_back();
      if (line.size() > 2) loops.push_back(std::move(line));
    };
    for (std::size_t end = 0; end < ends.size(); ++end)
      if (!used[end] && meeting[end] == end) follow(end);
    for (std::size_t end = 0; end < ends.size(); ++end)
      if (!used[end]) follow(end);
    constexpr double c_widestCrack = 0.005;  // of the box's diagonal
    Bridge(c_widestCrack * mesh.size);
  }

 private:
  // Goes on from the end of each chain to the nearest beginning within the gap.
  void Bridge(double gap) {
    std::multimap<double, std::size_t> beginnings;  // by x, of the chains that nothing leads to
    for (std::size_t i = 0; i < chains.size(); ++i) beginnings.emplace(chains[i].front().x, i);
    for (MIxLoop& chain : chains)
      while (!chain.empty()) {
        const OlGePoint2d end = chain.back();
        const auto distanceOf = [&](const auto& entry) { return Distance(chains[entry.second].front(), end); };
        const auto beyond = beginnings.upper_bound(end.x + gap);
        const auto nearest = std::ranges::min_element(beginnings.lower_bound(end.x - gap), beyond, {}, distanceOf);
        if (nearest == beyond || distanceOf(*nearest) > gap) break;
        const bool closes = &chains[nearest->second] == &chain;
        const MIxLoop next = std::exchange(chains[nearest->second], {});
        beginnings.erase(nearest);
        if (closes) loops.push_back(next);
        else chain.insert(chain.end(), next.begin(), next.end());
      }
    std::erase_if(chains, [](const MIxLoop& chain) { return chain.empty(); });
  }
};

bool Encloses(const MIxLoop& loop, const OlGePoint2d& p) {
  bool isInside = false;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const OlGePoint2d &a = loop[i], &b = loop[(i + 1) % loop.size()];
    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) isInside = !isInside;
  }
  return isInside;
}

}  // namespace

double MIxAreaOf(const MIxLoop& loop) {
  double area = 0;
  for (std::size_t i = 2; i < loop.size(); ++i) {
    const OlGeVector2d a = loop[i - 1] - loop[0], b = loop[i] - loop[0];
    area += (a.x * b.y - a.y * b.x) / 2;
  }
  return area;
}

bool MIxIntersect(const QMM::MESH& mesh, const OlGePlane& plane, std::vector<MIxLoop>& loops) {
  const std::vector<double> heights = HeightsAbove(plane, mesh);
  const Flattener flatten(plane);
  Border border(mesh, heights, flatten);
  if (!border.chains.empty()) return false;
  loops = std::move(border.loops);
  DropFlatFaces(mesh, heights, flatten, loops);
  return true;
}

void MIxIntersectScan(const QMM::MESH& mesh, const OlGePlane& plane, std::vector<MIxLoop>& loops,
                      std::vector<OlGePoint3d>& outline) {
  const std::vector<double> heights = HeightsAbove(plane, mesh);
  const Flattener flatten(plane);
  Border border(mesh, heights, flatten);
  const auto trace = [&](const MIxLoop& line, std::size_t segments) {
    for (std::size_t i = 0; i < segments; ++i)
      outline.insert(outline.end(), {flatten(line[i]), flatten(line[(i + 1) % line.size()])});
  };
  for (const MIxLoop& loop : border.loops) trace(loop, loop.size());
  for (const MIxLoop& chain : border.chains) trace(chain, chain.size() - 1);

  // A cap over a bore whose wall has a hole would hide the bore.
  loops = std::move(border.loops);
  std::erase_if(loops, [&](const MIxLoop& loop) {
    const auto isInside = [&](const MIxLoop& chain) { return Encloses(loop, chain[chain.size() / 2]); };
    return loop.size() < 3 || std::ranges::any_of(border.chains, isInside);
  });
  DropFlatFaces(mesh, heights, flatten, loops);
}

void MIxClip(std::vector<MIxLoop>& loops, const OlGePoint2d& a, const OlGePoint2d& b) {
  const double length = std::hypot(b.x - a.x, b.y - a.y);
  if (length == 0) return;
  const OlGeVector2d along{(b.x - a.x) / length, (b.y - a.y) / length};
  const auto height = [&](const OlGePoint2d& p) { return along.x * (p.y - a.y) - along.y * (p.x - a.x); };
  const auto position = [&](const OlGePoint2d& p) { return along.x * (p.x - a.x) + along.y * (p.y - a.y); };

  // Loops that cross the line fall into chains, each from where it comes in to where it goes out again.
  std::vector<MIxLoop> kept, chains;
  for (MIxLoop& loop : loops) {
    const std::size_t count = loop.size();
    std::size_t outside = 0;
    while (outside < count && height(loop[outside]) >= 0) ++outside;
    if (outside == count) {
      kept.push_back(std::move(loop));
      continue;
    }
    for (std::size_t i = 0; i < count; ++i) {
      const OlGePoint2d &p = loop[(outside + i) % count], &q = loop[(outside + i + 1) % count];
      const double from = height(p), to = height(q);
      if (from >= 0) chains.back().push_back(p);
      if ((from >= 0) == (to >= 0)) continue;
      const double share = from / (from - to);
      const OlGePoint2d crossing{p.x + (q.x - p.x) * share, p.y + (q.y - p.y) * share};
      if (to >= 0) chains.emplace_back();
      chains.back().push_back(crossing);
    }
  }

  // Along the line the region ends and begins in turn: where it goes out first, it comes in first.
  std::vector<std::size_t> ends(chains.size()), begins(chains.size()), next(chains.size());
  for (std::size_t i = 0; i < chains.size(); ++i) ends[i] = begins[i] = i;
  std::sort(ends.begin(), ends.end(),
            [&](std::size_t i, std::size_t j) { return position(chains[i].back()) < position(chains[j].back()); });
  std::sort(begins.begin(), begins.end(),
            [&](std::size_t i, std::size_t j) { return position(chains[i].front()) < position(chains[j].front()); });
  for (std::size_t i = 0; i < chains.size(); ++i) next[ends[i]] = begins[i];
  for (std::size_t start = 0; start < chains.size(); ++start) {
    MIxLoop loop;
    for (std::size_t i = start; !chains[i].empty(); i = next[i]) {
      for (const OlGePoint2d& point : chains[i])
        if (loop.empty() || point != loop.back()) loop.push_back(point);
      chains[i].clear();
    }
    while (loop.size() > 1 && loop.front() == loop.back()) loop.pop_back();
    if (loop.size() > 2) kept.push_back(std::move(loop));
  }
  loops = std::move(kept);
}

void MIxFill(std::span<const MIxLoop> loops, const OlGePlane& plane, QMM::MESH& flat) {
  OlGeRegion region(loops, OlGeRegion::Positive);
  const Flattener flatten(plane);
  flat.points.clear();
  for (const OlGePoint2d& point : region.points) flat.points.push_back(flatten(point));
  flat.loopEnds = std::move(region.loopEnds);
  flat.triangles = std::move(region.triangles);
}
