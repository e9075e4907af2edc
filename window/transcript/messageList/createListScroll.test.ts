// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { createListScroll, type ListScroll } from "./createListScroll";

/**
 * With rows of 2000 px, this view puts the end of the list at a `scrollTop` of 1500.
 */
const VIEW = 500;
let view: number;
let list: HTMLElement;
let scroll: ListScroll;
let height: number;
let isGrowing: boolean;

/** A list of which only the end can be told: scrolling stops there, as in a browser. */
beforeEach(async () => {
  vi.useFakeTimers();
  height = 2000;
  view = VIEW;
  isGrowing = true;
  list = document.createElement("div");
  let top = 0;
  Object.defineProperties(list, {
    clientHeight: { get: () => view },
    scrollHeight: { get: () => height },
    scrollTop: {
      get: () => top,
      set: (value: number) => {
        top = Math.max(0, Math.min(value, height - view));
      },
    },
  });
  scroll = createListScroll(list, () => isGrowing);
  await open(crypto.randomUUID());
});

/**
 * `handleScroll` ignores events while a position is being restored, so fake time runs on until
 * that is over.
 */
async function open(chatId: string): Promise<void> {
  scroll.open(chatId, { atBottom: false });
  await vi.advanceTimersByTimeAsync(3000);
}
const grow = () => {
  height += 100;
  scroll.handleContentChange();
};
/**
 * The replaced `scrollTop` fires no event, so the handler is called by hand.
 */
const userScrollsTo = (top: number) => {
  list.scrollTop = top;
  scroll.handleScroll();
};

// The first growth moves the end to 2100 - 500 = 1600. Scrolling up at an unchanged height ends
// the following, and reaching the end resumes it.
it("stays at the end while the reply grows, until the user reads further up", () => {
  grow();
  expect(list.scrollTop).toBe(1600);
  userScrollsTo(1000);
  grow();
  expect(list.scrollTop).toBe(1000);
  userScrollsTo(height);
  grow();
  expect(list.scrollTop).toBe(height - VIEW);
});

// The list is moved from 1500 to 1300, but the height has changed from 2000 to 2300, so this
// doesn't count as the user scrolling up.
it("stays at the end when rows shrink and grow before the browser tells of the first", () => {
  height -= 200;
  list.scrollTop = height;
  height += 500;
  scroll.handleScroll();
  scroll.handleContentChange();
  expect(list.scrollTop).toBe(1800);
});

// The event at 1520 is ignored because the view's height differs from the last one handled. The
// end is then 2000 - 250 = 1750.
it("stays at the end when it gets lower, though the browser moves it a little first", () => {
  userScrollsTo(1000);
  userScrollsTo(height);
  view = 250;
  list.scrollTop = 1520;
  scroll.handleScroll();
  scroll.handleResize();
  expect(list.scrollTop).toBe(1750);
  userScrollsTo(1000);
  view = 200;
  scroll.handleResize();
  expect(list.scrollTop).toBe(1000);
});

// The mark goes with the scroll event after the jump, not with the jump itself.
it("offers a way back from far above the end, and tells when something new is there", () => {
  userScrollsTo(100);
  expect(list.dataset.away).toBe("yes");
  grow();
  expect(list.dataset.away).toBe("news");
  scroll.jumpToBottom();
  scroll.handleScroll();
  expect(list.dataset.away).toBeUndefined();
});

it("goes to the end for the user's own message", () => {
  userScrollsTo(100);
  scroll.jumpToBottom();
  expect(list.scrollTop).toBe(1500);
});

// Time isn't advanced here, so the rows grow while the chat is still being restored.
it("shows the end from the first frame, also of what comes while the chat opens", () => {
  scroll.open("waiting", { atBottom: true });
  grow();
  expect(list.scrollTop).toBe(1600);
});

// The scroll event stores the 700, not `leave`. The other chat has no stored place and opens at
// its end.
it("opens a chat where it was left", async () => {
  await open("left");
  userScrollsTo(700);
  scroll.leave();
  await open("other");
  expect(list.scrollTop).toBe(1500);
  scroll.leave();
  await open("left");
  expect(list.scrollTop).toBe(700);
});
