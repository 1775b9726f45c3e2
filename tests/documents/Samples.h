#pragma once

#include "host/runtime/RSeLayout.h"

#include <string>

class Assembly;
class Document;

// A sound document, and where its parts lie, for tests and the fuzzer to do damage to.
struct Sample {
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
  void (*assemble)(Assembly& assembly, Document& document) = nullptr;  // in its place, of the components in Trial.h

  Sample Make() const;
};
const std::vector<Recipe>& Recipes();
