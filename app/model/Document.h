#pragma once

#include "host/framework/documents/FWxSceneDoc.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/nodes/TGxGroupNode.h"

#include <span>

class MIxPartition;

// A part or assembly document: the model in one segment, what shows it in another.
class Document {
 public:
  // The scene of a part begins with an empty group; the root of an assembly's is for whoever fills it to make.
  Document() : Document(IFxDocument::Part) {}
  explicit Document(IFxDocument::EType type);
  // Throws UTxException for data that cannot be read.
  explicit Document(std::span<const std::uint8_t> stored, IFxDocument::EType type = IFxDocument::Part);

  // Of objects that were stored and are unknown here: they are missing, also from what is saved.
  const std::vector<WString>& SkippedClasses() const { return m_restored.skippedClasses; }
  // As it was loaded; see RSeRestoreResult.
  const std::vector<WString>& ReducedClasses() const { return m_restored.reducedClasses; }
  std::uint64_t Repeats() const { return m_restored.repeats; }

  RSeBytes Save(RSeLayout* layout = nullptr) { return m_database.Save(layout); }  // see there

  RSeDatabase& Database() { return m_database; }
  FWxSceneDoc& SceneDoc() { return m_sceneDoc; }
  RSeSegment* Graphics() const { return m_database.FindSegment(GraphicsName()); }
  RSeSegment* Model() const { return m_database.FindSegment(ModelName()); }
  RSeRef<TGxGroupNode> SceneRoot() const { return m_sceneDoc.SceneRoot(); }
  RSeRef<MIxPartition> Partition() const;

 private:
  WString GraphicsName() const { return m_sceneDoc.IsPartDocument() ? u"PmGraphicsSegment" : u"AmGraphicsSegment"; }
  WString ModelName() const { return m_sceneDoc.IsPartDocument() ? u"PmModelSegment" : u"AmModelSegment"; }
  void OfferServices();  // to everything in the database
  void MakeTextStyles();

  RSeDatabase m_database;
  FWxSceneDoc m_sceneDoc;
  RSeRestoreResult m_restored;
};
