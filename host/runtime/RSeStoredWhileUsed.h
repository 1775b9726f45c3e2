#pragma once

#include "host/runtime/RSeInterfaces.h"

class RSeMetaType;

// A document may offer one of these, to name the identified objects in it that only serve others. They are stored while
// something that is stored refers to them, or a segment has them as a root. What nobody refers to any more is in no
// file, but stays in memory, where undoing finds it. The triangles of deleted bodies, notes and work planes belong to
// nodes and items, TGxSceneNode and TGxDisplayListItem.
class RSeStoredWhileUsed : public IFxInterface {
 public:
  static constexpr UTxGUID c_guid = UTxGUID::FromName(u"RSeStoredWhileUsed");
  const UTxGUID& GetInterfaceGuid() const override { return c_guid; }

  virtual bool Includes(const RSeMetaType& type) const = 0;
};
