#pragma once

class PMxBodyNode;
namespace mix {
struct FaceChanges;
}

// Renews what a change of one body touches in the node that shows it, alone or among others.
void RenewFaces(PMxBodyNode& node, const mix::FaceChanges& faces);
