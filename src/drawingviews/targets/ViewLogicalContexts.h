#pragma once

#include "framework/core/Export.h"
#include "host/graphics/targets/GRxLogicalContext.h"

#include <cstdint>
#include <utility>
#include <vector>

// What a drawing view tells the receiver of its drawing calls.

// One that is no more than its name and its kind.
class KWTG_API NamedLogicalContext : public GRxLogicalContext {
 public:
  NamedLogicalContext(const char16_t* name, EKind kind) : m_name(name), m_kind(kind) {}

  WString GetName() override { return m_name; }
  std::int32_t GetKind() override { return m_kind; }

 private:
  const char16_t* m_name;
  EKind m_kind;
};

class KWTG_API TGxPreciseViewLogicContext : public NamedLogicalContext {
 public:
  TGxPreciseViewLogicContext() : NamedLogicalContext(u"<TGxPreciseView>", PreciseView) {}
};

class KWTG_API TGxRasterViewLogicContext : public NamedLogicalContext {
 public:
  TGxRasterViewLogicContext() : NamedLogicalContext(u"<TGxRasterView>", RasterView) {}
};

// Names the items of the view's display list that are to be realized later, one by one.
class KWTG_API DLxDeferRealizedLogicContext : public NamedLogicalContext {
 public:
  explicit DLxDeferRealizedLogicContext(std::vector<std::uint32_t> ids = {})
      : NamedLogicalContext(u"<IncrementalRealization>", DeferredItems), m_ids(std::move(ids)) {}

  IUnknown* GetInterface() override { return reinterpret_cast<IUnknown*>(&m_ids); }

 private:
  std::vector<std::uint32_t> m_ids;
};
