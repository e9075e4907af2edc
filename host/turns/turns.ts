import type { PermissionResponse } from "../../contract";
import type { Caller } from "../channels";
import type { Progress } from "../chats/unsentMessages";
import type { Project } from "../storage/knownProjects";

/** A turn that may still wait for those before it. */
export interface ReservedTurn {
  chatId: string;
  /** the id of the turn, which is the work on one message; if the user sent the message, its id is the same */
  token: string;
  project: Project;
  page: Caller;
  /** what the user wrote; undefined if the program began the turn */
  userPrompt?: string;
}

export interface RunningTurn extends ReservedTurn {
  /** in epoch milliseconds */
  startedAt: number;
}

/**
 * `admitted` is called when a turn begins, and `ended` when it ends. A chat's next turn is only reported after the end
 * of the one before.
 */
export interface TurnListener {
  admitted(turn: RunningTurn): void;
  ended(turn: RunningTurn): void;
}

export interface StopOptions {
  keepBackgroundTasks: boolean;
  /**
   * the page (one loaded window of Vantre) in which the user stops the reply, while what earlier replies have left
   * running goes on; undefined if the host stops everything in the chat
   */
  by?: Caller;
}

/**
 * A turn is the work on one message of a chat, until the reply is complete. This object knows the turns of all chats.
 * Each chat has at most one turn at a time.
 */
export interface Turns {
  running(chatId: string): RunningTurn | null;
  /** stores what has become of a message that the user sent while a turn was running; `token` is the message's id */
  setProgress(chatId: string, token: string, progress: Progress): void;
  /** called when the user takes back a message that the running turn was about to use */
  onCalledBack(listener: (chatId: string, token: string) => void): void;
  /**
   * Called when a chat is stopped, even without a running turn. The listener ends everything that it runs for the chat.
   */
  onStop(listener: (chatId: string, options: StopOptions) => unknown): void;
  stop(chatId: string, options: StopOptions): Promise<void>;
  pagesThatShow(chatId: string): Caller[];
  /** Called when a page begins to show a chat. Returns a function that removes the listener. */
  onShown(listener: (chatId: string) => void): () => void;
  /** called when the user answers a permission request in a window that doesn't run the turn */
  onPermissionResponse(listener: (answer: PermissionResponse) => void): void;
}
