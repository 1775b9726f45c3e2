/*
 * Gives a document's database a filter that names the classes to be stored only while they are
 * referred to. Model objects are recognised by their family, rendering styles, layer styles and
 * pictures by their base class.
 */
#include "app/model/Leftovers.h"

#include "framework/nodes/TGxPersistentImage.h"
#include "host/framework/model/AnnotationObjects.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/framework/model/DrawingObjects.h"
#include "host/framework/model/EmblemObjects.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/model/SketchObjects.h"
#include "host/framework/styles/FBxLayerStyle.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeStoredWhileUsed.h"

#include <unordered_set>

namespace {

// Classes without a base among the model objects.
std::unordered_set<const RSeMetaType*> ModelFamilies() {
  std::unordered_set<const RSeMetaType*> families;
// The lists below call this once per class. The base is ignored, and the set keeps a family once
// however many classes share it.
#define ADD_FAMILY(T, Base) families.insert(RSeMeta<T>::Get()->Family());
  PART_OBJECTS(ADD_FAMILY)
  ASSEMBLY_OBJECTS(ADD_FAMILY)
  SKETCH_OBJECTS(ADD_FAMILY)
  DRAWING_OBJECTS(ADD_FAMILY)
  EMBLEM_OBJECTS(ADD_FAMILY)
  ANNOTATION_OBJECTS(ADD_FAMILY)
#undef ADD_FAMILY
  return families;
}

class : public RSeStoredWhileUsed {
  bool Includes(const RSeMetaType& type) const override {
    // Collected at the first question and kept from then on, for all documents, as they share the
    // one filter.
    static const std::unordered_set<const RSeMetaType*> models = ModelFamilies();
    return models.contains(type.Family()) || RSeMeta<FWxRenderingStyle>::Get()->IsMetaBaseOf(&type) ||
           RSeMeta<FBxLayerStyle>::Get()->IsMetaBaseOf(&type) ||
           RSeMeta<TGxPersistentImage>::Get()->IsMetaBaseOf(&type);
  }
} s_modelLooksAndPictures;

}  // namespace

void LeaveOutLeftovers(RSeDatabase& document) {
  // The database gets a pointer to a static object, so nothing has to be freed with the document.
  document.Interfaces().Add(RSeStoredWhileUsed::c_guid, &s_modelLooksAndPictures);
}
