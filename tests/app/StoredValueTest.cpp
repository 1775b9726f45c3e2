/*
 * Stores a plate with its holes in today's layout and in an older one with fewer members, and
 * loads both through a document. PlateModel carries the plate into the database; StoreAs then
 * replaces its stored form with what the codec of OldPlate writes.
 */
#include "app/drawing/StoredValue.h"

#include "app/model/Features.h"
#include "host/runtime/RSeRow.h"
#include "tests/support/Objects.h"
#include "tests/support/OldVersion.h"

#include <gtest/gtest.h>

namespace {

// As they were first, and as they are now.
struct OldHole {
  double radius;
  STORES(radius)
};
struct OldPlate {
  WString name;
  std::vector<OldHole> holes;
  STORES(name, holes)
};

struct Hole {
  double radius = 0;
  std::int32_t teeth = 7;
  STORES(radius, Since<2>(teeth))
  bool operator==(const Hole&) const = default;
};
struct Plate {
  double depth = 3;
  WString name = {};
  std::vector<Hole> holes = {};
  // The later member stands first here, so an old plate, which begins with its name, can only be
  // read if depth is passed over.
  STORES(Since<1>(depth), name, holes)
  bool operator==(const Plate&) const = default;
};

class PlateModel : public RSeIDed {
  RSE_CLASS(PlateModel)
 public:
  PlateModel() = default;
  explicit PlateModel(const RSeStream* stream) : RSeIDed(stream) {}
  Plate plate;
};

}  // namespace

template <>
struct RSeRow<PlateModel> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"PlateModel";
  static constexpr std::tuple fields{RSeField(&PlateModel::plate)};
};
RSE_REGISTER(PlateModel)

namespace {

TEST(StoredValue, LaterMembersKeepTheirDefaultInOlderDocuments) {
  Document document;
  auto* model = RSe::New<PlateModel>(document.Model());
  model->plate = {5, u"lid", {{1, 11}, {2, 12}}};
  const auto reloaded = [&] {
    Document loaded(document.Save());
    return ObjectsIn<PlateModel>(loaded.Database()).at(0)->plate;
  };
  EXPECT_EQ(reloaded(), model->plate);
  StoreAs<PlateModel>(document, 0, [](const PlateModel&, RSeStream& stream) {
    RSeCodec<OldPlate>::Save({u"lid", {{1}, {2}}}, stream);
  });
  // The stored radii 1 and 2 come back, while depth 3 and teeth 7 are the defaults of the members
  // that OldPlate and OldHole lack.
  EXPECT_EQ(reloaded(), (Plate{3, u"lid", {{1, 7}, {2, 7}}}));
}

}  // namespace
