#pragma once

#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

struct Ray
{
	Vector3 origin = Zero;
	Vector3 direction = Forward; // unit length
};

// A view of the scene. Screen points are in pixels and viewport points run from 0 to 1, both from the bottom left.
// Their z is the distance in front of the camera, in metres.
class Camera : public Visual
{
public:
	static void Describe(ClassInfo<Camera> &c);

	float fieldOfView = 60.0f; // vertical, degrees
	bool isOrthographic = false;
	float orthographicSize = 5.0f; // half the view height, metres
	float nearClip = 0.3f, farClip = 1500.0f;
	Vector4 viewport{0.0f, 0.0f, 1.0f, 1.0f}; // left, bottom, width, height as fractions of the screen
	int order = 0;                            // higher ones draw later
	unsigned layers = ~0u;                    // culling mask
	// If set, the camera renders to the texture of this name instead of the screen, for example for a minimap.
	std::string targetTexture;
	int textureWidth = 256, textureHeight = 256; // pixels
	float refreshInterval = 0.0f;                // seconds between two renders of that texture
	// Where the main camera hears from, in its own space. A third-person rig puts it at the character.
	Vector3 listenerOffset = Zero;

	// Width divided by height. Setting 0 derives it from the viewport again.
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
	bool IsInView(Vector3 point) const; // whether it lies within the frame, hidden or not

	// The active camera tagged "MainCamera", otherwise the oldest on-screen camera, or null.
	static Camera *Main(Application &app);
	static std::vector<Camera *> All(Application &app); // active cameras, in scene order

private:
	Vector2 FrustumHalfExtents(float distance) const;
	Vector2 ToViewport(Vector2 screen) const;

	float aspect = 0.0f;
};

}
