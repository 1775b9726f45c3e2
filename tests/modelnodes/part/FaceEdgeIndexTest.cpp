/*
 * Follows an index from faces to their edges through its life: it is filled, looked up, made
 * passive, checked after a face is deleted, and cleared.
 */
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "modelnodes/part/FaceEdgeIndex.h"

#include <gtest/gtest.h>

namespace {

TEST(FaceEdgeIndex, ListsTheEdgesOfEachFaceNewestFirst) {
  MIxPartition partition;
  FaceEdgeIndex index;
  std::vector<MIxFACE> faces;  // more than are looked through one by one
  for (int i = 0; i < 5; ++i)
    for (const MIxFACE& face : mix::get_all_faces(mix::make_box(&partition, {1, 1, 1}))) faces.push_back(face);
  for (const MIxFACE& face : faces)
    for (const MIxEDGE& edge : mix::get_all_edges(face)) index.Add(face, edge);
  for (const MIxFACE& face : faces) {
    std::vector<MIxEDGE> edges = mix::get_all_edges(face);
    std::ranges::reverse(edges);
    EXPECT_EQ(index.EdgesOf(face), edges);
  }
  // A null face finds nothing and is no error.
  EXPECT_TRUE(index.EdgesOf(MIxFACE()).empty());
  EXPECT_TRUE(index.HasValidEntities());

  index.Passivate();
  // An edge counts once for each face it borders, so 30 faces with four edges each give 120 pairs.
  EXPECT_EQ(index.Passive().All().size(), faces.size() * 4);
  mix::delete_entity(faces.front());
  EXPECT_FALSE(index.HasValidEntities());
  index.Clear();
  EXPECT_TRUE(index.EdgesOf(faces.back()).empty());
  // Clearing drops the live entries only; the passive pairs stay.
  EXPECT_EQ(index.Passive().All().size(), faces.size() * 4);
}

}  // namespace
