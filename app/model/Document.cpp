/*
 * Sets up a document's database, either with new segments or from stored bytes. Both constructors
 * offer the services before any segment is made or restored, and make the text styles last, since
 * those need the model's partition.
 */
#include "app/model/Document.h"

#include "app/drafting/TextStyles.h"
#include "app/model/Leftovers.h"
#include "host/framework/services/IFxLevelsOfDetail.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/view/TGxToleranceList.h"

// Documents store triangles for bodies that fill a view.
static class : public IFxLevelsOfDetail {
  void GetTolerances(TGxToleranceList& tolerances) const override { tolerances.SetStandard(); }
} s_storedLevels;

void Document::OfferServices() {
  RSe::InterfaceSet(&m_database)->Add(UTxGuidForIFxLevelsOfDetail, &s_storedLevels);
  OfferTextStyles(m_database);
  LeaveOutLeftovers(m_database);
}

Document::Document(IFxDocument::EType type) : m_sceneDoc(&m_database, type) {
  OfferServices();
  RSeSegment* graphics = m_database.CreateSegment(GraphicsName());
  if (type == IFxDocument::Part) graphics->AddRoot(RSe::New<TGxGroupNode>(graphics));
  RSeSegment* model = m_database.CreateSegment(ModelName());
  model->AddRoot(RSe::New<MIxPartition>(model));
  MakeTextStyles();
}

Document::Document(std::span<const std::uint8_t> stored, IFxDocument::EType type) : m_sceneDoc(&m_database, type) {
  OfferServices();
  m_restored = m_database.Restore(stored);
  // Must precede MakeTextStyles, which uses the partition without a check. The segment names
  // follow the document's type, so a part's data opened as an assembly is refused too.
  if (!Graphics() || !Model() || !SceneRoot().HasTarget() || !Partition().HasTarget()) UTX_THROW_BAD_DATA();
  MakeTextStyles();
}

// Or the first view that asks for them would.
void Document::MakeTextStyles() { TextStylesOf(*Partition().GetTarget()); }

// The partition is the first root that the constructor adds to the model segment.
RSeRef<MIxPartition> Document::Partition() const { return RSeRef<MIxPartition>(Model()->Root(1)); }
