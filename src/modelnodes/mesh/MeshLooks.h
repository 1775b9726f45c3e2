#pragma once

#include "modelnodes/body/PMxBodyNodeUtil.h"

class TGxSceneContext;

// What a draw target is to save around a mesh, in its second mask.
inline constexpr std::uint32_t c_meshState = 0x4000;

// The colours of meshes, by the part that they belong to and the role of that part, which may be null. The two kinds
// differ in inactive components.
FaceMatAndEdgeCol ColorsOfMeshBody(const PMxPartDrawAttr& look, const PMxPartRoleAttr* role);
FaceMatAndEdgeCol ColorsOfClientMesh(const PMxPartDrawAttr& look, const PMxPartRoleAttr* role);

// The section that cuts a mesh where the context stands; null when none does. Some cut even those that do not allow it.
TGxSceneSliceCapAttr* SectionOfMesh(const TGxSceneContext& context, bool allowsSlicing);
