#pragma once

#include "server/mmo/client/MMOClientInstance.h"
#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

class InputField;

}

namespace Talvaro::MMO
{

// What the login and the register window share. Name and password are sent as typed.
class UIMmoAccountForm : public UIBase
{
public:
	static void Describe(ClassInfo<UIMmoAccountForm> &c);

	Ref<InputField> textUsername, textPassword;

	std::string Username() const { return TextOf(textUsername); }
	std::string Password() const { return TextOf(textPassword); }
	void Hide() override; // forgets the password

protected:
	static std::string TextOf(const InputField *field);
	// Tells the player if the name or the password is empty.
	bool RequireUsernameAndPassword() const;
};

class UIMmoLogin : public UIMmoAccountForm
{
public:
	static void Describe(ClassInfo<UIMmoLogin> &c);

	Event<> onLoginSuccess, onLoginFail; // raised before the session stores the new identity

	void TakeUsername(const Ref<UIMmoAccountForm> &form); // of a new account
	void OnClickLogin();
	void OnLogin(AckResponseCode code, const ResponseUserLoginMessage &response);
};

}
