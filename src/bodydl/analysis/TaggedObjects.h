#pragma once

#include <cstdint>
#include <optional>
#include <vector>

class FBxObject;
class RSeDatabase;

// How the application marks model objects for an analysis: a number under a name.
struct ObjectTag {
  const char* set;
  const char* attribute;
};

// The objects of a document that carry the number. Nothing when the document cannot tell.
std::optional<std::vector<FBxObject*>> FindTagged(RSeDatabase* database, const ObjectTag& tag, std::int32_t number);

// What was found holds until the transaction changes. No transaction is c_neverLookedUp.
std::uint32_t CurrentTransaction();
inline constexpr std::uint32_t c_neverLookedUp = 0x80000000;
