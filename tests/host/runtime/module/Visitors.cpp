#include "tests/host/runtime/Shapes.h"

#include "host/runtime/RSeRow.h"

// What a module brings along and has to take with it again: a class, a migrator and a static interface.
class Visitor : public Shape {
  RSE_CLASS(Visitor)
 public:
  Visitor() = default;
  explicit Visitor(const RSeStream* stream) : Shape(stream) {}
};

template <>
struct RSeRow<Visitor> {
  using Parent = Shape;
  static constexpr UTxLiteralStr name = u"Visitor";
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(Visitor)

static GroupMigrator s_migrator(u"VisitorMigrator");

static const UTxGUID s_guid = UTxGUID::FromName(u"VisitorInterface");
static struct VisitorInterface : IFxStaticInterface, RSeStaticInterface {
  VisitorInterface() : RSeStaticInterface(s_guid) {}
  const UTxGUID& GetInterfaceGuid() const override { return s_guid; }
} s_interface;
