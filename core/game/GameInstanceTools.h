#pragma once

#include <cstdint>

#include "core/util/GraphCalculator.h"
#include "engine/core/content/ILoadListener.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class GameInstance;

// Beside the GameInstance: generates its experience table from a curve when the template is loaded.
class GameInstanceTools : public Component, public ILoadListener
{
public:
	static void Describe(ClassInfo<GameInstanceTools> &c);

	std::int16_t maxLevel = 0;
	Int32GraphCalculator expCalculator; // from the first level-up to the last
	bool calculateExp = false;          // replaces the game instance's `expTree`

	GameInstance *CacheGameInstance() const;

	void OnLoaded(const Json &json, Loader &loader) override;
};

}
