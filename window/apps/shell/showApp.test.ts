// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { setConnection } from "../../bridge/connected";
import { showApp } from "./showApp";
import { appStartHint, resolveAppPath } from "./startFailure";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * Starts an app on fake timers. Health is read from `state.ready` at each call, so a test can
 * begin and end an outage by changing it.
 */
function show(serveMode: "node" | "url") {
  vi.useFakeTimers();
  const state = { ready: true, phases: [] as string[] };
  vi.stubGlobal("appsAPI", { health: async () => ({ ready: state.ready }) });
  // In place of frames, which would load something.
  const make = document.createElement.bind(document);
  // `make` was bound before the spy, so the mock doesn't call itself.
  vi.spyOn(document, "createElement").mockImplementation(() => make("div"));
  const place = document.body.appendChild(make("div"));
  const app = { id: "a", name: "A", serveMode };
  const end = showApp(place, app, "http://a.localhost/", (phase) => state.phases.push(phase), vi.fn());
  // Looks up the first child at each call, because a reload replaces the frames.
  const load = () => place.firstChild?.dispatchEvent(new Event("load"));
  return { state, place, load, end };
}

it("takes no error page for the app, and follows an outage until the app is back", async () => {
  const { state, place, load, end } = show("url");
  state.ready = false;
  load();
  await vi.advanceTimersByTimeAsync(40_000);
  // "loading" is missing because it's the initial phase, and only changes are reported.
  expect(state.phases).toEqual(["degraded"]);

  const failed = place.firstChild;
  state.ready = true;
  // The longest wait between probes is 15 s, so a probe falls within this time.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(place.firstChild).not.toBe(failed);
  load();
  await vi.advanceTimersByTimeAsync(0);
  state.ready = false;
  // Long enough for the slowest case: 37.5 s to a heartbeat, 3 s to confirm it, 20 s until
  // degraded and up to 15 s for the next probe.
  await vi.advanceTimersByTimeAsync(80_000);
  expect(state.phases).toEqual(["degraded", "ready", "reconnecting", "degraded"]);
  end();
  // A timer left behind would go on working for an app that is no longer shown.
  expect(vi.getTimerCount()).toBe(0);
});

it("makes new frames for a page that has been silent for half a minute", async () => {
  const { place, load, end } = show("node");
  load();
  const hung = place.firstChild;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(place.firstChild).toBe(hung);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(place.children).toHaveLength(2);
  expect(place.firstChild).not.toBe(hung);
  end();
});

it("takes an app away while anybody may have the host's port", async () => {
  const { state, place, load, end } = show("node");
  load();
  await vi.advanceTimersByTimeAsync(0);
  state.ready = false;
  setConnection("connecting");
  // Checked before any timer advances, so the frames must go at once.
  expect(place.children).toHaveLength(0);
  // Far longer than any wait between probes, to show that no retry brings the frames back while
  // disconnected.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(place.children).toHaveLength(0);
  setConnection("connected");
  state.ready = true;
  await vi.advanceTimersByTimeAsync(15_000);
  expect(place.children).toHaveLength(2);
  end();
});

it("blames a port only by its whole word, and follows no path out of the app", () => {
  // "import" contains "port", but not as a word of its own.
  expect(["Cannot use import", "bad port 80"].map(appStartHint)).toEqual(["generic", "portBusy"]);
  const base = "http://a.localhost/";
  // "//evil.org" would resolve to another host and "javascript:1" to another scheme, so both fall
  // back to the app's own address.
  expect(["/x", "//evil.org", "javascript:1"].map((path) => resolveAppPath(base, path))).toEqual([
    `${base}x`,
    base,
    base,
  ]);
});
