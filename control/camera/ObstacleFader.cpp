#include "control/camera/ObstacleFader.h"

#include <algorithm>
#include <utility>

#include "core/util/GenericUtils.h"
#include "engine/visual/scene/Renderer.h"

namespace Talvaro
{

namespace
{

// A renderer without materials draws with the default one, of which it can have an instance too.
template <class F> void ForEachMaterialInstance(Renderer &renderer, F &&change)
{
	for (std::size_t i = 0; i < std::max<std::size_t>(renderer.Materials().size(), 1); ++i)
		change(*renderer.MaterialInstance(i));
}

void SetAlphaBlending(Renderer &renderer, bool isOn)
{
	constexpr int zero = 0, one = 1, sourceAlpha = 5, oneMinusSourceAlpha = 10;
	ForEachMaterialInstance(renderer,
							[&](SurfaceMaterial &material)
							{
								material.SetInt("_SrcBlend", isOn ? sourceAlpha : one);
								material.SetInt("_DstBlend", isOn ? oneMinusSourceAlpha : zero);
								material.SetInt("_ZWrite", isOn ? 0 : 1);
								material.SetKeyword("_ALPHATEST_ON", false);
								material.SetKeyword("_ALPHABLEND_ON", isOn);
								material.SetKeyword("_ALPHAPREMULTIPLY_ON", false);
								material.renderOrder = isOn ? 3000 : 2000;
							});
}

}

void ObstacleFader::Fade(SceneObject &object)
{
	auto found = std::find_if(obstacles.begin(), obstacles.end(),
							  [&](const Obstacle &obstacle) { return obstacle.object == &object; });
	if (found == obstacles.end())
	{
		found = obstacles.insert(found, {.object = &object});
		for (Renderer *renderer : object.GetAllInChildren<Renderer>())
		{
			SetMaterialsToFade(*renderer);
			found->renderers.emplace_back(renderer);
		}
	}
	found->isBlocking = true;
}

void ObstacleFader::Update(float deltaTime)
{
	constexpr float range = 1.0f - FadedAlpha;
	std::erase_if(obstacles, [](const Obstacle &obstacle)
				  { return !obstacle.object || (!obstacle.isBlocking && obstacle.alpha == 1.0f); });
	for (Obstacle &obstacle : obstacles)
		obstacle.SetAlpha(std::exchange(obstacle.isBlocking, false)
							  ? MoveTowards(obstacle.alpha, FadedAlpha, range * deltaTime / FadeOutDuration)
							  : MoveTowards(obstacle.alpha, 1.0f, range * deltaTime / FadeInDuration));
}

void ObstacleFader::RestoreAll()
{
	for (Obstacle &obstacle : obstacles)
		obstacle.SetAlpha(1.0f);
	obstacles.clear();
}

bool ObstacleFader::IsFaded(const SceneObject &object) const
{
	return std::ranges::any_of(obstacles, [&](const Obstacle &obstacle)
							   { return obstacle.object && object.IsDescendantOf(*obstacle.object); });
}

void ObstacleFader::SetMaterialsToFade(Renderer &renderer)
{
	SetAlphaBlending(renderer, true);
}

void ObstacleFader::SetMaterialsToOpaque(Renderer &renderer)
{
	SetAlphaBlending(renderer, false);
}

void ObstacleFader::SetMaterialsAlpha(Renderer &renderer, float alpha)
{
	ForEachMaterialInstance(renderer, [&](SurfaceMaterial &material)
							{ material.SetColor(GenericUtils::SetAlpha(material.GetColor(), alpha)); });
}

void ObstacleFader::Obstacle::SetAlpha(float value)
{
	if (std::exchange(alpha, value) == value)
		return;
	for (Renderer *renderer : renderers)
		if (renderer)
			SetMaterialsAlpha(*renderer, value);
}

}
