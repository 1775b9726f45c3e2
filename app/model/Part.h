#pragma once

#include "host/framework/model/ModelObjects.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/runtime/RSeNotifier.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

class BodyDataMap;
class Document;

// The part that a document holds: bodies in the model, and the nodes that show them in the scene.
class Part {
 public:
  explicit Part(Document& document);  // the one in there, or a new one

  PMxPartNode& Node() const { return *m_node.GetTarget(); }
  void SetColor(const GRxColor& color);  // of all bodies that have none of their own

  PMxBodyNode& Add(const MIxBODY& body);  // and shows it
  PMxBodyNode& Add(const MIxBODY& body, const GRxMaterial& material);
  PMxBodyNode& Add(const MIxBODY& body, const GRxColor& color) { return Add(body, GRxMaterial(color)); }

  // Drills a hole through the middle of a box, or changes it. Whoever shows the box is told.
  static void SetHole(PMxBodyNode& box, double radius);

  // Gives an extruded or turned body other sizes, and tells likewise. False when it would not keep its faces.
  // May be undone.
  bool Resize(PMxBodyNode& node, const MIxExtrusion& shape);
  bool Resize(PMxBodyNode& node, const MIxRevolution& shape);

  // Shows the part, in its own scene alone, with these bodies in place of its own until it is rolled forward.
  void RollBack(const BodyDataMap& bodies);
  void RollForward();

  std::int32_t ShownTriangles() const;  // in the view that was drawn last

  // The document, with triangles that serve until the modeller is needed.
  RSeBytes Save(RSeLayout* layout = nullptr);

 private:
  template <class Shape>
  static bool ResizeTo(PMxBodyNode& node, const Shape& shape);
  static MIxBODY ModelerBodyOf(PMxBodyNode& node);
  static void Announce(PMxBodyNode& node, const mix::FaceChanges& faces);

  Document& m_document;
  RSeRef<PMxPartNode> m_node;
};

GRxMaterial Metal(const GRxColor& color);  // machined, with highlights

// What part nodes hand through to this application: bodies as they were at an earlier feature, and changes of bodies;
// both by the ids of their nodes.
class BodyDataMap : public std::map<std::uint32_t, MIxBODY> {
  using map::map;
};
class InvalidatedFaceDataMap : public std::map<std::uint32_t, mix::FaceChanges> {
  using map::map;
};

// The modeller has changed a body. Sent to those who observe it; then those who observe its part get a plain event.
class BodyChangedEvent : public RSeEvent {
 public:
  BodyChangedEvent(RSeRef<RDxBody> body, const mix::FaceChanges& faces)
      : RSeEvent(body, ObjectChanged, false), m_faces(faces) {}
  const mix::FaceChanges& Faces() const { return m_faces; }

 private:
  mix::FaceChanges m_faces;
};
