/*
 * Runs the card store on fake timers to check the order of the cards, their limit, and that a held
 * card outlives its time.
 */
import { afterEach, expect, it, vi } from "vitest";
import { useAppNotificationCards } from "./cardStore";

afterEach(() => void vi.useRealTimers());

it("shows one card for each of the last three apps, and keeps one for as long as anything holds it", () => {
  vi.useFakeTimers();
  const { show, hold, release } = useAppNotificationCards.getState();
  const shown = () =>
    useAppNotificationCards
      .getState()
      .cards.map(({ appId }) => appId)
      .join("");
  // The fourth notice pushes out "a" and leaves "dcb"; the second "c" then moves its card to the
  // front.
  for (const appId of "abcdc") show({ id: appId, appId, appName: appId, title: "Hi", shownAs: "in-app" });
  expect(shown()).toBe("cdb");

  hold("d", "pointer");
  hold("d", "focus");
  release("d", "pointer");
  vi.advanceTimersByTime(20_000);
  expect(shown()).toBe("d");
  release("d", "focus");
  vi.advanceTimersByTime(8000);
  expect(shown()).toBe("");
});
