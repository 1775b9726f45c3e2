#pragma once

#include "host/framework/model/IFxDocument.h"
#include "host/runtime/RSeDatabase.h"

inline constexpr UTxGUID c_componentDirectoryGuid = UTxGUID::FromName(u"ComponentDirectory");

// What a document knows of the components that it refers to. The application enters it among the database's services.
class ComponentDirectory : public IFxNamedInterface<c_componentDirectoryGuid> {
 public:
  std::uint8_t flags = 0;  // 0: all of them are there
};

inline ComponentDirectory* GetComponentDirectory(RSeDatabase* database) {  // null without
  return RSe::Service<ComponentDirectory>(database);
}
