/*
 * Counts and streams the points of a point file that pass a sieve, cell by cell. The constructor
 * lists the cells that the sieve does not reject and marks those it cuts. Count and Next both work
 * from that list, and Read sifts only the cut cells. Start rewinds the stream that Next moves
 * along.
 */
#include "host/pointcloud/cells/OlCellQuery.h"

#include <cmath>

OlCellQuery::OlCellQuery(const OlCellFile& file, const OlSieve& sieve) : m_file(file), m_sieve(sieve) {
  sieve.ForEachCell(file, [&](const OlCell& cell, OlCover cover) {
    m_cells.push_back({&cell, cover == OlCover::Some});
  });
}

std::uint64_t OlCellQuery::Count() {
  if (m_count) return *m_count;
  constexpr double c_mostSampled = 200'000;
  double whole = 0, cut = 0;
  for (const Met& met : m_cells) (met.isCut ? cut : whole) += met.cell->count;

  const double share = cut > c_mostSampled ? c_mostSampled / cut : 1;
  double passing = 0;
  std::vector<CellPoint> points;
  for (const Met& met : m_cells) {
    if (!met.isCut) continue;
    // With 1,000,000 records in cut cells the share is 0.2, so a cell of 16384 gives ceil(3276.8)
    // = 3277 of them.
    const auto sampled = static_cast<std::uint32_t>(std::ceil(met.cell->count * share));
    Read(met, sampled, points);
    passing += static_cast<double>(points.size()) * met.cell->count / sampled;
  }
  if (share < 1) passing = std::max(passing, 1 / share);  // so many may hide from the sample
  return *(m_count = static_cast<std::uint64_t>(whole + passing));
}

void OlCellQuery::Start(double share) {
  m_next = 0;
  m_share = share > 0 ? std::min(share, 1.0) : 0;
  m_owed = 0;
}

bool OlCellQuery::Next(std::vector<CellPoint>& points) {
  points.clear();
  while (points.empty() && m_next < m_cells.size()) {
    const Met& met = m_cells[m_next++];
    // At a share of 0.3, two cells of 5 owe 1.5 and then 0.5 + 1.5 = 2 records, so 1 and 2 are
    // read.
    m_owed += met.cell->count * m_share;
    const auto records = static_cast<std::uint32_t>(m_owed);
    m_owed -= records;
    Read(met, records, points);
  }
  return !points.empty();
}

void OlCellQuery::Read(const Met& met, std::uint32_t records, std::vector<CellPoint>& points) const {
  points.clear();
  m_file.Read(*met.cell, 0, records, points);
  if (met.isCut) m_sieve.Sift(*met.cell, points);
}
