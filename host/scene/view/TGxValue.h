#pragma once

#include <type_traits>

// Plain settable data, one line a value: type, name, default.
//
//   TGX_GET(double, ModelTolerance, 0.01)       GetModelTolerance()       SetModelTolerance(value)
//   TGX_IS(bool, ModelToleranceSet, false)      IsModelToleranceSet()     SetModelToleranceSet(value)
//   TGX_BOTH(bool, IsRealizeHiddenline, false)  IsRealizeHiddenline()     IsRealizeHiddenline(value)
//
// They leave the class's access at public.
#define TGX_GET(Type, Name, ...) TGX_VALUE(Type, Name, Get##Name, Set##Name, __VA_ARGS__)
#define TGX_IS(Type, Name, ...) TGX_VALUE(Type, Name, Is##Name, Set##Name, __VA_ARGS__)
#define TGX_BOTH(Type, Name, ...) TGX_VALUE(Type, Name, Name, Name, __VA_ARGS__)

#define TGX_VALUE(Type, Name, Getter, Setter, ...)         \
 private:                                                  \
  Type m_##Name{__VA_ARGS__};                              \
                                                           \
 public:                                                   \
  TGxValueAnswer<Type> Getter() const { return m_##Name; } \
  void Setter(const std::type_identity_t<Type>& value) { m_##Name = value; }

template <class T>
using TGxValueAnswer = std::conditional_t<std::is_scalar_v<T>, T, const T&>;
