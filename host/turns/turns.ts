import type { PermissionResponse } from "../../contract";
import type { Caller } from "../channels";
import type { Progress } from "../chats/unsentMessages";
import type { Project } from "../storage/knownProjects";

/** A turn that was admitted and not yet released. */
export interface RunningTurn {
  chatId: string;
  /** names the turn in the appends and the model requests that belong to it */
  token: string;
  project: Project;
  /** the page that runs it */
  page: Caller;
  /** what the user wrote; nothing when the program began the turn */
  userPrompt?: string;
}

/** Hears of every turn, however it ends; of its end before the next one of its chat is admitted. */
export interface TurnListener {
  admitted(turn: RunningTurn): void;
  ended(turn: RunningTurn): void;
}

export interface StopOptions {
  keepBackgroundTasks: boolean;
  /** the page that asked for it; none when the host stops a chat itself */
  by?: Caller;
}

/** One turn at a time for each chat, over all windows. */
export interface Turns {
  /** the turn that holds the chat now */
  running(chatId: string): RunningTurn | null;
  /** notes how far a waiting message has come that the running turn takes up */
  setProgress(chatId: string, token: string, progress: Progress): void;
  /** called when the user takes back a message that the running turn was about to take up */
  onCalledBack(listener: (chatId: string, token: string) => void): void;
  /** the user has stopped a chat: what still runs for it has to end, even if no turn does */
  onStop(listener: (chatId: string, options: StopOptions) => unknown): void;
  /** as if the user had stopped the chat */
  stop(chatId: string, options: StopOptions): Promise<void>;
  /** the pages that show the chat */
  pagesThatShow(chatId: string): Caller[];
  /** A page shows a chat from now on. Answers the function that ends the listening. */
  onShown(listener: (chatId: string) => void): () => void;
  /** an answer to a permission request, given where another device's turn is shown */
  onPermissionResponse(listener: (answer: PermissionResponse) => void): void;
}
