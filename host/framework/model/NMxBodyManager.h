#pragma once

#include "host/framework/model/IFxDocument.h"

class TGxSceneNode;

inline constexpr UTxGUID c_bodyManagerGuid = UTxGUID::FromName(u"NMxBodyManager");

// Which feature made which bodies of a part, and which later feature used them up. The application enters it among the
// database's services. Of a document without one, or with an empty one, nobody can tell what is consumed.
class NMxBodyManager : public IFxNamedInterface<c_bodyManagerGuid> {
 public:
  bool IsEmptyBodyManager() const { return m_isEmpty; }
  void SetEmpty(bool isEmpty) { m_isEmpty = isEmpty; }

 private:
  bool m_isEmpty = true;
};

namespace NMxPartResultUtil {

// Null without. None is ever made here: a new one would be empty, which says no more.
inline NMxBodyManager* GetBodyManager(RSeDatabase* database, bool /*create*/) {
  return RSe::Service<NMxBodyManager>(database);
}

}  // namespace NMxPartResultUtil

// Reads the body managers of all documents. Without it no body is consumed.
class IFxBodyManagerUtil : public IFxNamedInterface<UTxGuidForIFxBodyManagerUtil> {
 public:
  virtual bool IsConsumed(RSeRef<TGxSceneNode> part, std::uint32_t bodyId) const = 0;
};
