#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/utility/OneOrMany.h"

#include <memory>
#include <optional>
#include <vector>

class RSeCloneCommander;
class RSeStream;
class TGxDisplayListMask;
class UTxResult;

// Items in ordered slots, some of which may be empty. An item belongs to the list that is its parent, whoever else
// refers to it; whatever destroys items here destroys only the list's own, and merely drops the others. An item that
// was destroyed elsewhere reads as an empty slot.
class TGxDisplayList : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayList)
 public:
  TGxDisplayList() = default;
  explicit TGxDisplayList(const RSeStream* stream) : TGxDisplayListItem(stream) {}
  TGxDisplayList(const TGxDisplayList&) = delete;
  ~TGxDisplayList() override;

  // Appends the item, or puts it into an empty slot, growing with empty ones; the list becomes its parent and the id
  // replaces its own. At a negative index or a filled slot nothing changes and the answer is false: the item stays the
  // caller's.
  bool Add(RSeRef<TGxDisplayListItem> item, std::uint32_t id = 0);
  bool Add(std::int32_t index, RSeRef<TGxDisplayListItem> item, std::uint32_t id);
  bool AddFront(RSeRef<TGxDisplayListItem> item, std::uint32_t id = 0);

  // Appends an item, possibly a list, that stays another's; its id stays too.
  bool AddRemoteItem(RSeRef<TGxDisplayListItem> item);

  std::int32_t Size() const { return static_cast<std::int32_t>(m_slots.size()); }
  RSeRef<TGxDisplayListItem> GetItem(std::int32_t index) const;  // empty for an empty slot or outside

  // The first child with that id; else the first in the lists below, down to so many levels. Empty without one. Looks
  // at one item after the other.
  static constexpr std::int32_t c_anyDepth = -1;
  RSeRef<TGxDisplayListItem> FindItem(std::uint32_t id, std::int32_t depth = 0) const;
  bool HasDrawableItems() const;  // any leaf, here or below

  // These close the gap; RemoveAt leaves an empty slot. What is not destroyed is detached, otherwise unchanged.
  void Remove(RSeRef<TGxDisplayListItem> item, bool destroy);
  void Remove(std::uint32_t id, bool destroy, std::int32_t depth = 0);  // what FindItem finds, from where it stands
  void RemoveAt(std::int32_t index, bool destroy);
  void RemoveAll(bool destroy);

  // Removes all children of one id at once, without destroying any.
  struct Taken {
    RSeRef<TGxDisplayListItem> item;
    std::int32_t slot;  // where slots keep their meaning; else negative
    bool isOwn;         // belonged to the list
  };
  std::vector<Taken> TakeAll(std::uint32_t id);

  void Compact();  // drops empty slots

  // Applies to drawing, boxes and picking of the children. Null: none.
  void SetTransform(const OlGeMatrix3d& transform);
  const OlGeMatrix3d* GetTransform() const { return m_transform.get(); }

  // What documents hold of it: the same, unless that is for this session alone. Whoever sets another has that stored.
  std::optional<OlGeMatrix3d> StoredTransform() const;
  void SetStoredTransform(const std::optional<OlGeMatrix3d>& transform);

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;
  TGxDisplayList* AsList() override { return this; }
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;

  // Every child that is its list's own has this list as parent and stands in it, no list contains itself. For tests.
  bool IsConsistent() const;

 protected:
  BBox ComputeBox(TGxDLContext* context) override;
  virtual bool KeepsSlots() const { return false; }  // an index means something, so no removal may shift items

  OneOrMany<RSeRef<TGxDisplayListItem>> m_slots;

 private:
  bool Owns(const TGxDisplayListItem& item) const;
  bool IsWithin(const TGxDisplayListItem& item) const;  // the item is this list or one of its parents
  bool Adopt(const RSeRef<TGxDisplayListItem>& item, std::uint32_t id);
  void Release(const RSeRef<TGxDisplayListItem>& item, bool destroy);

  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  void FixPtrs(RSeMetaContext& context);
  UTxResult Clone(TGxDisplayList* target, RSeCloneCommander* commander);
  void SeedPtrs(RSeAddrMap& map, std::uint32_t count);

  std::unique_ptr<OlGeMatrix3d> m_transform;
  Seldom<std::optional<OlGeMatrix3d>> m_storedTransform;  // only where that is another
  Seldom<std::vector<std::uint8_t>> m_storedOwn;          // from load to fix-up: which slots hold own items; empty: all
};

// Shows one of its children at a time: the one whose index is the case of the switch-case attribute in force. The index
// of a child never changes.
class TGxDisplayListSwitch : public TGxDisplayList {
  RSE_CLASS(TGxDisplayListSwitch)
 public:
  using TGxDisplayList::TGxDisplayList;
  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;

 protected:
  bool KeepsSlots() const override { return true; }

 private:
  TGxDisplayListItem* Shown(const TGxPrimAttrCtx& attributes) const;
};

// A switch whose children are the same thing in different levels of detail.
class TGxDisplayListLOD : public TGxDisplayListSwitch {
  RSE_CLASS(TGxDisplayListLOD)
 public:
  using TGxDisplayListSwitch::TGxDisplayListSwitch;
};

// The masks that one list gives way to, in order; they may die meanwhile.
class TGxStencilWindows {
 public:
  void ClearMasks() { m_masks.clear(); }
  void PushMask(RSeRef<TGxDisplayListMask> mask) { m_masks.push_back(mask); }
  const std::vector<RSeRef<TGxDisplayListMask>>& Masks() const { return m_masks; }

 private:
  std::vector<RSeRef<TGxDisplayListMask>> m_masks;
};

// A list that hides others behind it: dimensions and most 3D annotations are made of these. Draws as any list.
class TGxDisplayListMask : public TGxDisplayList {
  RSE_CLASS(TGxDisplayListMask)
 public:
  using TGxDisplayList::TGxDisplayList;

  std::int32_t GetMask() const { return m_mask; }
  void SetMask(std::int32_t mask) { m_mask = mask; }
  TGxStencilWindows* GetStencilWindows() { return m_mask ? &m_windows : nullptr; }  // null without a mask; not stored
  void UpdateStencil(void*) {}

 private:
  std::int32_t m_mask = 0;
  TGxStencilWindows m_windows;
};
