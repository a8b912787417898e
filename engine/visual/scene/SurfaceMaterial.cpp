/*
 * Stores a material's named colours and numbers and its keywords. The setters raise version only
 * when a value differs, and MaterialPtr::Copy turns a shared material into a private,
 * reference-counted one.
 */
#include "engine/visual/scene/SurfaceMaterial.h"

#include <algorithm>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void SurfaceMaterial::Describe(ClassInfo<SurfaceMaterial> &c)
{
	c.Base<Asset>();
	c.Fields<&SurfaceMaterial::surface, &SurfaceMaterial::renderOrder, &SurfaceMaterial::keywords,
			 &SurfaceMaterial::colors, &SurfaceMaterial::floats>();
}

Color SurfaceMaterial::GetColor(std::string_view property) const
{
	const auto found = colors.find(std::string(property));
	return found == colors.end() ? Color() : found->second;
}

void SurfaceMaterial::SetColor(std::string_view property, const Color &value)
{
	// A missing entry is created as white first, so setting a new property to white doesn't raise
	// version: it already read as white.
	Color &color = colors[std::string(property)];
	version += color != value;
	color = value;
}

float SurfaceMaterial::GetFloat(std::string_view property) const
{
	const auto found = floats.find(std::string(property));
	return found == floats.end() ? 0.0f : found->second;
}

void SurfaceMaterial::SetFloat(std::string_view property, float value)
{
	float &number = floats[std::string(property)];
	version += number != value;
	number = value;
}

bool SurfaceMaterial::HasKeyword(std::string_view keyword) const
{
	return std::ranges::find(keywords, keyword) != keywords.end();
}

void SurfaceMaterial::SetKeyword(std::string_view keyword, bool isOn)
{
	// Stopping here when nothing changes keeps a keyword from being added twice and leaves version
	// alone.
	if (HasKeyword(keyword) == isOn)
		return;
	if (isOn)
		keywords.emplace_back(keyword);
	else
		std::erase(keywords, keyword);
	++version;
}

MaterialPtr MaterialPtr::Copy(const SurfaceMaterial *original)
{
	MaterialPtr copy;
	copy.owned = std::make_shared<SurfaceMaterial>();
	copy.pointer = copy.owned.get();
	if (!original)
		return copy;
	// The version isn't copied: the new object counts its own changes from 1.
	copy->SetName(original->Name());
	copy->surface = original->surface;
	copy->renderOrder = original->renderOrder;
	copy->keywords = original->keywords;
	copy->colors = original->colors;
	copy->floats = original->floats;
	return copy;
}

}
