#pragma once

#include <vector>

class Level;
class LevelSection;

// Keeps the instances of one kind of section on those nearest the player: the
// one that he is in or comes to, the one before and the one after. When he
// moves on, only the one left behind moves ahead; the others keep their state.
//
// Kinds with up to three sections are placed once, by the build.
class TrackPool {
public:
    explicit TrackPool(Level& level) : m_level(level) {}
    virtual ~TrackPool() = default;
    TrackPool(const TrackPool&) = delete;
    TrackPool& operator=(const TrackPool&) = delete;

    virtual bool Takes(const LevelSection& section) const = 0;
    std::vector<int> m_sections;  // places in the track of those that it takes, ascending

    virtual void Build() = 0;  // slots, and what doesn't stream in its place
    virtual void Unload() = 0;
    virtual void Restart() {}           // a new try on the same track
    virtual void Relax() {}             // once a frame, after Stream
    void Stream(bool isForced);         // once a frame
    void PlaceAnew() { m_first = -1; }  // with the next Stream
    bool IsStreamed() const;

protected:
    int SlotCount() const;
    virtual int StreamedSlots() const { return 3; }
    virtual int FirstFor(int current) const { return current - 1; }  // both are places in m_sections
    void PlaceFrom(int first);                                       // slot i on section first + i
    virtual void Place(int slot, int section) = 0;
    virtual void Rotate(int slots) = 0;  // the first ones become the last; negative: the other way round
    virtual void Placed() {}             // after one or more

    Level& m_level;

private:
    int m_first = -1;  // place in m_sections that slot 0 stands for; -1: none yet
};
