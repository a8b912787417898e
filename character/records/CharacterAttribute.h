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

	static const Shared<CharacterAttribute> &Empty(); // never written to
	static Shared<CharacterAttribute> Create(const Attribute &attribute, std::int16_t amount);
	static Shared<CharacterAttribute> Create(std::int32_t dataId, std::int16_t amount);

	Attribute *GetAttribute() const; // none when nobody knows it

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
	bool operator==(const CharacterAttribute &other) const { return dataId == other.dataId && amount == other.amount; }

private:
	mutable Attribute *attribute = nullptr; // found for attributeDataId
	mutable std::int32_t attributeDataId = 0;
};

}
