/*
 * Finds the text styles that belong to an object's document and gives fonts their numbers in them.
 * A request goes through the document's IFxStandardUtil service, so a document with a service of
 * its own is asked in the same way. The one offered here creates the segment for the styles on the
 * first request.
 */
#include "app/drafting/TextStyles.h"

#include "host/framework/services/IFxStandardUtil.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextStyleManager.h"

static TGxTextStyleManager* StoredStyles(RSeDatabase& document) {
  const WString name = u"TextStyleSegment";
  RSeSegment* segment = document.FindSegment(name);
  if (!segment) {
    segment = document.CreateSegment(name);
    segment->AddRoot(RSe::New<TGxTextStyleManager>(segment));
  }
  // The manager is the first root of its segment, whether just made or loaded.
  return RSe::Cast<TGxTextStyleManager>(segment->Root(1).GetTarget());
}

// Has no state and finds the document through the owner, so one object serves all documents.
static class : public IFxStandardUtil {
  TGxTextStyleManager* GetTextStyleManager(RSeRef<RSeIDed> owner) override {
    RSeDatabase* document = RSe::DatabaseOf(owner);
    return document ? StoredStyles(*document) : nullptr;
  }
} s_standard;

void OfferTextStyles(RSeDatabase& document) {
  RSeInterfaceSet& services = document.Interfaces();
  // Looking first keeps a service that is already there, and lets TextStylesOf call this every
  // time.
  if (!services.Find(UTxGuidForIFxStandardUtil)) services.Add(UTxGuidForIFxStandardUtil, &s_standard);
}

TGxTextStyleManager& TextStylesOf(const RSeIDed& object) {
  TGxTextStyleManager* styles = nullptr;
  if (RSeDatabase* document = RSe::DatabaseOf(&object)) {
    OfferTextStyles(*document);
    if (auto* standard = RSe::Find<IFxStandardUtil>(&document->Interfaces()))
      styles = standard->GetTextStyleManager(&object);
  }
  return styles ? *styles : *TGxSceneManager::Get()->GetTextStyleManager();
}

std::int32_t TextStyleId(TGxTextStyleManager& styles, const GRxTextStyleTemplate& font) {
  // A proposal for a new font; for a known one, Exists replaces it with the number in use.
  std::int32_t id = styles.GetAvailableId();
  if (styles.Exists(font, id)) return id;
  styles.AddStyle(id, font);
  styles.Exists(font, id);  // a drawing chooses the id itself
  return id;
}
