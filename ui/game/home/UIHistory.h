#pragma once

#include <vector>

#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

// Shows one window at a time and remembers the way to it.
class UIHistory : public Component
{
public:
	static void Describe(ClassInfo<UIHistory> &c);

	Ref<UIBase> firstUI; // shown while the history is empty

	// From a full character list, which leads only to the creation of another one, it refuses with a message.
	void Next(const Ref<UIBase> &ui);
	void Back();
	void ClearHistory();

protected:
	void OnCreate() override;

private:
	UIBase *Top() const { return uiStack.empty() ? firstUI : uiStack.back(); }
	void Pop();

	std::vector<Ref<UIBase>> uiStack;
};

}
