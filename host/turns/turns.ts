import type { Caller } from "../channels";

/** A turn that was admitted and not yet released. */
export interface RunningTurn {
  chatId: string;
  /** names the turn in the appends and the model requests that belong to it */
  token: string;
  project: string;
  /** the page that runs it */
  page: Caller;
}

/** One turn at a time for each chat, over all windows. */
export interface Turns {
  /** the turn that holds the chat now */
  running(chatId: string): RunningTurn | null;
}
