#include "session/lan/GuestSaves.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <utility>

#include "core/util/GenericUtils.h"
#include "engine/core/text/Log.h"
#include "session/saves/SaveRecords.h"

namespace Talvaro
{

namespace
{

struct GuestSaveData
{
	std::vector<GuestSaves::Entry> guests;
};

std::string CopiesFile(const std::string &hostCharacterId)
{
	return hostCharacterId + "_storage_visitors.sav";
}

std::string IdFile(const std::string &characterId)
{
	return characterId + "_storage_saveid.sav";
}

}

template <> struct SerializationSurrogate<GuestSaves::Entry>
{
	static constexpr std::string_view Name = "GuestSave";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, GuestSaves::Entry &entry)
	{
		info.Value("character", entry.character);
		info.List("saveIds", entry.saveIds);
	}
};

template <> struct SerializationSurrogate<GuestSaveData>
{
	static constexpr std::string_view Name = "GuestSaveData";
	static constexpr SaveKind Kind = SaveKind::Object;
	template <class Info> static void Members(Info &info, GuestSaveData &data) { info.List("guests", data.guests); }
};

void GuestSaves::Resume(PlayerCharacterData &character, const std::string &saveId)
{
	Confirm(saveId);
	const auto entry = FindEntry(character.id);
	if (entry == entries.end())
		entries.push_back({character, {saveId}});
	else if (entry->saveIds.front() != saveId)
		*entry = {character, {saveId}}; // played elsewhere since
	else if (entry->saveIds.size() > 1)
	{
		const std::int32_t cash = character.userCash; // all characters on the guest's device share it
		character = entry->character;
		character.userCash = cash;
	}
}

const std::string &GuestSaves::Add(const PlayerCharacterData &character)
{
	constexpr std::size_t maxEntries = 20; // more than the guests of a moment; each may have half a megabyte
	constexpr std::size_t maxIds = 100;    // far more than an honest guest has yet to confirm
	const auto entry = FindEntry(character.id);
	Entry changed{character, entry == entries.end() ? std::vector<std::string>() : std::move(entry->saveIds)};
	changed.saveIds.push_back(GenericUtils::GetUniqueId());
	if (changed.saveIds.size() > maxIds)
		changed.saveIds.erase(changed.saveIds.begin() + 1); // the first is what their device holds
	if (entry != entries.end())
		entries.erase(entry);
	if (entries.size() >= maxEntries)
		entries.erase(entries.begin());
	isChanged = true;
	return entries.emplace_back(std::move(changed)).saveIds.back();
}

void GuestSaves::Confirm(std::string_view saveId)
{
	for (auto &[character, saveIds] : entries)
		if (const auto held = std::ranges::find(saveIds, saveId); held != saveIds.end() && held != saveIds.begin())
		{
			saveIds.erase(saveIds.begin(), held);
			isChanged = true;
		}
}

void GuestSaves::Forget(const std::string &characterId)
{
	std::erase_if(entries,
				  [&](const Entry &entry) { return entry.character.id == characterId && entry.saveIds.size() == 1; });
}

std::vector<GuestSaves::Entry>::iterator GuestSaves::FindEntry(const std::string &characterId)
{
	return std::ranges::find_if(entries, [&](const Entry &entry) { return entry.character.id == characterId; });
}

void GuestSaves::Load(const std::string &hostCharacterId)
{
	GuestSaveData saved;
	const std::string error = ReadSaveFile(SaveFiles::Current(), CopiesFile(hostCharacterId), saved);
	if (!error.empty())
		LogError("[GuestSaves] {} is damaged: {}", CopiesFile(hostCharacterId), error);
	entries = std::move(saved.guests);
}

void GuestSaves::SaveChanges(const std::string &hostCharacterId)
{
	if (!std::exchange(isChanged, false))
		return;
	const auto saved = std::make_shared<GuestSaveData>();
	std::ranges::copy_if(entries, std::back_inserter(saved->guests),
						 [](const Entry &entry) { return entry.saveIds.size() > 1; });
	SaveFiles::Current().Write(CopiesFile(hostCharacterId),
							   [saved](SaveWriter &writer) { return writer.Serialize(*saved); });
}

std::string GuestSaves::IdOfSave(const std::string &characterId)
{
	const auto saved = SaveFiles::Current().Read(IdFile(characterId));
	if (saved && *saved && SaveFiles::IsValidId(**saved))
		return **saved;
	const std::string id = GenericUtils::GetUniqueId();
	SetIdOfSave(characterId, id);
	return id;
}

void GuestSaves::SetIdOfSave(const std::string &characterId, const std::string &saveId)
{
	SaveFiles::Current().Write(IdFile(characterId), [saveId](SaveWriter &) { return std::string_view(saveId); });
}

void GuestSaves::RenewIdOfSave(const std::string &characterId)
{
	if (const auto saved = SaveFiles::Current().Read(IdFile(characterId)); saved && *saved)
		SetIdOfSave(characterId, GenericUtils::GetUniqueId());
}

}
