#pragma once

#include "host/utility/WString.h"

class GRxMaterial;
class RSeDumpAttrs;

struct TGxDumpUtil {
  // The material's colours, shininess and opacity, each under the name with a suffix.
  static void Dump(RSeDumpAttrs& attrs, const WString& name, const GRxMaterial& material);
};
