#include "session/lan/GuestSaves.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <stdexcept>
#include <utility>

#include "core/util/GenericUtils.h"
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

bool GuestSaves::Resume(PlayerCharacterData &character, const std::string &saveId)
{
	Confirm(saveId);
	auto entry = FindEntry(character.id);
	if (entry == entries.end())
		entry = entries.insert(entry, {character.id, {saveId}, nullptr});
	else if (entry->saveIds.front() != saveId) // played elsewhere since
	{
		*entry = {character.id, {saveId}, nullptr};
		isChanged = true;
	}
	if (!entry->character)
		return false;
	const std::int32_t cash = character.userCash; // all characters on the guest's device share it
	character = *entry->character;
	character.userCash = cash;
	return true;
}

const std::string &GuestSaves::Add(const std::string &characterId)
{
	auto entry = FindEntry(characterId);
	if (entry == entries.end())
		entry = entries.insert(entry, {characterId, {}, nullptr});
	constexpr std::size_t maxIds = 100; // far more than an honest guest has yet to confirm
	if (entry->saveIds.size() == maxIds)
		entry->saveIds.erase(entry->saveIds.begin() + 1); // the first is what their device holds
	return entry->saveIds.emplace_back(GenericUtils::GetUniqueId());
}

void GuestSaves::Copy(IPlayerCharacterData &character)
{
	constexpr std::size_t maxCopies = 20; // more than the guests of a moment; each may have half a megabyte
	const auto hasCopy = [](const Entry &entry) { return entry.character != nullptr; };
	const auto entry = FindEntry(character.Id());
	if (entry == entries.end())
		return;
	entry->character = std::make_shared<PlayerCharacterData>(character);
	std::rotate(entry, entry + 1, entries.end());
	if (std::ranges::count_if(entries, hasCopy) > static_cast<std::ptrdiff_t>(maxCopies))
		std::ranges::find_if(entries, hasCopy)->character.reset();
	isChanged = true;
}

void GuestSaves::Confirm(std::string_view saveId)
{
	for (Entry &entry : entries)
	{
		const auto held = std::ranges::find(entry.saveIds, saveId);
		if (held == entry.saveIds.end())
			continue;
		entry.saveIds.erase(entry.saveIds.begin(), held);
		if (entry.saveIds.size() == 1 && entry.character)
		{
			entry.character.reset();
			isChanged = true;
		}
	}
}

void GuestSaves::Forget(const std::string &characterId)
{
	std::erase_if(entries, [&](const Entry &entry) { return entry.characterId == characterId && !entry.character; });
}

std::vector<GuestSaves::Entry>::iterator GuestSaves::FindEntry(const std::string &characterId)
{
	return std::ranges::find_if(entries, [&](const Entry &entry) { return entry.characterId == characterId; });
}

void GuestSaves::Load(const std::string &hostCharacterId)
{
	GuestSaveData saved;
	if (!ReadSaveFile(SaveFiles::Current(), CopiesFile(hostCharacterId), saved).empty())
		throw std::runtime_error(SaveFiles::DamageText(CopiesFile(hostCharacterId)));
	entries = std::move(saved.guests);
	for (Entry &entry : entries)
		entry.characterId = entry.character->id;
}

void GuestSaves::SaveChanges(const std::string &hostCharacterId)
{
	if (!std::exchange(isChanged, false))
		return;
	const auto saved = std::make_shared<GuestSaveData>();
	std::ranges::copy_if(entries, std::back_inserter(saved->guests),
						 [](const Entry &entry) { return entry.character != nullptr; });
	SaveFiles::Current().Write(CopiesFile(hostCharacterId),
							   [saved](SaveWriter &writer) { return writer.Serialize(*saved); });
}

std::string GuestSaves::EnsureIdOfSave(const std::string &characterId)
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
