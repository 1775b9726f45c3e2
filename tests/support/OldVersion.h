#pragma once

#include "app/model/Document.h"

// What only a later release stores.
template <class T>
std::uint16_t VersionAfter() {
  return static_cast<std::uint16_t>(RSeMeta<T>::Get()->Version() + 1);
}

// The next save stores the own part of T as the function writes it, as an older version did; the base's part stays.
template <class T, class Write>
void StoreAs(Document& part, std::uint16_t version, Write write) {
  RSeMetaType* type = RSeMeta<T>::Get();
  part.Database().StoreAs(type, version, [type, write](const void* object, RSeStream& stream) {
    type->Parent()->_Save(const_cast<void*>(object), stream);
    write(*static_cast<const T*>(object), stream);
  });
}
