/*
 * Keeps one table of image sources, made on first use and never deleted.
 */
#include "host/framework/documents/FWxIBLMgr.h"

FWxIBLMgr* FWxIBLMgr::Get() {
  static auto* manager = new FWxIBLMgr;
  return manager;
}

const FWxIBLSource* FWxIBLMgr::GetIBLSource(std::int32_t id) const {
  const auto found = m_sources.find(id);
  return found == m_sources.end() ? nullptr : &found->second;
}
