#include "host/utility/UTxResult.h"

const char* UTxException::what() const noexcept {
  return m_code == c_badStoredData ? "stored data cannot be read" : "refused";
}
