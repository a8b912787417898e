#include "engine/client/window/InputMethod.h"

#include <numeric>
#include <vector>

#include <SDL_syswm.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>
#include <dbus/dbus.h>
#undef None // an X11 macro

#include "engine/ui/input/Input.h"

namespace Talvaro
{

namespace
{

// fcitx 5 answers to the name of ibus, too.
constexpr const char *Ibus = "org.freedesktop.portal.IBus", *Fcitx4 = "org.freedesktop.portal.Fcitx";

// Returns null after an error or a second.
template <class... A>
DBusMessage *CallInputMethod(DBusConnection *bus, const char *service, const char *path, const char *interface,
							 const char *method, const A &...arguments)
{
	DBusMessage *call = dbus_message_new_method_call(service, path, interface, method);
	dbus_message_append_args(call, arguments..., DBUS_TYPE_INVALID);
	dbus_message_set_auto_start(call, false);
	DBusMessage *reply = dbus_connection_send_with_reply_and_block(bus, call, 1000, nullptr);
	dbus_message_unref(call);
	return reply;
}

void CollectStrings(DBusMessageIter &at, std::vector<std::string> &strings)
{
	for (int type = 0; (type = dbus_message_iter_get_arg_type(&at)) != DBUS_TYPE_INVALID; dbus_message_iter_next(&at))
		if (type == DBUS_TYPE_STRING)
		{
			const char *text = nullptr;
			dbus_message_iter_get_basic(&at, &text);
			strings.emplace_back(text);
		}
		else if (dbus_type_is_container(type))
		{
			DBusMessageIter inner;
			dbus_message_iter_recurse(&at, &inner);
			CollectStrings(inner, strings);
		}
}

}

InputMethod::InputMethod(Input &input) : input(input), bus(dbus_bus_get_private(DBUS_BUS_SESSION, nullptr))
{
	if (bus)
		dbus_connection_set_exit_on_disconnect(bus, false);
}

InputMethod::~InputMethod()
{
	if (!bus)
		return;
	dbus_connection_close(bus);
	dbus_connection_unref(bus);
}

template <class... A> bool InputMethod::Call(const char *method, const A &...arguments)
{
	if (context.empty())
		return false;
	DBusMessage *reply = CallInputMethod(
		bus, isFcitx4 ? Fcitx4 : Ibus, context.c_str(),
		isFcitx4 ? "org.fcitx.Fcitx.InputContext1" : "org.freedesktop.IBus.InputContext", method, arguments...);
	if (!reply)
	{
		context.clear(); // It has ended. SetFocus looks for another.
		input.FeedText(std::exchange(composition, {})); // the player has seen it
		return false;
	}
	dbus_bool_t result = false;
	dbus_message_get_args(reply, nullptr, DBUS_TYPE_BOOLEAN, &result, DBUS_TYPE_INVALID);
	dbus_message_unref(reply);
	return result;
}

void InputMethod::SetFocus(bool value)
{
	if (std::exchange(hasFocus, value) == value)
		return;
	if (bus && value && context.empty())
	{
		const char *name = "game", *path = nullptr;
		DBusMessage *reply = CallInputMethod(bus, Ibus, "/org/freedesktop/IBus", "org.freedesktop.IBus.Portal",
											 "CreateInputContext", DBUS_TYPE_STRING, &name);
		isFcitx4 = !reply;
		if (isFcitx4)
			reply = CallInputMethod(bus, Fcitx4, "/org/freedesktop/portal/inputmethod", "org.fcitx.Fcitx.InputMethod1",
									"CreateInputContext");
		if (reply && dbus_message_get_args(reply, nullptr, DBUS_TYPE_OBJECT_PATH, &path, DBUS_TYPE_INVALID))
			context = path;
		if (isFcitx4 && !context.empty()) // It tells everybody who listens, not only the client.
			dbus_bus_add_match(bus, ("type='signal',path='" + context + "'").c_str(), nullptr);
		if (reply)
			dbus_message_unref(reply);
		const dbus_uint32_t capabilities = 1 | 8;             // shows compositions, reports the focus
		const dbus_uint64_t fcitx4Capabilities = 2 | 16 | 32; // shows compositions, keeps them when the focus leaves
		isFcitx4 ? Call("SetCapability", DBUS_TYPE_UINT64, &fcitx4Capabilities)
				 : Call("SetCapabilities", DBUS_TYPE_UINT32, &capabilities);
	}
	Call(value ? "FocusIn" : "FocusOut");
}

void InputMethod::Reset()
{
	composition.clear();
	Call("Reset");
	while (DBusMessage *late = context.empty() ? nullptr : dbus_connection_pop_message(bus))
		dbus_message_unref(late);
}

bool InputMethod::HandleKey(const SDL_SysWMmsg &message)
{
	XEvent event = message.msg.x11.event;
	if (!hasFocus || (event.type != KeyPress && event.type != KeyRelease))
		return false;
	KeySym keysym = 0;
	XLookupString(&event.xkey, nullptr, 0, &keysym, nullptr);
	if (keysym == XK_Escape) // closes the field, but would switch ibus-hangul to Latin letters
		return false;
	const auto symbol = static_cast<dbus_uint32_t>(keysym);
	const dbus_uint32_t code = event.xkey.keycode - 8;
	const dbus_bool_t isUp = event.type == KeyRelease;
	const dbus_uint32_t state = event.xkey.state | (isUp && !isFcitx4 ? 1u << 30 : 0u);
	const auto time = static_cast<dbus_uint32_t>(event.xkey.time);
	const bool isKept = isFcitx4 ? Call("ProcessKeyEvent", DBUS_TYPE_UINT32, &symbol, DBUS_TYPE_UINT32, &code,
										DBUS_TYPE_UINT32, &state, DBUS_TYPE_BOOLEAN, &isUp, DBUS_TYPE_UINT32, &time)
								 : Call("ProcessKeyEvent", DBUS_TYPE_UINT32, &symbol, DBUS_TYPE_UINT32, &code,
										DBUS_TYPE_UINT32, &state);
	// fcitx 5 tells what it has composed after the reply, but before the next one.
	Call(isFcitx4 ? "SetCursorRect" : "SetCursorLocation", DBUS_TYPE_INT32, &caret[0], DBUS_TYPE_INT32, &caret[1],
		 DBUS_TYPE_INT32, &caret[2], DBUS_TYPE_INT32, &caret[3]);
	return !Update() && isKept;
}

bool InputMethod::Update()
{
	bool isHandedBack = false;
	if (!context.empty())
		dbus_connection_read_write(bus, 0);
	while (DBusMessage *signal = context.empty() ? nullptr : dbus_connection_pop_message(bus))
	{
		// An earlier context that hung may go on to compose the keys it was sent.
		const bool isCurrent = dbus_message_has_path(signal, context.c_str()) != 0;
		const auto is = [&](const char *name) { return isCurrent && dbus_message_has_member(signal, name) != 0; };
		DBusMessageIter arguments;
		// From fcitx 4, the parts of the text, else the name of its type, the text and the names of its looks.
		std::vector<std::string> strings;
		if (dbus_message_iter_init(signal, &arguments))
			CollectStrings(arguments, strings);
		const std::string text = isFcitx4             ? std::accumulate(strings.begin(), strings.end(), std::string())
								 : strings.size() > 1 ? strings[1]
													  : "";
		if (is("CommitText") || is("CommitString"))
		{
			composition.clear();
			input.FeedText(text);
		}
		else if (is("UpdatePreeditText") || is("HidePreeditText") || is("UpdateFormattedPreedit"))
		{
			composition = text;
			input.FeedComposition(text, static_cast<int>(text.size()));
		}
		else if (is("ForwardKeyEvent") || is("ForwardKey"))
			isHandedBack = true;
		dbus_message_unref(signal);
	}
	return isHandedBack;
}

}
