#pragma once

#include <string>

#include "core/language/TextKeys.h"
#include "core/scene/ComponentCollector.h"
#include "engine/ui/text/Text.h"

namespace Talvaro
{

// Forwards to a label; a subclass can put another text widget behind it. Without a label it reads as empty.
class TextWrapper : public Component
{
public:
	static void Describe(ClassInfo<TextWrapper> &c);

	Ref<Text> wrappedText; // null: the Text on its own object

	virtual std::string GetText() const;
	virtual void SetText(std::string value);

protected:
	void OnCreate() override;

private:
	Text *Label() const { return wrappedText ? wrappedText.Get() : Get<Text>(); }
};

class TextWrapperRegister : public BaseComponentRegister<TextWrapper>
{
public:
	static void Describe(ClassInfo<TextWrapperRegister> &c) { c.Base<Component>(); }
};

// A window's field for an optional label. Content names an object with a TextWrapper or just a Text. Without a label
// every operation does nothing, so callers need no test:
//   uiTextLevel.Format(formatKeyLevel, character.Level());
class TextRef
{
public:
	TextRef() = default;
	TextRef(Component *textOrWrapper);

	explicit operator bool() const { return wrapper || label; }
	SceneObject *GetObject() const;
	std::string GetText() const;
	void SetText(std::string value) const;
	// Shows Localize(key, arguments...).
	template <class... Args> void Format(TextKey key, const Args &...arguments) const
	{
		if (*this)
			SetText(Localize(key, arguments...));
	}
	void SetActive(bool isActive) const;

private:
	friend struct ValueTraits<TextRef>;
	Ref<TextWrapper> wrapper;
	Ref<Text> label;
};

template <> struct ValueTraits<TextRef>
{
	static std::string Name() { return "a reference to a Text"; }
	static void Load(TextRef &value, const Json &json, Loader &loader);
	static void Copy(TextRef &to, const TextRef &from);
	static std::string Print(const TextRef &value) { return Detail::PrintObject(value.GetObject()); }
};

}
