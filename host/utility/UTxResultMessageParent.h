#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <vector>

// Collects the messages that are raised on this thread while it lives. Scopes nest; what is left in one at its end
// passes to the enclosing one.
class UTxResultMessageParent {
 public:
  UTxResultMessageParent();
  ~UTxResultMessageParent();
  UTxResultMessageParent(const UTxResultMessageParent&) = delete;
  UTxResultMessageParent& operator=(const UTxResultMessageParent&) = delete;

  // Into the calling thread's innermost scope; without one the message is dropped.
  static void Raise(std::uint32_t code, const WString& text);

  bool HasMessages() const { return !m_messages.empty(); }
  void RemoveMessages(std::uint32_t code);
  void RemoveDuplicateMessages();  // keeps one of each
  void AbortMessages() { m_messages.clear(); }

 private:
  struct Message {
    std::uint32_t code;
    WString text;
    bool operator==(const Message&) const = default;
  };
  std::vector<Message> m_messages;
  UTxResultMessageParent* m_enclosing;
};
