#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <span>

enum class Verdict { Refused, Loaded };

// Does with some bytes what an application does with a document that it is handed: loads it, draws it, picks in it,
// dumps it, saves it, loads what it saved, and deletes its nodes. Only the first step may throw UTxException, which is
// the refusal; any other exception goes to the caller, and the sanitizers watch the rest.
Verdict Try(std::span<const std::uint8_t> bytes);

// Where an assembly that is tried finds its components: "box.part", and "pair.assembly" with two of them.
const WString& ComponentFolder();
