// Display lists that hold what is not theirs.
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "tests/support/BodyDL.h"

#include <gtest/gtest.h>

namespace {

TEST(Borrowing, APickMissesTheFaceThatItsOwnerHasDeleted) {
  ShownBody owner;
  owner.Prepare();
  TGxBodyDisplayList borrower;
  std::vector<TGxBodyDLEntity*> faces;
  AppendEntities(owner.builder.GetFaceList(), 0, faces);
  // The borrower gets pointers to the owner's face entities, so both lists refer to the same
  // objects.
  borrower.GetBuilder()->AddRemoteDLEntities(faces);
  const auto hits = [&] {
    TGxSelectionContextBase pick(&owner.view);
    // The ray runs down through the middle of the box, well away from its sides, and so crosses
    // two faces.
    pick.PickPoint({1.5, 1, 5});
    pick.PickDirection({0, 0, -1});
    TGxDisplayListSelector selector;
    borrower.Select(&pick, &selector);
    return selector.Hits().size();
  };
  ASSERT_EQ(hits(), 2u);  // top and bottom

  // Only the owner is told. The borrower still has the face in its list and must notice for itself
  // that there is nothing left to hit.
  owner.list.InvalidateEntity(faces[1]->GetEntity());
  EXPECT_EQ(hits(), 1u);
}

TEST(Borrowing, EdgesThatTheBorrowerIsGivenAgainKeepTheirLinesInTheirOwnList) {
  ShownBody owner;
  std::vector<TGxBodyDLEntity*> edges;
  AppendEntities(owner.builder.GetEdgeList(), 0, edges);
  TGxBodyDisplayList borrower;
  borrower.GetBuilder()->AddRemoteDLEntities(edges);
  // The borrower already refers to these edges, so adding them must not take the entities away
  // from the owner or replace what they hold.
  for (const MIxEDGE& edge : mix::get_all_edges(owner.body)) borrower.AddEdge(edge, nullptr, 0, true);
  EXPECT_TRUE(std::ranges::all_of(edges, &BodyEntity::IsFaceted));
}

TEST(Borrowing, ALineWithTheIdOfTheFaceListIsNoList) {
  ShownBody box;
  TGxDisplayList* top = box.builder.GetDisplayList();
  const std::uint32_t id = box.builder.GetFaceList()->GetId();
  auto* line = RSe::New<TGxDisplayListLine>(top, OlGePoint3d(), OlGePoint3d(1, 1, 1));
  // The line stands in front of the real face list and has its id, so a search by id alone would
  // come upon the line first.
  top->AddFront(line, id);

  // Setting the same list again makes the builder look up its parts anew.
  box.builder.SetDisplayList(top);
  ASSERT_TRUE(box.builder.GetFaceList());
  EXPECT_NE(static_cast<TGxDisplayListItem*>(box.builder.GetFaceList()), line);
}

}  // namespace
