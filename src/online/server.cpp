#include "online/server.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <google/protobuf/stubs/logging.h>
#include <grpc/support/log.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include "online/address.h"
#include "online/certificate.h"

namespace warfleet::online {

// Returns the address as "host:port", or "[host]:port" for IPv6.
static std::string AddressText(const sockaddr* address) {
  const bool isIpv6 = address->sa_family == AF_INET6;
  const socklen_t length = isIpv6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in);
  char host[NI_MAXHOST], port[NI_MAXSERV];
  ::getnameinfo(address, length, host, sizeof(host), port, sizeof(port), NI_NUMERICHOST | NI_NUMERICSERV);
  return (isIpv6 ? "[" + std::string(host) + "]" : host) + ":" + port;
}

static std::string LocalAddressOf(int socket) {
  sockaddr_storage address{};
  socklen_t length = sizeof(address);
  ::getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length);
  return AddressText(reinterpret_cast<const sockaddr*>(&address));
}

// Returns the listening socket, or -1 with the reason in errno.
static int ListenAt(const addrinfo& place) {
  const int on = 1, off = 0;
  const int listener = ::socket(place.ai_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
  if (listener < 0) return -1;
  ::setsockopt(listener, IPPROTO_IPV6, IPV6_V6ONLY, &off, sizeof(off));
  // Not SO_REUSEPORT: a second service must notice that the port is taken.
  ::setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
  constexpr int maxWaiting = 512;
  if (::bind(listener, place.ai_addr, place.ai_addrlen) == 0 && ::listen(listener, maxWaiting) == 0) return listener;
  const int reason = errno;
  ::close(listener);
  errno = reason;
  return -1;
}

// Like ListenAt(), but retries while the port is taken, because the previous process may be about to release it.
static int ListenOnceFree(const addrinfo& place) {
  constexpr int pauseInMs = 20, maxTries = 75;
  int listener = -1;
  for (int i = 0; i < maxTries; ++i) {
    listener = ListenAt(place);
    if (listener >= 0 || errno != EADDRINUSE) break;
    ::poll(nullptr, 0, pauseInMs);
  }
  return listener;
}

static std::unique_ptr<addrinfo, decltype(&::freeaddrinfo)> LookUp(const std::string& listen) {
  const size_t colon = listen.rfind(':');
  if (colon == std::string::npos) throw std::runtime_error("\"" + listen + "\" is not an address with a port");
  const std::string port = listen.substr(colon + 1);
  std::string host = HostOf(listen);
  const bool hasIpv6 = ::access("/proc/net/if_inet6", F_OK) == 0;
  if (host == "::" && !hasIpv6) host = "0.0.0.0";

  addrinfo hints{};
  hints.ai_socktype = SOCK_STREAM;
  hints.ai_flags = AI_PASSIVE;
  addrinfo* found = nullptr;
  const int fault = ::getaddrinfo(host.empty() ? nullptr : host.c_str(), port.c_str(), &hints, &found);
  if (fault != 0) throw std::runtime_error("cannot listen at " + listen + ": " + ::gai_strerror(fault));
  return {found, &::freeaddrinfo};
}

Door::Door(const std::string& listen, int connectionsPerAddress, std::string proxy)
    : _connectionsPerAddress(connectionsPerAddress), _proxy(std::move(proxy)) {
  const auto place = LookUp(listen);
  _listener = ListenOnceFree(*place);
  if (_listener < 0) throw std::runtime_error("cannot listen at " + listen + ": " + std::strerror(errno));
  _address = LocalAddressOf(_listener);
  _isOnThisMachine = _address.starts_with("127.") || _address.starts_with("[::1]");
}

void Door::Open(Enter enter) {
  _enter = std::move(enter);
  _thread = std::thread([this] { Listen(); });
}

void Door::Close() {
  _isClosing = true;
  if (_thread.joinable()) _thread.join();
  if (_listener >= 0) ::close(std::exchange(_listener, -1));
}

// Returns the socket's inode, which distinguishes connections even if their descriptors are reused.
static uint64_t IdentityOf(int connection) {
  struct stat status{};
  return ::fstat(connection, &status) == 0 && S_ISSOCK(status.st_mode) ? status.st_ino : 0;
}

bool Door::Guest::HasLeft() const { return IdentityOf(connection) != identity; }

void Door::Listen() {
  constexpr int timeoutInMs = 200;  // to notice when the door closes
  while (!_isClosing) {
    pollfd listening{_listener, POLLIN, 0};
    if (::poll(&listening, 1, timeoutInMs) > 0) AcceptConnection();
  }
}

// If accept() failed for lack of resources, gives other connections a moment to close.
static void PauseIfOverloaded() {
  constexpr int pauseInMs = 200;
  const bool lacksResources = errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM;
  if (lacksResources) ::poll(nullptr, 0, pauseInMs);
}

void Door::AcceptConnection() {
  sockaddr_storage from{};
  socklen_t length = sizeof(from);
  auto* const sender = reinterpret_cast<sockaddr*>(&from);
  const int connection = ::accept4(_listener, sender, &length, SOCK_CLOEXEC | SOCK_NONBLOCK);
  if (connection < 0) return PauseIfOverloaded();

  const std::string address = NormalisedAddress(HostOf(AddressText(sender)));
  const bool isProxy = address == _proxy;  // its connections belong to many players
  if (!isProxy && !Admit(address, connection)) {
    ++_refusals;
    Log("No more than " + std::to_string(_connectionsPerAddress) + " connections from " + address + " are allowed.",
        "refused connection");
    ::close(connection);
    return;
  }

  const int on = 1;
  ::setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
  _enter(_listener, connection);
}

void Door::RemoveClosed(std::vector<Guest>& guests) {
  std::erase_if(guests, [](const Guest& guest) { return guest.HasLeft(); });
}

// This takes a while, so it only runs again when there are twice as many addresses.
void Door::RemoveEmptyAddresses() {
  for (auto& [address, guests] : _guests) RemoveClosed(guests);
  std::erase_if(_guests, [](const auto& entry) { return entry.second.empty(); });
  _sizeBeforeCleanup = std::max(minSizeBeforeCleanup, 2 * _guests.size());
}

// Counts the connection towards its address's limit. Returns false if the limit has been reached.
bool Door::Admit(const std::string& address, int connection) {
  std::vector<Guest>& guests = _guests[address];
  const auto isFull = [&] { return static_cast<int>(guests.size()) >= _connectionsPerAddress; };
  if (isFull()) RemoveClosed(guests);
  if (isFull()) return false;
  guests.push_back({connection, IdentityOf(connection)});
  if (_guests.size() > _sizeBeforeCleanup) RemoveEmptyAddresses();
  return true;
}

static std::shared_ptr<grpc::ServerCredentials> CredentialsOf(const Settings& settings, const Door& door) {
  const bool isBehindProxy = !settings.proxy.empty();  // the proxy handles TLS
  const bool isEncrypted = !settings.certificate.empty() && !isBehindProxy;
  if (!isEncrypted) {
    if (door.IsOnThisMachine()) return grpc::InsecureServerCredentials();
    if (isBehindProxy)
      throw std::runtime_error(
          "Behind a proxy, the service may only listen on this machine. Set \"listen\" to \"127.0.0.1:7710\".");
    throw std::runtime_error(
        "Without a certificate, the service may only listen on this machine. Set \"certificate\" and \"privateKey\".");
  }

  grpc::SslServerCredentialsOptions options;
  const Certificate certificate = Certificate::Read(settings.certificate, settings.privateKey);
  options.pem_key_cert_pairs.push_back({certificate.key, certificate.certificate});
  return grpc::SslServerCredentials(options);
}

// Raises the limit on open files, and thereby on connections, as far as the system permits.
static void AllowManyFiles() {
  rlimit files{};
  if (::getrlimit(RLIMIT_NOFILE, &files) != 0) return;
  files.rlim_cur = files.rlim_max;
  ::setrlimit(RLIMIT_NOFILE, &files);
}

static constexpr const char* UselessCertificate = "The certificate and its key can't be used.";

// Silences gRPC and protobuf, which only log clients that speak another protocol or send invalid text.
static void SilenceLibraries() {
  gpr_set_log_function([](gpr_log_func_args*) {});
  google::protobuf::SetLogHandler(nullptr);
}

// Starts gRPC for a moment. gRPC only checks the certificate if it has a service and opens a port itself.
static void CheckCertificate(const Settings& settings, const Door& door) {
  grpc::CallbackGenericService service;
  grpc::ServerBuilder builder;
  builder.RegisterCallbackGenericService(&service);
  int port = 0;
  builder.AddListeningPort("127.0.0.1:0", CredentialsOf(settings, door), &port);
  const bool isUsable = builder.BuildAndStart() && port != 0;
  if (!isUsable) throw std::runtime_error(UselessCertificate);
}

void Server::Check(Settings settings) {
  // Listens on any free port, because the running service still uses its own.
  const size_t colon = settings.listen.rfind(':');
  if (colon != std::string::npos) settings.listen = settings.listen.substr(0, colon) + ":0";
  const Door door(settings.listen, settings.connectionsPerAddress, settings.proxy);

  SilenceLibraries();
  CheckCertificate(settings, door);
  // Behind a proxy, gRPC doesn't use the certificate, but the proxy does.
  if (!settings.certificate.empty()) Certificate::Read(settings.certificate, settings.privateKey);
  OperatorValues(settings.values).Check();
  // Throws if the database can't be used. Comes last, because it also upgrades the database.
  const Records records(settings);
}

static void SetLimits(grpc::ServerBuilder& builder) {
  constexpr int second = 1000;
  constexpr int maxFrameOverhead = 44 * 1024;  // generous: a frame only adds a few numbers to its message
  builder.SetMaxReceiveMessageSize(MaxMessageBytes + maxFrameOverhead);
  builder.AddChannelArgument(GRPC_ARG_SERVER_HANDSHAKE_TIMEOUT_MS, 10 * second);
  builder.AddChannelArgument(GRPC_ARG_MAX_CONNECTION_IDLE_MS, 300 * second);
  builder.AddChannelArgument(GRPC_ARG_MAX_CONCURRENT_STREAMS, 100);
  builder.AddChannelArgument(GRPC_ARG_KEEPALIVE_TIME_MS, 10 * second);  // detects clients that vanished silently
  builder.AddChannelArgument(GRPC_ARG_KEEPALIVE_TIMEOUT_MS, 10 * second);
  builder.AddChannelArgument(GRPC_ARG_HTTP2_MIN_RECV_PING_INTERVAL_WITHOUT_DATA_MS, second);
  builder.AddChannelArgument(GRPC_ARG_ALLOW_REUSEPORT, 0);
  // The game never compresses its messages, and a few compressed bytes could expand until the memory is full.
  builder.AddChannelArgument(GRPC_ARG_ENABLE_PER_MESSAGE_DECOMPRESSION, 0);
}

Server::Server(const Settings& settings)
    : _door(settings.listen, settings.connectionsPerAddress, settings.proxy),
      _desk(settings),
      _relay(_allocations, {settings.connectionsPerAddress, settings.matchCountsAfterInS, settings.proxy}) {
  AllowManyFiles();
  SilenceLibraries();
  _allocations.SetAddress(PublicAddress());
  StartServing();
  _housekeeper = std::thread([this] { RunHousekeeping(); });
}

// Returns an empty text if this process listens everywhere. Then players keep using the address that they know.
std::string Server::PublicAddress() const {
  if (!_desk.settings.publicAddress.empty()) return _desk.settings.publicAddress;
  return _door.ListensEverywhere() ? "" : _door.Address();
}

void Server::StartServing() {
  grpc::ServerBuilder builder;
  SetLimits(builder);
  grpc::Service* const services[] = {&_players, &_boards, &_lobbies, &_allocations, &_relay, &_matchmaker};
  for (grpc::Service* const service : services) builder.RegisterService(service);

  using ConnectionType = grpc::ServerBuilder::experimental_type::ExternalConnectionType;
  _acceptor = builder.experimental().AddExternalConnectionAcceptor(ConnectionType::FROM_FD,
                                                                   CredentialsOf(_desk.settings, _door));
  _server = builder.BuildAndStart();
  if (!_server) throw std::runtime_error(UselessCertificate);

  _door.Open([this](int listener, int connection) {
    grpc::experimental::ExternalConnectionAcceptor::NewConnectionParameters parameters;
    parameters.listener_fd = listener;
    parameters.fd = connection;
    _acceptor->HandleNewConnection(&parameters);
  });
}

Server::~Server() {
  _door.Close();
  {
    const MutexLock lock(_mutex);
    _isStopping = true;
  }
  _stopSignal.notify_all();
  _housekeeper.join();

  _relay.Interrupt();  // so that players who are disconnected now may return elsewhere
  const bool isDraining = _draining.joinable();
  if (isDraining) {
    _relay.EndLinks();
    _desk.calls.End(std::chrono::seconds(0));
    _draining.join();  // Drain() is already shutting down gRPC, and waits for all matches and calls to end
  } else {
    constexpr std::chrono::milliseconds goodbyeTimeout{500};
    _server->Shutdown(std::chrono::system_clock::now() + goodbyeTimeout);  // cancels calls that take longer
  }
}

// Returns the first address at which other machines can reach this one. The system lists IPv4 addresses first.
static std::string HostForOthers() {
  std::string host = "127.0.0.1";
  ifaddrs* all = nullptr;
  if (::getifaddrs(&all) != 0) return host;
  for (const ifaddrs* one = all; one; one = one->ifa_next) {
    const sa_family_t family = one->ifa_addr ? one->ifa_addr->sa_family : AF_UNSPEC;
    const bool isLoopback = one->ifa_flags & IFF_LOOPBACK;
    if ((family != AF_INET && family != AF_INET6) || isLoopback) continue;
    const std::string address = AddressText(one->ifa_addr);  // such as "10.0.0.7:0" or "[2001:db8::7]:0"
    if (address.starts_with("[fe80:")) continue;             // link-local, so only valid within one network
    host = address.substr(0, address.rfind(':'));
    break;
  }
  ::freeifaddrs(all);
  return host;
}

std::string Server::AddressForPlayers() const {
  const std::string known = PublicAddress();
  if (!known.empty()) return known;
  const std::string port = Address().substr(Address().rfind(':'));
  return HostForOthers() + port;
}

void Server::Drain(std::chrono::seconds timeout) {
  _door.Close();
  _draining = std::thread([this, timeout] {
    StopsWithin(Handover);
    _allocations.Refuse();
    _relay.RedirectPlayers();
    _server->Shutdown(std::chrono::system_clock::now() + timeout);
  });
}

// Returns as soon as the server ends, or false after the timeout.
bool Server::StopsWithin(std::chrono::seconds timeout) {
  MutexLock lock(_mutex);
  return _stopSignal.wait_for(lock.ForWaiting(), timeout, [this]() REQUIRES(_mutex) { return _isStopping; });
}

void Server::RunHousekeeping() {
  constexpr std::chrono::seconds pause{10};
  constexpr std::chrono::seconds maxCallAge{12};  // the game waits at most ten seconds
  constexpr int roundsPerMinute = 6;
  int round = 0;
  do {
    _desk.calls.End(maxCallAge);
    _desk.values.Refresh();  // logs mistakes in the configuration soon after an edit
    try {
      UpdateRecords(round);
      ++round;  // only now, so that a failed round is repeated
      if (round % roundsPerMinute == 0) Report();
    } catch (const std::exception& error) {
      Log("The regular update of the database failed and will be repeated: " + ReasonOf(error));
    }
  } while (!StopsWithin(pause));
}

void Server::UpdateRecords(int round) {
  constexpr int roundsPerHour = 360;
  _desk.records.Upgrade();  // the operators may have restored a backup from before the last upgrade
  _allocations.Keep(_relay.Matches());
  _desk.records.RemoveExpired();
  if (round % roundsPerHour == 0) _desk.RemoveInactivePlayers();
}

// Logs the load of this process, and the number of lobbies of all processes.
void Server::Report() {
  const std::optional<int> lobbies =
      Records::Session(_desk.records).Read<int>("SELECT COUNT(*) FROM lobbies WHERE expires > :now", Now());
  Log(fmt::format("In the last minute: players {}, lobbies {}, matches {}; refused: calls {}, connections {}",
                  _desk.Players(), *lobbies, _relay.Played(), _desk.TakeRefusals(), _door.TakeRefusals()),
      "report");
}

}  // namespace warfleet::online
