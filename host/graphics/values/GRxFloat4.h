#pragma once

#include <cmath>
#include <cstdint>
#ifdef __SSE__
#include <xmmintrin.h>
#endif

// Four numbers that the machine handles as one: a colour, a normal and its weight, or one value of four pixels.
using GRxFloat4 = float __attribute__((vector_size(16)));
using GRxInt4 = std::int32_t __attribute__((vector_size(16)));

inline GRxFloat4 Splat(float value) { return GRxFloat4{value, value, value, value}; }
inline GRxInt4 Splat(std::int32_t value) { return GRxInt4{value, value, value, value}; }

inline float Dot(GRxFloat4 a, GRxFloat4 b) {
  const GRxFloat4 product = a * b;
  return product[0] + product[1] + product[2] + product[3];
}

// A number that is none counts as the low end.
inline GRxFloat4 Clamped(GRxFloat4 value, float low, float high) {
#ifdef __SSE__
  return _mm_min_ps(_mm_max_ps(value, Splat(low)), Splat(high));  // the compiler makes four operations of each
#else
  value = value > low ? value : Splat(low);
  return value < high ? value : Splat(high);
#endif
}

inline float SquareRoot(float value) { return std::sqrt(value); }
inline GRxFloat4 SquareRoot(GRxFloat4 value) {
#ifdef __SSE__
  return _mm_sqrt_ps(value);
#else
  return GRxFloat4{std::sqrt(value[0]), std::sqrt(value[1]), std::sqrt(value[2]), std::sqrt(value[3])};
#endif
}

inline bool GRxIsAny(GRxInt4 mask) {
  using Long2 = std::int64_t __attribute__((vector_size(16)));
  const auto halves = reinterpret_cast<Long2>(mask);
  return (halves[0] | halves[1]) != 0;
}

// Red, green, blue and alpha between four numbers from 0 to 1 and four bytes, red first.
inline std::uint32_t GRxPackColor(GRxFloat4 color) {
  const GRxInt4 bytes = __builtin_convertvector(Clamped(color, 0, 1) * 255.0f + 0.5f, GRxInt4);
  return static_cast<std::uint32_t>(bytes[0] | bytes[1] << 8 | bytes[2] << 16 | bytes[3] << 24);
}

inline GRxFloat4 GRxUnpackColor(std::uint32_t color) {
  // Zeros between the bytes make them wider: twice the compiler finds the one operation that puts them there.
  using Bytes = std::uint8_t __attribute__((vector_size(16)));
  using Shorts = std::uint16_t __attribute__((vector_size(16)));
  const auto bytes = reinterpret_cast<Bytes>(GRxInt4{static_cast<std::int32_t>(color)});
  const auto shorts = reinterpret_cast<Shorts>(
      __builtin_shufflevector(bytes, Bytes{}, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23));
  const auto wide = reinterpret_cast<GRxInt4>(__builtin_shufflevector(shorts, Shorts{}, 0, 8, 1, 9, 2, 10, 3, 11));
  return __builtin_convertvector(wide, GRxFloat4) * (1 / 255.0f);
}
