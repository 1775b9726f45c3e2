#pragma once

#include "host/pointcloud/cells/OlCellFile.h"
#include "host/pointcloud/cells/OlHalfSpace.h"

#include <optional>

// Decides which points are wanted: whole cells where it can, else point by point.
class OlSieve {
 public:
  virtual ~OlSieve() = default;
  virtual OlCover Cover(const OlCell& cell) const = 0;
  virtual void Sift(const OlCell& cell, std::vector<CellPoint>& points) const = 0;  // erases what is not wanted

  // Visits the cells that it does not reject, with what it keeps of each.
  template <class Visit>
  void ForEachCell(const OlCellFile& file, Visit visit) const {
    for (const OlCellFile::Group& group : file.Groups()) {
      const OlCover ofAll = Cover(group.hull);
      if (ofAll == OlCover::None) continue;
      for (const OlCell& cell : group.cells)
        if (const OlCover cover = ofAll == OlCover::All ? ofAll : Cover(cell); cover != OlCover::None)
          visit(cell, cover);
    }
  }
};

// The points of a file that pass a sieve, thinned evenly: the same share of each cell that it meets. File and sieve
// outlive it.
class OlCellQuery {
 public:
  OlCellQuery(const OlCellFile& file, const OlSieve& sieve);

  // Exact while few cells are cut; else estimated from a sample of each, and then never 0.
  std::uint64_t Count();

  void Start(double share);  // 1 or more: all of them
  // The points of the next cell that has any; false at the end.
  bool Next(std::vector<CellPoint>& points);

 private:
  struct Met {
    const OlCell* cell;
    bool isCut;
  };
  void Read(const Met& met, std::uint32_t records, std::vector<CellPoint>& points) const;

  const OlCellFile& m_file;
  const OlSieve& m_sieve;
  std::vector<Met> m_cells;
  std::optional<std::uint64_t> m_count;

  std::size_t m_next = 0;
  double m_share = 1;
  double m_owed = 0;  // the fraction of a record that earlier cells left over
};
