/*
 * Grows a box around the points that a sieve keeps while reading as few as it can. Add settles
 * whole files and whole cells and queues the rest, ReadOn works through that queue, and SoFar
 * counts the unread remainder at full size.
 */
#include "host/pointcloud/capture/LVExtents.h"

void LVExtents::Add(const OlCellFile& file) {
  const OlFileHead& head = file.Head();
  if (head.box.IsEmpty()) return;
  if (m_sieve.Cover(head.box, head.regions) == OlCover::All) return m_known.Extend(head.box);
  m_sieve.ForEachCell(file, [&](const OlCell& cell, OlCover cover) {
    if (cover == OlCover::All) m_known.Extend(cell.Box());
    else m_cut.push_back({&file, &cell});
  });
}

bool LVExtents::ReadOn(Time end) {
  const std::lock_guard lock(m_mutex);
  std::vector<CellPoint> points;
  for (; m_read < m_cut.size(); ++m_read) {
    const auto& [file, cell] = m_cut[m_read];
    // Such a cell cannot widen the box, so it is passed over unread, even after the end time.
    if (m_known.Contains(cell->Box())) continue;
    if (std::chrono::steady_clock::now() > end) return false;
    points.clear();
    file->Read(*cell, 0, cell->count, points);
    m_sieve.Sift(*cell, points);
    for (const CellPoint& point : points) m_known.Extend(point.Point());
  }
  return m_isExact = true;
}

BBox LVExtents::SoFar() const {
  const std::lock_guard lock(m_mutex);
  BBox box = m_known;
  for (std::size_t i = m_read; i < m_cut.size(); ++i) box.Extend(m_cut[i].cell->Box());
  return box;
}
