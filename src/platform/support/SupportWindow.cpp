// The window of the support desk: articles by topic, a search, and Kim from the
// workshop, who answers what is written. What it says stands in
// assets/phone/support; both files explain themselves.
#include <algorithm>

#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "engine/input/Input.h"
#include "engine/scene/Resources.h"
#include "engine/ui/UIText.h"
#include "phone/Phone.h"
#include "phone/SupportDesk.h"
#include "platform/localisation/Language.h"
#include "ui/framework/UIUtils.h"

namespace {

constexpr const char* k_kept = "SupportDesk";  // of the phone's, between runs

// Beginnings of words, by language.
using Words = OrderedMap<std::string, std::vector<std::string>>;

// `section`, `title` and `paragraphs` hold text keys that are looked up in the current language
// when shown. `id` is what a wish names, and `words` decides what the search finds.
struct Article {
    std::string id, section, title;
    std::vector<std::string> paragraphs;
    Words words;
    FIELDS(id, section, title, paragraphs, words)
};
// The order of sections is the order of their keys. There has to be at least one, since the first
// is what the window falls back on.
struct Help {
    std::vector<std::string> sections;
    std::vector<Article> articles;
    FIELDS(sections, articles)
};
// `when` is the name by which Say finds the reply, `say` its lines in order, and `answers` what is
// offered after the last line. `words` lets a written message pick the reply.
struct Reply {
    std::string when;
    std::vector<std::string> say, answers;
    Words words;
    FIELDS(when, say, answers, words)
};
// The order of `talk` matters: the first reply that fits is taken. `picture` also names the other
// side in the phone's log.
struct Conversation {
    std::string name, picture;
    std::vector<Reply> talk;
    FIELDS(name, picture, talk)
};

template <class T>
T Read(const char* name) {
    T record;
    const std::string file = AssetFolder() + "/phone/support/" + name;
    ReadContentJson(TypeOf<T>(), &record, ReadText(file), file);
    return record;
}

// How many words of the text begin with one of those.
int CountMatches(const std::string& text, const Words& words) {
    // Falls back on the English words when the current language has none. With neither, the count
    // is 0 and the text matches nothing.
    const auto* own = words.Find(Language::LanguageCodeToString(Language::CurrentLanguage()));
    if (!own) own = words.Find("EN");
    if (!own) return 0;
    int count = 0;
    // Only the text is put in lower case, so the beginnings in the files have to be written that
    // way.
    const std::string lower = LowerCase(text);
    std::string word;
    // Closes the word gathered so far. It adds at most one, however many beginnings fit, and an
    // empty word adds none, so several separators in a row don't count. With the beginnings "ad"
    // and "adve", the text "Ads, adventure" gives 1: "ads" is not "ad", while "adventure" starts
    // with the four letters of "adve".
    const auto finish = [&] {
        const bool isMatch = !word.empty() && std::ranges::any_of(*own, [&](const std::string& beginning) {
            // Short ones are meant as they are: "ad", not "adventure".
            return Utf16Length(beginning) < 4 ? word == beginning : word.starts_with(beginning);
        });
        count += isMatch;
        word.clear();
    };
    for (size_t at = 0; at < lower.size();) {
        // NextCharacter moves `at` on, which is why the loop has no step of its own.
        const char32_t character = NextCharacter(lower, at);
        IsLetterOrDigit(character) ? AppendCharacter(word, character) : finish();
    }
    // The last word may have no separator behind it and would otherwise be lost.
    finish();
    return count;
}

class PhoneSupport final : public SupportDeskWindow {
public:
    void OnWake() override;
    void OnFrame() override;
    void Show(const Wish& wish) override;

    void OnSection(int index) { ShowSection(m_help.sections.at(static_cast<size_t>(index))); }
    // The index counts within the list as it is shown now, not within all articles; List keeps the
    // two in step.
    void OnTopic(int index) { ShowArticle(*m_listed.at(static_cast<size_t>(index))); }
    void OnWrite() { ShowConversation(); }
    void OnAnswer(int index);
    void OnSend();

    std::vector<Ref<PhoneKey>> m_sections, m_topics, m_answers;
    Ref<Object> m_list, m_article, m_chat;  // one of them is seen
    Ref<UIText> m_listTitle, m_articleTitle, m_articleText;
    Ref<UIInputField> m_search, m_writing;
    Ref<PhoneKey> m_writeButton;
    // Their number is also how many lines of the talk are kept.
    std::vector<Ref<Object>> m_lines;  // the last first: "theirs" and "mine"
    FIELDS_AFTER(SupportDeskWindow, m_sections, m_topics, m_answers, m_list, m_article, m_chat, m_listTitle,
                 m_articleTitle, m_articleText, m_search, m_writing, m_writeButton, m_lines)
    METHODS(OnSection, OnTopic, OnWrite, OnAnswer, OnSend)

private:
    struct Line {
        bool isMine = false;
        std::string text;
        FIELDS(isMine, text)
    };
    // What is saved between runs, so its fields are also the stored form.
    struct Talk {
        std::vector<Line> lines;
        std::vector<std::string> answers;  // what the answer keys say, as text keys
        FIELDS(lines, answers)
    };
    void ShowPage(const Object& page);
    void ShowSection(const std::string& section);
    void Search(const std::string& text);
    void List(const std::string& title, std::vector<const Article*> articles);
    void ShowArticle(const Article& article);
    std::vector<const Article*> FindArticles(const std::string& text) const;

    void ShowConversation();
    void ReplyTo(const std::string& text);
    // The parameter is taken by value because the routine goes on after the caller has returned.
    // `when` may be a reference, as this overload only looks up the reply and never waits itself.
    Routine Say(const std::string& when, std::string parameter);
    // The reply is held by reference across the waits, so m_conversation must not change once it
    // is read.
    Routine Say(const Reply& reply, std::string parameter);
    void AddLine(Line line);
    void ShowLines();
    void ShowAnswers(std::vector<std::string> keys);
    void KeepTalk() { GetWorld().Service<Phone>().Save(k_kept, *ToValue(m_talk).Map()); }

    std::function<void()> m_onWrite;
    Help m_help;
    Conversation m_conversation;
    // Points into m_help.articles, as m_meant does, so that list must stay as it was read.
    std::vector<const Article*> m_listed;
    Talk m_talk;                       // the desk keeps it for the next time
    const Article* m_meant = nullptr;  // by what was written last
    // Set by a message that nothing fitted, and cleared only when a later one leads to an article.
    bool m_wasUnsure = false;
    // The reply being said; it is stopped before a newer one starts.
    RoutineId m_saying = 0;
};
COMPONENT(PhoneSupport)

void Write(const Component& key, const std::string& text) {
    key.GetObject().FindInChildren<UIText>(Inactive::Include)->SetText(text);
}

void PhoneSupport::OnWake() {
    SupportDeskWindow::OnWake();
    m_help = Read<Help>("articles.json");
    m_conversation = Read<Conversation>("conversation.json");
    for (size_t i = 0; i < m_sections.size(); ++i) {
        // With five keys and three sections, keys 0 to 2 are labelled and 3 and 4 hidden. Sections
        // beyond the number of keys get none.
        SetShown(m_sections[i], i < m_help.sections.size());
        if (i < m_help.sections.size()) Write(*m_sections[i], Language::Get(m_help.sections[i]));
    }
    // Called at each change of the field, so the list follows the typing.
    m_search->m_onValueChanged.Add([this](const Value& text) { Search(text.AsText()); });
    Guarded("the talk with the support desk", this,
            [&] { FromValue(m_talk, GetWorld().Service<Phone>().Load(k_kept)); });
    ShowLines();
}

void PhoneSupport::OnFrame() {
    // Comes before the base call, since the window may be gone after it.
    if (m_writing->IsFocused() && GetWorld().Service<Input>().WasPressed(Key::Return)) OnSend();
    SupportDeskWindow::OnFrame();  // may be its last
}

void PhoneSupport::Show(const Wish& wish) {
    // Has to be set before ShowConversation, which calls it and clears it.
    m_onWrite = wish.onWrite;
    SetShown(m_writeButton, wish.mayWrite);
    const auto article = std::ranges::find(m_help.articles, wish.id, &Article::id);
    // Added before a page is chosen. The talk is then no longer empty, so ShowConversation leaves
    // out the "opened" reply.
    if (!wish.answers.empty()) AddLine({false, wish.answers});
    if (wish.page == Page::Article && article != m_help.articles.end()) {
        ShowArticle(*article);
    } else if (wish.page == Page::Conversation && wish.mayWrite) {
        ShowConversation();
        m_writing->SetText(wish.prefill);
    } else {
        // Also reached by a wish for an unknown article, or for a conversation where writing is
        // not allowed. An id that names no section ends at the first one.
        const bool isKnown = std::ranges::find(m_help.sections, wish.id) != m_help.sections.end();
        ShowSection(isKnown ? wish.id : m_help.sections.front());
    }
}

void PhoneSupport::ShowPage(const Object& page) {
    for (const auto& each : {m_list, m_article, m_chat}) each->SetActive(each.Get() == &page);
}

// --- Articles

void PhoneSupport::ShowSection(const std::string& section) {
    std::vector<const Article*> articles;
    for (const Article& article : m_help.articles) {
        if (article.section == section) articles.push_back(&article);
    }
    List(Language::Get(section), std::move(articles));
}

void PhoneSupport::Search(const std::string& text) {
    // An emptied search goes back to the first section, not to the one seen before.
    if (Trim(text).empty()) return ShowSection(m_help.sections.front());
    const std::vector<const Article*> found = FindArticles(text);
    List(Language::Get(found.empty() ? "SUPPORT_NOTHING_FOUND" : "SUPPORT_SEARCH"), found);
}

void PhoneSupport::List(const std::string& title, std::vector<const Article*> articles) {
    ShowPage(*m_list);
    m_listTitle->SetText(title);
    m_listed = std::move(articles);
    // No more than there are keys for. With eight keys and eleven hits the last three fall away,
    // which are the weakest when the list comes from a search.
    if (m_listed.size() > m_topics.size()) m_listed.resize(m_topics.size());
    for (size_t i = 0; i < m_topics.size(); ++i) {
        SetShown(m_topics[i], i < m_listed.size());
        if (i < m_listed.size()) Write(*m_topics[i], Language::Get(m_listed[i]->title));
    }
}

void PhoneSupport::ShowArticle(const Article& article) {
    ShowPage(*m_article);
    m_articleTitle->SetText(Language::Get(article.title));
    std::string text;
    for (const std::string& paragraph : article.paragraphs) {
        // Every paragraph gets the data folder as its argument. The blank line goes in front of
        // each one but the first, so none is left at the end.
        text += (text.empty() ? "" : "\n\n") + FormatText(Language::Get(paragraph), {TheHost().dataFolder});
    }
    m_articleText->SetText(text);
}

std::vector<const Article*> PhoneSupport::FindArticles(const std::string& text) const {
    std::vector<std::pair<int, const Article*>> found;
    for (const Article& article : m_help.articles) {
        // The count is negated so that an ascending sort puts the best first. Counts of 1, 3 and 3
        // for A, B and C become -1, -3 and -3, which gives B, C, A. Articles without a match are
        // left out.
        if (const int count = CountMatches(text, article.words)) found.emplace_back(-count, &article);
    }
    std::ranges::stable_sort(found, {}, &std::pair<int, const Article*>::first);  // the first of equals is meant
    std::vector<const Article*> articles;
    for (const auto& [count, article] : found) articles.push_back(article);
    return articles;
}

// --- Kim

void PhoneSupport::ShowConversation() {
    // Emptied before it is called, so each Show reports at most one opening of the conversation,
    // however often the player returns to it.
    if (const auto tell = std::exchange(m_onWrite, nullptr)) tell();
    ShowPage(*m_chat);
    ShowAnswers(m_talk.answers);  // also to who comes back from the article that he was sent to
    // A talk kept from an earlier run counts as well, so the greeting comes only when there are no
    // lines at all.
    if (m_talk.lines.empty()) m_saying = StartRoutine(Say("opened", ""));
}

void PhoneSupport::OnSend() {
    // Copied before the field is emptied, as the text is still needed below.
    const std::string text(Trim(m_writing->GetText()));
    m_writing->SetText("");
    if (text.empty()) return;
    AddLine({true, text});
    ReplyTo(text);
}

void PhoneSupport::OnAnswer(int index) {
    // A copy, because ShowAnswers replaces the list it comes from.
    const std::string key = m_talk.answers.at(static_cast<size_t>(index));
    // An answer may be the title of an article. Then the article opens, nothing is added to the
    // talk, and the answers stay for the player's return.
    const auto article = std::ranges::find(m_help.articles, key, &Article::title);
    if (article != m_help.articles.end()) return ShowArticle(*article);
    AddLine({true, Language::Get(key)});
    // Takes the answers away while the reply is being said, so that none can be pressed twice.
    ShowAnswers({});
    StopRoutine(m_saying);
    // The key of the answer is also the `when` of the reply to it. The path of the log goes along
    // for texts that name it.
    m_saying = StartRoutine(Say(key, TheHost().phoneFolder + "/log/" + k_log + ".log"));
}

void PhoneSupport::ReplyTo(const std::string& text) {
    // Stops the reply still under way, or its lines and answers would mix with those of the new
    // one.
    StopRoutine(m_saying);
    ShowAnswers({});
    const std::vector<const Article*> articles = FindArticles(text);
    // The best match, or null, which also forgets the article meant before. Articles come ahead of
    // the replies in the conversation file.
    m_meant = articles.empty() ? nullptr : articles.front();
    if (m_meant) {
        m_wasUnsure = false;
        m_saying = StartRoutine(Say("article", Language::Get(m_meant->title)));
        return;
    }
    const auto reply = std::ranges::find_if(m_conversation.talk,
                                            [&](const Reply& each) { return CountMatches(text, each.words) > 0; });
    // A first message that fits nothing gets "unsure", the next such one "unsure again", since
    // exchange returns the old flag and sets it. A fitting reply in between leaves the flag alone.
    if (reply != m_conversation.talk.end())
        m_saying = StartRoutine(Say(*reply, ""));
    else
        m_saying = StartRoutine(Say(std::exchange(m_wasUnsure, true) ? "unsure again" : "unsure",
                                    TheHost().phoneFolder + "/log/" + k_log + ".log"));
}

Routine PhoneSupport::Say(const std::string& when, std::string parameter) {
    const auto reply = std::ranges::find(m_conversation.talk, when, &Reply::when);
    // When no reply has that name, an empty routine comes back and nothing is said.
    if (reply != m_conversation.talk.end()) return Say(*reply, std::move(parameter));
    return {};
}

Routine PhoneSupport::Say(const Reply& reply, std::string parameter) {
    for (const std::string& key : reply.say) {
        // Waits before each line, the first included: three lines appear after 0.9, 1.8 and 2.7
        // seconds, and the answers right after the last.
        co_await RealSeconds(0.9);
        AddLine({false, FormatText(Language::Get(key), {parameter})});
    }
    std::vector<std::string> answers = reply.answers;
    // Puts the title of the article first, where OnAnswer recognises it and opens the article.
    if (m_meant && reply.when == "article") answers.insert(answers.begin(), m_meant->title);
    ShowAnswers(answers);
}

void PhoneSupport::AddLine(Line line) {
    // Logged before the line is moved into the talk, as its text is gone from here afterwards.
    GetWorld().Service<Phone>().Log(k_log, {{line.isMine ? "player" : m_conversation.picture, line.text}});
    m_talk.lines.push_back(std::move(line));
    if (m_talk.lines.size() > m_lines.size()) m_talk.lines.erase(m_talk.lines.begin());  // no more can be seen
    KeepTalk();
    ShowLines();
}

void PhoneSupport::ShowLines() {
    const std::vector<Line>& said = m_talk.lines;
    for (size_t i = 0; i < m_lines.size(); ++i) {
        m_lines[i]->SetActive(i < said.size());
        if (i >= said.size()) continue;
        // Counts from the end, so the newest line has index 0. With three lines and five places,
        // places 0, 1 and 2 show said[2], said[1] and said[0], and the other two are hidden.
        const Line& shown = said[said.size() - 1 - i];
        for (const char* side : {"theirs", "mine"}) {
            Object& bubble = *m_lines[i]->FindInTree(side);
            // Both sides get the text, but only the speaker's is seen.
            bubble.SetActive(shown.isMine == (std::string_view(side) == "mine"));
            bubble.FindInChildren<UIText>(Inactive::Include)->SetText(shown.text);
        }
    }
}

void PhoneSupport::ShowAnswers(std::vector<std::string> keys) {
    for (size_t i = 0; i < m_answers.size(); ++i) {
        SetShown(m_answers[i], i < keys.size());
        if (i < keys.size()) Write(*m_answers[i], Language::Get(keys[i]));
    }
    // Kept even when empty: OnAnswer reads its index from this list, and the next run offers it
    // again. It is moved last, as the loop still needs the keys.
    m_talk.answers = std::move(keys);
    KeepTalk();
}

}  // namespace
