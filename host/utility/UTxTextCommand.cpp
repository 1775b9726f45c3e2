#include "host/utility/UTxTextCommand.h"

#include <algorithm>

namespace {

std::vector<UTxTextCommand*>& Commands() {
  static auto* commands = new std::vector<UTxTextCommand*>;  // outlives every static command
  return *commands;
}

}  // namespace

UTxTextCommandParameters::UTxTextCommandParameters(const WString& words) {
  std::size_t start = 0;
  while ((start = words.find_first_not_of(u' ', start)) != WString::npos) {
    const std::size_t end = std::min(words.find(u' ', start), words.size());
    m_words.push_back(words.substr(start, end - start));
    start = end;
  }
}

bool UTxTextCommandParameters::HasFlag(const WString& flag) const {
  return std::find(m_words.begin(), m_words.end(), flag) != m_words.end();
}

UTxTextCommand::UTxTextCommand(const WString& name, const WString& description)
    : m_name(name), m_description(description) {
  Commands().push_back(this);
}

UTxTextCommand::~UTxTextCommand() { std::erase(Commands(), this); }

UTxTextCommand* UTxTextCommand::Find(const WString& name) {
  for (UTxTextCommand* command : Commands())
    if (command->m_name == name) return command;
  return nullptr;
}
