/*
 * Queues questions about closing tabs and settles each caller's promise when the user answers. One
 * question is pending and the others wait in order; the resolvers are kept outside the state, by
 * token. With "always" the waiting questions are settled too, and later ones are answered without
 * being shown.
 */
import { create } from "zustand";
import { isRecord } from "../../../../contract";
import { getStoreApi, LogCategory, logger, savePreference } from "../../../core";

export type CloseTabDecision = "close" | "always" | "keep";

interface CloseTabQuestion {
  token: string;
  tabId: string;
  tabTitle: string;
}

interface CloseTabConfirmState {
  /** the question on screen */
  pending: CloseTabQuestion | null;
  /** the user has chosen not to be asked again */
  alwaysClose: boolean;
  /**
   * The questions behind the pending one, oldest first; empty whenever nothing is pending.
   */
  _queue: readonly CloseTabQuestion[];
  /** Asks before closing a chat whose agent has continued in a new one. Rejects if too many questions wait. */
  confirmClose(tab: Omit<CloseTabQuestion, "token">): Promise<CloseTabDecision>;
  /** Answers the question on screen. A late answer to an earlier question is ignored. */
  resolvePending(token: string, decision: CloseTabDecision): void;
  setAlwaysClose(value: boolean): void;
  hydrate(): Promise<void>;
}

/**
 * Doesn't count the question on screen, so four can be open at once.
 */
const MOST_WAITING = 3;

class CloseTabConfirmQueueFullError extends Error {
  override readonly name = "CloseTabConfirmQueueFullError";
  readonly cap = MOST_WAITING;
  constructor() {
    super(`close-tab confirmation queue is full (cap=${MOST_WAITING})`);
  }
}

const answers = new Map<string, (decision: CloseTabDecision) => void>();
/**
 * Only grows, so no token is used twice while the window lives.
 */
let lastNumber = 0;

export const useCloseTabConfirmStore = create<CloseTabConfirmState>()((set, get) => ({
  pending: null,
  alwaysClose: false,
  _queue: [],

  confirmClose: async (tab) => {
    const { alwaysClose, pending, _queue } = get();
    if (alwaysClose) return "close";
    // Thrown in an async function, so the caller sees a rejected promise.
    if (pending && _queue.length >= MOST_WAITING) throw new CloseTabConfirmQueueFullError();
    const question = { ...tab, token: `close-confirm-${++lastNumber}` };
    set(pending ? { _queue: [..._queue, question] } : { pending: question });
    // The resolver is stored in the same synchronous run as the question, so no answer can come
    // before it.
    return new Promise((answer) => answers.set(question.token, answer));
  },

  resolvePending: (token, decision) => {
    const { pending, _queue, setAlwaysClose } = get();
    if (pending?.token !== token) return;
    const answer = (question: CloseTabQuestion, given: CloseTabDecision) => {
      answers.get(question.token)?.(given);
      answers.delete(question.token);
    };
    answer(pending, decision);
    if (decision === "always") {
      // Set before the queue is emptied, so that no later question is put on screen.
      setAlwaysClose(true);
      for (const question of _queue) answer(question, "close");
      set({ pending: null, _queue: [] });
    } else set({ pending: _queue[0] ?? null, _queue: _queue.slice(1) });
  },

  setAlwaysClose: (alwaysClose) => {
    set({ alwaysClose });
    void savePreference("alwaysCloseChainedTabs", alwaysClose);
  },
  hydrate: async () => {
    try {
      const preferences = await getStoreApi()?.get("preferences");
      // Anything but a stored true means asking; if loading fails, the former value stays.
      set({ alwaysClose: isRecord(preferences) && preferences.alwaysCloseChainedTabs === true });
    } catch (error) {
      logger.warn(LogCategory.STORE_SYNC, "Failed to load preferences: {}", error);
    }
  },
}));
