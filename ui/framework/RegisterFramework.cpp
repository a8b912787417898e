/*
 * Registers the framework's UI classes in groups through RegisterClasses, from the plain panels to
 * the language widgets. A new class that content files should name has to be added to one of these
 * calls, besides having its own Describe.
 */
#include "ui/framework/RegisterFramework.h"

#include "ui/framework/dialogs/UISceneGlobal.h"
#include "ui/framework/dialogs/UISceneLoading.h"
#include "ui/framework/language/ChangeLanguage.h"
#include "ui/framework/lists/UIList.h"
#include "ui/framework/nameplates/UICharacterEntity.h"
#include "ui/framework/panels/UIGroup.h"
#include "ui/framework/widgets/DropdownWrapper.h"
#include "ui/framework/widgets/UIClick.h"
#include "ui/framework/widgets/UICombatText.h"
#include "ui/framework/widgets/UIDragHandler.h"

namespace Talvaro
{

void RegisterUiFramework()
{
	RegisterClasses<UIBase, UIGroup, UIList>();
	// UIDialog and UILoadingOverlay are bases of classes in this group and are not registered
	// themselves; the derived classes name them in their Describe.
	RegisterClasses<UISceneGlobal, UIMessageDialog, UIInputDialog, UISceneLoading, UINetworkSceneLoading>();
	RegisterClasses<TextWrapper, InputFieldWrapper, DropdownWrapper>();
	RegisterClasses<TextWrapperRegister, InputFieldWrapperRegister, DropdownWrapperRegister>();
	RegisterClasses<UIBaseGameEntity, UIDamageableEntity, UICharacterEntity>();
	RegisterClasses<UIClick, UIMouseClickHandler, UIDragHandler>();
	RegisterClasses<UICombatText, UIFollowWorldObject, UIFollowWorldPosition>();
	RegisterClasses<UILanguageText, TextSetterByLocaleKey, TextSetterByGameDataTitle,
					TextSetterByGameDataDescription>();
	RegisterClasses<OnClickChangeLanguage, OnToggleChangeLanguage>();
}

}
