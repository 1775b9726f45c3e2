/*
 * Copies 4x4 matrices of doubles whole between plain arrays, the cache's Matrix and OlGeMatrix3d,
 * so values survive a round trip unchanged.
 */
#include "host/cachedgraphics/CGxCacheMetaData.h"

#include <cstring>

CGx::Matrix::Matrix(const double (&from)[4][4]) { std::memcpy(rows, from, sizeof rows); }
CGx::Matrix::Matrix(const OlGeMatrix3d& matrix) : Matrix(matrix.entry) {}

void CGx::Matrix::CopyTo(double (&to)[4][4]) const { std::memcpy(to, rows, sizeof rows); }

OlGeMatrix3d CGx::Matrix::ToMatrix3d() const {
  OlGeMatrix3d matrix;
  CopyTo(matrix.entry);
  return matrix;
}
