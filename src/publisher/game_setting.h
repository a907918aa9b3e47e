// Which edition of the game this is. Stands in the first scene, and stays; without it, it is the desktop's.
#pragma once

#include <string>

#include "core/wrappers.h"

namespace warfleet::publisher {

enum class ChannelType { Android, Ios, WeiXin, TiKTok, ViVo, NoAd };
inline const char* NamesOf(ChannelType) { return "Android Ios WeiXin TiKTok ViVo NoAd"; }

enum class AnalyticsType { NoAnalytics, GravityEngine };
inline const char* NamesOf(AnalyticsType) { return "NoAnalytics GravityEngine"; }

class GameSetting final : public SingletonMonoBehaviour<GameSetting> {
 public:
  static const GameSetting& Instance();

  ChannelType appChannelType = ChannelType::NoAd;
  AnalyticsType analyticsType = AnalyticsType::NoAnalytics;
  // Of the publisher's servers, "https://..."; empty: nothing is sent.
  std::string serverAddress;
  std::string trackingAddress;

  bool IsAndroid() const { return appChannelType == ChannelType::Android; }
  bool IsNoAd() const { return appChannelType == ChannelType::NoAd; }
  bool isGravityEngine() const { return analyticsType == AnalyticsType::GravityEngine; }

  void AddFields(Fields& fields) override;
  void OnStart() override;
};

}  // namespace warfleet::publisher
