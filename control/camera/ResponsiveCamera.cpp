#include "control/camera/ResponsiveCamera.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Screen.h"

namespace Talvaro
{

void ResponsiveCamera::Describe(ClassInfo<ResponsiveCamera> &c)
{
	c.Base<Component>();
	c.Fields<&ResponsiveCamera::targetWidth, &ResponsiveCamera::targetHeight>();
}

void ResponsiveCamera::OnLateUpdate()
{
	auto *camera = Get<Camera>();
	const Screen &screen = App().Get<Screen>();
	if (!camera || targetWidth <= 0.0f || targetHeight <= 0.0f || screen.width <= 0 || screen.height <= 0)
		return;
	const float scale =
		static_cast<float>(screen.width) / static_cast<float>(screen.height) * targetHeight / targetWidth;
	const Vector2 size{std::min(1.0f / scale, 1.0f), std::min(scale, 1.0f)};
	camera->viewport = {(1.0f - size) * 0.5f, size};
}

}
