#pragma once

#include "host/geometry/OlGePoint3d.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeMigration.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/SmartPtr.h"

#include <list>
#include <map>
#include <vector>

// A small family of stored classes that uses each kind of member once.

// A value inside other objects.
class Size {
  RSE_VALUE_CLASS(Size)
 public:
  double width = 1;
  double height = 1;  // since version 1
};

// Counted, shared by shapes.
class Paint : public RSeCountedObj {
  RSE_CLASS(Paint)
 public:
  Paint() { ++s_alive; }
  explicit Paint(const RSeStream*) : Paint() {}
  ~Paint() override { --s_alive; }

  std::uint32_t rgb = 0;
  SmartPtr<Paint> undercoat;
  static inline std::int32_t s_alive = 0;
};

// Owned by one shape.
class Label : public RSeIDed {
  RSE_CLASS(Label)
 public:
  Label() { ++s_alive; }
  explicit Label(const RSeStream*) : Label() {}
  ~Label() override { --s_alive; }

  WString text;
  static inline std::int32_t s_alive = 0;
};

class Shape : public RSeIDed {
  RSE_CLASS(Shape)
 public:
  Shape() { ++s_alive; }
  explicit Shape(const RSeStream*) : Shape() {}
  ~Shape() override { --s_alive; }

  std::int32_t number = 0;
  std::vector<OlGePoint3d> points;
  Size size;
  RSeRef<Shape> neighbour;
  std::list<RSeRef<Shape>> friends;
  std::map<RSeRef<Shape>, std::int32_t> distances;
  RSeOwned<Label> label;
  SmartPtr<Paint> paint;
  std::int32_t postRestored = 0;  // the order in which it was
  static inline std::int32_t s_alive = 0;
  static inline std::int32_t s_postRestored = 0;
  static inline UTxResult s_postRestore;

 private:
  UTxResult PostRestore(RSeMetaContext& context);
};

// Written by hand: pointers that own, and a raw one that only looks. Version 0 held one count less.
class Group : public Shape {
  RSE_CLASS(Group)
 public:
  Group() = default;
  explicit Group(const RSeStream* stream) : Shape(stream) {}

  std::vector<RSeOwned<Shape>> members;
  Shape* first = nullptr;
  std::int32_t capacity = 7;

 private:
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  void LoadMigrate(RSeStream& stream);
  void FixPtrs(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(Group* target, RSeCloneCommander* commander);
  void SeedPtrs(RSeAddrMap& map, unsigned long);
};

// Ends its title itself; who ends the notes is another matter.
class Frame : public RSeIDed {
  RSE_CLASS(Frame)
 public:
  Frame() = default;
  explicit Frame(const RSeStream* stream) : RSeIDed(stream) {}

  RSeOwningRef<Label> title;
  std::vector<RSeRef<Label>> notes;
};

// Gives each group of an older version one more place.
class GroupMigrator : public RSeSegmentMigrator {
 public:
  using RSeSegmentMigrator::RSeSegmentMigrator;
  void Migrate(RSeSegmentMigrationContext* context) override;
  static inline std::int32_t s_runs = 0;
};
