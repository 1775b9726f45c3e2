#pragma once

#include "host/runtime/RSeMigration.h"

#include <vector>

class KWxClientFeatureNode;
class TGxSceneNode;

// The nodes of one segment whose graphics stand for meshes, mesh by mesh.
class TGxMeshSceneNodesMigratorContext : public RSeSegmentMigrationContextRSeRef {
 public:
  using RSeSegmentMigrationContextRSeRef::RSeSegmentMigrationContextRSeRef;

  struct Mesh {
    RSeRef<TGxSceneNode> head;  // may be empty
    std::vector<RSeRef<TGxSceneNode>> members;
  };
  std::vector<Mesh> meshes;
};

// Has the application make mesh objects of what old documents stored as client graphics.
class TGxMeshSceneObjectMigrator : public RSeSegmentMigrator {
 public:
  using RSeSegmentMigrator::RSeSegmentMigrator;

  // Lets the node wait, once for each of its clients that drew a mesh. False when it has none, or nowhere to wait.
  static bool Queue(KWxClientFeatureNode& node);

  void Migrate(RSeSegmentMigrationContext* context) override;
  RSeSegmentMigrationContext* AllocateContext(RSeSegment* segment) override;
};
