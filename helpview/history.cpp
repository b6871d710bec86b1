/*
 * Keeps an index into the list of visits: a followed link cuts off what lies after it, while back
 * and forward just move it.
 */
#include "helpview/history.h"

void history_append(History &history, const std::string &page)
{
    history.pages.push_back({page});
    history.current = history.pages.size() - 1;
}

void history_follow(History &history, const std::string &page)
{
    if (history.current)
        history.pages.resize(*history.current + 1);
    history_append(history, page);
}

const Visit *history_back(History &history)
{
    if (!history.current || *history.current == 0)
        return nullptr;
    // This pointer holds until pages are added or cut.
    return &history.pages[--*history.current];
}

const Visit *history_forward(History &history)
{
    if (!history.current || *history.current + 1 == history.pages.size())
        return nullptr;
    return &history.pages[++*history.current];
}
