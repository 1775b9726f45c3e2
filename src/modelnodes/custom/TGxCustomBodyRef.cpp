/*
 * Ties the life of a modeller body to a use count. The constructor wraps the body and lists the
 * wrapper in its segment's container if it has a node id; DecRef undoes this in turn. The count
 * starts at 0, so whoever holds the object must call IncRef first.
 */
#include "modelnodes/custom/TGxCustomBodyRef.h"

#include "framework/core/Registry.h"
#include "host/framework/services/IFxXLayerUtil.h"
#include "host/modeler/bodies/RSeSolidEntityWrapper.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeSegment.h"

RSE_REGISTER_FIELDS(TGxCustomBodyRef, RSeIDed, RSeField(&Self::m_useCount).NotCloned(), RSeField(&Self::m_wrapper))

// Only wrappers that belong to a node id are listed. Null where there is no such list.
static RSeSolidEntityContainer* ContainerOf(const RSeSolidEntityWrapper& wrapper) {
  const RSeSegment* segment = RSe::SegmentOf(&wrapper);
  return segment && wrapper.GetNodeId() ? RSe::Cast<RSeSolidEntityContainer>(segment->GetContainerObject()) : nullptr;
}

TGxCustomBodyRef::TGxCustomBodyRef(MIxBODY body, std::uint32_t nodeId) {
  // The wrapper is placed in the segment of the body, but with the storage of this object.
  RSe::Owner place(mix::GetEntityRSeSegment(body));
  place.storage = RSe::Owner(this).storage;
  auto* wrapper = RSe::New<RSeSolidEntityWrapper>(place, body, nodeId, 1, 0);
  m_wrapper = wrapper;
  if (RSeSolidEntityContainer* container = ContainerOf(*wrapper)) container->AddWrapper(wrapper);
}

MIxBODY TGxCustomBodyRef::GetBody() const { return m_wrapper.HasTarget() ? m_wrapper->GetEntity() : MIxENTITY(); }
std::uint32_t TGxCustomBodyRef::GetNodeId() const { return m_wrapper.HasTarget() ? m_wrapper->GetNodeId() : 0; }

void TGxCustomBodyRef::DecRef() {
  // From 2 it drops to 1 and returns; from 1 it goes on to delete. A count of 0 is not lowered, so
  // it cannot wrap round, and deletes too.
  if (m_useCount > 0 && --m_useCount > 0) return;
  if (RSeSolidEntityWrapper* wrapper = m_wrapper.GetTarget()) {
    // The wrapper goes last: its node id finds the container, and it names the entity to delete.
    if (RSeSolidEntityContainer* container = ContainerOf(*wrapper)) container->RemoveWrapper(wrapper);
    if (auto* layer = RSe::StaticService<IFxXLayerUtil>()) layer->OnDelete(wrapper);
    mix::delete_entity(wrapper->GetEntity());
    delete wrapper;
  }
  delete this;
}
