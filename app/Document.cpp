/*
 * Sets up a database with one segment for graphics and one for the model, either made new with a
 * root in each or restored from bytes.
 */
#include "app/Document.h"

#include "host/modeler/MIxPartition.h"
#include "host/runtime/RSeNew.h"

Document::Document() {
  RSeSegment* graphics = m_database.CreateSegment(u"PmGraphicsSegment");
  graphics->AddRoot(RSe::New<TGxGroupNode>(graphics));
  RSeSegment* model = m_database.CreateSegment(u"PmModelSegment");
  model->AddRoot(RSe::New<MIxPartition>(model));
}

Document::Document(std::span<const std::uint8_t> stored) {
  m_database.Restore(stored);
  // The segments are tested first because Partition goes through Model to reach its root.
  if (!Graphics() || !Model() || !SceneRoot().HasTarget() || !Partition().HasTarget()) UTX_THROW_BAD_DATA();
}

RSeRef<MIxPartition> Document::Partition() const { return RSeRef<MIxPartition>(Model()->Root(1)); }
