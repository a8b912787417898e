#pragma once

#include <cstdint>

#include "core/language/TextKeys.h"
#include "ui/framework/panels/UIBase.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// A gold bank's balance, with buttons that ask for an amount. The server refuses what the source doesn't hold.
class UIBaseBank : public UIBase
{
public:
	static void Describe(ClassInfo<UIBaseBank> &c);

	UILocaleKeySetting formatKeyAmount = UIFormatKeys::UI_FORMAT_GOLD;
	TextRef uiTextAmount;

	void OnClickDeposit();
	void OnClickWithdraw();

	virtual void OnDepositConfirm(std::int32_t amount) = 0;
	virtual void OnWithdrawConfirm(std::int32_t amount) = 0;
	virtual std::int32_t GetAmount() const = 0;

protected:
	void OnLateUpdate() override;

private:
	void AskForAmount(TextKey title, TextKey description, void (UIBaseBank::*onConfirm)(std::int32_t));
};

// The gold that the local player's account has banked.
class UIPlayerBank : public UIBaseBank
{
public:
	static void Describe(ClassInfo<UIPlayerBank> &c) { c.Base<UIBaseBank>(); }

	void OnDepositConfirm(std::int32_t amount) override;
	void OnWithdrawConfirm(std::int32_t amount) override;
	std::int32_t GetAmount() const override;
};

// The treasury of the local player's guild; 0 without one.
class UIGuildBank : public UIBaseBank
{
public:
	static void Describe(ClassInfo<UIGuildBank> &c) { c.Base<UIBaseBank>(); }

	void OnDepositConfirm(std::int32_t amount) override;
	void OnWithdrawConfirm(std::int32_t amount) override;
	std::int32_t GetAmount() const override;
};

}
