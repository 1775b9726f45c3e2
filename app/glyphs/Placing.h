#pragma once

#include "app/assembly/Assembly.h"

class AMxTransientInstanceNode;

// A component on the cursor. While this lives it shows in the assembly, half transparent; it is neither picked nor
// stored, and the model knows nothing of it until it is dropped.
class Placing {
 public:
  Placing(const Assembly& assembly, const WString& document, const OlGeMatrix3d& place = {});
  ~Placing();
  Placing(const Placing&) = delete;
  Placing& operator=(const Placing&) = delete;

  bool IsPossible() const;  // otherwise the workspace has a message, and the rest does nothing
  void MoveTo(const OlGeMatrix3d& place);
  std::uint32_t Drop();  // a loose instance where it stands; as often as the user likes

 private:
  RSeRef<AMxAssmNode> m_root;
  WString m_document;
  RSeRef<AMxTransientInstanceNode> m_preview;
};
