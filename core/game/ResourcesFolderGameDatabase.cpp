#include "core/game/ResourcesFolderGameDatabase.h"

#include "core/actors/Faction.h"
#include "core/actors/MonsterCharacter.h"
#include "core/actors/PlayerCharacter.h"
#include "core/actors/Quest.h"
#include "core/contracts/BaseNpcDialog.h"
#include "core/contracts/EntityTemplates.h"
#include "core/contracts/ICharacterEntity.h"
#include "core/game/GameInstance.h"
#include "core/items/BaseItem.h"
#include "core/maps/BaseMapInfo.h"
#include "core/rules/Attribute.h"
#include "core/skills/BaseSkill.h"
#include "core/skills/GuildSkill.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void ResourcesFolderGameDatabase::Describe(ClassInfo<ResourcesFolderGameDatabase> &c)
{
	c.Base<BaseGameDatabase>();
}

namespace
{

template <class T> std::vector<BaseCharacter *> Characters(const Content &content)
{
	const std::vector<T *> found = content.All<T>();
	return {found.begin(), found.end()};
}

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
	gameInstance.LoadedGameData();
}

}
