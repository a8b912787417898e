#pragma once

#include <string>

#include "ui/framework/panels/UIBase.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// Base of the global dialogs. A dialog serves one question at a time: a new one replaces it.
class UIDialog : public UIBase
{
public:
	static void Describe(ClassInfo<UIDialog> &c);

	TextRef uiTextTitle, uiTextDescription;

	std::string Title() const { return uiTextTitle.GetText(); }
	void SetTitle(std::string value) const { uiTextTitle.SetText(std::move(value)); }
	std::string Description() const { return uiTextDescription.GetText(); }
	void SetDescription(std::string value) const { uiTextDescription.SetText(std::move(value)); }

	void Show() override;

protected:
	// Runs the callback, then hides the dialog unless the callback has shown it anew. Takes a copy, since a new
	// question replaces the stored callback while it runs.
	void Answer(std::function<void()> callback);

private:
	unsigned showCount = 0;
};

}
