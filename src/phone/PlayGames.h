#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// The phone's service for players: who plays, best scores and achievements,
// each with a view of its own. Everything is answered on the main thread.
class PlayGames {
public:
    struct Profile {
        std::string id, name;
        std::string picture;  // a texture
    };
    struct Configuration {
        std::vector<std::string> scopes;  // what our server may ask about the player; none: only his games
        bool isLogging = false;           // on the console
    };
    virtual ~PlayGames() = default;
    virtual void Initialize(Configuration configuration) = 0;

    // A silent sign-in never shows anything.
    enum class SignIn { Done, Refused, Failed };
    virtual void Authenticate(bool isSilent, std::function<void(SignIn)> onAnswer) = 0;
    virtual bool IsAuthenticated() const = 0;
    virtual const Profile& LocalUser() const = 0;
    virtual std::string ServerAuthCode() = 0;  // good for one log-in; a secret
    virtual void LoadUsers(const std::vector<std::string>& ids,
                           std::function<void(const std::vector<Profile>&)> onAnswer) = 0;

    virtual void ReportScore(int64_t score, const std::string& leaderboardId, std::function<void(bool)> onAnswer) = 0;
    virtual void ReportProgress(const std::string& achievementId, double percent) = 0;
    virtual void ShowLeaderboards(const std::string& leaderboardId = {}) = 0;  // empty: all
    virtual void ShowAchievements() = 0;
};
