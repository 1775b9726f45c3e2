#pragma once

#include <type_traits>
#include <utility>

// Puts what it gets into a variable.
template <class V>
struct Assigning {
  V& variable;
  void operator()(V value) const { variable = std::move(value); }
};

// Sets a value for as long as it lives, and puts back what was there before.
//
//   const Held refaceting(list.GetRefacetAtWill(), false, [&](bool on) { list.SetRefacetAtWill(on); });
//   const Held index(m_useSpatialIndex, false);
template <class V, class Set>
class Held {
 public:
  Held(V before, V now, Set set) : m_before(before), m_set(set) { m_set(now); }
  Held(V& variable, V now) requires std::is_same_v<Set, Assigning<V>> : Held(variable, now, Set{variable}) {}
  ~Held() { m_set(m_before); }
  Held(const Held&) = delete;
  Held& operator=(const Held&) = delete;

 private:
  V m_before;
  Set m_set;
};
template <class V>
Held(V&, std::type_identity_t<V>) -> Held<V, Assigning<V>>;

// Does one thing now and the other when it ends.
//
//   const Opened encoders([&] { gdi.Startup(); }, [&] { gdi.Shutdown(); });
template <class Close>
class Opened {
 public:
  template <class Open>
  Opened(Open open, Close close) : m_close(close) {
    open();
  }
  ~Opened() { m_close(); }
  Opened(const Opened&) = delete;
  Opened& operator=(const Opened&) = delete;

 private:
  Close m_close;
};
