/*
 * Writes and reads the shop's info response, in the same field order on both sides: error, cash,
 * number of ids, ids.
 */
#include "session/shop/CashShopMessages.h"

#include "engine/net/wire/NetReader.h"
#include "engine/net/wire/NetWriter.h"

namespace Talvaro
{

// The ids are fixed-width, unlike the elements of a standard list.
void ResponseCashShopInfoMessage::Serialize(NetWriter &writer) const
{
	writer.Value(error);
	if (error != Error::None)
		return;
	writer.Value(cash);
	writer.Value(static_cast<std::int32_t>(cashShopItemIds.size()));
	for (const std::int32_t id : cashShopItemIds)
		writer.Value(id);
}

void ResponseCashShopInfoMessage::Deserialize(NetReader &reader)
{
	reader.Value(error);
	// The sender stopped here as well, so cash and ids keep the values they had.
	if (error != Error::None)
		return;
	reader.Value(cash);
	cashShopItemIds.resize(static_cast<std::size_t>(reader.ReadCount(sizeof(std::int32_t))));
	for (std::int32_t &id : cashShopItemIds)
		reader.Value(id);
}

}
