#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/core/content/Content.h"
#include "engine/core/content/ILoadListener.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

class Shape;
struct ShapeMesh;

// The source of an image widget: {"class": "Picture", "shape": "RedPotion"}. It is rasterised on first use at display
// resolution. Code can also create one at run time, for a downloaded image or a camera's render target.
class Picture : public Asset, public ILoadListener
{
public:
	static void Describe(ClassInfo<Picture> &c);

	Shape *shape = nullptr; // a 3D shape to render,
	float pitch = 20.0f;    // viewed from these angles in degrees,
	float yaw = -25.0f;
	Vector2 aspect{1.0f, 1.0f}; // with this aspect ratio;
	std::string file;           // or an image file under content/

	// Or an encoded image in memory. Painters detect changes by the version.
	void SetData(std::string bytes)
	{
		data = std::move(bytes);
		++version;
	}
	const std::string &Data() const { return data; }
	std::uint32_t Version() const { return version; }

	// Or a mesh made at run time, viewed like a shape. It must not change once it has been shown.
	std::shared_ptr<const ShapeMesh> mesh;

	// Or the live render target of the camera with this picture name.
	std::string camera;

	void OnLoaded(const Json &json, Loader &loader) override;

private:
	std::string data;
	std::uint32_t version = 0;
};

}
