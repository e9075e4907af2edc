// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { WebViewEvent } from "../../../contract";
import { createPageLoad } from "./pageLoad";

// Must be on before a page is created, since its first load starts the 10-second fallback timer.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A tab whose first load has begun. */
function openTab(load: (url: string) => Promise<void> = () => new Promise(() => {})) {
  const titles: string[] = [];
  const page = createPageLoad("http://a.test/", {
    onUrlChange() {},
    onFaviconChange() {},
    onTitleChange: (title) => titles.push(title),
  });
  // Attaching comes first, because the dom-ready below starts the pending load through this view.
  // The default load never settles, so only events or the fallback timer can end the loading
  // state.
  page.attach({ load, reload() {}, goBack() {}, goForward() {}, clearHistory() {} });
  page.hear({ type: "dom-ready" });
  // Sends the events in order and returns the state after the last one. Without events it just
  // reads the current state.
  const stateAfter = (...events: WebViewEvent[]) => {
    events.forEach(page.hear);
    return page.store.getState().state;
  };
  return { page, titles, stateAfter };
}

const STARTED = { type: "loading-started" } as const;
const STOPPED = { type: "loading-stopped" } as const;

// The failure sets the error. The error page's address counts as blank, so it isn't committed, its
// title is ignored while an error is set, and its dom-ready doesn't replace the error state. Only
// the commit of b.test clears it.
it("stays failed through the error page's own events, until a real page comes", () => {
  const { titles, stateAfter } = openTab();
  expect(
    stateAfter(
      { type: "load-failed", url: "http://a.test:81/", code: -102, description: "refused" },
      { type: "did-navigate", url: "chrome-error://chromewebdata/" },
      { type: "title", title: "Error" },
      { type: "dom-ready" },
      STOPPED,
      STARTED,
    ),
  ).toBe("error");
  expect(stateAfter({ type: "did-navigate", url: "http://b.test/" }, { type: "title", title: "B" })).toBe(
    "loaded",
  );
  expect(titles).toEqual(["a.test:81", "B"]);
});

// No page has been committed, so loading-stopped is taken for the view's own blank page and
// ignored. The fallback ends the loading state after 10 seconds.
it("covers the first page until it's there, but never for good", async () => {
  const slow = openTab();
  expect(slow.stateAfter(STARTED, STOPPED)).toBe("loading");
  await vi.advanceTimersByTimeAsync(10_000);
  expect(slow.stateAfter()).toBe("loaded");

  const download = openTab(() => Promise.reject(new Error("ERR_ABORTED")));
  // Moves no time, but lets the rejected promise settle. The load then ends without any page
  // event.
  await vi.advanceTimersByTimeAsync(0);
  expect(download.stateAfter()).toBe("loaded");
});

it("loads what the user enters in a new tab before its web view is ready, and no blank page after that", () => {
  const loaded: string[] = [];
  const page = createPageLoad("about:blank", { onUrlChange() {}, onFaviconChange() {}, onTitleChange() {} });
  const load = async (url: string) => void loaded.push(url);
  page.attach({ load, reload() {}, goBack() {}, goForward() {}, clearHistory() {} });
  // Replaces the pending about:blank, so dom-ready has a single address to load.
  page.navigateTo("http://b.test/");
  page.hear({ type: "dom-ready" });
  expect(loaded).toEqual(["http://b.test/"]);
});

// setAddress marks the field as the user's, so the failure updates the tab's title and url but not
// the field.
it("leaves an address alone that the user is typing while an earlier page fails", () => {
  const { page, stateAfter } = openTab();
  page.setAddress("b.te");
  stateAfter({ type: "load-failed", url: "http://a.test/", code: -118, description: "timed out" });
  expect(page.store.getState().address).toBe("b.te");
});

// A title that is itself a file address is replaced by the last part of the current url's path,
// decoded, so did-navigate has to come before it. The missing file is named from the failed url.
it("names a file without a title after the file, also if it's missing", () => {
  const { titles, stateAfter } = openTab();
  const [there, gone] = ["vantre-file://local/notes/a%20b.txt", "vantre-file://local/notes/gone.txt"];
  stateAfter(
    { type: "did-navigate", url: there },
    { type: "title", title: there },
    { type: "load-failed", url: gone, code: -6, description: "ERR_FILE_NOT_FOUND" },
  );
  expect(titles).toEqual(["a b.txt", "gone.txt"]);
});
