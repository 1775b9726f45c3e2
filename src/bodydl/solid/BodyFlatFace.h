#pragma once

#include <cstdint>

class TGxDisplayListEnhancedMesh;
class TGxDisplayListMesh;

// Makes a flat face finer, which only its border needs: that is subdivided and filled anew. Cutting up the triangles
// that are there would fold them over where the border bulges into the face, as round a hole. False, and nothing
// changes, for a mesh that does not tell its border.
bool SubdivideFlatFace(const TGxDisplayListEnhancedMesh& source, std::int32_t n, TGxDisplayListMesh& finer);
