#pragma once

// Walks two ordered maps side by side. Each entry goes to one of the three functions: `gone(old)`, `added(now)` or
// `both(old, now)`. Entries of multimaps that share a key pair off in their order.
template <class Map, class Gone, class Added, class Both>
void DiffMaps(const Map& old, const Map& now, Gone gone, Added added, Both both) {
  auto before = old.begin(), after = now.begin();
  while (before != old.end() || after != now.end()) {
    if (after == now.end() || (before != old.end() && before->first < after->first)) gone(*before++);
    else if (before == old.end() || after->first < before->first) added(*after++);
    else both(*before++, *after++);
  }
}

// For a kind of difference that is of no interest.
inline constexpr auto c_passOver = [](const auto&...) {};
