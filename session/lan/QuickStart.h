#pragma once

#include "character/records/PlayerCharacterData.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class BaseMapInfo;
class BasePlayerCharacterEntity;

// For content authors: plays a scene alone with a fresh character, without the menus. Nothing is saved.
//
// A registered map needs only Play. Any other scene becomes playable with this component, at the start position.
class QuickStart : public Component
{
public:
	static void Describe(ClassInfo<QuickStart> &c);

	Ref<BasePlayerCharacterEntity> playerPrefab; // a 2D entity switches the game to 2D; default: see DefaultPlayer

	// The first registered map with this scene, or null.
	static BaseMapInfo *FindMap(const std::string &sceneName);
	// The first registered 3D player template, or null.
	static BasePlayerCharacterEntity *DefaultPlayer();
	// A new character of the template's default class, at the map's start position.
	static PlayerCharacterData MakeCharacter(const BasePlayerCharacterEntity &prefab, const BaseMapInfo &map,
											 const std::string &name);
	// Returns false if there is no session manager or no player template.
	static bool Play(const BaseMapInfo &map, const BasePlayerCharacterEntity *prefab = nullptr);

protected:
	void OnStart() override;
};

}
