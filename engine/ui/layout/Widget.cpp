#include "engine/ui/layout/Widget.h"

#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/paint/Symbol.h"
#include "engine/ui/text/TextLayout.h"

namespace Talvaro
{

Area Area::Common(const Area &other) const
{
	const float left = std::max(x, other.x), top = std::max(y, other.y);
	return {left, top, std::max(0.0f, std::min(Right(), other.Right()) - left),
			std::max(0.0f, std::min(Bottom(), other.Bottom()) - top)};
}

Color Brush::Of(Ink ink) const
{
	return isLit && ink == Ink::Soft && material == Material::Cloth ? Theme::Of(ink, Material::Plate)
																	: Theme::Of(ink, material);
}

void Brush::Box(const Area &area, const BoxStyle &fill)
{
	if (area.w <= 0.0f || area.h <= 0.0f)
		return;
	if (scale == 1.0f)
		return painter.Box(ToCanvas(area), fill);
	BoxStyle scaled = fill;
	for (float &radius : scaled.radii)
		radius *= scale;
	scaled.border *= scale;
	scaled.notch *= scale;
	scaled.shadowDrop *= scale;
	scaled.shadowBlur *= scale;
	painter.Box(ToCanvas(area), scaled);
}

void Brush::Symbol(const Talvaro::Symbol *symbol, const Area &area, Color color, float outline)
{
	if (symbol)
		painter.Symbol(*symbol, ToCanvas(area), color, outline * scale);
}

void Brush::Symbol(const char *name, const Area &area, Color color, float outline)
{
	Symbol(ui.FindSymbol(name), area, color, outline);
}

void Brush::Draw(const Picture &picture, const Area &area, Color tint, const Area &part, float degrees)
{
	if (area.w > 0.0f && area.h > 0.0f)
		painter.Draw(picture, ToCanvas(area), tint, part, degrees);
}

void Brush::Text(const TextLayout &text, float x, float y, Color color, float align, float lineHeight)
{
	text.Paint(painter, origin.x + x * scale, origin.y + y * scale, scale, color, material, align, lineHeight);
}

void Brush::Seam(float x, float y, float width, const BoxStyle &fill, bool isUpright)
{
	constexpr float length = 8.0f, gap = 5.0f;
	const int count = static_cast<int>(std::round((width + gap) / (length + gap)));
	const float step = count > 1 ? (width - length) / static_cast<float>(count - 1) : 0.0f;
	for (int i = 0; i < count; ++i)
		if (const float along = step * static_cast<float>(i); isUpright)
			Box({x, y + along, 2.0f, length}, fill);
		else
			Box({x + along, y, length, 2.0f}, fill);
}

void Widget::Describe(ClassInfo<Widget> &c)
{
	c.Base<Component>();
	c.Field("catchesPointer", &Widget::catchesPointer);
}

void Widget::Changed()
{
	if (place)
		place->changes |= Place::Arrange | Place::Paint;
}

void Widget::Repaint()
{
	if (place)
		place->changes |= Place::Paint;
}

Place &Widget::Rect() const
{
	return place ? *place : Self().GetOrAdd<Talvaro::Place>();
}

void Widget::OnEnable()
{
	Changed();
}
void Widget::OnDisable()
{
	Changed();
}

}
