#include "session/saves/PersistentCharacterData.h"

#include <algorithm>
#include <chrono>
#include <ctime>

#include "character/records/PlayerCharacterDataExtension.h"
#include "core/game/GameInstance.h"
#include "engine/core/scene/Application.h"
#include "engine/core/text/Log.h"
#include "engine/core/text/Text.h"
#include "session/saves/SaveFiles.h"
#include "session/saves/SaveRecords.h"

namespace Talvaro
{

namespace
{

// The low 32 bits of the local time in milliseconds since the year 1. Wraps every 49.7 days.
std::int32_t SaveTimestamp(std::chrono::system_clock::time_point now)
{
	using namespace std::chrono;
	const std::time_t seconds = system_clock::to_time_t(now);
	std::tm local{};
	localtime_r(&seconds, &local);
	const std::int64_t sinceYearOne =
		duration_cast<milliseconds>(now.time_since_epoch()).count() + 62'135'596'800'000 + local.tm_gmtoff * 1000;
	return static_cast<std::int32_t>(sinceYearOne);
}

// Sets the game's cash from its own file, once. Returns false if there is none: the cash has never changed here.
bool TryLoadCash(GameInstance &game)
{
	SaveFiles &files = SaveFiles::Current();
	if (!files.startCash)
		files.startCash = game.Cash();
	if (std::exchange(files.isCashLoaded, true))
		return true;
	const auto text = files.Read(SaveFiles::CashFile);
	int cash = 0;
	if (!text || !*text || !ParseNumber(**text, cash))
		return false;
	game.SetCash(cash);
	return true;
}

std::vector<std::string> CharacterFiles()
{
	std::vector<std::string> names = SaveFiles::Current().List();
	std::erase_if(names, [](const std::string &name)
				  { return name.find("_world_") != name.npos || name.find("_storage") != name.npos; });
	return names;
}
}

void SavePersistentCharacterData(IPlayerCharacterData &character)
{
	if (GameInstance *game = GameInstance::Singleton())
	{
		// The characters' own copies can't tell the latest balance: the spender may be deleted, and timestamps wrap.
		TryLoadCash(*game);
		if (character.UserCash() != game->Cash())
			SaveFiles::Current().Write(SaveFiles::CashFile, [text = std::to_string(character.UserCash())](SaveWriter &)
									   { return std::string_view(text); });
		game->SetCash(character.UserCash());
	}
	if (character.Id().empty())
		return;
	if (!SaveFiles::IsValidId(character.Id()))
	{
		LogError("[SaveFiles] \"{}\" is not a valid character id: {} is not saved", character.Id(),
				 character.CharacterName());
		return;
	}
	const auto copy = std::make_shared<PlayerCharacterData>(character);
	copy->lastUpdate = SaveTimestamp(Application::Current().clock.Now());
	SaveFiles::Current().Write(copy->id + ".sav", [copy](SaveWriter &writer) { return writer.Serialize(*copy); });
}

std::string LoadPersistentCharacterData(PlayerCharacterData &character, const std::string &fileName)
{
	PlayerCharacterData loaded = character;
	std::string error = ReadSaveFile(SaveFiles::Current(), fileName, loaded);
	if (error.empty() && !loaded.id.empty() && !SaveFiles::IsValidId(loaded.id))
		error = "the character id is invalid";
	if (error.empty())
		character = loaded;
	return error;
}

std::string LoadPersistentCharacterDataById(PlayerCharacterData &character, const std::string &id)
{
	return LoadPersistentCharacterData(character, id + ".sav");
}

std::vector<PlayerCharacterData> LoadAllPersistentCharacterData()
{
	std::vector<PlayerCharacterData> characters;
	std::string damaged; // that the player doesn't know of yet
	for (const std::string &name : CharacterFiles())
	{
		PlayerCharacterData character;
		const std::string error = LoadPersistentCharacterData(character, name);
		if (error.empty())
		{
			characters.push_back(character);
			continue;
		}
		LogWarning("[SaveFiles] {} is damaged, and its character not listed: {}", name, error);
		if (SaveFiles::Current().reportedCharacters.insert(name).second)
			damaged += (damaged.empty() ? "" : ", ") + name;
	}
	if (!damaged.empty())
		SaveFiles::Current().ReportDamage(damaged);
	std::stable_sort(characters.begin(), characters.end(), PlayerCharacterDataLastUpdateComparer().Desc());

	if (GameInstance *game = GameInstance::Singleton())
	{
		if (!TryLoadCash(*game) && !characters.empty())
			game->SetCash(characters.front().userCash);
		for (PlayerCharacterData &character : characters)
			character.userCash = game->Cash();
	}
	return characters;
}

bool IsLastPersistentCharacter(const std::string &id)
{
	return std::ranges::none_of(CharacterFiles(), [&](const std::string &name) { return name != id + ".sav"; });
}

void DeletePersistentCharacterData(const std::string &id)
{
	if (id.empty())
	{
		LogWarning("Cannot delete character: character id is empty");
		return;
	}
	if (GameInstance *game = GameInstance::Singleton(); game && IsLastPersistentCharacter(id))
	{
		TryLoadCash(*game);
		SaveFiles::Current().Remove(SaveFiles::CashFile);
		game->SetCash(*SaveFiles::Current().startCash);
	}
	for (const std::string &name : SaveFiles::Current().List())
		if (name == id + ".sav" || name.starts_with(id + "_storage") || name.starts_with(id + "_world_"))
			SaveFiles::Current().Remove(name);
}

void DeletePersistentCharacterData(const IPlayerCharacterData *character)
{
	if (character)
		DeletePersistentCharacterData(character->Id());
	else
		LogWarning("Cannot delete character: character data is empty");
}

}
