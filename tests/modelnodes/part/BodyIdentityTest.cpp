/*
 * Checks that bodies, faces and edges can be named by stored ids while the modeller's body is not
 * loaded, and that these names turn into real entities later. A part is saved and loaded to get a
 * passive node, whose identities are taken first and looked at again after activation. The other
 * test asks an active node for stored ids, before and after a save and a change.
 */
#include "framework/core/Children.h"
#include "host/modeler/bodies/mix.h"
#include "tests/support/PartFixture.h"

#include <gtest/gtest.h>

namespace {

TEST(BodyIdentity, TurnsActiveWithTheNode) {
  ShownPart saved;
  const MIxDualCurrency face(mix::get_all_faces(saved.box.GetModelerBody()).front(), 0);
  Document document(saved.part.Save());
  PMxBodyNode& node = *FindChild<PMxBodyNode>(Part(document).Node()).GetTarget();

  MIxSynchronizedDualCurrency body = node.Currency();
  EXPECT_FALSE(body.IsActive());
  EXPECT_EQ(body.GetId(), node.GetPassivatedBodyId());
  EXPECT_EQ(body.GetIdVersion(), -1);
  std::vector<MIxSynchronizedDualCurrency> edges;
  // The face is given by its id alone, with 0 in place of the entity, since the loaded node has no
  // entities yet.
  node.GetEdgeList({0, face.GetId()}, edges);
  ASSERT_EQ(edges.size(), 4u);
  EXPECT_FALSE(edges.front().IsActive());

  // The identities taken above are not asked for again. Activating the node has to make those same
  // objects active.
  node.Activate();
  EXPECT_EQ(body.GetEntity(), node.GetModelerBody());
  EXPECT_EQ(body.BodyNode(), &node);
  for (MIxSynchronizedDualCurrency& edge : edges) EXPECT_TRUE(mix::is_EDGE(edge.GetEntity()));
}

TEST(BodyIdentity, EdgesCanBeAskedForByTheirStoredIds) {
  ShownPart shown;
  const MIxFACE face = mix::get_all_faces(shown.box.GetModelerBody()).front();
  const auto edgesOf = [&] {
    std::vector<MIxDualCurrency> edges;
    shown.box.GetPassivatedEdgeList({face, 0}, edges);
    for (const MIxDualCurrency& edge : edges) EXPECT_FALSE(edge.IsActive());
    return edges.size();
  };
  EXPECT_EQ(edgesOf(), 4u);
  shown.part.Save();  // notes the ids of all
  EXPECT_EQ(edgesOf(), 4u);
  shown.part.SetHole(shown.box, 0.3);  // of which some are gone now
  // The count comes from the modeller, as it depends on whether the hole goes through this face.
  // Ids of edges that are gone must not be returned.
  EXPECT_EQ(edgesOf(), mix::get_all_edges(face).size());
}

}  // namespace
