#include "tests/host/runtime/Shapes.h"

#include "host/runtime/RSeRow.h"

// What a module brings along and has to take with it again: a class, a migrator and a static interface.
class Visitor : public Shape {
  RSE_CLASS(Visitor)
 public:
  Visitor() = default;
  explicit Visitor(const RSeStream* stream) : Shape(stream) {}
};

RSE_REGISTER_PLAIN(Visitor, Shape)

static GroupMigrator s_migrator(u"VisitorMigrator");

static const UTxGUID s_guid = UTxGUID::FromName(u"VisitorInterface");
static struct VisitorInterface : IFxStaticInterface, RSeStaticInterface {
  VisitorInterface() : RSeStaticInterface(s_guid) {}
  const UTxGUID& GetInterfaceGuid() const override { return s_guid; }
} s_interface;
