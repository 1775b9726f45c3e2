/*
 * Words a refusal for the user: codes other than Saving read as loading failures, a null type as
 * "it".
 */
#include "host/runtime/RSeRefusal.h"

#include "host/runtime/RSeMetaType.h"

RSeRefusal::RSeRefusal(ECode code, const RSeMetaType* type, const char* flaw)
    : UTxException(code, __FILE__, __LINE__),
      m_message((code == Saving ? "cannot be saved: " : "stored data cannot be read: ") +
                (type ? ToUtf8(type->Name()) : "it") + " " + flaw) {}
