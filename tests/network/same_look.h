// Compares how the same objects look on two devices. Positions, particles and timing always differ a little; all other
// differences are reported if they last. The guest may see everything a moment later than the host.
#pragma once

#include <fmt/format.h>

#include <algorithm>
#include <deque>
#include <map>

#include "battle/buildables/i_target.h"
#include "engine/drawing/particles.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/physics.h"
#include "engine/sound/audio.h"
#include "network/match/stream.h"

namespace warfleet::network {

// Each call of Compare is one round. A difference is stored under its path and kind, such as "3
// Boat/Gun order", with the time since when it has lasted. A round stamps what it sees again and
// drops the rest, so a difference that comes and goes starts from zero each time.
class SameLook {
 public:
  // Call this often, at an interval that doesn't coincide with repeating animations.
  void Compare(const Stream& host, const Stream& guest, double now) {
    ++_round;
    _now = now;
    // Objects are paired by their index, and the newest may not have reached the guest yet. With 5
    // objects on the host and 4 on the guest, 1 to 3 are compared.
    const size_t number = std::min(host.Objects().size(), guest.Objects().size());
    for (size_t i = 1; i < number; ++i) {
      const SceneObject &a = host.Objects()[i]->GameObject(), &b = guest.Objects()[i]->GameObject();
      if (!a.IsRemoved() && !b.IsRemoved() && !IsOutOfSight(a) && !IsOutOfSight(b))
        Compare(a, b, std::to_string(i) + " " + a.name);
    }
    // This must follow all comparisons, since an entry without this round's stamp counts as
    // settled. Its history and its isReported go with it, so the same difference can be reported
    // again if it returns.
    std::erase_if(_differences, [this](const auto& difference) { return difference.second.round != _round; });
  }
  // Returns one line for each difference that lasted for at least a second.
  const std::string& Lasting() const { return _lasting; }

 private:
  // Wrecks stay deep under water, where players can't see them, until their smoke has cleared.
  static bool IsOutOfSight(const SceneObject& object) {
    constexpr float seabedY = -12;
    const auto* const target = object.FindBelow<battle::ITarget>();
    // An object without a target is always compared.
    return target && target->Position().y < seabedY;
  }

  struct Difference {
    double since;
    int round = 0;
    bool isReported = false;
    std::deque<std::pair<double, float>> hosts = {};  // recent values on the host, by time
  };

  void Note(const std::string& where, const std::string& what) {
    constexpr double minDurationInS = 1;
    // try_emplace leaves an existing entry alone, so since keeps the time of the first sighting.
    Difference& difference = _differences.try_emplace(where, Difference{_now}).first->second;
    difference.round = _round;
    // The exchange runs only when the second is over, so it can't mark a difference too early. One
    // first seen at 10.0 is silent at 10.5, reported at 11.0 and silent again at 11.5.
    if (_now - difference.since < minDurationInS || std::exchange(difference.isReported, true)) return;
    _lasting += where + ": " + what + " since " + std::to_string(difference.since) + " s\n";
  }
  template <class T>
  void Expect(const T& host, const T& guest, const std::string& where, const char* what) {
    // Has no patience for delays beyond the one second in Note, unlike ExpectNear.
    if (host != guest) Note(where + " " + what, "on one device only");
  }
  // The guest may show any value that the host showed a moment ago.
  void ExpectNear(float host, float guest, float tolerance, const std::string& object, const char* what) {
    // Nothing is stamped here, so once the values agree, the entry and its history disappear at
    // the end of the round.
    if (std::abs(host - guest) <= tolerance) return;
    const std::string where = object + " " + what;
    constexpr double maxDelayInS = 0.4;
    Difference& difference = _differences.try_emplace(where, Difference{_now}).first->second;
    std::deque<std::pair<double, float>>& hosts = difference.hosts;
    // The new value goes in first, so the deque is never empty when the loop below looks at its
    // front.
    hosts.emplace_back(_now, host);
    while (hosts.front().first < _now - maxDelayInS) hosts.pop_front();
    const auto [lowest, highest] = std::ranges::minmax_element(hosts, {}, &std::pair<double, float>::second);
    // If the host showed 0.2 and 0.8 within the last 0.4 s and the tolerance is 0.1, the guest may
    // show 0.1 to 0.9. The clock then restarts, but Note still stamps the entry, because dropping
    // it would lose the history. A single value can't excuse anything, as it has just failed the
    // same test.
    if (hosts.size() > 1 && guest >= lowest->second - tolerance && guest <= highest->second + tolerance)
      difference.since = _now;
    Note(where, fmt::format("{:.2f} and {:.2f}", host, guest));
  }
  // Overload resolution prefers this to the template for bools, which become 0 and 1. If the host
  // has switched within the last 0.4 s of the history, either state of the guest will do, so
  // blinking things aren't reported.
  void Expect(bool host, bool guest, const std::string& where, const char* what) {
    ExpectNear(host, guest, 0, where, what);
  }

  void Compare(const SceneObject& host, const SceneObject& guest, const std::string& where) {
    // If only one device shows the object, its parts would all differ as well, so just this one
    // difference is noted.
    if (host.IsActive() != guest.IsActive()) return Expect(host.IsActive(), guest.IsActive(), where, "there");
    if (!host.IsActive()) return;
    Expect(host.order, guest.order, where, "order");
    const std::vector<Component*>&hosts = host.Components(), &guests = guest.Components();
    for (size_t i = 0; i < std::min(hosts.size(), guests.size()); ++i) {
      // Components are paired by position. After the first pair of different types the rest can't
      // be trusted to match, and the casts below rely on equal types.
      if (&hosts[i]->Type() != &guests[i]->Type()) break;
      if (!dynamic_cast<const Collider*>(hosts[i]))
        Expect(hosts[i]->Enabled(), guests[i]->Enabled(), where, hosts[i]->Type().name.c_str());
      if (&hosts[i]->Type() == &TypeOf<TrailRenderer>()) {
        Expect(static_cast<TrailRenderer&>(*hosts[i]).emitting, static_cast<TrailRenderer&>(*guests[i]).emitting, where,
               "trail");
      }
      if (&hosts[i]->Type() == &TypeOf<AudioSource>() && static_cast<AudioSource&>(*hosts[i]).looping) {
        Expect(static_cast<AudioSource&>(*hosts[i]).IsPlaying(), static_cast<AudioSource&>(*guests[i]).IsPlaying(),
               where, "sound");
      }
      if (&hosts[i]->Type() == &TypeOf<SpriteRenderer>())
        Compare(static_cast<SpriteRenderer&>(*hosts[i]), static_cast<SpriteRenderer&>(*guests[i]), where);
      if (&hosts[i]->Type() == &TypeOf<Outline>()) {
        const Outline &hostsLine = static_cast<Outline&>(*hosts[i]), &guestsLine = static_cast<Outline&>(*guests[i]);
        ExpectNear(hostsLine.colour.a, guestsLine.colour.a, 0.3f, where, "outline");
        Expect(hostsLine.showsSide, guestsLine.showsSide, where, "line in the side's colour");
      }
      if (&hosts[i]->Type() == &TypeOf<LineRenderer>())
        Expect(hosts[i]->Enabled(), guests[i]->Enabled(), where, "line");
      if (&hosts[i]->Type() == &TypeOf<ParticleSystem>()) {
        Expect(static_cast<ParticleSystem&>(*hosts[i]).IsPlaying(),
               static_cast<ParticleSystem&>(*guests[i]).IsPlaying(), where, "particles");
      }
      if (&hosts[i]->Type() == &TypeOf<FillImage>()) {
        ExpectNear(static_cast<FillImage&>(*hosts[i]).fillAmount, static_cast<FillImage&>(*guests[i]).fillAmount, 0.1f,
                   where, "fill");
        // The strength matters only while both are shown; whether they are is compared above.
        if (hosts[i]->Enabled() && guests[i]->Enabled()) {  // they fade at slightly different times
          ExpectNear(static_cast<FillImage&>(*hosts[i]).colour.a, static_cast<FillImage&>(*guests[i]).colour.a, 0.5f,
                     where, "strength");
        }
      }
    }
    // Children are matched by name, because some are added or removed in the meantime.
    for (const SceneObject* child : host.Children()) {
      if (child->name == "SlotImage") continue;  // only the slot's owner sees this image
      if (const SceneObject* const same = guest.FindChild(child->name)) {
        Compare(*child, *same, where + "/" + child->name);
      } else if (child->IsActive()) {
        // A child that is inactive on the host isn't visible there, so the guest may lack it.
        Note(where + "/" + child->name, "on the host's device only");
      }
    }
  }

  void Compare(const SpriteRenderer& host, const SpriteRenderer& guest, const std::string& where) {
    // Cuts the name at '#', so "ship#3" and "ship#7" are the same kind and animations may be at
    // different frames. Without a '#' the whole name counts, and no picture gives an empty name.
    // The view points into the picture's own name, so nothing is copied.
    const auto sheet = [](const Picture* picture) {
      return picture ? std::string_view(picture->name).substr(0, picture->name.find('#')) : std::string_view();
    };
    Expect(host.Enabled(), guest.Enabled(), where, "picture");
    Expect(sheet(host.sprite), sheet(guest.sprite), where, "kind of picture");
    Expect(host.paint.look, guest.paint.look, where, "look");
    ExpectNear(host.paint.colour.a, guest.paint.colour.a, 0.3f, where, "strength");
    ExpectNear(host.built, guest.built, 0.1f, where, "built");
  }

  std::map<std::string, Difference> _differences;
  std::string _lasting;
  double _now = 0;
  int _round = 0;
};

}  // namespace warfleet::network
