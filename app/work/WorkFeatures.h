#pragma once

#include "host/framework/model/PartObjects.h"
#include "host/framework/model/SketchObjects.h"
#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxColor.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeNotifier.h"

#include <cstdint>
#include <optional>
#include <vector>

class RSeMetaContext;
class UTxResult;
class WorkFolder;

// What parts and assemblies are laid out with. The objects lie in the document's model segment and are stored there
// while something refers to them. Whoever observes a feature is told of each change; within a transaction the changes
// can be undone.

enum class WorkKind : std::int32_t {
#define WORK_FEATURE(Kind, ...) Kind,
#include "framework/attributes/WorkFeatures.def"
  System
};
enum class WorkRole : std::int32_t { Ordinary, OfOrigin, OfSystem };

struct FaceOfBody {
  RSeRef<RDxBody> body;
  MIxFACE face;
};

// It has a frame in its component: a plane is the xy plane of that, an axis its x axis, a point its origin.
class WorkFeature {
 public:
  virtual ~WorkFeature() = default;
  static WorkFeature* Of(const RSeRefBase& model) { return dynamic_cast<WorkFeature*>(model.Target()); }

  virtual WorkKind Kind() const = 0;
  virtual RDxNode& Model() = 0;
  WorkRole Role() const { return m_role; }
  std::uint32_t Id() const { return m_id; }  // of its node too
  const WString& Name() const { return m_name; }
  WorkFolder* Folder() const;  // null when that has gone

  // The offset is from what it is built on: a face, a coordinate system, or else the component.
  OlGeMatrix3d Frame() const;
  const OlGeMatrix3d& Offset() const { return m_offset; }
  void SetOffset(const OlGeMatrix3d& offset);

  bool IsVisible() const { return m_isVisible; }
  void SetVisible(bool visible);

  static constexpr GRxColor c_ofScheme{0, 0, 0, 0};
  const GRxColor& Color() const { return m_color; }
  void SetColor(const GRxColor& color);
  bool IsDashed() const { return m_isDashed; }
  void SetDashed(bool dashed);

 protected:
  friend class WorkFolder;
  friend class CoordinateSystem;

  virtual void TakeMembersAlong() {}  // tells nobody
  virtual void Announce();

  RSeRef<WorkFolder> m_folder;
  std::uint32_t m_id = 0;
  WString m_name;
  WorkRole m_role = WorkRole::Ordinary;
  OlGeMatrix3d m_base;  // of a feature on a face: where that was last
  OlGeMatrix3d m_offset;
  RSeRef<RDxBody> m_body;  // empty unless it is built on a face
  std::int32_t m_face = 0;
  bool m_isVisible = true;
  GRxColor m_color = c_ofScheme;
  bool m_isDashed = false;

 private:
  template <class T>
  void Change(T& field, const T& value);
  std::optional<OlGeMatrix3d> FaceFrame() const;  // none unless it is built on a face that is still there
  bool FollowFace();                              // false without one; it then stays where it is
};

template <class ModelClass, WorkKind kind>
class WorkFeatureOf : public ModelClass, public WorkFeature {
 public:
  WorkFeatureOf() = default;
  explicit WorkFeatureOf(const RSeStream* stream) : ModelClass(stream) {}

  WorkKind Kind() const override { return kind; }
  RDxNode& Model() override { return *this; }
};

class WorkPlane : public WorkFeatureOf<RDxPlane, WorkKind::WorkPlane> {
  RSE_CLASS(WorkPlane)
 public:
  using WorkFeatureOf::WorkFeatureOf;
};

class WorkAxis : public WorkFeatureOf<RDxLine3, WorkKind::WorkAxis> {
  RSE_CLASS(WorkAxis)
 public:
  using WorkFeatureOf::WorkFeatureOf;
};

class WorkPoint : public WorkFeatureOf<RDxPoint3, WorkKind::WorkPoint> {
  RSE_CLASS(WorkPoint)
 public:
  using WorkFeatureOf::WorkFeatureOf;
};

// Shown as a triad, so colour and dashes mean nothing to it. Its own planes, axes and point go where it goes.
class CoordinateSystem : public WorkFeatureOf<RDxUCS, WorkKind::System> {
  RSE_CLASS(CoordinateSystem)
 public:
  using WorkFeatureOf::WorkFeatureOf;

  std::vector<WorkFeature*> Members() const;
  void Adopt(WorkFeature& member);

 private:
  void TakeMembersAlong() override;
  void Announce() override;

  std::vector<RSeRef<RDxNode>> m_members;
};

// The work features of one component; a root of the model segment. When the component's shape changes, it moves those
// that are built on a face, and has those that show take the new size.
class WorkFolder : public RDxNode, private RSeObjectObserver {
  RSE_CLASS(WorkFolder)
 public:
  explicit WorkFolder(RSeRef<RDxComponent> component);
  explicit WorkFolder(const RSeStream* stream) : RDxNode(stream) {}

  static WorkFolder* Of(const RSeRef<RDxComponent>& component);  // null without

  RSeRef<RDxComponent> Component() const { return m_component; }
  std::vector<WorkFeature*> Features() const;  // in the order of making
  const BBox& Bounds();                        // of the component's bodies or instances; may be empty

  // No id is given twice, nor is it that of an instance or a body.
  template <class Feature>
  Feature& Add(const WString& name, const OlGeMatrix3d& offset, WorkRole role = WorkRole::Ordinary) {
    Feature* feature = RSe::New<Feature>(this);
    Enter(*feature, name, offset, role);
    return *feature;
  }
  static void BuildOn(WorkFeature& feature, const FaceOfBody& face);  // on its frame

 private:
  void Enter(WorkFeature& feature, const WString& name, const OlGeMatrix3d& offset, WorkRole role);
  bool OnEvent(const RSeEvent*) override;
  UTxResult PostRestore(RSeMetaContext&);

  RSeRef<RDxComponent> m_component;
  std::vector<RSeRef<RDxNode>> m_features;  // deleted ones leave a gap
  std::optional<BBox> m_bounds;             // measured when somebody asks
};

// Of a flat face, with its z axis out of the material; of a round one, with its x axis along the face's. None
// otherwise.
std::optional<OlGeMatrix3d> FrameOf(const MIxFACE& face);
