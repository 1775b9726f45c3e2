/*
 * Creates, changes and erases the entities of planar and 3D sketches, and tells observers about
 * it. An entity is one object that joins a host model class with this application's data, and it
 * is linked both ways: its list on names what it is built on, its list users what is built on it.
 * New entities pass through Add, which makes these links, and changed fields through Set, which
 * keeps the old value for undo. Both end in Announce, as does Erase, which follows users to find
 * what must go along.
 */
#include "app/sketch/Sketch.h"

#include "host/runtime/RSeRow.h"
#include "host/runtime/RSeTransactions.h"
#include "host/utility/FirstFailure.h"

#include <algorithm>
#include <tuple>
#include <unordered_set>

// --- What is stored --------------------------------------------------------------------------------------------------

// A model object of a class that the scene nodes know, with what this application knows of it.
template <class Model, class Data>
class Stored : public Model, public Data {
 public:
  using RSeClass = Stored;

  explicit Stored(Data data) : Data(std::move(data)) {}
  // An object made from a stream starts with the defaults of Data; the field table in its RSeRow
  // names what is stored of it.
  explicit Stored(const RSeStream* stream) : Model(stream) {}

  RSeMetaType* GetMeta() const override { return RSeMeta<Stored>::Get(); }
};

// Puts the three links that all entities share before the fields of their own, so that no table
// below can leave them out.
template <class... Own>
static constexpr auto EntityFields(Own... own) {
  return std::tuple{RSeField(&SketchEntity::sketch), RSeField(&SketchEntity::on), RSeField(&SketchEntity::users),
                    own...};
}

static constexpr auto c_SketchPoint = EntityFields(RSeField(&SketchPoint::at), RSeField(&SketchPoint::isFree));
// The one radius is that of a circle or the minor radius of an ellipse. A kind added after Spline
// needs a new bound here.
static constexpr auto c_SketchCurve = EntityFields(
    RSeField(&SketchCurve::kind).Within(SketchCurve::Line, SketchCurve::Spline), RSeField(&SketchCurve::radius),
    RSeField(&SketchCurve::normal), RSeField(&SketchCurve::isConstruction));
static constexpr auto c_SketchConstraint =
    EntityFields(RSeField(&SketchConstraint::kind).Within(SketchConstraint::Coincident, SketchConstraint::Equal));
// Place and direction are missing here because they are fields of the state object, which is
// registered further down.
static constexpr auto c_SketchDimension =
    EntityFields(RSeField(&SketchDimension::state), RSeField(&SketchDimension::feature));
static constexpr auto c_SketchText =
    EntityFields(RSeField(&SketchText::text), RSeField(&SketchText::at), RSeField(&SketchText::height));
static constexpr auto c_SketchPicture =
    EntityFields(RSeField(&SketchPicture::file), RSeField(&SketchPicture::embedded), RSeField(&SketchPicture::place),
                 RSeField(&SketchPicture::width), RSeField(&SketchPicture::height));
static constexpr auto c_SketchBlock =
    EntityFields(RSeField(&SketchBlock::definition).Followed(), RSeField(&SketchBlock::place));

// Makes the joined type and registers it under a name pasted from both parts: SketchPoint with
// RDxPoint2 becomes SketchPointRDxPoint2. The field table is chosen by Data alone, so one table
// serves the same data with several models. Renaming either class also changes the registered
// name.
#define ENTITY(Data, Model)                                 \
  using Data##Model = Stored<Model, Data>;                  \
  template <>                                               \
  struct RSeRow<Data##Model> {                              \
    using Parent = Model;                                   \
    static constexpr UTxLiteralStr name = u"" #Data #Model; \
    static constexpr auto fields = c_##Data;                \
  };                                                        \
  RSE_REGISTER_VALUE(Data##Model)

// Together with the planar dimensions below, these are the pairs that Add is called with; a new
// pair there needs a line here. In space one curve model serves splines too, while planar splines
// have their own.
ENTITY(SketchPoint, RDxPoint2)
ENTITY(SketchPoint, RDxPoint3)
ENTITY(SketchCurve, RDxCurve2)
ENTITY(SketchCurve, RDxSpline2)
ENTITY(SketchCurve, RDxCurve3)
ENTITY(SketchConstraint, RDxConstraint2)
ENTITY(SketchConstraint, RDxConstraint3)
ENTITY(SketchDimension, RDxConstraint3)
ENTITY(SketchText, RDxString)
ENTITY(SketchPicture, RDxPicture)
ENTITY(SketchBlock, RDxRigidSetInstance2)

#define FOR_EACH_DIMENSION(X) \
  X(RDxDistance2)             \
  X(RDxDirectedDistance2)     \
  X(RDxOffsetDistance2)       \
  X(RDxAngle2) X(RDxAngle3Points2) X(RDxArcLength2) X(RDxDiameter2) X(RDxRadius2) X(RDxMajorRadius2) X(RDxMinorRadius2)
#define DIMENSION(Kind) ENTITY(SketchDimension, Kind)
FOR_EACH_DIMENSION(DIMENSION)

RSE_REGISTER_FIELDS(DimensionState, KWxDimensionStateBase, RSeField(&Self::place), RSeField(&Self::direction))
RSE_REGISTER_FIELDS(FeatureDimension, KWxFeatureDimensionStateAttr, RSeField(&Self::dimension))
RSE_REGISTER_FIELDS(Sketch, RDxPlanarSketch, RSeField(&Self::m_entities).Followed(), RSeField(&Self::m_isVisible),
                    RSeField(&Self::m_textHeight).Finite(), RSeField(&Self::m_plane))
RSE_REGISTER_FIELDS(SpaceSketch, RDxSketch3d, RSeField(&Self::m_entities).Followed(), RSeField(&Self::m_isVisible),
                    RSeField(&Self::m_textHeight).Finite())

// --- Telling of changes ----------------------------------------------------------------------------------------------

namespace {

// Answers the entity itself, then its users, their users and so on. The set keeps out repeats: a
// dimension on a point and on a line from that point is reached twice but listed once.
std::vector<EntityRef> WithAllUsers(EntityRef entity) {
  std::vector<EntityRef> all{entity};
  std::unordered_set<EntityRef> met{entity};
  // The list is also the queue and grows during the walk, hence the index: push_back may move the
  // elements and would invalidate iterators.
  for (std::size_t i = 0; i < all.size(); ++i)
    if (const auto* next = As<SketchEntity>(all[i]))
      for (const EntityRef& user : next->users)
        if (met.insert(user).second) all.push_back(user);
  return all;
}

// A constraint shows at the geometry that it ties.
void AddWhereItShows(EntityRef entity, std::vector<EntityRef>& changed) {
  if (const auto* constraint = As<SketchConstraint>(entity))
    changed.insert(changed.end(), constraint->on.begin(), constraint->on.end());
}

// Observers of the entities are told first, those of the sketch last. Deleted entities have no
// observers to tell, but they stay in the list that the sketch's observers get. A failure on the
// way does not stop the rest; it is thrown at the end.
void Announce(EntityRef sketch, std::vector<EntityRef> changed) {
  FirstFailure failure;
  for (const EntityRef& entity : changed) {
    RSeEvent event(entity, RSeEvent::ObjectChanged, false);
    if (entity.HasTarget()) failure.Catch([&] { RSeNotifier::NotifyOf(event); });
  }
  SketchChangedEvent event(sketch, std::move(changed));
  failure.Catch([&] { RSeNotifier::NotifyOf(event); });
  failure.Throw();
}

// Whatever is built on an entity looks different with it, so a moved point also announces its
// lines and their dimensions. An owner that is no entity is the sketch itself, for which the list
// stays empty.
void AnnounceSet(EntityRef owner) {
  if (const auto* entity = As<SketchEntity>(owner)) Announce(entity->sketch, WithAllUsers(owner));
  else Announce(owner, {});
}

// A field of an entity or of a sketch, which follows undo and redo.
template <class T>
void Set(EntityRef owner, T& field, const T& value) {
  // This has to come before the write, while the field still holds the old value. The callback
  // lets undo and redo announce the change just as the first write does.
  RSeTxnMgr::Keep(owner, field, [owner] { AnnounceSet(owner); });
  field = value;
  AnnounceSet(owner);
}

SketchCurve CurveOf(SketchCurve::EKind kind, double radius = 0) {
  SketchCurve curve;
  curve.kind = kind;
  curve.radius = radius;
  return curve;
}

}  // namespace

// --- Both kinds of sketch --------------------------------------------------------------------------------------------

template <class Model, class Data>
EntityRef SketchContent::Add(Data data, std::vector<EntityRef> on) {
  // The links are set first, because the data is moved into the new object.
  data.sketch = &Self();
  data.on = on;
  const EntityRef entity = RSe::New<Stored<Model, Data>>(&Self(), std::move(data));
  // What an entity is built on was added before it, so appending keeps the order that Entities()
  // promises.
  m_entities.push_back(entity);
  // The way back from each base is what WithAllUsers follows. Without it, erasing a point would
  // leave its lines behind.
  for (const EntityRef& base : on)
    if (auto* used = As<SketchEntity>(base)) used->users.push_back(entity);
  // The feature was made before the dimension existed, so its link back can be set only now.
  if (auto* dimension = As<SketchDimension>(entity); dimension && dimension->feature)
    dimension->feature->dimension = entity;

  // A new constraint lists its geometry as well: for an Equal on two lines, the constraint and
  // both lines are announced.
  std::vector<EntityRef> changed{entity};
  AddWhereItShows(entity, changed);
  Announce(&Self(), std::move(changed));
  return entity;
}

// The kind of sketch is known only at run time, so both calls are compiled and both pairs need
// their ENTITY line.
template <class Planar, class InSpace, class Data>
EntityRef SketchContent::AddEither(Data data, std::vector<EntityRef> on) {
  return dynamic_cast<Sketch*>(this) ? Add<Planar>(data, on) : Add<InSpace>(data, on);
}

// The empty braces stand for the SketchEntity part, which Add fills in.
EntityRef SketchContent::Point(const OlGePoint3d& at, bool isFree) {
  return AddEither<RDxPoint2, RDxPoint3>(SketchPoint{{}, at, isFree});
}

EntityRef SketchContent::AddCurve(SketchCurve curve, std::vector<EntityRef> on) {
  return AddEither<RDxCurve2, RDxCurve3>(std::move(curve), std::move(on));
}

EntityRef SketchContent::Line(EntityRef from, EntityRef to) { return AddCurve(CurveOf(SketchCurve::Line), {from, to}); }

EntityRef SketchContent::ConstructionLine(EntityRef from, EntityRef to) {
  SketchCurve line = CurveOf(SketchCurve::Line);
  line.isConstruction = true;
  return AddCurve(line, {from, to});
}

// The order is centre, start, end. The radius stays 0, since the points already give it.
EntityRef SketchContent::Arc(EntityRef centre, EntityRef from, EntityRef to, const OlGeVector3d& normal) {
  SketchCurve arc = CurveOf(SketchCurve::Arc);
  arc.normal = normal;
  return AddCurve(arc, {centre, from, to});
}

// The size is held in the radius and not by a second point, so SetRadius changes it and Move
// cannot.
EntityRef SketchContent::Circle(EntityRef centre, double radius) {
  return AddCurve(CurveOf(SketchCurve::Circle, radius), {centre});
}

// The minor radius goes into the radius field, so SetRadius on an ellipse changes that one; the
// major one follows from majorEnd.
EntityRef SketchContent::Ellipse(EntityRef centre, EntityRef majorEnd, double minorRadius) {
  return AddCurve(CurveOf(SketchCurve::Ellipse, minorRadius), {centre, majorEnd});
}

EntityRef SketchContent::Spline(std::vector<EntityRef> points) {
  return AddEither<RDxSpline2, RDxCurve3>(CurveOf(SketchCurve::Spline), std::move(points));
}

// The geometry becomes what the constraint is built on, so erasing one piece of it erases the
// constraint too.
EntityRef SketchContent::Constrain(SketchConstraint::EKind kind, std::vector<EntityRef> geometry) {
  return AddEither<RDxConstraint2, RDxConstraint3>(SketchConstraint{{}, kind}, std::move(geometry));
}

// The result is not part of the sketch until it is given to Add. Its state is an object of its own
// and must exist before place and direction can be written.
SketchDimension SketchContent::NewDimension(const OlGePoint3d& place, const OlGeVector3d& direction) {
  SketchDimension dimension;
  dimension.state.reset(RSe::New<DimensionState>(&Self()));
  dimension.state->place = place;
  dimension.state->direction = direction;
  return dimension;
}

// An entity carries one kind of data, so at most one of these applies, and other entities are left
// as they are. For a dimension the field lies in its state, but the owner is the dimension, so
// that its observers are told.
void SketchContent::Move(EntityRef entity, const OlGePoint3d& to) {
  if (auto* point = As<SketchPoint>(entity)) Set(entity, point->at, to);
  if (auto* text = As<SketchText>(entity)) Set(entity, text->at, to);
  if (auto* dimension = As<SketchDimension>(entity); dimension && dimension->state)
    Set(entity, dimension->state->place, to);
}

void SketchContent::SetRadius(EntityRef circle, double radius) {
  if (auto* curve = As<SketchCurve>(circle)) Set(circle, curve->radius, radius);
}

void SketchContent::Erase(EntityRef entity) {
  const auto* own = As<SketchEntity>(entity);
  const EntityRef sketch(&Self());  // observers may end it
  // Entities of another sketch are left alone, since m_entities and the announcement belong to
  // this one.
  if (!own || own->sketch != sketch) return;
  // Collected before the first delete, because the links to the users go with the entities.
  const std::vector<EntityRef> going = WithAllUsers(entity);
  std::vector<EntityRef> changed = going;
  for (const EntityRef& next : going) {
    const auto* data = As<SketchEntity>(next);
    if (!data) continue;
    // Must come before the delete, as it reads the constraint's own list.
    AddWhereItShows(next, changed);
    // Takes the entity off the bases that stay. If a line from a to b goes with a, then b must no
    // longer name it as a user.
    for (const EntityRef& base : data->on)
      if (auto* used = As<SketchEntity>(base)) std::erase(used->users, next);
    delete next.GetTarget();
  }
  // From here on members are used again, which needs the sketch to be alive.
  if (!sketch.HasTarget()) return;
  // Until now the list still held the deleted entities; they are taken out before observers are
  // told and may read it.
  std::erase_if(m_entities, [](const EntityRef& next) { return next.IsTargetDeleted(); });
  Announce(sketch, std::move(changed));
}

void SketchContent::SetVisible(bool visible) { Set(&Self(), m_isVisible, visible); }

// --- Planar sketches -------------------------------------------------------------------------------------------------

void Sketch::SetPlane(const OlGeMatrix3d& plane) { Set(this, m_plane, plane); }

// Planar dimensions get a state but no feature, so Add has no link back to set for them.
template <class Kind>
EntityRef Sketch::Dimension(std::vector<EntityRef> on, const OlGePoint3d& place, const OlGeVector3d& direction) {
  return Add<Kind>(NewDimension(place, direction), std::move(on));
}

// The template's body is in this file, so other files can link only the kinds instantiated here.
// The same list registers their types, so a new kind is added in one place.
#define INSTANTIATE(Kind) \
  template EntityRef Sketch::Dimension<Kind>(std::vector<EntityRef>, const OlGePoint3d&, const OlGeVector3d&);
FOR_EACH_DIMENSION(INSTANTIATE)

EntityRef Sketch::Text(const WString& text, const OlGePoint3d& at, double height) {
  return Add<RDxString>(SketchText{{}, text, at, height});
}

EntityRef Sketch::Picture(SketchPicture picture) { return Add<RDxPicture>(std::move(picture)); }

// If A already holds a block of B, then B.Block(A, place) adds nothing and answers an empty
// reference, as does B.Block(B, place). The caller has to expect that.
EntityRef Sketch::Block(Sketch& definition, const OlGeMatrix3d& place) {
  if (definition.Contains(*this)) return {};
  return Add<RDxRigidSetInstance2>(SketchBlock{{}, &definition, place});
}

void Sketch::Place(EntityRef entity, const OlGeMatrix3d& place) {
  if (auto* block = As<SketchBlock>(entity)) Set(entity, block->place, place);
  if (auto* picture = As<SketchPicture>(entity)) Set(entity, picture->place, place);
}

// Searches blocks within blocks to any depth. The recursion ends because Block refuses to close a
// circle. Blocks whose definition is gone are passed over.
bool Sketch::Contains(const Sketch& other) const {
  return this == &other || std::ranges::any_of(m_entities, [&](const EntityRef& entity) {
           const auto* block = As<SketchBlock>(entity);
           return block && block->definition.HasTarget() && block->definition->Contains(other);
         });
}

// --- 3D sketches -----------------------------------------------------------------------------------------------------

EntityRef SpaceSketch::Dimension(std::vector<EntityRef> on, const OlGePoint3d& place, const OlGeVector3d& readFrom) {
  // Unlike a planar dimension, this one also has a feature object, which Add ties to the new
  // entity. The model class is the same for distances, angles and arcs.
  SketchDimension dimension = NewDimension(place, readFrom);
  dimension.feature.reset(RSe::New<FeatureDimension>(this));
  return Add<RDxConstraint3>(std::move(dimension), std::move(on));
}
