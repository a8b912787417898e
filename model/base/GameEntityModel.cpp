#include "model/base/GameEntityModel.h"

#include "core/game/GameInstance.h"
#include "core/scene/PoolSystem.h"
#include "core/util/DevExtUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/visual/scene/Renderer.h"
#include "model/effects/GameEffect.h"
#include "model/equipment/ContainerSetters.h"

namespace Talvaro
{

namespace
{

void Show(const std::vector<Ref<SceneObject>> &objects, const std::vector<Ref<Renderer>> &renderers, bool isShown)
{
	for (SceneObject *object : objects)
		if (object)
			object->SetActive(isShown);
	for (Renderer *renderer : renderers)
		if (renderer)
			renderer->SetEnabled(isShown);
}

}

DevExtHook<GameEntityModel> GameEntityModel::setEffectContainersBySettersHook{"GameEntityModel",
																			  "SetEffectContainersBySetters"};

void EffectContainer::Describe(ClassInfo<EffectContainer> &c)
{
	c.Fields<&EffectContainer::effectSocket, &EffectContainer::transform>();
}

void GameEntityModel::Describe(ClassInfo<GameEntityModel> &c)
{
	c.Base<Component>();
	c.Fields<&GameEntityModel::hiddingObjects, &GameEntityModel::hiddingRenderers, &GameEntityModel::fpsHiddingObjects,
			 &GameEntityModel::fpsHiddingRenderers, &GameEntityModel::effectContainers,
			 &GameEntityModel::setEffectContainersBySetters>();
}

void GameEntityModel::SetVisibleState(EVisibleState state)
{
	if (std::exchange(visibleState, state) == state || state > EVisibleState::Fps)
		return;
	Show(hiddingObjects, hiddingRenderers, state != EVisibleState::Invisible);
	Show(fpsHiddingObjects, fpsHiddingRenderers, state == EVisibleState::Visible);
}

SceneObject *GameEntityModel::FindEffectSocket(std::string_view name) const
{
	for (const EffectContainer &container : effectContainers)
		if (container.transform && container.effectSocket == name)
			return container.transform;
	return nullptr;
}

std::vector<GameEffect *> GameEntityModel::InstantiateEffect(std::span<const Ref<PoolDescriptor>> effects)
{
	std::vector<GameEffect *> instances;
	for (PoolDescriptor *entry : effects)
	{
		GameEffect *prefab = entry ? entry->Type().Cast<GameEffect>(entry) : nullptr;
		SceneObject *socket =
			prefab && !prefab->effectSocket.empty() ? FindEffectSocket(prefab->effectSocket) : nullptr;
		if (!socket)
			continue;
		GameEffect *instance = PoolSystem::GetInstance<GameEffect>(prefab, socket->Position(), socket->Rotation());
		instance->SetFollowingTarget(socket);
		PutOnCharacterLayer(instance->Self());
		AddingNewEffect(*instance);
		instances.push_back(instance);
	}
	return instances;
}

std::vector<GameEffect *> GameEntityModel::InstantiateEffect(const Ref<PoolDescriptor> &effect)
{
	return InstantiateEffect(std::span(&effect, 1));
}

void GameEntityModel::SetEffectContainersBySetters()
{
	for (const EffectContainerSetter *setter : Self().GetAllInChildren<EffectContainerSetter>(true))
		setter->ApplyToCharacterModel(this);
	setEffectContainersBySettersHook(*this);
}

GameInstance *GameEntityModel::CurrentGameInstance() const
{
	return GameInstance::Singleton();
}

void GameEntityModel::OnLoaded(const Json &, Loader &)
{
	if (setEffectContainersBySetters)
		SetEffectContainersBySetters();
}

void GameEntityModel::PutOnCharacterLayer(SceneObject &root) const
{
	if (const GameInstance *game = CurrentGameInstance())
		root.SetLayer(game->characterLayer, true);
}

}
