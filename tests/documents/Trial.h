#pragma once

#include "tests/documents/Samples.h"

#include <cstdint>
#include <span>

enum class Verdict { Refused, Loaded };

// What a user does with a document, besides what every trial does.
enum class Manner {
  Plain,
  InLines,  // in perspective, with hidden lines, vertices and silhouettes; then printed
  Cut,
  Changed,  // its nodes are cloned, then told to fill themselves anew; the assembly of a cache is edited
  Placed,   // in an assembly, which is saved and shown from its cache; a cache is previewed
};
inline constexpr Manner c_manners[] = {Manner::Plain, Manner::InLines, Manner::Cut, Manner::Changed, Manner::Placed};

// Does with some bytes what an application does with a part, assembly or drawing that it is handed: loads it, draws it,
// picks in it, dumps it, saves it, loads what it saved, and deletes its nodes. Only the first step may refuse; any
// exception of a later one goes to the caller, and the sanitizers watch the rest.
//
// Bytes that begin like a graphics cache get the right checksum, and are tried as the cache of "cached.assembly".
Verdict Try(std::span<const std::uint8_t> bytes, Manner manner = Manner::Plain);

// What is stored of such a document when somebody has loaded it, looked at it in these manners, and edited nothing. Of
// an assembly it is the file that is there then, without a layout.
Sample StoredAfterLooks(std::span<const std::uint8_t> bytes, std::span<const Manner> looks);
