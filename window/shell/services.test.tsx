// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { RemoteAccessStatus } from "../../contract";
import { version } from "../../package.json";
import { createBridge } from "../bridge";
import { createFakeTransport } from "../bridge/fakeTransport";
import { appStorage, useAuthStore } from "../core";
import "../i18n";
import { useNotificationQueueStore } from "../notices";
import { useSettingsModalStore } from "../settings";
import { BetaUpdatesSection } from "../settings/general/BetaUpdatesSection";
import { PhoneAccessSettings } from "../settings/phoneAccess/PhoneAccessSettings";
import { DispatchRow } from "../studio/dispatch/DispatchRow";
import { usePhoneAccessStore } from "../studio/dispatch/phoneAccessStore";
import { StudioDispatchPage } from "../studio/dispatch/StudioDispatchPage";
import { purgeAnalyticsStorage } from "./reports/purgeAnalyticsStorage";
import { Updates } from "./updates/Updates";

/** The views that need a service, against a host that has them all. */

let host: ReturnType<typeof createFakeTransport>;
/**
 * The values sent on one channel, oldest first, so the length tells how often it was used.
 */
const sent = (channel: string) => host.sent.filter(([name]) => name === channel).map(([, value]) => value);
const emit = (channel: string, value: unknown) => act(async () => host.emit(channel, value));
/**
 * The lookup throws if there is no such button, so each press also checks that the button is
 * there.
 */
const press = (name: string) => act(async () => screen.getByRole("button", { name }).click());
/**
 * Needs fake timers. Advancing them inside `act` applies the state changes that the timers cause.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
/**
 * The testing library gives up after one second by default, which may be too short for a view that
 * is imported on demand.
 */
const LOADING = { timeout: 15_000 };

beforeEach(() => {
  host = createFakeTransport({ "offers:get-sync": { account: true, updates: true, phoneAccess: true } });
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  localStorage.clear();
});
// Unmounts before the real timers return, so that views clear their timers on the same fake clock
// that set them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

describe("updates", () => {
  it("leads from the offer over a failure to the restart, and takes no news that are out of date", async () => {
    host.answer("updater:download", () => {});
    host.answer("updater:restart", () => {});
    const card = () => screen.queryByTestId("update-card-dock")?.textContent;
    // Expected on the card as 43%, 2 KB of 3.0 MB and 2.0 MB/s: 42.5 is rounded up, and 1536 bytes
    // are 1.5 KB, also rounded up.
    const progress = { percent: 42.5, transferred: 1536, total: 3 * 2 ** 20, bytesPerSecond: 2 * 2 ** 20 };
    render(<Updates isOnboardingDone />);
    // No download is running yet, so this error must not keep the following offer from being
    // shown.
    await emit("update-error", { error: "Of no download" });
    await emit("update-available", { version: "2.0", releaseNotes: " ", expand: false });
    fireEvent.click(await screen.findByRole("button", { name: "Update available · v2.0" }, LOADING));
    expect(card()).toContain("No release notes provided.");
    // `click()` doesn't move the focus, so the button is focused by hand. The check after the
    // press then proves that keyboard focus stays within the card once the download starts.
    screen.getByRole("button", { name: "Download" }).focus();
    await press("Download");
    expect(screen.getByTestId("update-card-dock").contains(document.activeElement)).toBe(true);
    await emit("update-download-progress", progress);
    // A repeated offer must not take the card back from the progress to the start.
    await emit("update-available", { version: "2.0" });
    expect(card()).toMatch(/Downloading · 43%.*2 KB \/ 3\.0 MB2\.0 MB\/s/);

    await press("Dismiss");
    // A failure has to show on the card even after the user dismissed it.
    await emit("update-error", { error: "No space" });
    expect(card()).toContain("No space");
    await press("Try again");
    await emit("update-downloaded", { version: "" });
    // This progress arrives after the end of the download and must not replace the restart button.
    await emit("update-download-progress", progress);
    await press("Restart to update");
    // The two downloads are the first press and the retry. The card is gone after the restart was
    // requested.
    expect([card(), sent("updater:download").length, sent("updater:restart").length]).toEqual([
      undefined,
      2,
      1,
    ]);
  });

  it("shows this version's notes once after an upgrade, and neither at a first start nor over the onboarding", async () => {
    // Imitates a start of the app by mounting anew. `localStorage` isn't cleared in between, so
    // what one start stores is there for the next.
    const start = async (isOnboardingDone = true) => {
      cleanup();
      render(<Updates isOnboardingDone={isOnboardingDone} />);
      // Waits twice, because rendering what the first round loaded may start further imports.
      await act(() => vi.dynamicImportSettled());
      await act(() => vi.dynamicImportSettled());
      return screen.queryByRole("dialog")?.textContent;
    };
    // Without a stored version this is a first start, not an upgrade.
    expect(await start()).toBeUndefined();
    appStorage.setItem("lastSeenVersion", "0.0.1");
    expect(await start()).toContain(`Version ${version}`);
    expect(await start()).toBeUndefined();
    // Sets the old version again, so that only the unfinished onboarding can hold the notes back.
    appStorage.setItem("lastSeenVersion", "0.0.1");
    expect(await start(false)).toBeUndefined();
  });

  it("has the host apply the choice of beta versions", async () => {
    for (const channel of ["store:get", "store:set", "store:merge", "updater:apply-beta-preference"])
      host.answer(channel, () => {});
    render(<BetaUpdatesSection />);
    fireEvent.click(screen.getByRole("switch"));
    // Polls, because the message may go out only after other asynchronous steps.
    await expect.poll(() => sent("updater:apply-beta-preference")).toHaveLength(1);
  });
});

describe("phone access", () => {
  // Derives `isEnabled` from the connection, so every state but "off" counts as switched on.
  const statusOf = (
    connection: RemoteAccessStatus["connection"],
    attachedClientCount = 0,
  ): RemoteAccessStatus => ({
    isEnabled: connection !== "off",
    isForcedByEnv: false,
    connection,
    attachedClientCount,
    deviceName: "desk",
    relayUrl: "wss://relay.example",
  });
  // Sets the outcome directly in the store; no sign-in takes place.
  const signIn = () => act(async () => useAuthStore.setState({ authState: "authenticated" }));

  // The stores live outside the components and outlast unmounting, so each test has to put them
  // back to no account and no known status.
  beforeEach(() => {
    vi.useFakeTimers();
    useAuthStore.setState({ authState: "skipped" });
    usePhoneAccessStore.setState({ status: null, waitingSince: null });
    host.answer("remote-access:get-status", () => statusOf("off"));
    host.answer("remote-access:set-enabled", (on: boolean) => statusOf(on ? "connected" : "off"));
  });

  it("is polled only while its tab is in view, and switched on only with an account", async () => {
    const page = (isActive: boolean) => (
      <PhoneAccessSettings isActive={isActive} onClose={() => {}} onSave={() => {}} />
    );
    const { rerender } = render(page(false));
    await wait(5000);
    rerender(page(true));
    await wait(2000);
    rerender(page(false));
    await wait(5000);
    // Both readings belong to the 2 seconds in view. The 5 seconds before and after add none.
    expect(sent("remote-access:get-status")).toHaveLength(2);

    // Without an account the switch only brings up the notice. Signing in removes the notice but
    // must not switch access on by itself, so the switch is clicked again below.
    fireEvent.click(screen.getByRole("switch"));
    screen.getByTestId("sign-in-required-notice");
    await signIn();
    expect([screen.queryByTestId("sign-in-required-notice"), sent("remote-access:set-enabled")]).toEqual([
      null,
      [],
    ]);
    await act(async () => screen.getByRole("switch").click());
    expect(screen.getByTestId("phone-access-note").textContent).toContain("No phone is connected yet");
  });

  it("is followed in the studio from off to connected phones", async () => {
    // Replaces the function in the store's state before rendering, so that the views pick up the
    // spy.
    const toast = vi.spyOn(useNotificationQueueStore.getState(), "showTransientToast");
    const { container } = render(
      <>
        <DispatchRow />
        <StudioDispatchPage />
      </>,
    );
    await wait(0);
    // Two views are mounted, yet they must share a single reading.
    expect(sent("remote-access:get-status")).toHaveLength(1);
    // The first press comes without an account and must send nothing to the host. Only the press
    // after signing in switches access on.
    await press("Turn on");
    expect(sent("remote-access:set-enabled")).toEqual([]);
    await signIn();
    await press("Turn on");
    await wait(100_000);
    await emit("remote-access:status-changed", statusOf("connected"));
    screen.getByText("This stays on. You can leave this page.");
    // If no phone has appeared after a further 20 seconds, the page has to offer help.
    await wait(20_000);
    screen.getByText(/Still nothing\?/);

    // The count goes from 0 to 1 to 3. Only the first phone is worth a toast; the later ones just
    // change the button's label.
    for (const phones of [1, 3]) await emit("remote-access:status-changed", statusOf("connected", phones));
    expect(toast.mock.calls).toEqual([["Your phone is connected", "success"]]);
    screen.getByRole("button", {
      name: "Dispatch: Your phone is connected. 3 phones are on this computer right now.",
    });
    const moving = () => container.querySelectorAll("[data-moving] [data-comet]").length;
    expect(moving()).toBe(6);
    // Opening the settings has to stop the animation, which is counted by its marked elements.
    act(() => useSettingsModalStore.setState({ isOpen: true }));
    expect(moving()).toBe(0);
  });

  it("lets no reading from before a change undo it, and waits for no change for ever", async () => {
    const { refresh, setEnabled } = usePhoneAccessStore.getState();
    // Answers "off" after 1000 ms; the last argument of `setTimeout` is handed to `resolve`.
    const late = () => new Promise((resolve) => setTimeout(resolve, 1000, statusOf("off")));
    host.answer("remote-access:get-status", late);
    // The reading starts first but ends last, when the change has already yielded "connected", so
    // its "off" must be dropped. The clock has to advance alongside, because awaiting `refresh`
    // alone would never end.
    await Promise.all([refresh(), setEnabled(true), wait(1000)]);
    expect(usePhoneAccessStore.getState().status?.connection).toBe("connected");

    // The host never answers. `setEnabled` must settle by itself within the 30 seconds, or this
    // `Promise.all` would hang.
    host.answer("remote-access:set-enabled", () => new Promise(() => {}));
    await Promise.all([setEnabled(false), wait(30_000)]);
    expect(usePhoneAccessStore.getState().isSaving).toBe(false);
  });
});

it("removes the keys of analytics from the storage, and no others", () => {
  // The last key contains "ph_" in the middle, in "graph_size", and so proves that the pattern
  // matches only at the start of a key.
  for (const key of ["ph_id", "__ph_opt", "app:allowAnalytics", "app:graph_size"])
    localStorage.setItem(key, "1");
  purgeAnalyticsStorage();
  expect(Object.keys(localStorage)).toEqual(["app:graph_size"]);
});
