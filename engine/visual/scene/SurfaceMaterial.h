#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/math/Maths.h"

namespace Talvaro
{

enum class Surface
{
	Solid,  // colours come with the corners of the shape
	Water,  // mirrors the sky
	Glow,   // gives light, takes none
	Hidden, // not drawn
};

// How a surface is painted. Shared by all who name it; a renderer can take a copy of its own. Properties that the
// painting doesn't know are kept, so that rules may store and read them.
class SurfaceMaterial : public Asset
{
public:
	static void Describe(ClassInfo<SurfaceMaterial> &c);

	Surface surface = Surface::Solid;
	int renderOrder = 2000; // higher ones draw later; see-through ones always after the others
	std::vector<std::string> keywords;

	// The colour on top of the shape's own, with its opacity.
	Color GetColor() const { return GetColor("_Color"); }
	void SetColor(const Color &value) { SetColor("_Color", value); }
	// White, or 0, for a name that was never set.
	Color GetColor(std::string_view property) const;
	void SetColor(std::string_view property, const Color &value);
	float GetNumber(std::string_view property) const;
	void SetNumber(std::string_view property, float value);
	int GetInteger(std::string_view property) const { return static_cast<int>(GetNumber(property)); }
	void SetInteger(std::string_view property, int value) { SetNumber(property, static_cast<float>(value)); }

	bool HasKeyword(std::string_view keyword) const;
	void SetKeyword(std::string_view keyword, bool isOn);

	// Rises with each change: whoever draws compares it.
	unsigned Version() const { return version; }

private:
	friend class MaterialPtr;
	std::map<std::string, Color> colors;
	std::map<std::string, float> numbers;
	unsigned version = 1;
};

// A material in use: an asset, or a copy that lives for as long as somebody uses it.
class MaterialPtr
{
public:
	MaterialPtr() = default;
	MaterialPtr(std::nullptr_t) {}
	MaterialPtr(SurfaceMaterial *asset) : pointer(asset) {}
	static MaterialPtr Copy(const SurfaceMaterial *original);

	bool IsOwn() const { return owned != nullptr; }
	SurfaceMaterial *operator->() const { return pointer; }
	SurfaceMaterial &operator*() const { return *pointer; }
	operator SurfaceMaterial *() const { return pointer; }
	bool operator==(const MaterialPtr &other) const { return pointer == other.pointer; }

private:
	SurfaceMaterial *pointer = nullptr;
	std::shared_ptr<SurfaceMaterial> owned;
};

}
