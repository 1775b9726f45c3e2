/*
 * Defines the classes that parts are made of from one list of class and base pairs, which
 * ModelObjects.cpp reuses to register them.
 */
#pragma once

#include "host/framework/model/ModelObjects.h"

// What parts are made of: features, patterns, meshes, sets of bodies.
#define PART_OBJECTS(X)                 \
  X(RDxPart, RDxComponent)              \
  X(RDxFeature, RDxNode)                \
  X(RDxRectangularPattern, RDxFeature)  \
  X(RDxPolarPattern, RDxFeature)        \
  X(RDxMirrorPattern, RDxFeature)       \
  X(RDxSketchDrivenPattern, RDxFeature) \
  X(RDxClientFeature, RDxNode)          \
  X(RDxBrowserCollector, RDxNode)       \
  X(RDxBodySet, RDxNode)                \
  X(RDxMeshFolder, RDxNode)             \
  X(RDxMeshFeature, RDxNode)            \
  X(RDxMeshBody, RDxNode)               \
  X(RDxUCS, RDxNode)                    \
  X(RDxPointCloudHolder, RDxNode)       \
  X(EExCollector, RSeIDed)              \
  X(EExRef, RSeIDed)
// Only the four patterns derive from RDxFeature; RDxClientFeature and RDxMeshFeature are plain
// nodes, so a test for RDxFeature misses them.
PART_OBJECTS(MODEL_CLASS)
