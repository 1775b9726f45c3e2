#pragma once

#include "host/utility/UTxResult.h"

#include <stdexcept>

class RSeMetaType;

// Why a document is not saved, or not loaded, in words for its user: "cannot be saved: TGxGroupNode contains itself".
class RSeRefusal : public UTxException {
 public:
  enum ECode : std::uint32_t { Loading = c_badStoredData, Saving = 0xe00203ee };

  RSeRefusal(ECode code, const RSeMetaType* type, const char* flaw);  // null: of no class
  const char* what() const noexcept override { return m_message.what(); }

 private:
  std::runtime_error m_message;  // a text that is copied without throwing
};
