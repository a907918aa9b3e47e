// Conditions that raise an event when they change, and commands that know whether they can be executed.
#pragma once

#include <functional>
#include <vector>

#include "engine/base/event.h"

namespace warfleet {

// The readable side of a condition. The event carries no value, so subscribers read IsMatch again
// when it is raised.
class IBroadcastingFilter {
 public:
  virtual ~IBroadcastingFilter() = default;
  virtual bool IsMatch() const = 0;
  virtual const Event<>& PotentialMatchChange() const = 0;
};

// The writable side of a condition. The tutorial and the end of a battle use it to switch features on and off.
class IPermitter {
 public:
  virtual ~IPermitter() = default;
  virtual void SetIsMatch(bool isMatch) = 0;
};

class BroadcastingFilter : public IBroadcastingFilter, public IPermitter {
 public:
  explicit BroadcastingFilter(bool isMatch) : _isMatch(isMatch) {}
  bool IsMatch() const override { return _isMatch; }
  void SetIsMatch(bool isMatch) override {
    if (isMatch == _isMatch) return;
    // The value is stored before the event is raised, so that handlers that call IsMatch see the
    // new one.
    _isMatch = isMatch;
    _potentialMatchChange.Raise();
  }
  const Event<>& PotentialMatchChange() const override { return _potentialMatchChange; }

 private:
  bool _isMatch;
  Event<> _potentialMatchChange;
};

// Sets several conditions at once.
class CompositeBroadcastingFilter final : public BroadcastingFilter {
 public:
  // The filters are not owned, so they must be non-null and outlive this object. The base starts
  // as false, so passing true sets every filter to true, while passing false returns early and
  // leaves the filters as they are.
  CompositeBroadcastingFilter(bool isMatch, std::vector<BroadcastingFilter*> filters)
      : BroadcastingFilter(false), _filters(std::move(filters)) {
    CompositeBroadcastingFilter::SetIsMatch(isMatch);
  }
  void SetIsMatch(bool isMatch) override {
    if (isMatch == IsMatch()) return;  // filters that were set individually keep their values
    // The filters change before this object does. Their subscribers still read the old value here,
    // but subscribers of this object's own event find every filter already updated.
    for (BroadcastingFilter* filter : _filters) filter->SetIsMatch(isMatch);
    BroadcastingFilter::SetIsMatch(isMatch);
  }

 private:
  std::vector<BroadcastingFilter*> _filters;
};

// A condition with a fixed value, for callers that need a filter where nothing can change. Its
// event exists only to be subscribed to and is not raised.
class StaticBroadcastingFilter final : public IBroadcastingFilter {
 public:
  explicit StaticBroadcastingFilter(bool isMatch) : _isMatch(isMatch) {}
  bool IsMatch() const override { return _isMatch; }
  const Event<>& PotentialMatchChange() const override { return _never; }

 private:
  const bool _isMatch;
  Event<> _never;
};

// A condition that is checked for one element at a time.
template <class TElement>
class IFilter {
 public:
  virtual ~IFilter() = default;
  virtual bool IsMatch(const TElement& element) const = 0;
};

template <class TElement>
class IElementFilter : public virtual IFilter<TElement> {
 public:
  virtual const Event<>& PotentialMatchChange() const = 0;
};

// Gives the same answer for every element, whatever the element is.
template <class TElement>
class StaticFilter final : public virtual IElementFilter<TElement> {
 public:
  explicit StaticFilter(bool isMatch) : _isMatch(isMatch) {}
  bool IsMatch(const TElement&) const override { return _isMatch; }
  const Event<>& PotentialMatchChange() const override { return _never; }

 private:
  const bool _isMatch;
  Event<> _never;
};

// Inherited virtually, so that a command has a single copy of this base. That lets CommandBase
// implement CanExecute and its event for the command interfaces as well.
class ICommandBase {
 public:
  virtual ~ICommandBase() = default;
  virtual bool CanExecute() const = 0;
  virtual const Event<>& CanExecuteChanged() const = 0;
  virtual void EmitCanExecuteChanged() = 0;  // the owner must call this whenever CanExecute may have changed
};

class ICommand : public virtual ICommandBase {
 public:
  virtual void Execute() = 0;
  virtual void ExecuteIfPossible() = 0;
};

template <class T>
class IParameterisedCommand : public virtual ICommandBase {
 public:
  virtual void Execute(T parameter) = 0;
};

class CommandBase : public virtual ICommandBase {
 public:
  explicit CommandBase(std::function<bool()> canExecute) : _canExecute(std::move(canExecute)) {}
  // Evaluated afresh on each call and not cached, so the answer can change without the event being
  // raised. An empty function would throw here.
  bool CanExecute() const override { return _canExecute(); }
  const Event<>& CanExecuteChanged() const override { return _canExecuteChanged; }
  void EmitCanExecuteChanged() override { _canExecuteChanged.Raise(); }

 private:
  std::function<bool()> _canExecute;
  Event<> _canExecuteChanged;
};

class Command final : public CommandBase, public ICommand {
 public:
  Command(std::function<void()> action, std::function<bool()> canExecute)
      : CommandBase(std::move(canExecute)), _action(std::move(action)) {}
  // Doesn't check CanExecute. Callers that haven't checked it themselves should use
  // ExecuteIfPossible.
  void Execute() override { _action(); }
  void ExecuteIfPossible() override {
    if (CanExecute()) _action();
  }

 private:
  std::function<void()> _action;
};

// The condition doesn't receive the parameter, so it can't depend on it. There is no
// ExecuteIfPossible here, and Execute runs the action unconditionally, so callers check CanExecute
// first.
template <class T>
class ParameterisedCommand : public CommandBase, public virtual IParameterisedCommand<T> {
 public:
  ParameterisedCommand(std::function<void(T)> action, std::function<bool()> canExecute)
      : CommandBase(std::move(canExecute)), _action(std::move(action)) {}
  void Execute(T parameter) override { _action(parameter); }

 private:
  std::function<void(T)> _action;
};

}  // namespace warfleet
