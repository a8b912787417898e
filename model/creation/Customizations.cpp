/*
 * Steps through alternatives with wrapping indices and shows the result by switching scene objects
 * on and off. OnStart displays the initial choices and binds the buttons; from then on each click
 * changes an index and shows that part or suit again. A part's own index and the shared flag for
 * covered parts are kept apart, so a choice made before putting on a suit returns when the suit is
 * taken off.
 */
#include "model/creation/Customizations.h"

#include "engine/core/object/Describe.h"
#include "engine/ui/text/Text.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

namespace
{

// With 3 entries, next from 2 gives 0 and previous from 0 gives 2. An empty list gives 0 in both
// directions.
int StepAround(int index, bool next, std::size_t size)
{
	const int stepped = index + (next ? 1 : -1), count = static_cast<int>(size);
	return stepped >= count ? 0 : stepped < 0 ? std::max(count - 1, 0) : stepped;
}

}

void BodyPart::Describe(ClassInfo<BodyPart> &c)
{
	c.Fields<&BodyPart::bodyName, &BodyPart::bodyParts, &BodyPart::nextBodyPart, &BodyPart::previosBodyPart,
			 &BodyPart::bodyNameDisplay, &BodyPart::currentIndex, &BodyPart::visibleInSuit>();
}

void BodySuit::Describe(ClassInfo<BodySuit> &c)
{
	c.Fields<&BodySuit::suitName, &BodySuit::suitParts>();
}

void Customizations::Describe(ClassInfo<Customizations> &c)
{
	c.Base<Component>();
	c.Fields<&Customizations::allParts, &Customizations::allSuits, &Customizations::nextSuit,
			 &Customizations::previosSuit, &Customizations::suitText>();
}

void Customizations::ChangePart(BodyPart &part, bool next)
{
	part.currentIndex = StepAround(part.currentIndex, next, part.bodyParts.size());
	ShowPart(part);
}

void Customizations::ChangeSuit(bool next)
{
	if (allSuits.empty())
		return;
	suitIndex = StepAround(suitIndex, next, allSuits.size());
	NonSuitParts(suitIndex == 0);
	ShowSuit();
}

void Customizations::NonSuitParts(bool show)
{
	// Must be set before the loop, because ShowPart reads it to decide whether a covered part may
	// be active.
	showsNonSuitParts = show;
	for (const BodyPart &part : allParts)
	{
		if (part.visibleInSuit)
			continue;
		ShowPart(part);
		for (Button *button : {part.nextBodyPart, part.previosBodyPart})
			if (button)
				button->SetInteractable(show);
	}
}

void Customizations::OnStart()
{
	const auto bind = [this](Button *button, std::function<void()> action)
	{
		if (button)
			button->onClick.Add(this, std::move(action));
	};
	// The handlers capture the index and look the part up at the click, so they hold no reference
	// into the vector.
	for (std::size_t i = 0; i < allParts.size(); ++i)
	{
		ShowPart(allParts[i]);
		bind(allParts[i].nextBodyPart, [this, i] { ChangePart(allParts.at(i), true); });
		bind(allParts[i].previosBodyPart, [this, i] { ChangePart(allParts.at(i), false); });
	}
	// ShowSuit reads the entry at suitIndex, so it must not run on an empty list.
	if (allSuits.empty())
		return;
	ShowSuit();
	bind(nextSuit, [this] { ChangeSuit(true); });
	bind(previosSuit, [this] { ChangeSuit(false); });
}

void Customizations::ShowPart(const BodyPart &part) const
{
	// Null entries are skipped but still count as a step: choosing one hides all the others and
	// leaves the previous name on display.
	for (int i = 0; i < std::ssize(part.bodyParts); ++i)
		if (SceneObject *object = part.bodyParts[i])
		{
			object->SetActive(i == part.currentIndex && (showsNonSuitParts || part.visibleInSuit));
			if (i == part.currentIndex && part.bodyNameDisplay)
				part.bodyNameDisplay->SetText(object->Name());
		}
}

void Customizations::ShowSuit()
{
	// Entry 0 means no suit, so an object assigned to it stays inactive even while it is chosen.
	for (int i = 0; i < std::ssize(allSuits); ++i)
		if (allSuits[i].suitParts)
			allSuits[i].suitParts->SetActive(i == suitIndex && i > 0);
	if (suitText)
		suitText->SetText(allSuits[suitIndex].suitName);
}

}
