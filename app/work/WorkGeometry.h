#pragma once

#include "app/work/WorkFeatures.h"

#include <vector>

class KWxCOGNode;
class KWxComponentNode;
class PlacedWorkNode;

// What the user does with the work features of a part or an assembly: makes them, and the nodes that show them below
// the component's. Owns nothing. The features themselves are moved, hidden and coloured; their nodes follow.
//
//   WorkGeometry work(part.Node());
//   work.AddOrigin();
//   work.AddPlane(u"Seat", OlGeMatrix3d::translation({0, 0, 2})).SetColor(red);
//
// In a sub-assembly `Assembly::SetPosition({instance, feature.Id()}, frame)` moves one occurrence of a feature.
class WorkGeometry {
 public:
  explicit WorkGeometry(KWxComponentNode& component);

  // Three planes, three axes and a point, and the centre of gravity; all hidden. Nothing the second time.
  void AddOrigin();

  WorkPlane& AddPlane(const WString& name, const OlGeMatrix3d& frame);
  WorkAxis& AddAxis(const WString& name, const OlGePoint3d& point, const OlGeVector3d& direction);
  WorkPoint& AddPoint(const WString& name, const OlGePoint3d& at);
  CoordinateSystem& AddSystem(const WString& name, const OlGeMatrix3d& frame);  // its members are hidden

  // These follow their face. Null when it is not flat, or not round.
  WorkPlane* AddPlane(const WString& name, const FaceOfBody& flat, double distance);
  WorkAxis* AddAxis(const WString& name, const FaceOfBody& round);

  void Delete(WorkFeature& feature);  // for good; a coordinate system with its members

  std::vector<WorkFeature*> Features() const { return m_folder->Features(); }
  std::vector<WorkFeature*> Features(WorkRole role) const;
  WorkFeature* Find(const WString& name) const;         // the first; null without
  static PlacedWorkNode* NodeOf(WorkFeature& feature);  // null when it is not shown anywhere

  KWxCOGNode& CentreOfGravity();  // made when it is first asked for; up to date while it is shown
  void ShowCentreOfGravity(bool shown);

 private:
  KWxCOGNode& EnsureCentre();
  template <class Feature>
  Feature& Add(const WString& name, const OlGeMatrix3d& frame, WorkRole role = WorkRole::Ordinary);
  std::vector<WorkFeature*> AddTriad(const WString& prefix, WorkRole role);

  KWxComponentNode* m_node;
  WorkFolder* m_folder;
};
