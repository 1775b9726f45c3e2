#pragma once

#include "host/framework/model/IFxDocument.h"

#include <vector>

class FWxSceneDoc;
class RDxPassiveOccPath;
class TGxCachedGraphicsSceneBuilder;
class TGxEditTargetAttr;
class TGxScenePath;
class UFRxComponent;
class UFRxPassiveOccPath;

// What the application knows about assemblies, for the whole process. Any of these may be missing.

// The host has one of its own, which knows no live paths; the application may put another in its place.
class IFxAssemblyUtil : public IFxNamedInterface<UTxGuidForIFxAssemblyUtil, IFxStaticInterface> {
 public:
  // Hands the metadata of the document's cache, if it has one, to the builder's ApplyCacheGraphicsMetaData.
  virtual void DeliverMetaData(FWxSceneDoc* document, TGxCachedGraphicsSceneBuilder* builder) const;

  // Where the live nodes of an occurrence stand that is shown by cached ones. False: there are none.
  virtual bool GetLivePath(const TGxScenePath& cached, TGxScenePath& live) const = 0;
};

// The occurrence that is being edited, below the root and by its live nodes; empty without one. Null will do.
TGxScenePath EditedOccurrence(TGxEditTargetAttr* target);

// The path from the root of its document on, if it has one: a window may show that in a group of its own, outside.
TGxScenePath PathInDocument(const TGxScenePath& path);

// Lays the colours and visibilities of an assembly's design view over its cached occurrences.
class IFxAssemblyDesignViewUtil : public IFxNamedInterface<UTxGuidForIFxAssemblyDesignViewUtil, IFxStaticInterface> {
 public:
  virtual void LoadAndDefer(FWxSceneDoc* root, UFRxComponent* placed, const RDxPassiveOccPath& occurrence) = 0;
  virtual void Reapply(FWxSceneDoc* root, const std::vector<UFRxPassiveOccPath>& occurrences) = 0;
  virtual void ReapplyBodyModifiers(FWxSceneDoc* root, const RDxPassiveOccPath& occurrence,
                                    RSeRef<RSeIDed> designView) = 0;
};

class IFxAssemblyPathUtil : public IFxNamedInterface<UTxGuidForIFxAssemblyPathUtil, IFxStaticInterface> {
 public:
  // The ids of the sketches and rigid sets at the end of a path, by turns.
  virtual bool GetSketchPath(const TGxScenePath& path, UFRxPassiveOccPath& ids) = 0;
};

class IFxNGxCmdUtil : public IFxNamedInterface<UTxGuidForIFxNGxCmdUtil, IFxStaticInterface> {
 public:
  virtual bool IsBusy(FWxSceneDoc* document) = 0;  // a command is at work there: its cached nodes wait
};
