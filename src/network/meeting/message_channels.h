// Typed channels through which the online services report events, without knowing who listens.
#pragma once

#include <algorithm>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "network/meeting/handler.h"

namespace warfleet::network {

// Declared ahead because a subscription stores a pointer to its channel, while the channel returns
// subscriptions by value.
template <class T>
class MessageChannel;

// Ends a subscription when Dispose() is called. If it is only destroyed, the subscription stays.
template <class T>
class DisposableSubscription {
 public:
  DisposableSubscription(std::shared_ptr<MessageChannel<T>> channel, Handler<const T&> handler)
      : _channel(std::move(channel)), _handler(handler) {}
  void Dispose() {
    // Taking the pointer out makes a second call do nothing. The local copy also keeps the channel
    // alive until Unsubscribe() has returned, even if this was its last owner.
    const std::shared_ptr<MessageChannel<T>> channel = std::exchange(_channel, nullptr);
    if (channel && !channel->IsDisposed()) channel->Unsubscribe(_handler);
  }

 private:
  // Shared ownership: a subscription that hasn't been disposed of keeps its channel alive.
  std::shared_ptr<MessageChannel<T>> _channel;
  Handler<const T&> _handler;
};

// Collects subscriptions of different message types behind one Dispose(). Like a single
// subscription, a group that is merely destroyed ends nothing.
class DisposableGroup {
 public:
  template <class Disposable>
  void Add(Disposable disposable) {
    // The lambda is mutable because Dispose() changes the captured object. As std::function
    // requires copyable content, move-only types can't be added.
    _disposables.push_back([disposable = std::move(disposable)]() mutable { disposable.Dispose(); });
  }
  void Dispose() {
    for (const std::function<void()>& dispose : _disposables) dispose();
    _disposables.clear();
  }

 private:
  std::vector<std::function<void()>> _disposables;
};

// Delivers messages immediately. Subscribing and unsubscribing take effect with the next message.
template <class T>
class MessageChannel : public std::enable_shared_from_this<MessageChannel<T>> {
 public:
  using MessageHandler = Handler<const T&>;
  virtual ~MessageChannel() = default;

  virtual void Publish(const T& message) {
    ApplyPending();
    // Iterates over a copy, because a handler may call Dispose() or publish again, and both can
    // change the list. Handlers in the copy still receive this message, even if they are
    // unsubscribed meanwhile.
    const std::vector<MessageHandler> handlers = _messageHandlers;
    for (const MessageHandler& handler : handlers) {
      if (handler) handler(message);
    }
  }

  virtual DisposableSubscription<T> Subscribe(MessageHandler handler) {
    const auto pending = Pending(handler);
    if (pending == _pendingHandlers.end()) {
      _pendingHandlers.emplace_back(handler, true);
    } else if (!pending->second) {
      // Example: an active handler that unsubscribes has a pending {handler, false}. Subscribing
      // again before the next message erases that entry, so the handler keeps its place in the
      // list and isn't added twice.
      _pendingHandlers.erase(pending);  // cancels its removal
    }
    // Requires that a shared_ptr owns the channel; otherwise shared_from_this() throws
    // std::bad_weak_ptr.
    return DisposableSubscription<T>(this->shared_from_this(), handler);
  }

  void Unsubscribe(MessageHandler handler) {
    const auto pending = Pending(handler);
    if (pending != _pendingHandlers.end()) {
      // The handler was never active, so dropping the pending addition is enough. A pending
      // removal stays as it is, and an unknown handler is ignored.
      if (pending->second) _pendingHandlers.erase(pending);
    } else if (std::find(_messageHandlers.begin(), _messageHandlers.end(), handler) != _messageHandlers.end()) {
      _pendingHandlers.emplace_back(handler, false);
    }
  }

  virtual void Dispose() {
    if (std::exchange(_isDisposed, true)) return;
    _messageHandlers.clear();
    _pendingHandlers.clear();
  }
  bool IsDisposed() const { return _isDisposed; }

 private:
  void ApplyPending() {
    // The exchange empties the queue before its entries are applied, so each change is applied
    // once.
    for (const auto& [handler, isAdded] : std::exchange(_pendingHandlers, {})) {
      if (isAdded) {
        _messageHandlers.push_back(handler);
        continue;
      }
      const auto found = std::find(_messageHandlers.begin(), _messageHandlers.end(), handler);
      if (found != _messageHandlers.end()) _messageHandlers.erase(found);
    }
  }
  // Subscribe() and Unsubscribe() look here before they add an entry, so a handler has at most one
  // pending change.
  auto Pending(const MessageHandler& handler) {
    return std::find_if(_pendingHandlers.begin(), _pendingHandlers.end(),
                        [&](const auto& pending) { return pending.first == handler; });
  }
  std::vector<MessageHandler> _messageHandlers;
  std::vector<std::pair<MessageHandler, bool>> _pendingHandlers;  // true: to be added; false: to be removed
  bool _isDisposed = false;
};

// Names for channels of which only one end is used.
template <class T>
using IPublisher = MessageChannel<T>;
template <class T>
using ISubscriber = MessageChannel<T>;

// Also delivers the last message to each new subscriber, immediately.
template <class T>
class BufferedMessageChannel final : public MessageChannel<T> {
 public:
  void Publish(const T& message) override {
    // Stored before delivery, so that a handler which subscribes somebody during this message
    // passes on the new message, not the previous one.
    _bufferedMessage = message;
    _hasBufferedMessage = true;
    MessageChannel<T>::Publish(message);
  }
  DisposableSubscription<T> Subscribe(Handler<const T&> handler) override {
    // This only queues the handler. So the call below is the one delivery of the buffered message,
    // and the list takes over with the next Publish().
    const DisposableSubscription<T> subscription = MessageChannel<T>::Subscribe(handler);
    if (_hasBufferedMessage && handler) handler(_bufferedMessage);
    return subscription;
  }
  bool HasBufferedMessage() const { return _hasBufferedMessage; }
  // A default-constructed T until the first Publish(), so check HasBufferedMessage() first.
  const T& BufferedMessage() const { return _bufferedMessage; }

 private:
  bool _hasBufferedMessage = false;
  T _bufferedMessage{};
};

template <class T>
using IMessageChannel = MessageChannel<T>;
template <class T>
using IBufferedMessageChannel = BufferedMessageChannel<T>;

enum class Service { Authentication, Lobby };

// An error that the player should be told about.
struct OnlineServiceErrorMessage {
  std::string Title;
  std::string Message;
  Service AffectedService = Service::Authentication;
  // Lets a listener rethrow the error to learn its type and reason. May be null.
  std::exception_ptr OriginalException;
};

class LocalLobby;
struct LobbyListFetchedMessage {
  std::vector<std::shared_ptr<LocalLobby>> LocalLobbies;
};

}  // namespace warfleet::network
