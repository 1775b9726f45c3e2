#pragma once

#include "host/framework/FWxSceneDoc.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/nodes/TGxGroupNode.h"

#include <span>

class MIxPartition;

// A part document: the model in one segment, what shows it in another.
class Document {
 public:
  Document();                                               // an empty part
  explicit Document(std::span<const std::uint8_t> stored);  // throws UTxException for data that cannot be read

  // Of objects that were stored and are unknown here: they are missing, also from what is saved.
  const std::vector<WString>& SkippedClasses() const { return m_skippedClasses; }

  RSeBytes Save() { return m_database.Save(); }

  RSeDatabase& Database() { return m_database; }
  FWxSceneDoc& SceneDoc() { return m_sceneDoc; }
  RSeSegment* Graphics() const { return m_database.FindSegment(u"PmGraphicsSegment"); }
  RSeSegment* Model() const { return m_database.FindSegment(u"PmModelSegment"); }
  RSeRef<TGxGroupNode> SceneRoot() const { return m_sceneDoc.SceneRoot(); }
  RSeRef<MIxPartition> Partition() const;

 private:
  void OfferServices();  // to everything in the database

  RSeDatabase m_database;
  FWxSceneDoc m_sceneDoc{&m_database, IFxDocument::Part};
  std::vector<WString> m_skippedClasses;
};
