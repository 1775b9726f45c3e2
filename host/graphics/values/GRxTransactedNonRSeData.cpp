/*
 * Ties a pointer and its bulletins' holders to each other: a holder enters itself in the pointer's
 * list, and whichever of the two goes first clears the other's reference to it.
 */
#include "host/graphics/values/GRxTransactedNonRSeData.h"

GRxNonRSeDataHolderBase::GRxNonRSeDataHolderBase(GRxTransactedNonRSeDataPtrBase* pointer) : m_pointer(pointer) {
  if (m_pointer) m_pointer->m_holders.push_back(this);
}

GRxNonRSeDataHolderBase::~GRxNonRSeDataHolderBase() {
  if (m_pointer) std::erase(m_pointer->m_holders, this);
}

GRxTransactedNonRSeDataPtrBase::~GRxTransactedNonRSeDataPtrBase() {
  m_data.reset();  // may still look for its bulletin
  for (GRxNonRSeDataHolderBase* holder : m_holders) holder->m_pointer = nullptr;
}

void GRxTransactedNonRSeDataPtrBase::Validate() {
  if (m_data) m_data->Attach(this);
}
