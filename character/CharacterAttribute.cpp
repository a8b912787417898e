/*
 * Makes attribute records, resolves their data id to a definition in the game's registry and sends
 * them over the network. The definition is cached beside the id it was found for, so a changed
 * dataId is enough to make GetAttribute search again.
 */
#include "character/CharacterAttribute.h"

#include "core/Attribute.h"
#include "core/GameInstance.h"
#include "engine/net/NetReader.h"
#include "engine/net/NetWriter.h"

namespace Talvaro
{

const Shared<CharacterAttribute> &CharacterAttribute::Empty()
{
	static const auto empty = std::make_shared<CharacterAttribute>();
	return empty;
}

Shared<CharacterAttribute> CharacterAttribute::Create(const Attribute &attribute, std::int16_t amount)
{
	return Create(attribute.DataId(), amount);
}

Shared<CharacterAttribute> CharacterAttribute::Create(std::int32_t dataId, std::int16_t amount)
{
	auto made = std::make_shared<CharacterAttribute>();
	made->dataId = dataId;
	made->amount = amount;
	return made;
}

Attribute *CharacterAttribute::GetAttribute() const
{
	if (attributeDataId != dataId)
	{
		attribute = GameInstance::Attributes().Find(dataId);
		// A failed lookup stores 0, so a nonzero id that is not registered is searched for again
		// at the next call.
		attributeDataId = attribute ? dataId : 0;
	}
	return dataId == 0 ? nullptr : attribute;
}

void CharacterAttribute::Serialize(NetWriter &writer) const
{
	writer.Packed(dataId);
	writer.Packed(amount);
}

void CharacterAttribute::Deserialize(NetReader &reader)
{
	const auto readId = reader.ReadPacked<std::int32_t>();
	const auto readAmount = reader.ReadPacked<std::int16_t>();
	// Neither field is touched until both reads have succeeded.
	if (reader.HasFailed())
		return;
	dataId = readId;
	amount = readAmount;
}

}
