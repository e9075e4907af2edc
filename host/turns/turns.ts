import type { PermissionResponse } from "../../contract";
import type { Caller } from "../channels";
import type { Progress } from "../chats/unsentMessages";
import type { Project } from "../storage/knownProjects";

export interface RunningTurn {
  chatId: string;
  /** names the turn in every request that belongs to it */
  token: string;
  project: Project;
  /** the page that runs it */
  page: Caller;
  /** what the user wrote; undefined if the program began the turn */
  userPrompt?: string;
}

/** Called when a turn begins or ends. `ended` is called before `admitted` is called for the chat's next turn. */
export interface TurnListener {
  admitted(turn: RunningTurn): void;
  ended(turn: RunningTurn): void;
}

export interface StopOptions {
  keepBackgroundTasks: boolean;
  /** the page that stops the chat; undefined if the host does */
  by?: Caller;
}

/** The turns of all chats. Each chat runs one turn at a time, even if several windows show it. */
export interface Turns {
  running(chatId: string): RunningTurn | null;
  /** stores the progress of a waiting message that the running turn takes up; `token` names the message */
  setProgress(chatId: string, token: string, progress: Progress): void;
  /** called when the user takes back a message that the running turn was about to use */
  onCalledBack(listener: (chatId: string, token: string) => void): void;
  /**
   * Called when the user or the host stops a chat, even if no turn is running. The listener has to end everything that
   * it runs for the chat. With `keepBackgroundTasks`, background tasks go on.
   */
  onStop(listener: (chatId: string, options: StopOptions) => unknown): void;
  /** stops the chat as the user would */
  stop(chatId: string, options: StopOptions): Promise<void>;
  pagesThatShow(chatId: string): Caller[];
  /** Called when a page begins to show a chat. Returns a function that removes the listener. */
  onShown(listener: (chatId: string) => void): () => void;
  /** called when the user answers a permission request in another window than the one that runs the turn */
  onPermissionResponse(listener: (answer: PermissionResponse) => void): void;
}
