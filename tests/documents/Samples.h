#pragma once

#include "host/runtime/RSeLayout.h"
#include "host/utility/WString.h"

#include <map>

class Assembly;
class Document;
class Drawing;
class RSeDatabase;

// A sound document, and where its parts lie, for tests and the fuzzer to do damage to.
struct Sample {
  Sample() = default;
  explicit Sample(RSeDatabase& database);
  explicit Sample(Document& document);

  std::vector<std::uint8_t> bytes;
  RSeLayout layout;
};

// All registered classes of which documents can hold an object.
std::vector<RSeMetaType*> StoredClasses();

// One such object, as it is made for loading, where a small scene shows objects of its kind.
Sample SampleOf(RSeMetaType& type);

// Documents as the application makes them, whose objects are filled and linked. Each subsystem adds one to the table.
struct Recipe {
  const char* name;
  void (*fill)(Document& part);
  void (*assemble)(Assembly& assembly, Document& document) = nullptr;  // in its place; see Surroundings.h
  void (*draw)(Drawing& drawing) = nullptr;                            // likewise

  Sample Make() const;
};
const std::vector<Recipe>& Recipes();

// What the fuzzer starts from, by name: the classes, the recipes, documents too large for those, and a graphics cache.
std::map<WString, Sample> Seeds();
