#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/content/ILoadListener.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

template <class Host, class... Args> class DevExtHook;
class GameEffect;
class GameInstance;
class PoolDescriptor;
class Renderer;

enum class EVisibleState : std::uint8_t
{
	Visible = 0,
	Invisible = 1,
	Fps = 2, // first-person view
};

// A named socket at which effects are placed.
struct EffectContainer
{
	std::string effectSocket;
	Ref<SceneObject> transform;
	static void Describe(ClassInfo<EffectContainer> &c);
};

// The visual side of an entity, on its object or on a child: visibility and effect sockets. Entities without animation
// can use this class as it is.
class GameEntityModel : public Component, public ILoadListener
{
public:
	static void Describe(ClassInfo<GameEntityModel> &c);
	static DevExtHook<GameEntityModel> setEffectContainersBySettersHook;

	// Hidden while Invisible.
	std::vector<Ref<SceneObject>> hiddingObjects;
	std::vector<Ref<Renderer>> hiddingRenderers;
	// Hidden while Invisible or Fps.
	std::vector<Ref<SceneObject>> fpsHiddingObjects;
	std::vector<Ref<Renderer>> fpsHiddingRenderers;
	std::vector<EffectContainer> effectContainers;
	bool setEffectContainersBySetters = false; // adds the EffectContainerSetters below when the template is loaded

	EVisibleState VisibleState() const { return visibleState; }
	void SetVisibleState(EVisibleState state);

	// The first container of this name that has a transform, or null.
	SceneObject *FindEffectSocket(std::string_view name) const;
	// Takes each GameEffect template from its pool and makes it follow its socket. Templates without a matching socket
	// are skipped.
	std::vector<GameEffect *> InstantiateEffect(std::span<const Ref<PoolDescriptor>> effects);
	std::vector<GameEffect *> InstantiateEffect(const Ref<PoolDescriptor> &effect);

	void SetEffectContainersBySetters();
	GameInstance *CurrentGameInstance() const;

	void OnLoaded(const Json &json, Loader &loader) override;

protected:
	virtual void AddingNewEffect(GameEffect &newEffect) {}
	void PutOnCharacterLayer(SceneObject &root) const;

private:
	EVisibleState visibleState = EVisibleState::Visible;
};

}
