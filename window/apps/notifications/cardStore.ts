/*
 * Keeps the in-app notification cards in a zustand store and removes each one after a time unless
 * something holds it. Showing, holding and releasing a card all end in `arm`, which restarts that
 * app's timer, and both the timer and the limit remove cards through `dismiss`. Timers and hold
 * reasons stay in a map outside the state, so changing them notifies no subscriber.
 */
import { create } from "zustand";
import type { AppNotification } from "../../../contract";

const MOST_CARDS = 3;
const CARD_MS = 8000;

type HoldReason = "pointer" | "focus";

interface CardStore {
  /** newest first, one for each app */
  cards: AppNotification[];
  announcement: { id: string; text: string } | null;
  show(notice: AppNotification): void;
  dismiss(appId: string): void;
  /** keeps the card on screen until every reason is released */
  hold(appId: string, reason: HoldReason): void;
  release(appId: string, reason: HoldReason): void;
}

export const useAppNotificationCards = create<CardStore>((set, get) => {
  const clocks = new Map<string, { timer?: ReturnType<typeof setTimeout>; holds: Set<HoldReason> }>();

  function arm(appId: string): void {
    const clock = clocks.get(appId);
    clearTimeout(clock?.timer);
    // Without a clock the comparison fails, so an app that has no card gets no timer.
    if (clock?.holds.size === 0) clock.timer = setTimeout(() => get().dismiss(appId), CARD_MS);
  }

  return {
    cards: [],
    announcement: null,
    show: (notice) => {
      const { id, appId, appName, title, body } = notice;
      const cards = [notice, ...get().cards.filter((card) => card.appId !== appId)];
      set({ cards, announcement: { id, text: `${appName}: ${title}${body ? `. ${body}` : ""}` } });
      for (const card of cards.slice(MOST_CARDS)) get().dismiss(card.appId);
      // An existing clock keeps its holds, so a second notice doesn't start the countdown under a
      // resting pointer.
      if (!clocks.has(appId)) clocks.set(appId, { holds: new Set() });
      arm(appId);
    },
    dismiss: (appId) => {
      clearTimeout(clocks.get(appId)?.timer);
      if (clocks.delete(appId)) set({ cards: get().cards.filter((card) => card.appId !== appId) });
    },
    hold: (appId, reason) => {
      clocks.get(appId)?.holds.add(reason);
      arm(appId);
    },
    release: (appId, reason) => {
      clocks.get(appId)?.holds.delete(reason);
      arm(appId);
    },
  };
});
