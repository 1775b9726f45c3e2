#include "host/utility/UTxResultMessageParent.h"

#include <algorithm>
#include <iterator>

namespace {
thread_local UTxResultMessageParent* t_innermost = nullptr;
}

UTxResultMessageParent::UTxResultMessageParent() : m_enclosing(t_innermost) { t_innermost = this; }

UTxResultMessageParent::~UTxResultMessageParent() {
  t_innermost = m_enclosing;
  if (m_enclosing) std::move(m_messages.begin(), m_messages.end(), std::back_inserter(m_enclosing->m_messages));
}

void UTxResultMessageParent::Raise(std::uint32_t code, const WString& text) {
  if (t_innermost) t_innermost->m_messages.push_back({code, text});
}

void UTxResultMessageParent::RemoveMessages(std::uint32_t code) {
  std::erase_if(m_messages, [code](const Message& message) { return message.code == code; });
}

void UTxResultMessageParent::RemoveDuplicateMessages() {
  std::vector<Message> kept;
  for (Message& message : m_messages)
    if (std::find(kept.begin(), kept.end(), message) == kept.end()) kept.push_back(std::move(message));
  m_messages = std::move(kept);
}
