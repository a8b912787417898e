/*
 * Creates, resolves and serializes records that pair an attribute's data id with an amount. One
 * field template serves both writing and reading, so the two directions share one field order. The
 * resolved attribute is cached next to the id it was found for.
 */
#include "character/records/CharacterAttribute.h"

#include "character/records/RecordSerialization.h"
#include "core/game/GameInstance.h"
#include "core/rules/Attribute.h"

namespace Talvaro
{

namespace
{

template <class Stream, MaybeConst<CharacterAttribute> Record> void Fields(Stream &stream, Record &record)
{
	stream.Packed(record.dataId);
	stream.Packed(record.amount);
}

}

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
	auto created = std::make_shared<CharacterAttribute>();
	created->dataId = dataId;
	created->amount = amount;
	return created;
}

Attribute *CharacterAttribute::GetAttribute() const
{
	// Comparing ids lets callers assign dataId directly: after a change from 5 to 7 the mismatch
	// triggers a new lookup. A failed lookup stores 0, so an unknown id is searched again on the
	// next call.
	if (attributeDataId != dataId)
	{
		attribute = GameInstance::Attributes().Find(dataId);
		attributeDataId = attribute ? dataId : 0;
	}
	return dataId == 0 ? nullptr : attribute;
}

void CharacterAttribute::Serialize(NetWriter &writer) const
{
	Fields(writer, *this);
}

void CharacterAttribute::Deserialize(NetReader &reader)
{
	ReadAtomically(reader, *this, [](auto &stream, auto &record) { Fields(stream, record); });
}

}
