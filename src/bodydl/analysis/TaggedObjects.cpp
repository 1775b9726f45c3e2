/*
 * Looks up model objects by an integer attribute and reports the current transaction's number,
 * which a caller can keep beside a result to see when it has aged.
 */
#include "bodydl/analysis/TaggedObjects.h"

#include "host/framework/model/ATxAttribManager.h"
#include "host/runtime/RSeTransactions.h"

namespace {

class ATxIntComparator : public ATxValueComparator {
 public:
  ATxIntComparator(const ATxAttribManager& manager, std::int32_t wanted) : m_manager(manager), m_wanted(wanted) {}

  std::int32_t Compare(ATxValue value, bool& result) override {
    // The type is tested first, so GetInteger is asked only of 32-bit integers. The answer leaves
    // through result, not the return value.
    result = m_manager.GetType(value) == ATxAttribManager::Integer32 && m_manager.GetInteger(value) == m_wanted;
    return 0;
  }

 private:
  const ATxAttribManager& m_manager;
  std::int32_t m_wanted;
};

}  // namespace

std::optional<std::vector<FBxObject*>> FindTagged(RSeDatabase* database, const ObjectTag& tag, std::int32_t number) {
  auto* host = RSe::Service<IFxAttribHost>(database);
  const ATxAttribManager* manager = host ? host->GetManager() : nullptr;
  if (!manager) return {};

  ATxIntComparator comparator(*manager, number);
  const ATxAttribFilter filter{
      .name = tag.attribute, .comparator = &comparator, .usesComparator = true, .usesName = true};
  ATxMatches matches;
  std::vector<FBxObject*> objects;
  // A negative code from either step gives no vector at all; success without objects gives an
  // empty one.
  if (manager->FindSets(tag.set, filter, matches) < 0 || manager->Resolve(matches, objects) < 0) return {};
  return objects;
}

std::uint32_t CurrentTransaction() {
  constexpr std::int32_t c_current = -3;
  return RSeTxnMgr::GetTxnId(c_current);
}
