// Creates contacts from the broad phase's pairs, runs the narrow phase over them and destroys them when their
// boxes separate. The world owns it and drives it once per step.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "physics/broad_phase.h"
#include "physics/contact_factory.h"
#include "physics/roster.h"
#include "physics/world_callbacks.h"

namespace physics {

class DefaultContactFilter final : public IContactFilter {
 public:
  bool ShouldCollide(Fixture& fixtureA, Fixture& fixtureB) override;
};

class ContactManager {
 public:
  static inline physics::DefaultContactFilter DefaultContactFilter;

  ContactManager();

  physics::BroadPhase BroadPhase;
  IContactFilter* ContactFilter = &DefaultContactFilter;  // null: every pair may collide
  IContactListener* ContactListener = nullptr;

  // Newest first. Marked are all contacts with an awake body or a wish to be filtered; an unmarked one also
  // carries no state of a running solve, so that a step may pass it by.
  static constexpr int Active = 0;
  // Marked are the contacts that the continuous pass still has to look at: it skips those that can't hit.
  static constexpr int Impact = 1;
  Roster<Contact, 2> ContactList;
  void Activate(const Contact& contact) {
    ContactList.Mark(Active, contact.Slot);
    ContactList.Mark(Impact, contact.Slot);
  }

  void FindNewContacts() { BroadPhase.UpdatePairs(*this); }
  void AddPairCallback(void* proxyUserDataA, void* proxyUserDataB);
  void Collide();
  void Destroy(Contact& contact);
  // Drops every contact without reporting it.
  void Clear();

 private:
  struct ContactRegister {
    IContactFactory* Factory = nullptr;
    bool Primary = false;  // the factory expects the fixtures in the order of the lookup
  };

  template <class ContactClass>
  void Register(ShapeType typeA, ShapeType typeB);
  ContactRegister& Registered(ShapeType typeA, ShapeType typeB) {
    return _registers[static_cast<int>(typeA)][static_cast<int>(typeB)];
  }
  Contact& CreateContact(Fixture& fixtureA, std::int32_t indexA, Fixture& fixtureB, std::int32_t indexB);
  bool Refused(Fixture& fixtureA, Fixture& fixtureB);
  void Unlink(Contact& contact);

  static constexpr int Kinds = static_cast<int>(ShapeType::TypeCount);
  std::array<std::array<ContactRegister, Kinds>, Kinds> _registers;
  std::vector<std::unique_ptr<IContactFactory>> _factories;
};

}  // namespace physics
