#pragma once
#include <string>

// The chosen server and account, from the server's list entry or the launch parameters.
struct ServerConfig {
  inline static std::string userID;  // the account
  inline static std::string server, chatServer;
  inline static int port = 0, chatPort = 0;
  inline static std::string time;                      // when the login key was made
  inline static std::string flag;                      // the login key: a secret
  inline static int isp = 0;                           // the server's id
  inline static int vd = 0;                            // 1: the entry of the small client
  inline static int cm = 0;                            // 0 not registered against addiction, 1 adult, 2 minor
  inline static int pid = 0;                           // the channel
  inline static int lianfu = 0;                        // not 0: linked with other servers
  inline static std::string res, icon, map, player;    // roots of resources, each ends in "/"
  inline static std::string effect = "effect_simple";  // folder of the effect pack
  inline static bool serverErr = false;      // the game server is lost and the client signs in by itself
  inline static bool serverRest = false;     // it has, and waits for the character
  inline static std::string viduan;          // where the small client is to be had
  inline static std::string Anti_addiction;  // the page about it
  inline static bool chatFace = true;        // codes in what others say are shown as faces
  inline static bool isJSSDK = false;        // the page around the game takes the money
};

// The edition of a platform: 1 shows its privileges, yellow and blue diamonds, beside names.
struct AgentConfig {
  inline static int banben = 0;
};
