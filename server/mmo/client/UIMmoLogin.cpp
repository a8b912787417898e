#include "server/mmo/client/UIMmoLogin.h"

#include "engine/ui/widgets/InputField.h"
#include "server/mmo/client/CentralResponses.h"

namespace Talvaro::MMO
{

void UIMmoAccountForm::Describe(ClassInfo<UIMmoAccountForm> &c)
{
	c.Base<UIBase>();
	c.Fields<&UIMmoAccountForm::textUsername, &UIMmoAccountForm::textPassword>();
}

void UIMmoAccountForm::Hide()
{
	if (textPassword)
		textPassword->SetText({});
	UIBase::Hide();
}

std::string UIMmoAccountForm::TextOf(const InputField *field)
{
	return field ? field->GetText() : std::string();
}

bool UIMmoAccountForm::RequireUsernameAndPassword() const
{
	if (Username().empty())
		UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_USERNAME_IS_EMPTY);
	else if (Password().empty())
		UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_PASSWORD_IS_EMPTY);
	else
		return true;
	return false;
}

void UIMmoLogin::Describe(ClassInfo<UIMmoLogin> &c)
{
	c.Base<UIMmoAccountForm>();
	c.Fields<&UIMmoLogin::onLoginSuccess, &UIMmoLogin::onLoginFail>();
	c.Methods<&UIMmoLogin::TakeUsername, &UIMmoLogin::OnClickLogin>();
}

void UIMmoLogin::TakeUsername(const Ref<UIMmoAccountForm> &form)
{
	if (form && textUsername)
		textUsername->SetText(form->Username());
}

void UIMmoLogin::OnClickLogin()
{
	if (MMOClientInstance *client = IdleCentralSession(); client && RequireUsernameAndPassword())
		client->RequestUserLogin(Username(), Password(), RespondTo(*this, &UIMmoLogin::OnLogin));
}

void UIMmoLogin::OnLogin(AckResponseCode code, const ResponseUserLoginMessage &response)
{
	using enum ResponseUserLoginMessage::Error;
	const bool hasFailed = ShowFailure(code, response.error,
									   {{InvalidUsernameOrPassword, UITextKeys::UI_ERROR_INVALID_USERNAME_OR_PASSWORD},
										{AlreadyLogin, UITextKeys::UI_ERROR_ALREADY_LOGGED_IN}});
	(hasFailed ? onLoginFail : onLoginSuccess)();
}

}
