#include "engine/ui/text/TextLayout.h"

#include <algorithm>

#include "engine/core/text/Text.h"

namespace Talvaro
{

namespace
{

// A label that is longer than this is a mistake; its beginning is enough.
constexpr std::size_t mostBytes = 60000;
constexpr std::size_t mostDepth = 64;

bool IsTagStart(std::string_view text)
{
	return text.starts_with("<color=") || text.starts_with("</color");
}

}

TextLayout::TextLayout(std::string_view text, const Options &value) : options(value)
{
	isCut = text.size() > mostBytes;
	text = text.substr(0, mostBytes);

	const TypeFace &face = Theme::Face(options.style);
	std::vector<int> around{0};
	std::size_t tooDeep = 0;
	float x = 0.0f;
	signs.reserve(text.size());
	const auto add = [&](std::string_view part)
	{
		for (char32_t code : ToCodePoints(part))
		{
			if (code == U'\r' || code == U'\0')
				continue;
			if (code == U'\t')
				code = U' ';
			signs.push_back({code, x, around.back()});
			if (code != U'\n')
				x += Fonts::Advance(face.font, code) * face.size;
		}
		plain += part;
	};
	while (!text.empty())
	{
		std::size_t next = options.hasTags ? text.find('<') : text.npos;
		if (next == 0 && IsTagStart(text))
		{
			const std::size_t end = text.substr(0, 64).find('>');
			if (end != text.npos)
			{
				if (text[1] == '/')
				{
					if (tooDeep > 0)
						--tooDeep;
					else if (around.size() > 1)
						around.pop_back();
				}
				else if (around.size() >= mostDepth)
					++tooDeep;
				else
				{
					const std::string name(text.substr(7, end - 7));
					auto found = std::find(dyes.begin(), dyes.end(), name);
					if (found == dyes.end())
						found = dyes.insert(dyes.end(), name);
					around.push_back(static_cast<int>(found - dyes.begin()) + 1);
				}
				text.remove_prefix(end + 1);
				continue;
			}
		}
		if (next == 0)
			next = text.find('<', 1);
		add(text.substr(0, next));
		text.remove_prefix(std::min(next, text.size()));
	}
	signs.push_back({U'\n', x, 0});

	const float room = options.width + 0.01f, dots = Fonts::Advance(face.font, U'…') * face.size;
	const std::size_t last = signs.size() - 1;
	for (std::size_t begin = 0; begin < last || (begin == last && last > 0 && signs[last - 1].code == U'\n');)
	{
		const float start = signs[begin].x;
		std::size_t end = begin, word = begin;
		for (; signs[end].code != U'\n' && signs[end + 1].x - start <= room; ++end)
			if (signs[end + 1].code == U' ')
				word = end + 1;
		if (signs[end].code == U' ') // a space may hang over the edge
			word = end;
		const bool isBroken = signs[end].code != U'\n';
		const bool isLast = options.lines > 0 && static_cast<int>(lines.size()) + 1 == options.lines;
		if (isLast && (isBroken || end < last))
		{
			while (end > begin && (signs[end].x + dots - start > room || signs[end - 1].code == U' '))
				--end;
			isCut = true;
			const int dye = end > begin ? signs[end - 1].dye : 0;
			signs.resize(end + 2);
			signs[end] = {U'…', signs[end].x, dye};
			signs[end + 1] = {U'\n', signs[end].x + dots, 0};
			lines.push_back({static_cast<int>(begin), static_cast<int>(end) + 1, signs[end + 1].x - start});
			break;
		}
		if (isBroken && word > begin)
			end = word;
		else if (isBroken && end == begin)
			++end; // at least one letter a line
		lines.push_back({static_cast<int>(begin), static_cast<int>(end), signs[end].x - start});
		if (end == last)
			break;
		begin = end + (signs[end].code == U'\n' || signs[end].code == U' ');
	}
	for (const Line &line : lines)
		size.x = std::max(size.x, line.width);
	size.y = face.line * static_cast<float>(lines.size());
}

void TextLayout::Paint(Painter &painter, float x, float y, float scale, Color color, Material material, float align,
					   float lineHeight) const
{
	const TypeFace &face = Theme::Face(options.style);
	if (lineHeight <= 0.0f)
		lineHeight = face.line;
	std::vector<Color> colors{color};
	for (const std::string &name : dyes)
	{
		Color dyed = color;
		if (Theme::TagColor(name, material, dyed))
			dyed.a *= color.a;
		colors.push_back(dyed);
	}
	std::vector<Letter> letters;
	for (const Line &line : lines)
	{
		const float top = y, baseLine = top + scale * (lineHeight / 2.0f + Fonts::BaseLine(face.font) * face.size);
		y += lineHeight * scale;
		if (y <= painter.clip.y || top >= painter.clip.Bottom() || line.begin == line.end)
			continue;
		letters.clear();
		const float start = signs[static_cast<std::size_t>(line.begin)].x;
		for (int i = line.begin; i < line.end; ++i)
		{
			const Sign &sign = signs[static_cast<std::size_t>(i)];
			if (sign.code != U' ')
				letters.push_back({sign.code, (sign.x - start) * scale, colors[static_cast<std::size_t>(sign.dye)]});
		}
		painter.Line(letters, x - line.width * scale * align, baseLine, face.font, face.size * scale,
					 face.outline * scale);
	}
}

}
