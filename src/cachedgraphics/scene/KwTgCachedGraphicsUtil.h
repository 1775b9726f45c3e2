#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeAllocator.h"
#include "host/runtime/RSeRef.h"

#include <cstdint>
#include <vector>

class AMxCachedGraphicsInstanceNode;
class AMxCachedGraphicsRootComponentNode;
class AMxTransientInstanceNode;
class FWxPartAssemblyFileOptions;
class FWxSceneDoc;
class KWxCachedGraphicsComponentNode;
class KWxCachedGraphicsSceneBuilder;
class PMxBodyNode;
class PMxCachedGraphicsPartNode;
class SCxCachedGraphicsSketchNode;
class SCxCachedGraphicsSketchRigidInstanceNode;
class TGxCachedGraphicsSceneNode;
class TGxCachedGraphicsSketchDisplayListNode;
class TGxGroupNode;
class TGxSceneNode;
class TGxScenePath;
class UFRxInstance;
class UFRxLWNotificationManager;
class UFRxPassiveOccPath;
class UFRxRep;

// The application's way to the cached scene that hangs below the scene root of a document:
//
//   scene root > cached root instance > root component > instance > part or assembly > ...
//
// Whatever is missing on that way makes the answer false, null or empty.
namespace KwTgCachedGraphicsUtil {

// --- Loading ---------------------------------------------------------------------------------------------------------

// Hands the document's notification records to the manager, placed below `path`.
KWTG_API bool LoadCacheGraphicsUFR(FWxSceneDoc* document, const UFRxPassiveOccPath& path,
                                   UFRxLWNotificationManager* manager);
KWTG_API void LoadCacheGraphicsMetaData(KWxCachedGraphicsSceneBuilder* builder, FWxSceneDoc* document);

// A preview shows `cached` from its cache alone while it is placed in another document. The instance is the caller's,
// also when the load fails.
KWTG_API bool IsCachedGraphicsAvailableForPreview(FWxSceneDoc* document, FWxSceneDoc* cached,
                                                  const FWxPartAssemblyFileOptions* options);
KWTG_API bool LoadCachedGraphicsForPreview(RSeRef<TGxGroupNode> sceneRoot, FWxSceneDoc* cached,
                                           RSeRef<AMxTransientInstanceNode>& instance);
KWTG_API bool ClearPreviewNodesIfNecessary(RSeRef<TGxGroupNode> sceneRoot);

// --- Finding the scene; a document must be in its light-weight state -------------------------------------------------

KWTG_API RSeRef<AMxCachedGraphicsInstanceNode> GetCachedGraphicsSceneRoot(RSeRef<TGxGroupNode> sceneRoot);
KWTG_API RSeRef<AMxCachedGraphicsInstanceNode> GetCachedGraphicsSceneRoot(FWxSceneDoc* document);
KWTG_API bool HasCachedGraphicsSceneRoot(RSeRef<TGxGroupNode> sceneRoot);
KWTG_API bool HasCachedGraphicsSceneRoot(FWxSceneDoc* document);
KWTG_API RSeRef<AMxCachedGraphicsRootComponentNode> GetCachedGraphicsRootComponentNode(FWxSceneDoc* document);
KWTG_API KWxCachedGraphicsSceneBuilder* GetSceneBuilder(RSeRef<TGxGroupNode> sceneRoot);

// --- Finding an occurrence -------------------------------------------------------------------------------------------

// The empty path is the root's.
KWTG_API RSeRef<AMxCachedGraphicsInstanceNode> GetCachedGraphicsInstanceNode(RSeRef<TGxGroupNode> sceneRoot,
                                                                             const UFRxPassiveOccPath& path);
KWTG_API RSeRef<KWxCachedGraphicsComponentNode> GetCachedGraphicsComponentNode(FWxSceneDoc* document,
                                                                               const UFRxPassiveOccPath& path);
KWTG_API RSeRef<TGxCachedGraphicsSceneNode> GetCachedGraphicsBodyNode(RSeRef<TGxGroupNode> sceneRoot,
                                                                      const UFRxPassiveOccPath& path,
                                                                      std::uint32_t bodyId);
// Appends the nodes down to the occurrence's component. True when `scenePath` is then long enough to reach it.
KWTG_API bool GetCachedGraphicsScenePath(RSeRef<TGxGroupNode> sceneRoot, const UFRxPassiveOccPath& path,
                                         TGxScenePath& scenePath, bool includeSceneRoot);

// Of the live scene of the instance's document, which is loaded. The second appends, and tells whether there are any.
KWTG_API RSeRef<TGxSceneNode> GetRootSceneNode(UFRxInstance* instance);
KWTG_API bool GetLeafBodyNodes(UFRxInstance* instance,
                               std::vector<RSeRef<PMxBodyNode>, RSeAllocator<RSeRef<PMxBodyNode>>>& bodies);

// --- Sketches --------------------------------------------------------------------------------------------------------

// Append the sketches and rigid sets down to the rigid set with that id; nothing when there is none.
KWTG_API bool FindSketchRigidInstanceNode(std::uint32_t id, RSeRef<PMxCachedGraphicsPartNode> part, TGxScenePath& path);
KWTG_API bool FindSketchRigidInstanceNode(std::uint32_t id, RSeRef<SCxCachedGraphicsSketchNode> sketch,
                                          TGxScenePath& path);
KWTG_API bool FindSketchRigidInstanceNode(std::uint32_t id, RSeRef<SCxCachedGraphicsSketchRigidInstanceNode> rigidSet,
                                          TGxScenePath& path);

// The first rigid set of a part that places no sketch goes, with all those that lead to it. False when there is none.
KWTG_API bool DeleteOrphanedSketchInstanceNodes(RSeRef<KWxCachedGraphicsComponentNode> component);

// Appends those of a sketch and of all that it places, and tells whether there are any.
bool CollectSketchDisplayListNodes(RSeRef<TGxSceneNode> node,
                                   std::vector<RSeRef<TGxCachedGraphicsSketchDisplayListNode>>& leaves);

// --- Keeping up to date ----------------------------------------------------------------------------------------------

KWTG_API void UpdateCachedGraphicsScene(RSeRef<TGxGroupNode> sceneRoot);  // if it is dirty
KWTG_API bool ReactCacheGraphicsUFR(UFRxRep* rep);  // has the model tell the instances what has changed

}  // namespace KwTgCachedGraphicsUtil
