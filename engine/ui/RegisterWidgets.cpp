/*
 * Passes the UI's component and asset classes to RegisterClasses in five grouped calls; it keeps
 * no state and returns nothing.
 */
#include "engine/ui/RegisterWidgets.h"

#include "engine/core/object/Describe.h"
#include "engine/ui/input/InputBindings.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Layouts.h"
#include "engine/ui/paint/Picture.h"
#include "engine/ui/paint/Symbol.h"
#include "engine/ui/text/Text.h"
#include "engine/ui/widgets/Dropdown.h"
#include "engine/ui/widgets/Image.h"
#include "engine/ui/widgets/InputField.h"
#include "engine/ui/widgets/ScrollView.h"
#include "engine/ui/widgets/Slider.h"
#include "engine/ui/widgets/Toggle.h"
#include "engine/ui/widgets/Window.h"
#include "engine/ui/widgets/WindowArea.h"

namespace Talvaro
{

void RegisterWidgets()
{
	// The classes are template arguments, so each must be declared by a header included above. Not
	// each has a header of its own: Button, Tooltip and Card come in with others.
	RegisterClasses<LayoutRect, Canvas, HitTestGroup, CanvasGroup>();
	RegisterClasses<Text, Image, RawImage, Tooltip>();
	RegisterClasses<Button, Toggle, ToggleGroup, Slider, InputField, Dropdown, ScrollView>();
	RegisterClasses<Row, Column, Grid, RadialLayoutGroup, Window, WindowArea, Card>();
	RegisterClasses<Picture, Symbol, InputBindings>();
}

}
