/*
 * Keeps bodies under ids that last, and finds them again from a handle. A table of living
 * partitions turns the upper half of a handle into a partition, and sorted blocks of ids turn the
 * lower half into a shape. Add, Load and Clone bring shapes in through Take; Change replaces the
 * contents of one at its old address, so that the blocks may go on pointing to it. Saving writes
 * recipes, block starts and threads, and loading builds the shapes anew and checks that their
 * blocks do not overlap.
 */
#include "host/modeler/bodies/MIxPartition.h"

#include "host/modeler/bodies/MIxShape.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeRow.h"

#include <algorithm>
#include <limits>
#include <tuple>
#include <utility>

template <>
struct RSeRow<MIxPartition> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"MIxPartition";
  static constexpr std::uint16_t version = 1;
  static constexpr auto Save = &MIxPartition::Save;
  static constexpr auto Load = &MIxPartition::Load;
  static constexpr auto Clone = &MIxPartition::Clone;
};
RSE_REGISTER(MIxPartition)

template <>
struct RSeCodec<NMxThreadData> : RSeCodecSteps {
  // The bytes of the fields below: a double, an integer, two points and two normals, and one for
  // each flag. With points of three doubles that is 8 + 4 + 96 + 2 = 110.
  static constexpr std::uint32_t c_leastBytes = sizeof(double) + sizeof(std::int32_t) + 4 * sizeof(OlGePoint3d) + 2;

  // The one list behind both Save and Load. Its order is the stored format, so moving a field
  // makes earlier data unreadable.
  static auto Fields(auto& t) {
    return std::tie(t.pitch, t.planeCount, t.startPoint, t.startNormal, t.endPoint, t.endNormal, t.valid,
                    t.rightHanded);
  }

  static void Save(const NMxThreadData& thread, RSeStream& stream) {
    std::apply([&](const auto&... field) { (stream.Write(field), ...); }, Fields(thread));
  }
  static void Load(NMxThreadData& thread, RSeStream& stream) {
    std::apply([&](auto&... field) { (stream.Read(field), ...); }, Fields(thread));
  }
};

namespace {

// The living partitions, each at its number's remainder. Numbers are not used again: old handles must find nothing.
class Partitions {
 public:
  static Partitions& Get() {
    // Not destroyed at exit, so that partitions which die late, with other statics, can still take
    // themselves out.
    static auto& partitions = *new Partitions;
    return partitions;
  }

  std::uint32_t Add(MIxPartition* partition) {
    // Kept at most half full, so the search below finds a free place. The first 16 entries double
    // when a ninth partition comes.
    if (2 * m_count >= m_entries.size()) Grow();
    // Passes over 0, which marks a free entry, and numbers whose place is taken. With 16 entries
    // and partition 1 alive, 17 would fall on place 1 too, so 18 is given.
    while (++m_lastNumber == 0 || At(m_lastNumber).partition) {
    }
    At(m_lastNumber) = {m_lastNumber, partition};
    ++m_count;
    return m_lastNumber;
  }
  void Remove(std::uint32_t number) {
    At(number) = {};
    --m_count;
  }
  // Numbers 1 and 17 share a place among 16 entries, hence the comparison of the whole number.
  MIxPartition* Find(std::uint32_t number) { return At(number).number == number ? At(number).partition : nullptr; }

 private:
  struct Entry {
    std::uint32_t number = 0;
    MIxPartition* partition = nullptr;
  };

  Entry& At(std::uint32_t number) { return m_entries[number & (m_entries.size() - 1)]; }
  void Grow() {
    // The larger table is in place before the loop runs, so At already uses the new size. Entries
    // cannot collide: numbers that differ in the smaller remainder also differ in the larger one.
    for (const Entry& entry : std::exchange(m_entries, std::vector<Entry>(2 * m_entries.size())))
      if (entry.partition) At(entry.number) = entry;
  }

  std::vector<Entry> m_entries = std::vector<Entry>(16);  // a power of two
  std::size_t m_count = 0;
  std::uint32_t m_lastNumber = 0;
};

}  // namespace

MIxPartition::MIxPartition() : m_number(Partitions::Get().Add(this)) {}

MIxPartition::~MIxPartition() { Partitions::Get().Remove(m_number); }

MIxPartition* MIxPartition::Of(const MIxENTITY& entity) {
  return Partitions::Get().Find(static_cast<std::uint32_t>(entity.Value() >> 32));
}

MIxENTITY MIxPartition::CopyOf(const MIxENTITY& entity, RSeCloneCommander& commander) {
  RSeRef<MIxPartition> partition = Of(entity), copy;
  commander.CloneRef(partition, copy);
  // Only the partition's number is exchanged. The id can stay, because Clone gives the copies the
  // same block starts.
  return copy.HasTarget() ? copy->Handle(static_cast<std::int32_t>(entity.Value())) : entity;
}

std::vector<MIxBODY> MIxPartition::GetBodies() const {
  std::vector<MIxBODY> bodies;
  bodies.reserve(m_shapes.size());
  for (const auto& shape : m_shapes) bodies.emplace_back(shape->HandleOf(MIxKind::Body, 0));
  return bodies;
}

MIxShape* MIxPartition::Find(std::int32_t id) const {
  // Finds the last block that begins at or before the id. With blocks at 1 and 52, id 60 lies in
  // the second at offset 8. An id past the block's end belonged to something deleted, or to
  // nothing yet.
  auto after = std::upper_bound(m_blocks.begin(), m_blocks.end(), id,
                                [](std::int32_t wanted, const Block& block) { return wanted < block.first; });
  if (after == m_blocks.begin()) return nullptr;
  const Block& block = *--after;
  if (id - block.first >= block.size) return nullptr;
  // Quads that were only counted so far are built here, when first asked for.
  block.shape->Build();
  return block.shape;
}

MIxShape* MIxPartition::Add(MIxRecipe recipe) {
  auto shape = std::make_unique<MIxShape>(this, std::move(recipe));
  // A second block without entities takes no ids. New ids are the highest yet, so m_blocks stays
  // sorted without SortBlocks.
  if (!shape->IsGood() || !NumberBlock(*shape, 0) || !NumberBlock(*shape, 1)) return nullptr;
  Take(std::move(shape));
  return m_shapes.back().get();
}

// The first block must have the same size in both shapes, since its entry in m_blocks is not
// touched. All that can fail comes before the first change to shape.
bool MIxPartition::Change(MIxShape& shape, MIxShape changed) {
  if (!changed.IsGood()) return false;
  std::copy_n(shape.blockStart, MIxShape::c_blocks, changed.blockStart);
  const bool had = shape.BlockSize(1) > 0, has = changed.BlockSize(1) > 0;
  if (has && !had) {
    if (!NumberBlock(changed, 1)) return false;
    m_blocks.push_back({changed.blockStart[1], changed.BlockSize(1), &shape});
  }
  // The ids are not given back: a hole that is drilled again later gets new ones.
  if (had && !has) std::erase_if(m_blocks, [&](const Block& block) { return block.first == shape.blockStart[1]; });
  changed.attributes = std::move(shape.attributes);
  changed.threads = std::move(shape.threads);
  MIxKind kind;
  std::int32_t index;
  // Threads are kept by face id. Those of a face that is gone, such as a filled hole, go with it.
  std::erase_if(changed.threads, [&](const auto& ofFace) { return !changed.Locate(ofFace.first, kind, index); });
  shape = std::move(changed);
  return true;
}

void MIxPartition::Delete(MIxShape& shape) {
  std::erase_if(m_blocks, [&](const Block& block) { return block.shape == &shape; });
  std::erase_if(m_shapes, [&](const auto& owned) { return owned.get() == &shape; });
}

bool MIxPartition::NumberBlock(MIxShape& shape, int block) {
  const std::int32_t size = shape.BlockSize(block);
  // Subtracts instead of adding, as the sum itself could overflow.
  if (size > std::numeric_limits<std::int32_t>::max() - m_nextId) return false;
  shape.blockStart[block] = m_nextId;
  m_nextId += size;
  return true;
}

void MIxPartition::Take(std::unique_ptr<MIxShape> shape) {
  // An empty block gets no entry: its start is also the first id of whatever is numbered next.
  for (int block = 0; block < MIxShape::c_blocks; ++block)
    if (const std::int32_t size = shape->BlockSize(block))
      m_blocks.push_back({shape->blockStart[block], size, shape.get()});
  m_shapes.push_back(std::move(shape));
}

void MIxPartition::SortBlocks() {
  // Needed when shapes are taken in order of making. If the first of two boxes was drilled last,
  // their blocks arrive as 1, 103, 52.
  std::sort(m_blocks.begin(), m_blocks.end(), [](const Block& a, const Block& b) { return a.first < b.first; });
}

void MIxPartition::Save(RSeStream& stream) {
  // Stored by itself, because the ids of deleted bodies cannot be told from the shapes that are
  // left.
  stream.Write(m_nextId);
  stream.Write(static_cast<std::uint32_t>(m_shapes.size()));
  for (const auto& shape : m_shapes) {
    stream.Write(shape->blockStart, MIxShape::c_blocks);
    shape->Recipe().Save(stream);
    RSeCodec<MIxShape::Threads>::Save(shape->threads, stream);
  }
}

void MIxPartition::Load(RSeStream& stream) {
  constexpr std::uint16_t c_firstWithThreads = 1;
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  stream.Read(m_nextId);
  for (std::uint32_t left = stream.ReadCount(sizeof(std::int32_t)); left > 0; --left) {
    std::int32_t start[MIxShape::c_blocks];
    stream.Read(start, MIxShape::c_blocks);
    MIxRecipe recipe;
    recipe.Load(stream);
    auto shape = std::make_unique<MIxShape>(this, std::move(recipe));
    // Locate tells the blocks apart by the start of the second, which must therefore come after
    // the first.
    if (!shape->IsGood() || (shape->BlockSize(1) > 0 && start[1] < start[0])) UTX_THROW_BAD_DATA();
    std::copy_n(start, MIxShape::c_blocks, shape->blockStart);
    if (stored >= c_firstWithThreads) RSeCodec<MIxShape::Threads>::Load(shape->threads, stream);
    Take(std::move(shape));
  }
  SortBlocks();

  // In 64 bits, since a bad start plus its size may pass the 32-bit range. A box at 1 with 51 ids
  // makes this 52, so a next block at 40 is refused.
  std::int64_t free = 1;  // the first id that no earlier block has
  for (const Block& block : m_blocks) {
    if (block.first < free) UTX_THROW_BAD_DATA();
    free = std::int64_t{block.first} + block.size;
  }
  // A lower counter would give out ids that are in use.
  if (m_nextId < free) UTX_THROW_BAD_DATA();
}

UTxResult MIxPartition::Clone(MIxPartition* target, RSeCloneCommander*) {
  target->m_nextId = m_nextId;
  for (const auto& shape : m_shapes) {
    // Built again from the recipe with the copy as its owner, so its handles carry the copy's
    // number.
    auto copy = std::make_unique<MIxShape>(target, shape->Recipe());
    std::copy_n(shape->blockStart, MIxShape::c_blocks, copy->blockStart);
    copy->threads = shape->threads;
    target->Take(std::move(copy));
  }
  target->SortBlocks();
  return {};
}
