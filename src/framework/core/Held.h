#pragma once

// Sets a value for as long as it lives, and puts back what was there before.
//
//   const Held refaceting(list.GetRefacetAtWill(), false, [&](bool on) { list.SetRefacetAtWill(on); });
template <class V, class Set>
class Held {
 public:
  Held(V before, V now, Set set) : m_before(before), m_set(set) { m_set(now); }
  ~Held() { m_set(m_before); }
  Held(const Held&) = delete;
  Held& operator=(const Held&) = delete;

 private:
  V m_before;
  Set m_set;
};
