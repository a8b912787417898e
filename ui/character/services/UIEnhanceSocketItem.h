#pragma once

#include "ui/character/services/BaseUICharacterItemByIndex.h"

namespace Talvaro
{

class UINonEquipItems;

// Lets the player pick a socket enhancer from the inventory, and requests that it is set into the item.
class UIEnhanceSocketItem : public BaseUICharacterItemByIndex
{
public:
	static void Describe(ClassInfo<UIEnhanceSocketItem> &c);

	UILocaleKeySetting formatKeySockets = UIFormatKeys::UI_FORMAT_SIMPLE_MIN_BY_MAX; // filled and all
	Ref<UINonEquipItems> uiSocketEnhancerItems; // the picker; its own filters are replaced
	TextRef uiTextSockets;

	bool CanEnhance() const;                 // the item has a free socket
	std::int32_t SelectedEnhancerId() const; // a data id; 0 if none is selected

	void OnClickEnhanceSocket();

protected:
	void OnShowing() override;
	bool UpdateOperation() override;

private:
	void UpdateButton() const;
};

}
