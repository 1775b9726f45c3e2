#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <map>
#include <vector>

class TGxSceneNode;

// How much the documents that were read from files show, with all that they place. Each file has a budget of its own
// (RSeLinks.h), but twelve small ones that each place the next ten times would show a million million occurrences.
// What the user adds afterwards is not counted.
class ShownSizes {
 public:
  static constexpr std::uint64_t c_mostNodes = 1 << 24;  // a million occurrences of sixteen

  // Of a document that has just been read, and shows no other yet. For `repeats` see RSeRestoreResult.
  void Measure(const WString& name, const TGxSceneNode& component, std::uint64_t repeats);

  // The assembly is about to show that document in its instances. False, with nothing changed, when it or one above it
  // would then have too many nodes, or more levels than walks can go down.
  bool Admit(const WString& placed, const WString& assembly);

 private:
  struct Extent {
    std::uint64_t count = 0;  // of nodes, or of the ways to some
    std::uint32_t levels = 0;
  };
  struct Measured {
    Extent size;
    std::map<WString, Extent> waiting;                // the ways to its instances, by the documents not yet admitted
    std::vector<std::pair<Measured*, Extent>> users;  // and those to this one, by the assemblies that show it
  };
  using Ways = std::map<Measured*, Extent>;

  static void Count(const TGxSceneNode& node, std::uint32_t level, Measured& into);
  static Ways WaysDownTo(Measured& assembly, const Extent& inIt);

  std::map<WString, Measured> m_documents;
};
