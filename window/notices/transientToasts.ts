/*
 * Holds the toasts on screen and gives each one a countdown. The end of a countdown and a click on
 * the close button both lead to dismissTransientError, which clears the timer and then removes the
 * toast. Pausing and resuming touch the countdown alone, so they don't change the store's state or
 * revision.
 */
import type { StoreApi } from "zustand";
import { createCountdowns } from "./countdowns";

/**
 * Used for the timer here and for the bar in the notice, so that both end together.
 */
export const TRANSIENT_TOAST_DURATION_MS = 4000;

export type ToastLevel = "info" | "success" | "error";

interface TransientToast {
  id: string;
  message: string;
  level: ToastLevel;
}

export interface TransientToasts {
  /** the visible toasts, oldest first */
  _transientErrors: TransientToast[];
  /** Shows a short notice that disappears by itself. */
  showTransientToast(message: string, level: ToastLevel): void;
  showTransientError(message: string): void;
  getTransientErrors(): TransientToast[];
  /** Keeps a toast on screen while the user reads it. */
  pauseTransient(id: string): void;
  resumeTransient(id: string): void;
  dismissTransientError(id: string): void;
}

type State = TransientToasts & { _revision: number };

export function transientToasts(
  set: StoreApi<State>["setState"],
  get: StoreApi<State>["getState"],
): TransientToasts {
  const countdowns = createCountdowns((id) => get().dismissTransientError(id));
  return {
    _transientErrors: [],
    showTransientToast: (message, level) => {
      // A repeated message replaces its earlier toast.
      const same = get()._transientErrors.find((toast) => toast.message === message && toast.level === level);
      // The repeated message gets a new id, the last place in the list and the full time.
      if (same) get().dismissTransientError(same.id);
      // Tells apart toasts from the same millisecond. Short results are filled up to six
      // characters: 0.5 is "0.i" in base 36 and gives "i00000".
      const random = Math.random().toString(36).slice(2, 8).padEnd(6, "0");
      const id = `transient-${Date.now()}-${random}`;
      set((state) => ({
        _transientErrors: [...state._transientErrors, { id, message, level }],
        _revision: state._revision + 1,
      }));
      countdowns.start(id, TRANSIENT_TOAST_DURATION_MS);
    },
    showTransientError: (message) => get().showTransientToast(message, "error"),
    getTransientErrors: () => get()._transientErrors,
    pauseTransient: countdowns.pause,
    resumeTransient: countdowns.resume,
    dismissTransientError: (id) => {
      countdowns.end(id);
      const left = get()._transientErrors.filter((toast) => toast.id !== id);
      // The toast may have gone already, and the revision then stays the same.
      if (left.length < get()._transientErrors.length)
        set((state) => ({ _transientErrors: left, _revision: state._revision + 1 }));
    },
  };
}
