#pragma once

class BodyEntity;
class TSxEDGE;

// How edges and vertices of a T-spline body show what they are.

bool MarkEdge(BodyEntity& entity, const TSxEDGE& edge);  // as border or crease; false when it is neither
void MarkSymmetry(BodyEntity& entity);
void MarkWeight(BodyEntity& entity, double weight);  // from 0 to 1
void Hide(BodyEntity& entity);
