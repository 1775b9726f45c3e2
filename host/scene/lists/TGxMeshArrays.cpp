/*
 * Keeps mesh arrays either in a block of their own or as a place within a merged mesh's block. A
 * piece is first appended to the merged mesh and then told where it landed; it gives up its block
 * only if the arrays would read the same from there. Reading goes through accessors that cut out
 * the slice and count corners from its first point. Editing a slice first rebuilds it as a whole
 * block, so the merged mesh is not changed through it.
 */
#include "host/scene/lists/TGxMeshArrays.h"

#include <algorithm>
#include <utility>

std::span<const std::int32_t> TGxMeshArrays::PrimLens() const {
  // A piece with lengths of its own is refused by ReadsAlikeIn, so lengths found in a slice's
  // block come from other pieces.
  return IsSlice() ? std::span<const std::int32_t>() : m_block->extras->primLens;
}

std::span<const GRxTexCoord2> TGxMeshArrays::TexCoords(std::int32_t set) const {
  if (set < -c_transientSets || set >= SetCount()) return {};
  const Extras& extras = *m_block->extras;
  // Set -1 reads transient entry 0, and set -2 entry 1.
  return PartOf(set < 0 ? extras.transientTexCoords[-set - 1] : extras.texCoords[set]);
}

// --- Changing --------------------------------------------------------------------------------------------------------

TGxMeshArrays::Block& TGxMeshArrays::Edit() {
  if (!IsSlice()) return m_block.Edit();
  TGxMeshArrays own;
  // Append fills only the texture sets that the receiving block has, so their number must be set
  // before it.
  if (SetCount()) own.Edit().extras.Edit().texCoords.resize(static_cast<std::size_t>(SetCount()));
  own.Append(*this, c_transientSets);
  *this = std::move(own);
  return m_block.Edit();
}

void TGxMeshArrays::Trim() {
  // A slice's block is the merged mesh's, and Edit would make a copy just to trim it.
  if (IsSlice()) return;
  Block& block = Edit();
  block.points.shrink_to_fit(), block.normals.shrink_to_fit(), block.connectivity.shrink_to_fit();
  if (!block.extras.IsEdited()) return;
  Extras& extras = block.extras.Edit();
  extras.colors.shrink_to_fit(), extras.primLens.shrink_to_fit();
  for (TexCoordSet& set : extras.texCoords) set.shrink_to_fit();
  for (TexCoordSet& set : extras.transientTexCoords) set.shrink_to_fit();
}

// The piece is a copy, so that its block stays when a mesh is appended to itself.
void TGxMeshArrays::Append(TGxMeshArrays piece, std::int32_t transientSets) {
  Block& block = Edit();
  const std::size_t before = block.points.size(), after = before + piece.Points().size();
  const auto inStep = [&](auto& merged, auto added) {
    if (merged.empty() && added.empty()) return;
    // Pads up to the old point count if the mesh lacked this array, and the last resize pads if
    // the piece lacks it. With 4 points without normals and a piece of 3 with them, the normals
    // become 4 fillers and then the 3.
    merged.resize(before);
    merged.insert(merged.end(), added.begin(), added.end());
    merged.resize(after);
  };
  inStep(block.points, piece.Points());
  inStep(block.normals, piece.Normals());

  const TGxConnectivity corners = piece.Connectivity();
  const std::size_t firstIndex = block.connectivity.size();
  block.connectivity.resize(firstIndex + corners.size());
  // The piece counts corners from its own first point, so corner 2 appended after 4 points becomes
  // 6.
  std::ranges::transform(corners, block.connectivity.data() + firstIndex,
                         [before](std::uint32_t point) { return point + static_cast<std::uint32_t>(before); });

  if (!block.extras.IsEdited() && !piece.m_block->extras.IsEdited()) return;
  Extras& extras = block.extras.Edit();
  inStep(extras.colors, piece.Colors());
  extras.primLens.insert(extras.primLens.end(), piece.PrimLens().begin(), piece.PrimLens().end());
  // Sets that the piece lacks come back empty and are padded; those it has beyond this block's
  // number are dropped. The number of transient sets must not exceed c_transientSets.
  for (std::int32_t set = 0; set < SetCount(); ++set) inStep(extras.texCoords[set], piece.TexCoords(set));
  for (std::int32_t i = 0; i < transientSets; ++i) inStep(extras.transientTexCoords[i], piece.TexCoords(-i - 1));
}

// --- Slices ----------------------------------------------------------------------------------------------------------

// Not when merging has filled up an array, or cut it, or left it out.
bool TGxMeshArrays::ReadsAlikeIn(const TGxMeshArrays& merged) const {
  const auto isAlike = [&](auto own, auto all) {
    // An array missing here must be missing there too, or the slice would read fillers as values
    // of its own.
    return own.empty() ? all.empty() : own.size() == Points().size() && all.size() == merged.Points().size();
  };
  if (!isAlike(Normals(), merged.Normals())) return false;
  if (!m_block->extras.IsEdited() && !merged.m_block->extras.IsEdited()) return true;
  if (!isAlike(Colors(), merged.Colors()) || !PrimLens().empty() || SetCount() != merged.SetCount()) return false;
  for (std::int32_t set = -c_transientSets; set < SetCount(); ++set)
    if (!isAlike(TexCoords(set), merged.TexCoords(set))) return false;
  return true;
}

void TGxMeshArrays::BecomeSliceOf(const TGxMeshArrays& merged, std::uint32_t firstPoint, std::uint32_t firstIndex) {
  // Measured before the block is exchanged, since afterwards the accessors would answer for the
  // merged mesh.
  const std::size_t points = Points().size(), indices = Connectivity().size();
  const bool liesWithin = firstPoint + points <= merged.Points().size() &&
                          firstIndex + indices <= merged.Connectivity().size() && !merged.IsSlice();
  // A slice of no points would pass for a whole block, as IsSlice goes by the point count. Only
  // lengths are compared, so the place given must be the one where this mesh was appended.
  if (points == 0 || !liesWithin || !ReadsAlikeIn(merged)) return;
  m_block = merged.m_block;
  m_slice = {firstPoint, static_cast<std::uint32_t>(points), firstIndex, static_cast<std::uint32_t>(indices)};
}

// --- Documents -------------------------------------------------------------------------------------------------------

void RSeCodec<TGxMeshArrays>::Save(const TGxMeshArrays& arrays, RSeStream& stream) {
  std::vector<std::uint32_t> room;
  TGxStoredArray::Save(arrays.Points(), stream);
  TGxStoredArray::Save(arrays.Normals(), stream);
  // The corners of a slice are counted anew from 0 in `room`, so what is stored does not depend on
  // the merged mesh. Transient sets are not stored.
  TGxStoredArray::Save(arrays.Connectivity().AsSpan(room), stream);
  TGxStoredArray::Save(arrays.Colors(), stream);
  TGxStoredArray::Save(arrays.PrimLens(), stream);
  stream.Write(static_cast<std::uint32_t>(arrays.SetCount()));
  for (std::int32_t set = 0; set < arrays.SetCount(); ++set) TGxStoredArray::Save(arrays.TexCoords(set), stream);
}

void RSeCodec<TGxMeshArrays>::Load(TGxMeshArrays& arrays, RSeStream& stream) {
  TGxMeshArrays::Block& block = arrays.Edit();
  // Gathered apart, so that a mesh without colours, lengths or texture sets does not get extras
  // made for it.
  TGxMeshArrays::Extras extras;
  TGxStoredArray::Load(block.points, stream);
  TGxStoredArray::Load(block.normals, stream);
  TGxStoredArray::Load(block.connectivity, stream);
  TGxStoredArray::Load(extras.colors, stream);
  TGxStoredArray::Load(extras.primLens, stream);
  TGxStoredArray::Load(extras.texCoords, stream);
  if (!extras.colors.empty() || !extras.primLens.empty() || !extras.texCoords.empty())
    block.extras.Edit() = std::move(extras);
}
