/*
 * Checks where rows, stacks, scrolling panels and movable edges place their controls, in pixels.
 * Each test builds a window from a layout text, changes its size, focus or page or drags an edge,
 * and compares the rectangles of named controls. Most changes are read back at once, so the
 * arrangement has to be up to date as soon as the call returns; where it follows later, the test
 * waits.
 */
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

using namespace ZQ::Testing;
using ZQ::Types::ZQRect;

TEST(Arrange, AStackPlacesItsControls) {
    // The icon measures 16 by 16, so "end" puts it at 100 - 16 = 84 and 60 - 16 = 44, and the
    // centre is 84 / 2 = 42. One word holds for both directions; of two, the first is for across
    // and the second for down.
    const std::pair<std::string, ZQRect> cases[] = {
        {"fill", {0, 0, 100, 60}},        {"start", {0, 0, 16, 16}},      {"end", {84, 44, 16, 16}},
        {"center,end", {42, 44, 16, 16}}, {"fill,end", {0, 44, 100, 16}},
    };
    for (const auto& [place, rect] : cases) {
        const TestWindow window(
            "<window dir='stack' width='100' height='60'><image name='it' image='icon_add' place='" + place +
            "'/></window>");
        EXPECT_EQ(window["it"]->GetRect(), rect) << place;
    }
}

TEST(Arrange, TextsGiveWayButCountsAndIconsDoNot) {
    const TestWindow window(R"(<window dir="row" width="600" height="20">
        <text name="names" text="Bartholomew, Maximiliane and many others"/>
        <text name="count" style="chip" text="128"/><text name="rest" weight="1" text="the rest"/>
        <image name="mark" image="mark_attachment"/><text name="time" shrink="no" text="2025-11"/></window>)");
    const auto widths = [&] {
        return std::tuple(window["count"]->GetRect().width, window["mark"]->GetRect().width,
                          window["time"]->GetRect().width);
    };
    const auto roomy = widths();
    window->SetRect({0, 0, 180, 20});
    EXPECT_EQ(widths(), roomy);
    // The last control ends exactly at the window's edge, so the missing room was taken from the
    // names and the rest and nothing was pushed out.
    EXPECT_EQ(window["time"]->GetRect().x + window["time"]->GetRect().width, 180);
}

TEST(Arrange, InANarrowBarAllButtonsBecomeIconsAndComeBack) {
    const TestWindow window(R"(<window dir="row" width="400" height="48">
        <button name="reply" style="flat" image="icon_reply" text="Reply"/><panel weight="1"/>
        <button name="trash" style="flat" image="icon_trash" text="Move to Trash"/></window>)");
    const int reply = window["reply"]->GetRect().width, trash = window["trash"]->GetRect().width;
    // One pixel too few is enough to turn both buttons into icons of 32, not just one of them.
    // With that pixel back, the text returns at its old width.
    window->SetRect({0, 0, reply + trash - 1, 48});
    EXPECT_EQ(window["reply"]->GetRect().width, 32);
    EXPECT_EQ(window["trash"]->GetRect().width, 32);
    window->SetRect({0, 0, reply + trash, 48});
    EXPECT_EQ(window["trash"]->GetRect().width, trash);
}

TEST(Arrange, AnEdgeIsDraggedWithinItsLimitsAndLeavesRoomForTheRest) {
    const TestWindow window(R"(<window dir="row" width="500" height="50">
        <panel name="list" width="200"/><edge min="100" max="400"/>
        <panel name="rest" weight="1"><panel width="150"/></panel></window>)");
    // The edge lies right behind the list and is one pixel wide. A pull to 10 stops at its minimum
    // of 100; a pull to 490 stops at 500 - 150 - 1 = 349, before the maximum of 400, because the
    // rest needs 150.
    for (const auto& [to, width] : {std::pair(260, 260), {10, 100}, {490, 349}}) {
        Drag(window.Get(), {window["list"]->GetRect().width + 1, 20}, {to + 1, 20});
        EXPECT_EQ(window["list"]->GetRect().width, width);
        EXPECT_EQ(window["rest"]->GetRect().x, width + 1);
    }
}

TEST(Arrange, WhatWasDraggedWideGivesWayInANarrowWindowAndComesBack) {
    const TestWindow window(R"(<window dir="row" width="700" height="50">
        <panel name="bar" width="100"/><edge min="100" max="200"/>
        <panel name="list" width="200"/><edge min="150" max="300"/>
        <panel name="rest" weight="1"><panel width="150"/></panel></window>)");
    Drag(window.Get(), {101, 20}, {201, 20});
    // The first drag moved the list to 201, so its own edge is at 201 + 200 = 401, and the mouse
    // takes it there, one pixel in. Afterwards the rest begins at 200 + 1 + 300 + 1 = 502.
    Drag(window.Get(), {402, 20}, {502, 20});
    for (const int whole : {700, 600, 500}) {
        window->SetRect({0, 0, whole, 50});
        // The rest keeps its 150: at 700 there is room for 502, at 600 it begins at 450 and at 500
        // at 350. The dragged widths are only covered up, not forgotten, as the return to 700
        // shows.
        EXPECT_EQ(window["rest"]->GetRect().x, std::min(whole - 150, 502)) << whole;
    }
    window->SetRect({0, 0, 700, 50});
    EXPECT_EQ(window["bar"]->GetRect().width, 200);
    EXPECT_EQ(window["list"]->GetRect().width, 300);
}

TEST(Arrange, WhatWasDraggedWideGivesWayWhenTheRestShowsAPageThatNeedsMoreRoom) {
    const TestWindow window(R"(<window dir="row" width="700" height="50">
        <panel name="list" width="200"/><edge min="150" max="500"/>
        <pages name="rest" weight="1"><panel name="small"/><panel name="large"><panel width="300"/></panel></pages>
        </window>)");
    Drag(window.Get(), {201, 20}, {501, 20});
    window->SetRect({0, 0, 600, 50});
    // The small page needs no room, so 99 pixels do for it. The large one needs 300, which moves
    // the start to 600 - 300 = 300.
    EXPECT_EQ(window["rest"]->GetRect().x, 501);
    window.As<ZQ::UI::IPageContainer>("rest", "IPageContainer")->ShowPage("large");
    EXPECT_TRUE(WaitFor([&] { return window["rest"]->GetRect().x == 300; }));
}

TEST(Arrange, AScrolledPanelStaysWhereItIsWhenThePersonComesBackToItsWindow) {
    const TestWindow window(R"(<window width="200" height="100"><scroll weight="1">
        <panel name="above" height="60"/><button name="tall" height="90"/></scroll></window>)");
    // The content is 60 + 90 = 150 high in a window of 100, so the focus scrolls the panel.
    // Getting the focus back with the window must not scroll it again.
    window["tall"]->SetFocus();
    const int before = window["above"]->GetRect().y;
    { const TestWindow other(R"(<window width="100" height="100"><edit name="field"/></window>)"); }
    window->SetForeground();
    Settle();
    EXPECT_TRUE(window["tall"]->HasFocus());
    EXPECT_EQ(window["above"]->GetRect().y, before);
}

TEST(Arrange, AScrollingPanelKeepsItsHeightsAndFollowsTheFocus) {
    const TestWindow window(R"(<window width="200" height="100"><scroll weight="1">
        <edit name="first"/><panel height="300"/><edit name="last"/></scroll></window>)");
    EXPECT_EQ(window->GetRect().height, 100);
    // The last field lies below 32 + 300 = 332. Tab scrolls just far enough to show it whole, at
    // 100 - 32 = 68; at a height of 400 all 364 fit, and the scrolling goes back to the start.
    EXPECT_EQ(window["last"]->GetRect().y, 332);
    PressKey(ZQ::Types::KeyTab);
    EXPECT_EQ(window["last"]->GetRect(), (ZQRect{0, 68, 200, 32}));
    window->SetRect({0, 0, 200, 400});
    EXPECT_EQ(window["first"]->GetRect().y, 0);
}
