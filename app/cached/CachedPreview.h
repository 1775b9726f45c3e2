#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/WString.h"

class AMxTransientInstanceNode;
class CachedAssembly;

// An assembly that is about to be placed in another, and follows the pointer while this object lives. It is drawn from
// its cache alone: no document is read, not even its own. Sketches and work geometry are left out.
class CachedPreview {
 public:
  CachedPreview(CachedAssembly& into, const WString& name, const OlGeMatrix3d& place = {});
  ~CachedPreview();
  CachedPreview(const CachedPreview&) = delete;
  CachedPreview& operator=(const CachedPreview&) = delete;

  bool IsShown() const { return m_node.HasTarget(); }  // false unless both assemblies have a cache
  void MoveTo(const OlGeMatrix3d& place);

 private:
  void Close();

  CachedAssembly& m_into;
  RSeRef<AMxTransientInstanceNode> m_node;
};
