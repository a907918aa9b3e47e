/*
 * Shows a mock-up of the battle display, in which buildings can be dragged from cards onto a
 * cruiser without a battle being simulated. OnStart puts a place on each free slot of the cruiser.
 * A card passes its pointer events to the display, which shows the details and moves the dragged
 * picture, while the place under the pointer decides whether the building fits and asks the
 * display to build it. ShowFrame then lets the copied drawing rise, and makes up the health of
 * both cruisers from the clock.
 */
#include "sandbox/mockup_display.h"

#include "battle/buildables/building.h"
#include "engine/camera.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/physics.h"
#include "engine/picture.h"
#include "engine/scene.h"
#include "engine/screen.h"
#include "engine/sprites.h"
#include "engine/texts.h"
#include "engine/ui/pointer.h"
#include "engine/ui/widgets.h"

namespace warfleet::sandbox {

static const RegisterComponents<MockupDisplay, MockupCard, MockupPlace> registered;

using Kind = PointerEvent::Kind;

// ---------------------------------------------------------------- the display

void MockupDisplay::Category::AddFields(Fields& fields) { fields.Add("buildings", buildings); }

// The cruiser and the camera have no child path, unlike the display's own parts. They must be set
// before OnStart, which uses both at once.
void MockupDisplay::AddFields(Fields& fields) {
  fields.Add("categories", _categories);
  fields.Add("numOfDrones", _numOfDrones);
  fields.Add("categoryTabs", _categoryTabs).Child("BuildMenu/Categories");
  fields.Add("speeds", _speeds).Child("Speeds");
  fields.Add("cards", _cards).Child("BuildMenu/Cards");
  fields.Add("cruiser", _cruiser);
  fields.Add("camera", _camera);
  fields.Add("drones", _drones).Child("Drones/Number");
  fields.Add("ownHealth", _ownHealth).Child("OwnHealth/Health");
  fields.Add("enemyHealth", _enemyHealth).Child("EnemyHealth/Health");
  fields.Add("ownBar", _ownBar).Child("OwnHealth/Bar/Fill");
  fields.Add("enemyBar", _enemyBar).Child("EnemyHealth/Bar/Fill");
  fields.Add("name", _name).Child("Details/Name");
  fields.Add("picture", _picture).Child("Details/Window/Building");
  fields.Add("health", _health).Child("Details/Facts/Health/Text");
  fields.Add("cost", _cost).Child("Details/Facts/Cost/Text");
  fields.Add("time", _time).Child("Details/Facts/Time/Text");
  fields.Add("description", _description).Child("Details/Description");
  fields.Add("dragged", _dragged).Child("Dragged");
}

// The free slots of the cruiser's drawing, those on which nothing stands yet.
static std::vector<std::pair<std::string, Vector2>> FreeSlots(const SceneObject& cruiser) {
  std::vector<std::pair<std::string, Vector2>> free;
  for (const auto& [name, at] : cruiser.Get<SpriteRenderer>().sprite->points) {
    const Vector2 place = at;
    const std::vector<SceneObject*>& children = cruiser.Children();
    // The children's positions and the sprite's points are both relative to the cruiser, so they
    // can be compared directly. Anything closer than 0.3 to a point occupies it.
    const bool isTaken = std::any_of(children.begin(), children.end(), [&](const SceneObject* child) { return (child->at - place).Length() < 0.3f; });
    // Cuts off "slot-", so that "slot-Deck-2" becomes "Deck-2". The rest names the place and later
    // tells its kind.
    if (name.starts_with("slot-") && !isTaken) free.emplace_back(name.substr(5), at);
  }
  return free;
}

// Both cruisers are in view, whatever the window's shape.
static float Widest(const Camera& camera) { return 28.42f * std::max(1.0f, 16.0f / 9 / std::max(0.1f, camera.Aspect())); }

void MockupDisplay::OnStart() {
  // At 16:9 or wider this is 28.42. A narrower window needs a larger size to show the same width:
  // at 4:3 it is about 37.9.
  _camera->Get<Camera>().orthographicSize = Widest(_camera->Get<Camera>());
  // The list is complete before the loop starts, so the places added here aren't mistaken for
  // buildings that occupy a slot.
  for (const auto& [slot, at] : FreeSlots(*_cruiser)) {
    SceneObject& object = _cruiser->AddChild("Place-" + slot);
    object.at = at;
    object.Add<BoxCollider>().size = {3.4f, 3.6f};
    object.Get<BoxCollider>().offset = {0, 1.2f};
    SceneObject& mark = object.AddChild("Mark");
    mark.Add<SpriteRenderer>().light = Light::Own;
    mark.SetActive(false);
    MockupPlace& place = object.Add<MockupPlace>();
    place.display = this;
    // Comes after the mark has been added, because SetKind looks it up to give it a sprite.
    place.SetKind(slot);
  }
  Listen(_categoryTabs->Changed(), [this](int category) { Show(category); });
  Listen(_speeds->Changed(), [this](int speed) { SetSpeed(speed); });
  _dragged->GameObject().SetActive(false);
  Show(_categoryTabs->Selected());
  // Show must have run before this, since it gives the cards their buildings and Select reads
  // them. The second card has to exist and hold a building.
  Select(_cards->Children()[1]->Get<MockupCard>());
}

// The number of cards is fixed: surplus cards are hidden, and buildings beyond the last card
// aren't shown. The selection is cleared, but the details keep the building chosen before.
void MockupDisplay::Show(int category) {
  const std::vector<Template<Component>>& buildings = _categories.at(static_cast<size_t>(category)).buildings;
  size_t i = 0;
  for (SceneObject* card : _cards->Children()) {
    card->SetActive(i < buildings.size());
    // Passes the total number of drones, not the idle ones, so a card stays usable while drones
    // are at work.
    if (i < buildings.size()) card->Get<MockupCard>().Show(*buildings[i].root, _numOfDrones);
    card->Get<ui::ButtonLook>().SetSelected(false);
    ++i;
  }
}

// Speed 0 pauses, 1 is normal and 2 is four times as fast. Other numbers go to the nearest end, so
// 5 counts as 2.
void MockupDisplay::SetSpeed(int speed) {
  constexpr float scales[] = {0, 1, 4};
  GetScene().GetClock().SetTimeScale(scales[std::clamp(speed, 0, 2)]);
}

// The card must hold a building. OnPointer ensures this, because a card without one can't be
// interacted with. The texts are found by the template's name: "AirFactory" leads to
// "Common/Buildables/Buildings/AirFactoryName".
void MockupDisplay::Select(MockupCard& card) {
  for (const SceneObject* other : _cards->Children()) other->Get<ui::ButtonLook>().SetSelected(other == &card.GameObject());
  const battle::Building& building = *card.Building();
  const std::string key = "Common/Buildables/Buildings/" + card.building->name;
  _name->SetText(texts::Find(key + "Name"));
  _description->SetText(texts::Find(key + "Description"));
  _health->SetText(texts::Number(building.MaxHealth()));
  _cost->SetText(texts::Number(static_cast<float>(building.NumOfDronesRequired())));
  _time->SetText(texts::Number(building.BuildTimeInS()) + " s");
  _picture->shows = card.building;
}

// Handles the beginning, the movement and the end of a drag alike. Only the end differs: it hides
// the picture and the marks.
void MockupDisplay::Drag(MockupCard& card, const PointerEvent& event) {
  SceneObject& object = _dragged->GameObject();
  const bool isGoing = event.kind != Kind::EndDrag;
  object.SetActive(isGoing);
  _dragged->shows = card.building;
  const Bounds window = ui::Rect::Of(GameObject()).Box();
  const Screen& screen = Screen::Current();
  // As large as it will stand there, and a little nearer.
  const float pixelsPerMetre = static_cast<float>(screen.height) / (2 * _camera->Get<Camera>().orthographicSize);
  // With a window 1080 pixels high and a camera size of 28.42, a metre is about 19 pixels.
  // Dividing by the rectangle's pixels per unit turns this into its own scale, and the lower limit
  // avoids a division by zero.
  _dragged->scale = 1.3f * pixelsPerMetre / std::max(0.01f, _dragged->GetRect().PixelsPerUnit());
  // The pointer is in screen pixels but the picture is placed in the units of the display's box,
  // so the position is converted by its share of the screen. Halfway across the screen is halfway
  // across the box.
  const Vector2 share{event.position.x / static_cast<float>(screen.width), event.position.y / static_cast<float>(screen.height)};
  _dragged->GetRect().SetOffset({window.min.x + share.x * window.Size().x, window.min.y + share.y * window.Size().y});
  // Whatever fits shows itself for as long as the building is held.
  for (const SceneObject* place : _cruiser->Children()) {
    // The cruiser also has children that aren't places, and these are passed over.
    const MockupPlace* const free = place->Find<MockupPlace>();
    if (free) place->Child("Mark").SetActive(isGoing && free->Fits(card));
  }
}

// What the template looks like, without what it does.
static void CopyLook(const SceneObject& from, SceneObject& to) {
  for (const SceneObject* child : from.Children()) {
    // Skips the whole branch below an inactive child, not just the child itself.
    if (!child->IsActive()) continue;
    SceneObject& copy = to.AddChild(child->name);
    copy.at = child->at;
    copy.turn = child->turn;
    copy.mirrored = child->mirrored;
    copy.scale = child->scale;
    copy.order = child->order;
    if (const SpriteRenderer* const shown = child->Find<SpriteRenderer>(); shown && shown->Enabled()) {
      SpriteRenderer& renderer = copy.Add<SpriteRenderer>();
      renderer.sprite = shown->sprite;
      renderer.light = shown->light;
      renderer.size = shown->size;
      // The copy starts unbuilt, and ShowFrame raises this value to 1.
      renderer.built = 0;
    }
    // Goes deeper even if the child has no sprite, because its position still applies to what
    // hangs below it.
    CopyLook(*child, copy);
  }
}

void MockupDisplay::Build(const SceneObject& building, SceneObject& place) {
  SceneObject& rising = place.AddChild("Building");
  CopyLook(building, rising);
  _rising.push_back({&rising, 0});
  // The cap keeps the number of idle drones from going below zero. With 10 drones, 6 of them at
  // work, a building that needs 6 more brings the count to 10.
  _dronesAtWork = std::min(_numOfDrones, _dronesAtWork + building.GetBelow<battle::Building>().NumOfDronesRequired());
}

// Separates the thousands with a space: 6313 becomes "6 313", 5007 becomes "5 007" and 950 stays
// "950". The short format ignores the last argument. Only one space is ever set, so this suits
// numbers below a million.
static std::string Spaced(float number) {
  const int whole = static_cast<int>(std::lround(number));
  char text[16];
  std::snprintf(text, sizeof text, whole >= 1000 ? "%d %03d" : "%d", whole >= 1000 ? whole / 1000 : whole, whole % 1000);
  return text;
}

void MockupDisplay::ShowFrame(float deltaTime) {
  for (Rising& rising : _rising) {
    // A building takes 6 seconds to rise, whatever its real build time.
    rising.built = std::min(1.0f, rising.built + deltaTime / 6);
    for (SpriteRenderer* renderer : rising.object->FindAllBelow<SpriteRenderer>()) renderer->built = rising.built;
  }
  // Done after the renderers have been updated, so a building is shown complete before it leaves
  // the list.
  std::erase_if(_rising, [](const Rising& rising) { return rising.built >= 1; });
  if (_rising.empty() && _dronesAtWork > 6) _dronesAtWork = 6;
  // Both take damage, and are repaired when it gets serious.
  const float time = static_cast<float>(GetScene().GetClock().Time());
  // The own health swings between 83% and 65%, and the enemy's between 57% and 27%. Their
  // different rates keep them from moving in step.
  _own = 0.83f - 0.18f * std::fabs(std::sin(time * 0.11f));
  _enemy = 0.57f - 0.3f * std::fabs(std::sin(time * 0.07f));
  _ownBar->fillAmount = _own;
  _enemyBar->fillAmount = _enemy;
  _ownHealth->SetText(Spaced(6313 * _own));
  _enemyHealth->SetText(Spaced(7210 * _enemy));
  _drones->SetText(std::to_string(_numOfDrones - _dronesAtWork));
}

bool MockupDisplay::OnPointer(const PointerEvent& event) {
  Camera& camera = _camera->Get<Camera>();
  const float metres = 2 * camera.orthographicSize / static_cast<float>(Screen::Current().height);
  constexpr float closest = 9;
  const float widest = Widest(camera);
  if (event.kind == Kind::Drag) {
    // The camera moves against the pointer, so the scene seems to stick to it. The factor turns
    // pixels into metres.
    _camera->at += -event.delta * metres;
  } else if (event.kind == Kind::Wheel) {
    const Vector2 before = camera.ScreenToWorld(event.position);
    camera.orthographicSize = Clamp(camera.orthographicSize * std::pow(0.9f, event.delta.y), closest, widest);
    // Moves the camera by the difference that the zoom made, so the point under the pointer stays
    // where it was. One step of the wheel changes a size of 20 to 18.
    _camera->at += before - camera.ScreenToWorld(event.position);
  } else {
    return event.kind == Kind::BeginDrag || event.kind == Kind::EndDrag;
  }
  const float free = widest - camera.orthographicSize;
  // Applied after zooming too, since zooming out shrinks the room to move. At the widest view the
  // camera is held at (0, 7.07). At the closest, it may move about 35 to either side.
  _camera->at = {Clamp(_camera->at.x, -free * 1.8f, free * 1.8f), Clamp(_camera->at.y, 7.07f - free * 0.75f, 7.07f + free * 0.75f)};
  return true;
}

// ---------------------------------------------------------------- cards and places

const battle::Building* MockupCard::Building() const { return building->FindBelow<battle::Building>(); }

// The template is stored first, because Building() searches in it. A template without a battle
// building gets "-" as its price and can't be used.
void MockupCard::Show(const SceneObject& newBuilding, int dronesAtHand) {
  building = &newBuilding;
  const battle::Building* const made = Building();
  GameObject().Child("Picture").Get<ui::ObjectView>().shows = building;
  GameObject().Child("Price/Number").Get<ui::Text>().SetText(made ? std::to_string(made->NumOfDronesRequired()) : "-");
  GameObject().Get<ui::ButtonLook>().SetInteractable(made && made->NumOfDronesRequired() <= dronesAtHand);
}

bool MockupCard::OnPointer(const PointerEvent& event) {
  // Also keeps cards without a building away from Select and Drag, which rely on one.
  if (!GameObject().Get<ui::ButtonLook>().IsInteractable()) return false;
  MockupDisplay& display = *GameObject().FindAbove<MockupDisplay>();
  switch (event.kind) {
    case Kind::Down: display.Select(*this); return true;
    case Kind::BeginDrag:
    case Kind::Drag:
    case Kind::EndDrag: display.Drag(*this, event); return true;
    default: return event.kind == Kind::Click;
  }
}

void MockupPlace::SetKind(const std::string& slot) {
  // Keeps what stands before the first dash, so "Deck-2" becomes "Deck". A name without a dash is
  // taken whole.
  _type = slot.substr(0, slot.find('-'));
  GameObject().Child("Mark").Get<SpriteRenderer>().sprite = pictures::Find("marker-" + _type);
}

bool MockupPlace::Fits(const MockupCard& card) const {
  Fields fields;
  // The slot type is read through the building's field list. AddFields isn't const, hence the
  // cast, though the building is only read here.
  const_cast<battle::Building*>(card.Building())->AddFields(fields);
  const Field& type = *fields.Find("slotType");
  // The order must match the numbers of the slot type, which serve as indexes and have to lie
  // between 0 and 5. The empty name at 0 stands for a type that has no place here.
  static constexpr std::string_view types[] = {"", "Utility", "Mast", "Bow", "Platform", "Deck"};
  return isFree && types[type.kind->number(type.value)] == _type;
}

bool MockupPlace::OnPointer(const PointerEvent& event) {
  const MockupCard* const card = event.dragged ? event.dragged->Find<MockupCard>() : nullptr;
  if (!card || !Fits(*card)) return false;
  // Grows the mark when a fitting card enters. The other events, including the drop, bring it back
  // to its normal size.
  GameObject().Child("Mark").scale = event.kind == Kind::Enter ? Vector2{1.25f, 1.25f} : Vector2{1, 1};
  if (event.kind == Kind::Drop) {
    // Fits refuses further cards from now on, so a second building can't be dropped on the same
    // slot.
    isFree = false;
    display->Build(*card->building, GameObject());
  }
  return true;
}

}  // namespace warfleet::sandbox
