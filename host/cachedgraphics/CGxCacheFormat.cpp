// The bytes of a graphics cache, little-endian:
//
//   "CGX1", revision, property, documents, shapes, leaves, items, metadata, application data, checksums of the
//   documents' files, which older caches lack, checksum
//
// Every list begins with its count. Each record has one list of fields, which both writing and reading go through; the
// reader never allocates for more than the rest of the file can hold.

#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/platform/Files.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/retained/TGxCacheShape.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <type_traits>
#include <unordered_map>
#include <unordered_set>

// Numbers are copied as they lie in memory, so another byte order would write another format.
static_assert(std::endian::native == std::endian::little);

namespace CGx {
namespace {

// 'C' is in the lowest byte, so the file begins with the letters in reading order.
constexpr std::uint32_t c_mark = 'C' | 'G' << 8 | 'X' << 16 | '1' << 24;
// Stands for no shape in a leaf, and for no leaf in an item.
constexpr std::uint32_t c_none = ~0u;
constexpr std::size_t c_deepest = 200;  // levels of assemblies, and ids in a path

// --- The records -----------------------------------------------------------------------------------------------------

struct StoredShape {
  BBox box;
  std::vector<TGxCacheShape::Piece> pieces;
};
struct StoredLeaf {
  TGxCacheLeaf leaf;
  // The place in Content::shapes. It stands in for the pointer in the leaf, which means nothing in
  // a file.
  std::uint32_t shape = c_none;
};
// A run of neighbouring items with the same key, so that the key is stored once for the run.
struct StoredItems {  // of one key
  WString key;
  std::vector<std::uint32_t> leaves;
};
struct StoredDatum {
  UFRxPassiveOccPath path;
  std::uint32_t flags = 0;
  Matrix transform;
  CacheMetaDatum::PatternPath patternPath;
  std::vector<CacheMetaDatum::PatternPath> suppressedPatternPaths;
  std::vector<std::pair<UFRxPassiveOccPath, SketchBundle>> sketchInstances;
  std::vector<std::pair<UFRxPassiveOccPath, std::uint32_t>> bodyOverrides;
  std::vector<std::pair<UFRxPassiveOccPath, NodeData>> positionOverrides;
};
// What the file holds, with places instead of pointers: items refer to leaves, and leaves to
// shapes. StoreItems and RestoreItems convert between this and the shared pointers of the cache.
struct Content {
  std::int32_t property = 0;
  std::vector<CacheFile::Document> documents;
  std::vector<StoredShape> shapes;
  std::vector<StoredLeaf> leaves;
  std::vector<StoredItems> items;
  std::vector<StoredDatum> metaData;
  std::vector<std::uint8_t> applicationData;
  // Parallel to documents. Kept apart from their records, because a field added there would make
  // older caches unreadable.
  std::vector<std::uint64_t> fileChecksums;
};

void Fields(auto& io, Content& c) {
  io(c.property, c.documents, c.shapes, c.leaves, c.items, c.metaData, c.applicationData);
  // The writer says yes, so new caches have the list. The reader says no at the end of an older
  // cache, and the list stays empty.
  if (io.HasMore()) io(c.fileChecksums);
}
// The order of the fields is the format, here and below: a change makes existing files unreadable
// and needs a new revision. The fileChecksum is left out, as it travels in Content::fileChecksums.
void Fields(auto& io, CacheFile::Document& d) { io(d.path, d.type, d.stamp, d.instances); }
void Fields(auto& io, CacheFile::Instance& i) { io(i.id, i.name, i.document, i.flags); }
void Fields(auto& io, StoredShape& s) { io(s.box, s.pieces); }
void Fields(auto& io, TGxCacheShape::Piece& p) { io(p.kind, p.style, p.points, p.indices, p.normals, p.colors); }
void Fields(auto& io, TGxCacheShape::Style& s) {
  io(s.material, s.lineStyle, s.faceCulling, s.depthPriority, s.marker, s.markerScale, s.isLit, s.isTransparent,
     s.depthTest, s.depthModify);
}
void Fields(auto& io, GRxLineStyle& s) { io(s.pattern, s.width, s.factor, s.bits, s.definition, s.dashes, s.scale); }
void Fields(auto& io, StoredLeaf& s) {
  TGxCacheLeaf& l = s.leaf;
  // Writes s.shape where the leaf has its pointer; RestoreItems sets the pointer again.
  io(l.id, l.kind, l.customIds, l.meshIds, s.shape, l.matrix, l.bodyFlags, l.secondaryType, l.isVisible,
     l.ignoresSlicing);
}
void Fields(auto& io, StoredItems& i) { io(i.key, i.leaves); }
void Fields(auto& io, StoredDatum& d) {
  io(d.path, d.flags, d.transform, d.patternPath, d.suppressedPatternPaths, d.sketchInstances, d.bodyOverrides,
     d.positionOverrides);
}
void Fields(auto& io, SketchBundle& b) { io(b.matrix, b.nodeId); }
void Fields(auto& io, NodeData& d) { io(d.flag, d.kind, d.nodeId, d.matrix); }
template <class T>
void Fields(auto& io, std::pair<UFRxPassiveOccPath, T>& entry) {
  io(entry.first, entry.second);
}

// Stored as they lie in memory: they have no padding, and any bytes make a value.
template <class T, class... Types>
constexpr bool c_isOneOf = (std::is_same_v<T, Types> || ...);
// What may be copied as bytes. A bool may not, as a byte such as 2 is no valid bool; Reader turns
// it into one by a comparison with 0.
template <class T>
concept Block = std::is_trivially_copyable_v<T> && !std::is_same_v<T, bool> &&
                (std::is_scalar_v<T> || c_isOneOf<T, GRxPoint3f, GRxVector3f, GRxColor, GRxMaterial, BBox, Matrix,
                                                  OlGeMatrix3d, TGxCustomNodeIds, TGxMeshNodeIds>);
// 18 floats with nothing between them: padding would put undefined bytes into the file and its
// checksum.
static_assert(Block<GRxMaterial> && sizeof(GRxMaterial) == 18 * sizeof(float));

// Strings and vectors. Maps have no resize, so they are turned into vectors before they get here.
template <class T>
concept List = requires(T list) {
  list.resize(0);
};

// Appends the fields in the order given. Blocks go in as bytes, lists as a 32-bit count and their
// elements, and everything else through its Fields, down to blocks. Reader makes the same choices
// in the same order, so the two have to be changed together.
class Writer {
 public:
  template <class... T>
  void operator()(const T&... fields) {
    (Write(fields), ...);
  }
  static constexpr bool HasMore() { return true; }
  std::vector<std::uint8_t> bytes;

 private:
  void Append(const void* data, std::size_t size) {
    const auto* first = static_cast<const std::uint8_t*>(data);
    bytes.insert(bytes.end(), first, first + size);
  }
  void Write(bool value) { bytes.push_back(value); }
  void Write(const UFRxPassiveOccPath& path) { Write(path.InstanceIds()); }
  template <class T>
  void Write(const T& value) {
    if constexpr (Block<T>) {
      Append(&value, sizeof value);
    } else if constexpr (List<T>) {
      Write(static_cast<std::uint32_t>(value.size()));
      if constexpr (Block<typename T::value_type>) Append(value.data(), value.size() * sizeof value[0]);
      else
        for (const auto& element : value) Write(element);
    } else {
      // Fields takes its record by a plain reference for the sake of Reader; nothing is changed
      // here.
      Fields(*this, const_cast<T&>(value));
    }
  }
};

// After the first failure it reads nothing more.
class Reader {
 public:
  // Keeps a view and no copy, so the bytes have to outlive the reader.
  explicit Reader(std::span<const std::uint8_t> bytes) : m_rest(bytes) {}

  template <class... T>
  void operator()(T&... fields) {
    (Read(fields), ...);
  }
  bool HasMore() const { return !m_rest.empty(); }
  // Bytes left over count as a failure too.
  bool HasReadAll() const { return !m_hasFailed && !HasMore(); }

 private:
  // Sets the failure for good: later calls answer false, even for a size that would fit.
  bool Has(std::size_t size) { return !(m_hasFailed |= size > m_rest.size()); }
  void Take(void* data, std::size_t size) {
    // An empty list may have a null pointer for its data, which memcpy must not get even for size
    // 0.
    if (!Has(size) || !size) return;
    std::memcpy(data, m_rest.data(), size);
    m_rest = m_rest.subspan(size);
  }
  void Read(bool& value) {
    std::uint8_t byte = 0;
    Read(byte);
    value = byte;
  }
  void Read(UFRxPassiveOccPath& path) {
    std::uint32_t count = 0, id = 0;
    // Checks before each id, so a count that is too large fails where the bytes end.
    for (Read(count); count > 0 && Has(sizeof id); --count) Read(id), path.PushBack(id);
  }
  template <class T>
  void Read(T& value) {
    if constexpr (Block<T>) {
      Take(&value, sizeof value);
    } else if constexpr (List<T>) {
      std::uint32_t count = 0;
      Read(count);
      if constexpr (Block<typename T::value_type>) {
        // Checked before resizing: a count of four billion in a file of a kilobyte fails without
        // allocating. The list then stays empty, and Take does nothing.
        if (Has(count * sizeof value[0])) value.resize(count);
        Take(value.data(), value.size() * sizeof value[0]);
      } else {
        // Grows by one element at a time, and elements take bytes of their own, so a false count
        // stops at the end of the bytes instead of running on.
        for (; count > 0 && !m_hasFailed; --count) Read(value.emplace_back());
      }
    } else {
      Fields(*this, value);
    }
  }

  std::span<const std::uint8_t> m_rest;
  bool m_hasFailed = false;
};

// --- What has to hold ------------------------------------------------------------------------------------------------

bool IsSound(const double (&matrix)[4][4]) {
  // The comparison is false for NaN, so that is refused along with infinity and anything as large
  // as this limit.
  constexpr double c_most = 1e30;
  for (const auto& row : matrix)
    if (!std::ranges::all_of(row, [](double entry) { return std::abs(entry) < c_most; })) return false;
  return true;
}

bool IsSound(const UFRxPassiveOccPath& path) { return path.InstanceIds().size() <= c_deepest; }

bool IsSound(const StoredShape& shape) {
  constexpr BBox c_empty;
  // A shape without extent has the default box, which is recognised by its bytes; any other box
  // has to be finite.
  const bool hasBox = TGxDataUtil::IsBBoxFinite(shape.box) || !std::memcmp(&shape.box, &c_empty, sizeof c_empty);
  return hasBox && std::ranges::all_of(shape.pieces, &TGxCacheShape::Piece::IsSound);
}

bool IsSound(const StoredDatum& datum) {
  const auto isPatternPath = [](const auto& ids) { return ids.size() <= c_deepest; };
  const auto isPlaced = [](const auto& entry) { return IsSound(entry.first) && IsSound(entry.second.matrix.rows); };
  return IsSound(datum.path) && IsSound(datum.transform.rows) && isPatternPath(datum.patternPath) &&
         std::ranges::all_of(datum.suppressedPatternPaths, isPatternPath) &&
         std::ranges::all_of(datum.sketchInstances, isPlaced) && std::ranges::all_of(datum.positionOverrides, isPlaced);
}

// No circle, no id twice in one assembly, and no more depth or occurrences than a scene can be built of: thirty
// documents that each place the next twice take a kilobyte.
class StructureCheck {
 public:
  // IsSound passes the size of the file as the most occurrences, so a small file cannot stand for
  // a huge scene.
  StructureCheck(const std::vector<CacheFile::Document>& documents, std::size_t mostOccurrences)
      : m_documents(documents), m_most(mostOccurrences), m_sizes(documents.size()) {}

  bool Holds() {
    // Starts from every document, as some may not be reachable from the first one.
    for (std::size_t place = 0; place < m_documents.size(); ++place)
      if (!Measure(place, 0)) return false;
    return true;
  }

 private:
  struct Size {
    std::size_t occurrences = 0, levels = 0;
    bool isKnown = false;
  };

  // Adds up the occurrences and levels below a document and keeps them, so that a shared document
  // is counted through once. In a circle no size ever becomes known, so the recursion goes on
  // until the depth ends it.
  bool Measure(std::size_t place, std::size_t depth) {
    Size& size = m_sizes[place];
    if (size.isKnown) return true;
    const CacheFile::Document& document = m_documents[place];
    if (depth > c_deepest || (document.type != UFRxDocument::Part && document.type != UFRxDocument::Assembly))
      return false;
    std::unordered_set<std::uint32_t> ids;
    for (const CacheFile::Instance& instance : document.instances) {
      if (!ids.insert(instance.id).second) return false;
      // An unresolved instance counts as an occurrence too, but adds no level.
      ++size.occurrences;
      if (instance.document == CacheFile::Instance::c_noDocument) continue;
      if (instance.document >= m_documents.size() || !Measure(instance.document, depth + 1)) return false;
      // Sums of sums: where documents each place the next one twice, they have, from the last one
      // up, 0, 2, 6, 14 and so on. In a file of 1000 bytes the tenth, with 1022, is refused.
      size.occurrences += m_sizes[instance.document].occurrences;
      size.levels = std::max(size.levels, m_sizes[instance.document].levels + 1);
    }
    // The levels are needed besides the depth, because known documents are not entered again: one
    // with 150 levels below it, met at depth 100, passes the test of the depth but gives the top
    // 250 levels.
    return size.isKnown = size.occurrences <= m_most && size.levels <= c_deepest;
  }

  const std::vector<CacheFile::Document>& m_documents;
  std::size_t m_most;
  std::vector<Size> m_sizes;
};

bool IsSound(const Content& content, std::size_t fileSize) {
  const auto isSoundLeaf = [&](const StoredLeaf& stored) {
    // A leaf may do without a shape.
    return (stored.shape == c_none || stored.shape < content.shapes.size()) && IsSound(stored.leaf.matrix.entry);
  };
  const auto areSoundItems = [&](const StoredItems& items) {
    // Comes to 2200 characters.
    constexpr std::size_t c_longestKey = 11 * c_deepest;
    // Unlike the shape of a leaf, c_none does not pass here.
    return items.key.size() <= c_longestKey &&
           std::ranges::all_of(items.leaves, [&](std::uint32_t leaf) { return leaf < content.leaves.size(); });
  };
  const auto isSound = [](const auto& record) { return IsSound(record); };
  const std::size_t fileChecksums = content.fileChecksums.size();
  // Either an older cache without checksums, or one for each document; FromBytes relies on this
  // when it hands them out by place.
  return (fileChecksums == 0 || fileChecksums == content.documents.size()) &&
         StructureCheck(content.documents, fileSize).Holds() && std::ranges::all_of(content.shapes, isSound) &&
         std::ranges::all_of(content.leaves, isSoundLeaf) && std::ranges::all_of(content.items, areSoundItems) &&
         std::ranges::all_of(content.metaData, isSound);
}

// --- Between the records and the cache -------------------------------------------------------------------------------

StoredDatum StoredDatumOf(const UFRxPassiveOccPath& path, const CacheMetaDatum& datum) {
  // Copies a map into a vector of pairs, in the order of the map, because Writer and Reader handle
  // no maps.
  const auto listed = []<class Map>(const Map& map) {
    return std::vector<std::pair<UFRxPassiveOccPath, typename Map::mapped_type>>(map.begin(), map.end());
  };
  std::vector<CacheMetaDatum::PatternPath> suppressed;
  datum.GetSuppressedPatternPaths(suppressed);
  return {path,
          datum.GetFlags(),
          datum.GetTransform(),
          datum.GetPatternPath(),
          std::move(suppressed),
          listed(datum.SketchInstances()),
          listed(datum.GetBodyOverrideMap()),
          listed(datum.GetPositionOverrideMap())};
}

std::shared_ptr<CacheMetaDatum> Restored(const StoredDatum& stored) {
  auto datum = std::make_shared<CacheMetaDatum>();
  datum->SetFlag(stored.flags);
  datum->SetTransform(stored.transform);
  // The ids go in one by one, in the order in which they were stored.
  for (const std::uint32_t id : stored.patternPath) datum->PushPatternPath(id);
  for (const auto& path : stored.suppressedPatternPaths) datum->PushSuppressedPatternPaths(path);
  for (const auto& [path, sketch] : stored.sketchInstances)
    datum->PushSketchInstance(path, sketch.matrix, sketch.nodeId);
  datum->SetBodyOverrideMap({stored.bodyOverrides.begin(), stored.bodyOverrides.end()});
  datum->SetPositionOverrideMap({stored.positionOverrides.begin(), stored.positionOverrides.end()});
  return datum;
}

void StoreItems(const std::vector<TGxCacheItem>& items, Content& content) {
  // By address. Leaves and shapes can share one map, since all of them are alive during the call
  // and so no two have the same address.
  std::unordered_map<const void*, std::uint32_t> places;
  const auto placeOf = [&](const void* shared, auto& records, const auto& makeRecord) {
    if (const auto known = places.find(shared); known != places.end()) return known->second;
    records.push_back(makeRecord());
    // Looked up anew after makeRecord, which for a leaf may itself add a shape to this map.
    return places[shared] = static_cast<std::uint32_t>(records.size() - 1);
  };
  const auto placeOfShape = [&](const TGxCacheShape* shape) {
    return shape ? placeOf(shape, content.shapes, [&] { return StoredShape{shape->Box(), shape->Pieces()}; }) : c_none;
  };
  for (const auto& [key, leaf] : items) {
    // Compares with the last record only, which keeps the order of the items: keys A, A, B, A make
    // three records.
    if (content.items.empty() || content.items.back().key != key) content.items.push_back({key, {}});
    const TGxCacheLeaf* own = leaf.get();
    // An item without a leaf gets c_none, which IsSound refuses, so such a cache is not saved.
    content.items.back().leaves.push_back(own ? placeOf(own, content.leaves,
                                                        [&] {
                                                          return StoredLeaf{*own, placeOfShape(own->shape.get())};
                                                        })
                                              : c_none);
  }
}

// Shapes first, then leaves, then items, as each step looks up what the one before has made. The
// places are used unchecked, so IsSound has to have passed. Pieces and leaves are moved out of the
// content.
std::vector<TGxCacheItem> RestoreItems(Content& content) {
  std::vector<std::shared_ptr<const TGxCacheShape>> shapes;
  for (StoredShape& shape : content.shapes)
    shapes.push_back(std::make_shared<const TGxCacheShape>(std::move(shape.pieces), shape.box));
  std::vector<std::shared_ptr<const TGxCacheLeaf>> leaves;
  for (StoredLeaf& stored : content.leaves) {
    if (stored.shape != c_none) stored.leaf.shape = shapes[stored.shape];
    leaves.push_back(std::make_shared<const TGxCacheLeaf>(std::move(stored.leaf)));
  }
  std::vector<TGxCacheItem> items;
  items.reserve(content.items.size());
  // Items that named the same place get the same leaf again, so what was shared before saving is
  // shared after loading.
  for (const StoredItems& stored : content.items)
    for (const std::uint32_t leaf : stored.leaves) items.push_back({stored.key, leaves[leaf]});
  return items;
}

}  // namespace

std::vector<std::uint8_t> CacheFile::ToBytes() const {
  Content content{property, documents, {}, {}, {}, {}, applicationData, {}};
  for (const Document& document : documents) content.fileChecksums.push_back(document.fileChecksum);
  StoreItems(items, content);
  for (const auto& [path, datum] : metaData)
    if (datum) content.metaData.push_back(StoredDatumOf(path, *datum));

  Writer writer;
  writer(c_mark, CacheStorage::GetCurrentSchemaRevisionNumber(), content);
  // The checksum is computed before it is appended, so it covers everything from the mark on.
  writer(Checksum(writer.bytes));
  // Checked after writing, because the limit on occurrences is the size of the file. FromBytes
  // passes the same size, checksum included, so both come to the same answer.
  return IsSound(content, writer.bytes.size()) ? std::move(writer.bytes) : std::vector<std::uint8_t>();
}

bool CacheFile::FromBytes(std::span<const std::uint8_t> bytes) {
  std::uint64_t checksum = 0;
  std::uint32_t mark = 0;
  std::int32_t revision = 0;
  // Without this, taking the last eight bytes would reach before the beginning.
  if (bytes.size() < sizeof checksum) return false;
  Reader{bytes.last(sizeof checksum)}(checksum);
  const std::span<const std::uint8_t> summed = bytes.first(bytes.size() - sizeof checksum);
  Reader reader(summed);
  reader(mark, revision);
  // Settled before any list is read. Bytes too short for mark and revision leave a 0 in place of
  // what is missing, which does not match.
  if (mark != c_mark || revision != CacheStorage::GetCurrentSchemaRevisionNumber() || checksum != Checksum(summed))
    return false;
  Content content;
  reader(content);
  // Everything up to here went into locals, so a refusal leaves the cache as it was.
  if (!reader.HasReadAll() || !IsSound(content, bytes.size())) return false;

  property = content.property;
  documents = std::move(content.documents);
  // Does nothing for an older cache, whose documents keep the 0 that stands for no checksum.
  for (std::size_t i = 0; i < content.fileChecksums.size(); ++i) documents[i].fileChecksum = content.fileChecksums[i];
  items = RestoreItems(content);
  metaData.clear();
  for (StoredDatum& stored : content.metaData) {
    // Made before the path is moved out of the record in the next statement.
    std::shared_ptr<CacheMetaDatum> datum = Restored(stored);
    metaData.insert_or_assign(metaData.end(), std::move(stored.path), std::move(datum));
  }
  applicationData = std::move(content.applicationData);
  return true;
}

}  // namespace CGx
