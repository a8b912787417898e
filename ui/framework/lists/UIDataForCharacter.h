#pragma once

#include "character/records/ICharacterData.h"
#include "ui/framework/lists/UISelectionEntry.h"

namespace Talvaro
{

class BaseGameEntity;
class BasePlayerCharacterEntity;
class ItemRequests;

// A reference to a character entity or record that an entry can keep: an entity reads as null once it is destroyed; a
// record is kept alive.
class CharacterRef
{
public:
	CharacterRef() = default;
	CharacterRef(std::nullptr_t) {}
	template <class T>
		requires std::is_base_of_v<ICharacterData, T>
	CharacterRef(std::shared_ptr<T> value) : record(std::move(value))
	{
	}
	// `value` must be an entity.
	template <class T>
		requires std::is_base_of_v<ICharacterData, T>
	CharacterRef(T *value) : entity(value)
	{
	}

	ICharacterData *Get() const { return record ? record.get() : entity.Get(); }
	ICharacterData *operator->() const { return Get(); }
	ICharacterData &operator*() const { return *Get(); }
	explicit operator bool() const { return Get() != nullptr; }

	ICharacterData *Entity() const { return entity; } // null for a record

	// True only for the entity of the local player, never for a record.
	bool IsOwningCharacter() const;

private:
	std::shared_ptr<ICharacterData> record;
	Ref<ICharacterData> entity;
};

// The local player's entity, or null.
BasePlayerCharacterEntity *LocalPlayerCharacter();
ItemRequests &LocalItemRequests(); // only while there is a local player

// Whether the local player has walked away from what a window is about, or it is gone. A step out of reach keeps the
// window open.
bool HasLocalPlayerLeft(const BaseGameEntity *entity);

// An entry for something that belongs to a character, such as an item, a skill or a buff.
template <class T> class UIDataForCharacter : public UISelectionEntry<T>
{
public:
	const CharacterRef &Character() const { return character; }
	int IndexOfData() const { return indexOfData; } // in the character's list
	static BasePlayerCharacterEntity *OwningCharacter() { return LocalPlayerCharacter(); }
	bool IsOwningCharacter() const { return character.IsOwningCharacter(); }

	virtual void Setup(T value, CharacterRef owner, int index)
	{
		character = std::move(owner);
		indexOfData = index;
		this->SetData(std::move(value));
	}
	void Mirror(const UIDataForCharacter &other) { Setup(other.Data(), other.character, other.indexOfData); }

private:
	CharacterRef character;
	int indexOfData = 0;
};

}
