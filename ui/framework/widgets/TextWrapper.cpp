#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

void TextWrapper::Describe(ClassInfo<TextWrapper> &c)
{
	c.Base<Component>();
	c.MainField<&TextWrapper::wrappedText>();
}

std::string TextWrapper::GetText() const
{
	const Text *label = Label();
	return label ? label->GetText() : std::string();
}

void TextWrapper::SetText(std::string value)
{
	if (Text *label = Label())
		label->SetText(std::move(value));
}

void TextWrapper::OnCreate()
{
	wrappedText = Label();
}

TextRef::TextRef(Component *textOrWrapper)
{
	if (!textOrWrapper)
		return;
	wrapper = textOrWrapper->Get<TextWrapper>();
	if (!wrapper)
		label = textOrWrapper->Get<Text>();
}

SceneObject *TextRef::GetObject() const
{
	return wrapper ? &wrapper->Self() : label ? &label->Self() : nullptr;
}

std::string TextRef::GetText() const
{
	return wrapper ? wrapper->GetText() : label ? label->GetText() : std::string();
}

void TextRef::SetText(std::string value) const
{
	if (label)
		label->SetText(std::move(value));
	else if (wrapper)
		wrapper->SetText(std::move(value));
}

void TextRef::SetActive(bool isActive) const
{
	if (SceneObject *object = GetObject())
		object->SetActive(isActive);
}

void ValueTraits<TextRef>::Load(TextRef &value, const Json &json, Loader &loader)
{
	value = {};
	Detail::LoadReference(
		&value, json, loader, "Text",
		[](Object &object) { return dynamic_cast<Text *>(&object) || dynamic_cast<TextWrapper *>(&object); },
		[](void *reference, Object *found) { *static_cast<TextRef *>(reference) = dynamic_cast<Component *>(found); });
}

void ValueTraits<TextRef>::Copy(TextRef &to, const TextRef &from)
{
	to.wrapper = ObjectCopier::Remap(from.wrapper.Get());
	to.label = ObjectCopier::Remap(from.label.Get());
}

}
