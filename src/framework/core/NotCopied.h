#pragma once

// A member that stays with the object that has it, as what the object has to destroy: a copy of the object gets an
// empty one, and assigning changes nothing.
template <class T>
struct NotCopied {
  T value{};

  NotCopied() = default;
  NotCopied(const NotCopied&) {}
  NotCopied& operator=(const NotCopied&) { return *this; }
};
