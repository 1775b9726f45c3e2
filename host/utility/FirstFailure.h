#pragma once

#include <exception>
#include <utility>

// For what is to be done to its end, though parts of it fail: the first failure comes out then.
class FirstFailure {
 public:
  template <class Act>
  void Catch(Act act) {
    try {
      act();
    } catch (...) {
      if (!m_failure) m_failure = std::current_exception();
    }
  }
  void Throw() {
    if (m_failure) std::rethrow_exception(std::exchange(m_failure, nullptr));
  }

 private:
  std::exception_ptr m_failure;
};
