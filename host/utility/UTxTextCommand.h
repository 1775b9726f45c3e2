#pragma once

#include "host/utility/WString.h"

#include <vector>

// The words that follow a command's name.
class UTxTextCommandParameters {
 public:
  explicit UTxTextCommandParameters(const WString& words);
  bool HasFlag(const WString& flag) const;

 private:
  std::vector<WString> m_words;
};

// A command that is called by its name; known from its construction to its end.
class UTxTextCommand {
 public:
  UTxTextCommand(const WString& name, const WString& description);
  virtual ~UTxTextCommand();
  UTxTextCommand(const UTxTextCommand&) = delete;
  UTxTextCommand& operator=(const UTxTextCommand&) = delete;

  static UTxTextCommand* Find(const WString& name);  // null when there is none

  virtual WString Execute(UTxTextCommandParameters& parameters) = 0;  // gives the answer text

  const WString& Name() const { return m_name; }
  const WString& Description() const { return m_description; }

 private:
  WString m_name;
  WString m_description;
};
