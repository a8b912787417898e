#pragma once

#include "server/mmo/client/UIMmoLogin.h"

namespace Talvaro::MMO
{

// Makes an account. The central server checks the lengths; registering does not log in.
class UIMmoRegister : public UIMmoAccountForm
{
public:
	static void Describe(ClassInfo<UIMmoRegister> &c);

	Ref<InputField> textConfirmPassword; // optional
	Event<> onRegisterSuccess, onRegisterFail;

	std::string ConfirmPassword() const { return TextOf(textConfirmPassword); }
	bool ValidatePassword() const;
	void Hide() override;
	void OnClickRegister();
	void OnRegister(AckResponseCode code, const ResponseUserRegisterMessage &response);
};

}
