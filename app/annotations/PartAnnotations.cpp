/*
 * Creates annotations in the part of a document, finds the faces they refer to, and switches their
 * display in assemblies. Add pairs a model object that holds the content with a node of the class
 * for its kind, and hangs the node under the part's annotation view or a composite.
 * ShowAnnotations works apart from that, through visibility attributes at the root of an assembly.
 */
#include "app/annotations/PartAnnotations.h"

#include "annotations/spatial/AnnotationNodes.h"
#include "annotations/spatial/KWxWeldSymbolNode.h"
#include "app/assembly/Assembly.h"
#include "app/assembly/OccurrenceLooks.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "framework/nodes/KWx3daViewNode.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxAttributeStack.h"

#include <array>

PartAnnotations::PartAnnotations(Document& document) : m_document(document) {
  const RSeRef<KWxComponentNode> part = &Part(document).Node();
  // Looked up first, so that a second PartAnnotations for the same document adds to the same view.
  m_view = KWx3daViewNode::Get3daViewNode(part).GetTarget();
  if (!m_view) m_view = KWx3daViewNode::Create3daViewNode(part, RSe::New<DUx3daView>(document.Model())).GetTarget();
}

template <class Node, class Model = AnnotationModel>
static KWx3DAnnotationNode* Make(Document& document, const Annotation& annotation) {
  return RSe::New<Node>(document.Graphics(), RSe::New<Model>(document.Model(), annotation));
}

KWx3DAnnotationNode& PartAnnotations::Add(const Annotation& annotation, KWx3DAnnotationNode* composite) {
  // Indexed by EKind, so the entries must stand in the order of the enumeration: Weld is 11 and
  // finds the weld symbol with its own model class. A kind beyond the table makes at() throw.
  static constexpr std::array c_byKind{
      Make<KWx3daLinDimNode>,      Make<KWx3daDiaDimNode>,     Make<KWx3daRadDimNode>,
      Make<KWx3daAngDimNode>,      Make<KWx3daDatumIdNode>,    Make<KWx3daGDTNode>,
      Make<KWx3daSurfTxtNode>,     Make<KWx3daHoleNoteNode>,   Make<KWx3daThreadNoteNode>,
      Make<KWx3daChamferNoteNode>, Make<KWx3daLeaderTextNode>, Make<KWxWeldSymbolNode, WeldSymbolModel>,
      Make<KWx3daTextNode>,        Make<KWx3daCompositeNode>};
  KWx3DAnnotationNode* node = c_byKind.at(annotation.kind)(m_document, annotation);
  if (composite) composite->AddChild(node);
  else m_view->AddChild(node);
  return *node;
}

static bool LiesOn(const OlGePoint3d& point, const MIxFACE& face) {
  const double near = mix::get_resabs();
  // The point is projected onto the surface and must come back within tolerance, which shows that
  // it lies on the surface; point_in_face then tells whether it is inside the face's boundary. On
  // cylinders and cones a first parameter outside 0 to 1 is turned down beforehand.
  const OlGePoint2d uv = mix::param_surface(MIxSURFACE(face), point);
  const bool isBeyondCircles = (mix::is_CylindricalFace(face) || mix::is_ConicalFace(face)) && (uv.x < 0 || uv.x > 1);
  return !isBeyondCircles && mix::face_position(face, uv).distanceTo(point) < near &&
         mix::point_in_face(point, face) == 1;
}

std::int32_t PartAnnotations::FaceAt(const RDxBody& body, const OlGePoint3d& point) {
  std::int32_t number = 0;
  for (const MIxFACE& face : mix::get_all_faces(body.GetBody())) {
    // The first match wins, so a point on a shared edge gives the face that comes earlier in the
    // body. A hit on the third face returns 2.
    if (LiesOn(point, face)) return number;
    ++number;
  }
  return -1;
}

// Weld symbols heed a switch of their own, which knows no occurrences.
bool ShowAnnotations(Assembly& assembly, bool show, const std::vector<std::uint32_t>& occurrence) {
  const TGxScenePath path = occurrence.empty() ? TGxScenePath() : assembly.PathOf(occurrence);
  // Ids that lead nowhere are refused before any switch has been changed.
  if (!occurrence.empty() && path.Empty()) return false;
  AMxAssmNode& root = assembly.Node();
  std::vector<TGxAttributeStack::Attribute> switches;
  if (root.Attributes()) root.Attributes()->FindAll(typeid(KWx3dCompAnnoNodeVisAttribute), switches);
  for (const TGxAttributeStack::Attribute& former : switches) {
    const TGxScenePath* at = former->GetOccurrencePath();
    // A switch for all occurrences removes every former one, including those for single
    // occurrences. A switch for one occurrence replaces only that with the same path.
    if (path.Empty() || (at && *at == path)) root.DetachAttribute(former);
  }

  KWx3dCompAnnoNodeVisAttribute* added = nullptr;
  if (occurrence.size() > 1) {  // in another document
    added = RSe::New<OccurrenceAnnotations>(&root, &root, RDxPassiveOccPath(occurrence));
  } else {
    added = RSe::New<KWx3dCompAnnoNodeVisAttribute>(&root);
    added->PersistentPath().LocalPath() = path;
  }
  added->SetVisibility(show);
  // The priority is the depth of the occurrence: 0 for all, 1 for {4}, 2 for {4, 7}.
  added->SetPriority(static_cast<std::int32_t>(occurrence.size()));
  root.AttachAttribute(added);
  return true;
}
