#include "server/mmo/client/UIMmoRegister.h"

#include "engine/ui/widgets/InputField.h"
#include "server/mmo/client/CentralResponses.h"

namespace Talvaro::MMO
{

void UIMmoRegister::Describe(ClassInfo<UIMmoRegister> &c)
{
	c.Base<UIMmoAccountForm>();
	c.Fields<&UIMmoRegister::textConfirmPassword, &UIMmoRegister::onRegisterSuccess, &UIMmoRegister::onRegisterFail>();
	c.Methods<&UIMmoRegister::OnClickRegister>();
}

bool UIMmoRegister::ValidatePassword() const
{
	return !Password().empty() && (!textConfirmPassword || Password() == ConfirmPassword());
}

void UIMmoRegister::Hide()
{
	if (textConfirmPassword)
		textConfirmPassword->SetText({});
	UIMmoAccountForm::Hide();
}

void UIMmoRegister::OnClickRegister()
{
	MMOClientInstance *client = IdleCentralSession();
	if (!client || !RequireUsernameAndPassword())
		return;
	if (!ValidatePassword())
		return UISceneGlobal::ShowErrorDialog(UITextKeys::UI_ERROR_INVALID_CONFIRM_PASSWORD);
	client->RequestUserRegister(Username(), Password(), RespondTo(*this, &UIMmoRegister::OnRegister));
}

void UIMmoRegister::OnRegister(AckResponseCode code, const ResponseUserRegisterMessage &response)
{
	using enum ResponseUserRegisterMessage::Error;
	const bool hasFailed = ShowFailure(code, response.error,
									   {{TooShortUsername, UITextKeys::UI_ERROR_USERNAME_TOO_SHORT},
										{TooLongUsername, UITextKeys::UI_ERROR_USERNAME_TOO_LONG},
										{TooShortPassword, UITextKeys::UI_ERROR_PASSWORD_TOO_SHORT},
										{UsernameAlreadyExisted, UITextKeys::UI_ERROR_USERNAME_EXISTED},
										{TooManyNewcomers, "UI_ERROR_TOO_MANY_NEWCOMERS"}});
	(hasFailed ? onRegisterFail : onRegisterSuccess)();
}

}
