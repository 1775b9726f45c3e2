#pragma once

#include "app/assembly/Assembly.h"
#include "app/work/WorkFeatures.h"

// Each kind of feature has a class of attribute for each role. A feature's own node has the one that says how it looks.
// One further up switches off all features of that kind and role below it.

void Dress(TGxSceneNode& node, const WorkFeature& feature);  // the caller tells the scene

// Below a node: the root of a document, a component, an instance. Coordinate systems have no roles.
void SwitchOff(TGxSceneNode& above, WorkKind kind, WorkRole role, bool off = true);

// In one occurrence, at any depth. False when there is no such.
bool SwitchOff(const Assembly& assembly, const InstanceIds& occurrence, WorkKind kind, WorkRole role, bool off = true);
