/*
 * Lets a retained node ask for bodies by list number and entry, reading through to the view's own
 * vectors instead of copying them. Both lookups of a single body go through one bounds check, so
 * an entry out of range or a reference without a target gives null or the identity matrix.
 */
#pragma once

#include "drawingviews/view/DLxBodyDisplayList.h"
#include "host/framework/model/DrawingObjects.h"
#include "host/scene/retained/TGxSyncRetainedNodeContext.h"

#include <vector>

// Shows a retained node the two body lists of its view, which outlive it.
class KWTG_API DLxSyncRetainedNodeContext : public TGxSyncRetainedNodeContext {
 public:
  using BodyLists = std::vector<RSeRef<DLxBodyDisplayList>>;
  // Neither pointer may be null, because List dereferences them without a test.
  DLxSyncRetainedNodeContext(const BodyLists* faceList, const BodyLists* referenceList, EMode purpose)
      : m_faceList(faceList), m_referenceList(referenceList) {
    mode = purpose;
  }

  std::int32_t GetBodyCount(std::int32_t list) override { return static_cast<std::int32_t>(List(list).size()); }
  DLxBodySurrogate* GetBodySurrogate(std::int32_t list, std::int32_t entry) override {
    return Body(list, entry) ? Body(list, entry)->GetBodySurrogate() : nullptr;
  }
  OlGeMatrix3d GetBodyTransform(std::int32_t list, std::int32_t entry) override {
    return Body(list, entry) ? Body(list, entry)->BodyTransform() : OlGeMatrix3d::kIdentity;
  }
  TGxRepresentationExtraData* GetExtraData() override { return &m_extraData; }

 private:
  // Every number other than ModelBodies selects the reference list.
  const BodyLists& List(std::int32_t list) const { return list == ModelBodies ? *m_faceList : *m_referenceList; }
  // With three bodies, entries 0 to 2 are looked up, while -1 and 3 give null.
  DLxBodyDisplayList* Body(std::int32_t list, std::int32_t entry) {
    return entry >= 0 && entry < GetBodyCount(list) ? List(list)[static_cast<std::size_t>(entry)].GetTarget() : nullptr;
  }

  const BodyLists *m_faceList, *m_referenceList;
  TGxRepresentationExtraData m_extraData;
};
