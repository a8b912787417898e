/*
 * Registers all game data found in the application's content with GameInstance, so nothing has to
 * be listed by hand. Assets are collected by class and entity templates by the interface they
 * offer; LoadData then reports that loading is done.
 */
#include "core/ResourcesFolderGameDatabase.h"

#include "core/Attribute.h"
#include "core/BaseItem.h"
#include "core/BaseMapInfo.h"
#include "core/BaseNpcDialog.h"
#include "core/BaseSkill.h"
#include "core/EntityTemplates.h"
#include "core/Faction.h"
#include "core/GameInstance.h"
#include "core/GuildSkill.h"
#include "core/ICharacterEntity.h"
#include "core/MonsterCharacter.h"
#include "core/PlayerCharacter.h"
#include "core/Quest.h"
#include "engine/core/Application.h"
#include "engine/core/Describe.h"

namespace Talvaro
{

void ResourcesFolderGameDatabase::Describe(ClassInfo<ResourcesFolderGameDatabase> &c)
{
	c.Base<BaseGameDatabase>();
}

namespace
{

// A vector of derived pointers doesn't convert to a vector of base pointers, so the elements are
// copied one by one. T must derive from BaseCharacter.
template <class T> std::vector<BaseCharacter *> Characters(const Content &content)
{
	const std::vector<T *> found = content.All<T>();
	return {found.begin(), found.end()};
}

// Does the same for entity templates, wrapping each found pointer in a Ref.
template <class T> std::vector<Ref<T>> Templates(Content &content)
{
	const std::vector<T *> found = content.TemplatesWith<T>();
	return {found.begin(), found.end()};
}

}

void ResourcesFolderGameDatabase::LoadData(GameInstance &gameInstance)
{
	Content &content = gameInstance.App().content;
	GameInstance::AddAttributes(content.All<Attribute>());
	GameInstance::AddItems(content.All<BaseItem>());
	GameInstance::AddSkills(content.All<BaseSkill>());
	GameInstance::AddNpcDialogs(content.All<BaseNpcDialog>());
	GameInstance::AddQuests(content.All<Quest>());
	GameInstance::AddGuildSkills(content.All<GuildSkill>());
	GameInstance::AddCharacters(Characters<PlayerCharacter>(content));
	GameInstance::AddCharacters(Characters<MonsterCharacter>(content));
	GameInstance::AddMapInfos(content.All<BaseMapInfo>());
	GameInstance::AddFactions(content.All<Faction>());
	GameInstance::AddCharacterEntities(Templates<ICharacterEntity>(content));
	GameInstance::AddVehicleEntities(Templates<IVehicleEntity>(content));
	// Comes after the last Add call, because it announces that the data is registered.
	gameInstance.LoadedGameData();
}

}
