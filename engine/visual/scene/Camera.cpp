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
	c.LateOrder(LateStep::Cameras);
	c.Field("fieldOfView", &Camera::fieldOfView);
	c.Field("isOrthographic", &Camera::isOrthographic);
	c.Field("orthographicSize", &Camera::orthographicSize);
	c.Field("nearDistance", &Camera::nearDistance);
	c.Field("farDistance", &Camera::farDistance);
	c.Field("viewport", &Camera::viewport);
	c.Field("order", &Camera::order);
	c.Field("layers", &Camera::layers);
	c.Field("picture", &Camera::picture);
	c.Field("pictureWidth", &Camera::pictureWidth);
	c.Field("pictureHeight", &Camera::pictureHeight);
}

int Camera::PixelWidth() const
{
	return picture.empty() ? std::max(1L, std::lround(App().Get<Screen>().width * viewport.z)) : pictureWidth;
}

int Camera::PixelHeight() const
{
	return picture.empty() ? std::max(1L, std::lround(App().Get<Screen>().height * viewport.w)) : pictureHeight;
}

float Camera::Aspect() const
{
	return aspect > 0.0f ? aspect : static_cast<float>(PixelWidth()) / static_cast<float>(PixelHeight());
}

// Half the width and height of what is seen at a distance.
Vector2 Camera::HalfSize(float distance) const
{
	const float high = isOrthographic ? orthographicSize : distance * std::tan(glm::radians(fieldOfView) / 2.0f);
	return {high * Aspect(), high};
}

Vector2 Camera::ToViewport(Vector2 point) const
{
	if (!picture.empty())
		return point / Vector2(pictureWidth, pictureHeight);
	const Screen &screen = App().Get<Screen>();
	return {(point.x / screen.width - viewport.x) / viewport.z, (point.y / screen.height - viewport.y) / viewport.w};
}

Vector3 Camera::ViewportToWorld(Vector3 point) const
{
	const Vector2 aside = (Vector2(point) * 2.0f - 1.0f) * HalfSize(point.z);
	return Position() + Rotation() * Vector3(aside, point.z);
}

Ray Camera::ViewportPointToRay(Vector2 point) const
{
	const Vector3 from = ViewportToWorld({point, nearDistance});
	return {from, Normalized(ViewportToWorld({point, nearDistance + 1.0f}) - from)};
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
	// On the camera's own plane nothing has a place on the screen; far aside is the honest answer.
	const float distance = isOrthographic || std::abs(local.z) > 1e-5f ? local.z : 1e-5f;
	return {Vector2(local) / HalfSize(distance) * 0.5f + 0.5f, local.z};
}

Vector3 Camera::WorldToScreen(Vector3 point) const
{
	const Vector3 at = WorldToViewport(point);
	if (!picture.empty())
		return {at.x * pictureWidth, at.y * pictureHeight, at.z};
	const Screen &screen = App().Get<Screen>();
	return {(viewport.x + at.x * viewport.z) * screen.width, (viewport.y + at.y * viewport.w) * screen.height, at.z};
}

std::vector<Camera *> Camera::All(Application &app)
{
	return app.scenes.All<Camera>();
}

Camera *Camera::Main(Application &app)
{
	Camera *first = nullptr;
	for (Visual *visual : app.Get<VisualWorld>().Shown())
		if (auto *camera = visual->Type().Cast<Camera>(visual))
		{
			if (camera->Self().Tag() == "MainCamera")
				return camera;
			if (camera->picture.empty() && (!first || camera->Identity() < first->Identity()))
				first = camera;
		}
	return first;
}

}
