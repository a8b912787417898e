#pragma once

#include <cstdint>
#include <string>

#include "engine/core/content/Content.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

// What an image widget shows: {"class": "Picture", "shape": "RedPotion"}. It is drawn when it is first needed, as sharp
// as the screen allows. Code can make one of its own, outside the content, for what it downloads or what a camera sees.
class Picture : public Asset
{
public:
	static void Describe(ClassInfo<Picture> &c);

	std::string shape;  // a model that is painted from the side,
	float tilt = 20.0f; // seen from above by so many degrees,
	float turn = -25.0f;
	Vector2 aspect{1.0f, 1.0f}; // on an area of these proportions
	std::string file;           // or an image file below content/

	// Or an image file in memory. Painters look at the version to find out about changes.
	void SetData(std::string bytes)
	{
		data = std::move(bytes);
		++version;
	}
	const std::string &Data() const { return data; }
	std::uint32_t Version() const { return version; }

	// Or what the camera with this picture name sees, live.
	std::string camera;

private:
	std::string data;
	std::uint32_t version = 0;
};

}
