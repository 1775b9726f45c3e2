/*
 * Draws zebra stripes on a body, either with a shader that computes them or with the texture of
 * the base class. SetType chooses the generator, bars or rings about one of the axes, and it
 * describes the stripes for both ways: the base class fills an image from it, while ShaderRequest
 * writes its axes, light count and duty cycle into the text that selects the shader. OnApply
 * decides which way is taken and OnUnApply undoes the same one.
 */
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"

#include "bodydl/analysis/AnalysisClassId.h"
#include "framework/core/Registry.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/utility/UTxLocaleEnglishSwitch.h"
#include "host/utility/UTxTextCommand.h"

#include <algorithm>
#include <numbers>

template <>
struct RSeRow<TGxZebraAnalysisStyle> {
  using Parent = TGxTexturedAnalysisStyle;
  static constexpr UTxLiteralStr name = u"TGxZebraAnalysisStyle";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E899B);
  static constexpr std::tuple fields{RSeField(&TGxZebraAnalysisStyle::m_type)};
};
RSE_REGISTER(TGxZebraAnalysisStyle)

namespace {

// One switch for all zebra styles, read at each OnApply.
bool s_shaderIsOn = true;

class ZebraShaderEnableleTestCommand : public UTxTextCommand {
 public:
  ZebraShaderEnableleTestCommand() : UTxTextCommand(u"zebrashader", u"Turns the zebra shader on or off") {}

  WString Execute(UTxTextCommandParameters& parameters) override {
    // With "on" the shader is on, even if "off" is given too; "off" alone turns it off; with
    // neither the state is toggled, so a plain call while it is on gives false.
    s_shaderIsOn = parameters.HasFlag(u"on") || (!parameters.HasFlag(u"off") && !s_shaderIsOn);
    return s_shaderIsOn ? u"zebrashader = on" : u"zebrashader = off";
  }
};
ZebraShaderEnableleTestCommand s_command;

}  // namespace

TGxZebraAnalysisStyle::TGxZebraAnalysisStyle(const WString& name, FWxStyleEditFlag flag, EZebraType type)
    : TGxTexturedAnalysisStyle(name, flag) {
  SetType(type);
}

// Makes a new generator each time, even for the same type, so settings made on the earlier one do
// not carry over. Setting it also invalidates the texture.
void TGxZebraAnalysisStyle::SetType(EZebraType type) {
  const OlGeVector3d &x = OlGeVector3d::kXAxis, &y = OlGeVector3d::kYAxis, &z = OlGeVector3d::kZAxis;
  const auto bars = [&](const OlGeVector3d& axis, const OlGeVector3d& start) {
    SetTextureGenerator(RSe::New<TGxCylBarTextureGenerator>(this, axis, start));
  };
  const auto rings = [&](const OlGeVector3d& axis, const OlGeVector3d& start) {
    SetTextureGenerator(RSe::New<TGxCylRingTextureGenerator>(this, axis, start));
  };
  m_type = type;
  switch (type) {
    case BarsX:
      return bars(x, y);
    case BarsY:
      return bars(y, x);
    case RingsZ:
      return rings(z, x);
    case RingsY:
      return rings(y, x);
    case RingsX:
      return rings(x, y);
    // An unlisted type is drawn as bars about z, though m_type keeps the value as given.
    default:
      return bars(z, x);
  }
}

bool TGxZebraAnalysisStyle::operator==(TGxAnalysisStyle& other) {
  return TGxTexturedAnalysisStyle::operator==(other) && m_type == static_cast<TGxZebraAnalysisStyle&>(other).m_type;
}

WString TGxZebraAnalysisStyle::ShaderRequest() const {
  // These values stand when the generator is neither of bars nor of rings.
  OlGeVector3d axis = OlGeVector3d::kXAxis, start = OlGeVector3d::kYAxis;
  std::int32_t lights = 12;
  double dutyCycle = 0.5;
  const auto take = [&](const auto* generator) {
    if (!generator) return;
    axis = generator->GetFirstAxis();
    start = generator->GetSecondAxis();
    // At least 1, since the full circle is divided by it below.
    lights = std::max(generator->GetNumLights(), 1);
    dutyCycle = generator->GetDutyCycle();
  };
  take(RSe::Cast<TGxCylBarTextureGenerator>(GetTextureGenerator()));
  take(RSe::Cast<TGxCylRingTextureGenerator>(GetTextureGenerator()));

  // Completes the frame at right angles to both: for BarsX the axis is x and the start y, so the
  // side is z.
  const OlGeVector3d side = axis.crossProduct(start);
  // Numbers need a decimal point here, because the request uses commas to separate the components
  // of a vector.
  const UTxLocaleEnglishSwitch english;
  // SampleSize is the angle from one light to the next: 12 lights give 2 pi / 12, about 0.524.
  return Format(u"Direct3D9\\ZebraStripes.fx;;Xdir=%g,%g,%g;Ydir=%g,%g,%g;SampleSize=%g;DutyCycle=%g", start.x, start.y,
                start.z, side.x, side.y, side.z, 2 * std::numbers::pi / lights, dutyCycle);
}

void TGxZebraAnalysisStyle::OnApply(GRxDrawTarget* target) {
  // Remembered for OnUnApply, since the command may flip the switch in between and the wrong state
  // would then be undone.
  m_usesShader = s_shaderIsOn && GetQVRSupport() != GRxQVRSupport::Immediate;
  if (!m_usesShader) return TGxTexturedAnalysisStyle::OnApply(target);
  target->Push(0, GRxState::ShaderRequest);
  // The request has to be written before the context is applied, and it is built anew each time
  // because the generator may have changed.
  m_shader.request = ShaderRequest();
  target->ApplyLogicalContext(&m_shader);
}

void TGxZebraAnalysisStyle::OnUnApply(GRxDrawTarget* target) {
  if (!m_usesShader) return TGxTexturedAnalysisStyle::OnUnApply(target);
  // In reverse order of OnApply: first the context, then the state pushed before it.
  target->UnApplyLogicalContext(&m_shader);
  std::int32_t none = 0;
  target->Pop(&none);
}
