#include "engine/visual/scene/Camera.h"

#include <cmath>

#include <glm/trigonometric.hpp>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/scene/Screen.h"

namespace Talvaro
{

void Camera::Describe(ClassInfo<Camera> &c)
{
	c.Base<Visual>();
	c.SetLateUpdateOrder(LateUpdateOrder::Cameras);
	c.Fields<&Camera::fieldOfView, &Camera::isOrthographic, &Camera::orthographicSize, &Camera::nearClip,
			 &Camera::farClip, &Camera::viewport, &Camera::order, &Camera::layers, &Camera::targetTexture,
			 &Camera::textureWidth, &Camera::refreshInterval, &Camera::textureHeight>();
}

int Camera::PixelWidth() const
{
	return targetTexture.empty() ? std::max(1L, std::lround(App().Get<Screen>().width * viewport.z)) : textureWidth;
}

int Camera::PixelHeight() const
{
	return targetTexture.empty() ? std::max(1L, std::lround(App().Get<Screen>().height * viewport.w)) : textureHeight;
}

float Camera::Aspect() const
{
	return aspect > 0.0f ? aspect : static_cast<float>(PixelWidth()) / static_cast<float>(PixelHeight());
}

// Half the width and height of the view frustum at a distance.
Vector2 Camera::FrustumHalfExtents(float distance) const
{
	const float halfHeight = isOrthographic ? orthographicSize : distance * std::tan(glm::radians(fieldOfView) / 2.0f);
	return {halfHeight * Aspect(), halfHeight};
}

Vector2 Camera::ToViewport(Vector2 point) const
{
	if (!targetTexture.empty())
		return point / Vector2(textureWidth, textureHeight);
	const Screen &screen = App().Get<Screen>();
	return {(point.x / screen.width - viewport.x) / viewport.z, (point.y / screen.height - viewport.y) / viewport.w};
}

Vector3 Camera::ViewportToWorld(Vector3 point) const
{
	const Vector2 offset = (Vector2(point) * 2.0f - 1.0f) * FrustumHalfExtents(point.z);
	return Position() + Rotation() * Vector3(offset, point.z);
}

Ray Camera::ViewportPointToRay(Vector2 point) const
{
	const Vector3 from = ViewportToWorld({point, nearClip});
	return {from, Normalized(ViewportToWorld({point, nearClip + 1.0f}) - from)};
}

Ray Camera::ScreenPointToRay(Vector2 point) const
{
	return ViewportPointToRay(ToViewport(point));
}

Vector3 Camera::ScreenToWorld(Vector3 point) const
{
	return ViewportToWorld({ToViewport(point), point.z});
}

Vector3 Camera::WorldToViewport(Vector3 point) const
{
	const Vector3 local = glm::inverse(Rotation()) * (point - Position());
	// Avoids dividing by zero for points on the camera plane; they project far off screen.
	const float distance = isOrthographic || std::abs(local.z) > 1e-5f ? local.z : 1e-5f;
	return {Vector2(local) / FrustumHalfExtents(distance) * 0.5f + 0.5f, local.z};
}

bool Camera::IsInView(Vector3 point) const
{
	const Vector3 view = WorldToViewport(point);
	return view.z > 0.0f && view.x > 0.0f && view.x < 1.0f && view.y > 0.0f && view.y < 1.0f;
}

Vector3 Camera::WorldToScreen(Vector3 point) const
{
	const Vector3 point01 = WorldToViewport(point);
	if (!targetTexture.empty())
		return {point01.x * textureWidth, point01.y * textureHeight, point01.z};
	const Screen &screen = App().Get<Screen>();
	return {(viewport.x + point01.x * viewport.z) * screen.width, (viewport.y + point01.y * viewport.w) * screen.height,
			point01.z};
}

std::vector<Camera *> Camera::All(Application &app)
{
	return app.scenes.All<Camera>();
}

Camera *Camera::Main(Application &app)
{
	Camera *first = nullptr;
	for (Visual *visual : app.Get<VisualWorld>().Active())
		if (auto *camera = visual->Type().Cast<Camera>(visual))
		{
			if (camera->Self().Tag() == "MainCamera")
				return camera;
			if (camera->targetTexture.empty() && (!first || camera->Identity() < first->Identity()))
				first = camera;
		}
	return first;
}

}
