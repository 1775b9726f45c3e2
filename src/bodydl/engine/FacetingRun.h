#pragma once

#include "framework/core/Export.h"
#include "host/utility/UTxResultMessageParent.h"

#include <cstdint>

// What the modeller says while bodies are tessellated: at the end it is dropped, or told once.
class KWTG_API FacetingMessages {
 public:
  FacetingMessages() = default;
  ~FacetingMessages();
  FacetingMessages(const FacetingMessages&) = delete;
  FacetingMessages& operator=(const FacetingMessages&) = delete;

 private:
  UTxResultMessageParent m_messages;
};

// While it lives, a faceter of solid or T-spline bodies fills one level.
template <class Faceter>
class FacetingRun {
 public:
  FacetingRun(Faceter& faceter, std::int32_t level) : m_faceter(faceter) {
    m_faceter.SetLevel(level);
    m_faceter.BeginFaceting();
  }
  ~FacetingRun() { m_faceter.EndFaceting(); }
  FacetingRun(const FacetingRun&) = delete;
  FacetingRun& operator=(const FacetingRun&) = delete;

 private:
  FacetingMessages m_messages;
  Faceter& m_faceter;
};
