/*
 * Shows messages in two kinds of box and remembers, in static pointers, which box of each kind is
 * switched on. Tell decides where a plain line goes: to the log, to the small box, or into
 * s_waiting while a page is open. Both ShowMessage methods go through Open, which stores the text
 * and callback and restarts the panel. Closing goes through HideMessage, and on the current page
 * this also releases the waiting message.
 */
#include "ui/message_box.h"

#include "engine/base/log.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"

namespace warfleet::ui {

static const RegisterComponents<MessageBox, MessageBoxBig> registered;
static MessageBox* s_current = nullptr;
static MessageBoxBig* s_currentBig = nullptr;
static std::string s_waiting;  // a message to show when the open page is closed

MessageBox* MessageBox::Current() { return s_current; }
MessageBoxBig* MessageBoxBig::Current() { return s_currentBig; }

void MessageBox::Tell(std::string_view message) {
  if (!s_current) {
    log::Message(std::string(message));
  } else if (s_currentBig && s_currentBig->IsOpen()) {
    // There is room for one message: if two arrive while the page is open, the later one replaces
    // the earlier.
    s_waiting = message;
  } else {
    s_current->ShowMessage(message);
  }
}

void MessageBox::AddFields(Fields& fields) {
  fields.Add("panel", panel).Child("Panel");
  fields.Add("label", label).Child("Panel/Window/Message");
  fields.Add("closeButton", closeButton).Child("Panel/Window/Close/Label");
  fields.Operation("OnClick", [this] { OnClick(); });
  fields.Operation("HideMessage", [this] { HideMessage(); });
}

// MessageBoxBig overrides this without calling it, so s_current never points to a page, and Tell
// can't write a plain line over one.
void MessageBox::OnSwitchedOn() { s_current = this; }
void MessageBox::OnSwitchedOff() {
  // If a new box is switched on before the old one is switched off, the pointer already belongs to
  // the new box and must stay.
  if (s_current == this) s_current = nullptr;
}

void MessageBox::Open(std::string_view message, std::function<void()> onClick, std::string_view closeButtonText) {
  closeButton->SetText(closeButtonText.empty() ? texts::Find("ScreensScene/UI/OkButton") : closeButtonText);
  label->SetText(message);
  // This also discards the callback of a message that is being replaced, without running it.
  _onClick = std::move(onClick);
  panel->SetActive(false);  // so that its opening animation plays again
  panel->SetActive(true);
}

void MessageBox::ShowMessage(std::string_view message, std::function<void()> onClick,
                             std::string_view closeButtonText) {
  constexpr float seconds = 3;
  EndTasks();  // otherwise the timer of the last message would close this one
  Open(message, std::move(onClick), closeButtonText);
  GetScene().DeferReal(*this, seconds, [this] { HideUnlessPointedAt(); });
}

// Keeps the message open while the pointer is over its button, so that a late click doesn't press what lies behind it.
void MessageBox::HideUnlessPointedAt() {
  constexpr float checkIntervalInS = 0.2f;
  // `closeButton` is the label, so the look of the button is found on its parent. Without a
  // ButtonLook, the message closes at the first check.
  const ButtonLook* const button = closeButton->GameObject().Parent()->Find<ButtonLook>();
  const bool isPointedAt = IsOpen() && button && button->IsHovered();
  if (!isPointedAt) return HideMessage();
  // The checks come at about 3, 3.2 and 3.4 seconds, so if the pointer leaves after 3.3 seconds,
  // the message closes at about 3.4.
  GetScene().DeferReal(*this, checkIntervalInS, [this] { HideUnlessPointedAt(); });
}

void MessageBox::OnClick() {
  // Taking the callback out first means that a second click can't run it again. It runs after
  // HideMessage, so that a message opened by the callback isn't closed at once and keeps its own
  // callback.
  const std::function<void()> onClick = std::exchange(_onClick, nullptr);
  HideMessage();
  if (onClick) onClick();
}

void MessageBox::HideMessage() {
  panel->SetActive(false);
  // The panel must be hidden before this, because Tell would put the message back into s_waiting
  // while the page is open. The exchange empties s_waiting before Tell runs.
  if (this == s_currentBig && !s_waiting.empty()) Tell(std::exchange(s_waiting, ""));
}

void MessageBoxBig::AddFields(Fields& fields) {
  MessageBox::AddFields(fields);
  fields.Add("title", title).Child("Panel/Window/Title");
  fields.Add("cross", cross).Child("Panel/Window/Cross");
  fields.Add("picture", picture).Child("Panel/Window/Picture/Object");
  fields.Add("itemList", itemList).Child("Panel/Window/Items");
  fields.Add("otherButton", otherButton).Child("Panel/Window/Buttons/Other/Label");
  fields.Operation("OnOtherClick", [this] { OnOtherClick(); });
}

void MessageBoxBig::OnSwitchedOn() { s_currentBig = this; }
void MessageBoxBig::OnSwitchedOff() {
  // A page that has already been replaced must leave the pointer and the waiting message to its
  // successor.
  if (s_currentBig != this) return;
  s_currentBig = nullptr;
  s_waiting.clear();
}

void MessageBoxBig::ShowMessage(std::string_view titleText, std::string_view message, std::function<void()> onClick,
                                std::string_view closeButtonText) {
  title->SetText(titleText);
  cross->SetActive(onClick != nullptr);  // otherwise the button only closes the message, too
  // The optional parts of the previous page are hidden here, so ShowPicture, ShowItems and
  // ShowOtherButton must be called after ShowMessage.
  picture->GameObject().Parent()->SetActive(false);
  itemList->SetActive(false);
  otherButton->GameObject().Parent()->SetActive(false);
  Open(message, std::move(onClick), closeButtonText);
}

void MessageBoxBig::ShowPicture(const SceneObject& object, std::string_view look, float height) {
  // The view gets the address of the object, not a copy, so the object must live for as long as
  // the view uses it.
  picture->shows = &object;
  picture->look = look;
  SceneObject& frame = *picture->GameObject().Parent();
  frame.Get<Rect>().SetSize({None, height});
  frame.SetActive(true);
}

void MessageBoxBig::ShowItems(const std::array<MessageItem, 3>& items) {
  for (size_t i = 0; i < items.size(); ++i) {
    // Rows are matched to items by index, so the list needs at least three children, each with the
    // parts named below.
    const SceneObject& row = *itemList->Children().at(i);
    row.Child("Icon").Get<Image>().SetSprite(pictures::Find(items[i].icon));
    row.Child("Words/Heading").Get<Text>().SetText(items[i].heading);
    row.Child("Words/Text").Get<Text>().SetText(items[i].text);
  }
  itemList->SetActive(true);
}

void MessageBoxBig::ShowOtherButton(std::string_view text, std::function<void()> onClick) {
  otherButton->SetText(text);
  otherButton->GameObject().Parent()->SetActive(true);
  _onOtherClick = std::move(onClick);
}

void MessageBoxBig::OnOtherClick() {
  // Works like OnClick, but leaves `_onClick` alone. A waiting message is released by HideMessage
  // before this callback runs.
  const std::function<void()> onClick = std::exchange(_onOtherClick, nullptr);
  HideMessage();
  if (onClick) onClick();
}

}  // namespace warfleet::ui
