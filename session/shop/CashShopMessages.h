#pragma once

#include <cstdint>
#include <vector>

// The fields that follow the header of an acknowledged request or response. With an error, only the error is sent.
namespace Talvaro
{

class NetReader;
class NetWriter;

struct ResponseCashShopInfoMessage
{
	enum class Error : std::uint8_t
	{
		None = 0,
		NotAvailable = 1,
		UserNotFound = 2,
	};

	Error error = Error::None;
	std::int32_t cash = 0;
	std::vector<std::int32_t> cashShopItemIds;

	void Serialize(NetWriter &writer) const;
	void Deserialize(NetReader &reader);
};

struct RequestCashShopBuyMessage
{
	std::int32_t dataId = 0;
};

template <class Stream> void Serialize(Stream &stream, RequestCashShopBuyMessage &message)
{
	stream.Value(message.dataId);
}

struct ResponseCashShopBuyMessage
{
	enum class Error : std::uint8_t
	{
		None = 0,
		NotAvailable = 1,
		UserNotFound = 2,
		ItemNotFound = 3,
		NotEnoughCash = 4,
		CannotCarryAllRewards = 5,
	};

	Error error = Error::None;
	std::int32_t dataId = 0;
	std::int32_t cash = 0; // after the purchase
};

template <class Stream> void Serialize(Stream &stream, ResponseCashShopBuyMessage &message)
{
	stream.Value(message.error);
	if (message.error != ResponseCashShopBuyMessage::Error::None)
		return;
	stream.Value(message.dataId);
	stream.Value(message.cash);
}

}
