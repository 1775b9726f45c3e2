/*
 * Turns a material into named attributes of a dump, colours first and then the two single numbers.
 */
#include "host/scene/view/TGxDumpUtil.h"

#include "host/graphics/values/GRxMaterial.h"
#include "host/runtime/IDumpObj.h"

void TGxDumpUtil::Dump(RSeDumpAttrs& attrs, const WString& name, const GRxMaterial& material) {
  // names[i] labels GetColor(i), so the order matters: with the name "Top", i = 0 gives "Top
  // diffuse".
  static constexpr const char16_t* names[] = {u" diffuse", u" ambient", u" emissive", u" specular"};
  for (std::int32_t i = 0; i < 4; ++i) {
    const GRxColor& color = material.GetColor(i);
    attrs.AddAttr(name + names[i], {color.red, color.green, color.blue, color.alpha});
  }
  attrs.AddAttr(name + u" shininess", static_cast<double>(material.GetShininess()));
  attrs.AddAttr(name + u" transparency", static_cast<double>(material.GetTransparency()));
}
