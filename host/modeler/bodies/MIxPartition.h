#pragma once

#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/UTxResult.h"

#include <memory>
#include <vector>

class MIxShape;
class RSeCloneCommander;
struct MIxRecipe;

// Owns bodies and numbers their entities: from 1, never twice, the same after saving, loading and copying. It is stored
// as the recipes of its bodies, which are built again when the partition is loaded, and the threads on their faces.
class MIxPartition : public RSeIDed {
  RSE_CLASS(MIxPartition)
 public:
  MIxPartition();
  explicit MIxPartition(const RSeStream*) : MIxPartition() {}
  ~MIxPartition() override;

  // A handle to an entity of that id, whether there is one or not.
  MIxENTITY Handle(std::int32_t id) const {
    return MIxENTITY(std::uint64_t{m_number} << 32 | static_cast<std::uint32_t>(id));
  }
  static MIxPartition* Of(const MIxENTITY& entity);  // null when the partition is gone
  // The same entity in the copy of its partition; itself where that is not copied.
  static MIxENTITY CopyOf(const MIxENTITY& entity, RSeCloneCommander& commander);

  // In order of making.
  std::vector<MIxBODY> GetBodies() const;

  // What the modeller itself works with. Adding gives null, and changing false, when there is no such body; what stays
  // after a change keeps its ids. A changed shape is one of this partition.
  MIxShape* Add(MIxRecipe recipe);
  bool Change(MIxShape& shape, MIxShape changed);
  void Delete(MIxShape& shape);
  MIxShape* Find(std::int32_t id) const;  // the body that an id belongs to, or null

 private:
  // Ids are given in blocks, one when a body is made and one for what an edit adds. Sorted by first id.
  struct Block {
    std::int32_t first, size;
    MIxShape* shape;
  };

  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  UTxResult Clone(MIxPartition* target, RSeCloneCommander* commander);

  bool NumberBlock(MIxShape& shape, int block);
  void Take(std::unique_ptr<MIxShape> shape);
  void SortBlocks();

  std::uint32_t m_number;
  std::int32_t m_nextId = 1;
  std::vector<std::unique_ptr<MIxShape>> m_shapes;
  std::vector<Block> m_blocks;
};
