#include "world/npcs/PlayerNpc.h"

#include "engine/core/object/Describe.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void PlayerNpc::Describe(ClassInfo<PlayerNpc> &c)
{
	c.Base<Component>();
}

bool PlayerNpc::RequestNpcActivate(ObjectId objectId)
{
	return !Player().IsDead() && Call(&PlayerNpc::NetFuncNpcActivate, objectId);
}

bool PlayerNpc::RequestSelectNpcDialogMenu(std::uint8_t menuIndex)
{
	return !Player().IsDead() && Call(&PlayerNpc::NetFuncSelectNpcDialogMenu, menuIndex);
}

bool PlayerNpc::RequestBuyNpcItem(std::int16_t itemIndex, std::int16_t amount)
{
	return !Player().IsDead() && Call(&PlayerNpc::NetFuncBuyNpcItem, itemIndex, amount);
}

bool PlayerNpc::RequestShowNpcDialog(std::int32_t dataId)
{
	return !Player().IsDead() && Call(&PlayerNpc::NetFuncShowNpcDialog, dataId);
}

bool PlayerNpc::RequestShowNpcDialog2(std::int32_t dataId)
{
	return !Player().IsDead() && Call(&PlayerNpc::NetFuncShowNpcDialog2, dataId);
}

bool PlayerNpc::RequestShowNpcRefineItem()
{
	return !Player().IsDead() && Call(&PlayerNpc::NetFuncShowNpcRefineItem);
}

bool PlayerNpc::RequestShowNpcDismantleItem()
{
	return !Player().IsDead() && Call(&PlayerNpc::NetFuncShowNpcDismantleItem);
}

void PlayerNpc::NetFuncShowNpcDialog(std::int32_t dataId)
{
	Player().onShowNpcDialog(dataId);
}

void PlayerNpc::NetFuncShowNpcDialog2(std::int32_t dataId)
{
	Player().onShowNpcDialog2(dataId);
}

void PlayerNpc::NetFuncShowNpcRefineItem()
{
	Player().onShowNpcDialog(0);
	Player().onShowNpcRefineItem();
}

void PlayerNpc::NetFuncShowNpcDismantleItem()
{
	Player().onShowNpcDialog(0);
	Player().onShowNpcDismantleItem();
}

}
