#pragma once

// How a window is written. This is all of one with tabs, a scrolling list and buttons:
//
//   {
//       "Window": {"ribbon": "People", "symbol": "People"}, "Text": "Friends",
//       "UIFriend": {"uiMemberPrefab": "FriendEntry", "uiMemberContainer": "List", "textMemberAmount": "Amount"},
//       "children": {
//           "Tabs": {"Row": {"isLined": true, "gap": 0}, "ToggleGroup": {}, "children": {
//               "All": {"Text": "All", "Toggle": {"look": "Tab", "isOn": true, "shows": ["List"]}},
//               "Find": {"Text": "Find", "Toggle": {"look": "Tab", "shows": ["Search"]}}
//           }},
//           "List": {"ScrollView": {}},
//           "Search": {"InputField": "Character name"},
//           "Buttons": {"Row": {"spread": "Between"}, "children": {
//               "Amount": {"Text": {"ink": "Soft"}},
//               "Invite": {"Text": "Invite", "Button": {"onClick": "OnClickInvite", "look": "Primary"}}
//           }}
//       }
//   }
//
// and this one entry of its list:
//
//   {
//       "Toggle": {"look": "Entry"}, "Row": {}, "UISocialCharacter": {"uiTextName": "Name"},
//       "children": {
//           "Icon": {"Image": {"symbol": "Person"}, "Place": [26, 26]},
//           "Name": {"Text": {"style": "Bold", "lines": 1}, "Place": {"grow": 1}},
//           "Greet": {"Text": "Greet", "Button": "OnClickGreet"}
//       }
//   }
//
// Colours, sizes, gaps and sounds come from the theme and from what a widget lies on. Without a Place a widget takes
// the room that its row, column or window gives it; see Place.h. All pages of the scene Gallery are written this way.
namespace Talvaro
{

// Makes the widgets, layouts and other classes of this folder known to content files. Once per process.
void RegisterWidgets();

}
