#pragma once

#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

struct Ray
{
	Vector3 origin = Zero;
	Vector3 direction = Forward; // of length 1
};

// A view of the scene. Screen points are pixels, viewport points run from 0 to 1; both begin at the bottom left. Their
// third number is the distance in front of the camera, in metres.
class Camera : public Visual
{
public:
	static void Describe(ClassInfo<Camera> &c);

	float fieldOfView = 60.0f; // from bottom to top, degrees
	bool isOrthographic = false;
	float orthographicSize = 5.0f; // half the height of what is seen, metres
	float nearDistance = 0.3f, farDistance = 1500.0f;
	Vector4 viewport{0.0f, 0.0f, 1.0f, 1.0f}; // left, bottom, width and height as parts of the screen
	int order = 0;                            // higher ones draw later
	unsigned layers = ~0u;                    // the layers that it sees
	// With a name the camera isn't on the screen: pictures in windows that name it show what it sees, such as a map.
	std::string picture;
	int pictureWidth = 256, pictureHeight = 256; // pixels

	// Width to height. 0 follows the viewport again.
	float Aspect() const;
	void SetAspect(float value) { aspect = value; }

	int PixelWidth() const;
	int PixelHeight() const;

	Ray ScreenPointToRay(Vector2 point) const; // begins on the near plane
	Ray ViewportPointToRay(Vector2 point) const;
	Vector3 ScreenToWorld(Vector3 point) const;
	Vector3 ViewportToWorld(Vector3 point) const;
	Vector3 WorldToScreen(Vector3 point) const; // behind the camera the distance is negative
	Vector3 WorldToViewport(Vector3 point) const;

	// The running camera tagged "MainCamera", otherwise the first one; none without cameras.
	static Camera *Main(Application &app);
	static std::vector<Camera *> All(Application &app); // running ones, in the scene's order

private:
	Vector2 HalfSize(float distance) const;
	Vector2 ToViewport(Vector2 screen) const;

	float aspect = 0.0f;
};

}
