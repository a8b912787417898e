#pragma once

#include <cstdint>

#include "character/records/Shared.h"

namespace Talvaro
{

class Attribute;
class NetReader;
class NetWriter;

// Points that a character has put into an attribute.
class CharacterAttribute
{
public:
	std::int32_t dataId = 0;
	std::int16_t amount = 0;

	static const Shared<CharacterAttribute> &Empty(); // sentinel; must not be modified
	static Shared<CharacterAttribute> Create(const Attribute &attribute, std::int16_t amount);
	static Shared<CharacterAttribute> Create(std::int32_t dataId, std::int16_t amount);

	Attribute *GetAttribute() const; // null for an unknown data id

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterAttribute &other) const { return dataId == other.dataId && amount == other.amount; }

private:
	mutable Attribute *attribute = nullptr; // cached for attributeDataId
	mutable std::int32_t attributeDataId = 0;
};

}
