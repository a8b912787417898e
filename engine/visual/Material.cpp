/*
 * Stores a material's named colours, numbers and keywords and counts the changes that its setters
 * make. The version rises when a value really differs, so code that remembers the last number it
 * saw can tell whether it is out of date. Copy gives the caller a separate material to change
 * without touching the original's values.
 */
#include "engine/visual/Material.h"

#include <algorithm>

#include "engine/core/Describe.h"

namespace Talvaro
{

void Material::Describe(ClassInfo<Material> &c)
{
	c.Base<Asset>();
	c.Field("surface", &Material::surface);
	c.Field("renderOrder", &Material::renderOrder);
	c.Field("keywords", &Material::keywords);
	c.Field("colors", &Material::colors);
	c.Field("numbers", &Material::numbers);
}

Color Material::GetColor(std::string_view property) const
{
	const auto found = colors.find(std::string(property));
	return found == colors.end() ? Color() : found->second;
}

void Material::SetColor(std::string_view property, const Color &value)
{
	// A new property starts with a default colour here, so setting that same default adds the
	// entry without raising the version.
	Color &color = colors[std::string(property)];
	version += color != value;
	color = value;
}

float Material::GetNumber(std::string_view property) const
{
	const auto found = numbers.find(std::string(property));
	return found == numbers.end() ? 0.0f : found->second;
}

void Material::SetNumber(std::string_view property, float value)
{
	float &number = numbers[std::string(property)];
	version += number != value;
	number = value;
}

bool Material::HasKeyword(std::string_view keyword) const
{
	return std::ranges::find(keywords, keyword) != keywords.end();
}

void Material::SetKeyword(std::string_view keyword, bool isOn)
{
	// Leaves the version alone if nothing changes, and keeps a keyword from being listed twice.
	if (HasKeyword(keyword) == isOn)
		return;
	if (isOn)
		keywords.emplace_back(keyword);
	else
		std::erase(keywords, keyword);
	++version;
}

MaterialPtr MaterialPtr::Copy(const Material *original)
{
	MaterialPtr copy;
	copy.owned = std::make_shared<Material>();
	copy.pointer = copy.owned.get();
	// Without an original the result is a material with default values, not a null pointer.
	if (!original)
		return copy;
	copy->SetName(original->Name());
	copy->surface = original->surface;
	copy->renderOrder = original->renderOrder;
	copy->keywords = original->keywords;
	copy->colors = original->colors;
	copy->numbers = original->numbers;
	return copy;
}

}
