#pragma once

#include <cstdint>
#include <exception>

// The result of a runtime operation; 0 is success. Results of base steps are tested and passed on unchanged.
class UTxResult {
 public:
  constexpr UTxResult(std::uint32_t code = 0) : m_code(code) {}
  constexpr operator std::uint32_t() const { return m_code; }
  constexpr bool IsError() const { return m_code != 0; }

 private:
  std::uint32_t m_code;
};

// Thrown on stored data that cannot be read, and hardly anywhere else.
class UTxException : public std::exception {
 public:
  static constexpr std::uint32_t c_badStoredData = 0xe00203ed;
  static constexpr std::uint32_t c_cloneRefused = 0xe0020325;

  UTxException(std::uint32_t code, const char* file, std::int32_t line) : m_code(code), m_file(file), m_line(line) {}

  std::uint32_t Code() const { return m_code; }
  const char* File() const { return m_file; }
  std::int32_t Line() const { return m_line; }
  void SetHandled() { m_handled = true; }
  bool IsHandled() const { return m_handled; }
  const char* what() const noexcept override;

 private:
  std::uint32_t m_code;
  const char* m_file;
  std::int32_t m_line;
  bool m_handled = false;
};

#define UTX_THROW_BAD_DATA() throw UTxException(UTxException::c_badStoredData, __FILE__, __LINE__)
