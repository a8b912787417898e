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
	Solid,  // lit, with vertex colours
	Water,  // reflects the sky
	Glow,   // unlit
	Hidden, // not drawn
};

// A shared material; Renderer::MaterialInstance makes a private copy. Properties that the shaders don't use are still
// stored, so that game code can read them back.
class SurfaceMaterial : public Asset
{
public:
	static void Describe(ClassInfo<SurfaceMaterial> &c);

	Surface surface = Surface::Solid;
	int renderOrder = 2000; // higher values draw later; transparent surfaces always follow opaque ones
	std::vector<std::string> keywords;

	// The main colour: multiplies the vertex colours; alpha is the opacity.
	Color GetColor() const { return GetColor("_Color"); }
	void SetColor(const Color &value) { SetColor("_Color", value); }
	// Unset properties read as white or 0.
	Color GetColor(std::string_view property) const;
	bool HasColor(const std::string &property) const { return colors.contains(property); }
	void SetColor(std::string_view property, const Color &value);
	float GetFloat(std::string_view property) const;
	void SetFloat(std::string_view property, float value);
	int GetInt(std::string_view property) const { return static_cast<int>(GetFloat(property)); }
	void SetInt(std::string_view property, int value) { SetFloat(property, static_cast<float>(value)); }

	bool HasKeyword(std::string_view keyword) const;
	void SetKeyword(std::string_view keyword, bool isOn);

	// Incremented on every change, so that the renderer can detect it.
	unsigned Version() const { return version; }

private:
	friend class MaterialPtr;
	std::map<std::string, Color> colors;
	std::map<std::string, float> floats;
	unsigned version = 1;
};

// Points to a material asset or to a reference-counted material instance.
class MaterialPtr
{
public:
	MaterialPtr() = default;
	MaterialPtr(std::nullptr_t) {}
	MaterialPtr(SurfaceMaterial *asset) : pointer(asset) {}
	static MaterialPtr Copy(const SurfaceMaterial *original);

	bool IsInstance() const { return owned != nullptr; }
	SurfaceMaterial *operator->() const { return pointer; }
	SurfaceMaterial &operator*() const { return *pointer; }
	operator SurfaceMaterial *() const { return pointer; }
	bool operator==(const MaterialPtr &other) const { return pointer == other.pointer; }

private:
	SurfaceMaterial *pointer = nullptr;
	std::shared_ptr<SurfaceMaterial> owned;
};

}
