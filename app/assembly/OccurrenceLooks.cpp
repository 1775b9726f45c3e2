/*
 * Registers the fields that the occurrence attributes store, and turns the ids they keep back into
 * a scene path of the assembly.
 */
#include "app/assembly/OccurrenceLooks.h"

#include "app/assembly/Assembly.h"
#include "app/model/Features.h"
#include "host/runtime/RSeRow.h"

RSE_REGISTER_FIELDS(OccurrenceVisibility, TGxSceneVisibilityAttr, RSeField(&Self::m_assembly), RSeField(&Self::m_ids))
RSE_REGISTER_FIELDS(OccurrenceColor, PMxPartDrawAttr, RSeField(&Self::m_assembly), RSeField(&Self::m_ids))
RSE_REGISTER_FIELDS(OccurrenceAnnotations, KWx3dCompAnnoNodeVisAttribute, RSeField(&Self::m_assembly),
                    RSeField(&Self::m_ids))

TGxScenePath FindOccurrence(AMxAssmNode& assembly, const RDxPassiveOccPath& ids) {
  // The path is accepted only if it runs along exactly these ids. For the ids 3, 7 a path that
  // ends at 3 counts as none.
  TGxScenePath path = assembly.GetInstanceScenePath(ids, false);
  return OccurrenceAlong(path) == ids.InstanceIds() ? path : TGxScenePath();
}
