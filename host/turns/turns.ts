import type { PermissionResponse } from "../../contract";
import type { Caller } from "../channels";
import type { Progress } from "../chats/unsentMessages";
import type { Project } from "../storage/knownProjects";

/** A turn that was admitted and not yet released. */
export interface RunningTurn {
  chatId: string;
  /** names the turn in every request that belongs to it */
  token: string;
  project: Project;
  /** the page that runs it */
  page: Caller;
  /** what the user wrote; nothing when the program began the turn */
  userPrompt?: string;
}

/** Is told when any turn begins and ends. A turn's end is told before the chat's next turn is admitted. */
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
  running(chatId: string): RunningTurn | null;
  /** notes how far the running turn has taken up a waiting message, which `token` names */
  setProgress(chatId: string, token: string, progress: Progress): void;
  /** called when the user takes back a message that the running turn was about to take up */
  onCalledBack(listener: (chatId: string, token: string) => void): void;
  /** called when the user stops a chat: whatever runs for it has to end, even when no turn is running */
  onStop(listener: (chatId: string, options: StopOptions) => unknown): void;
  /** stops the chat as the user would */
  stop(chatId: string, options: StopOptions): Promise<void>;
  pagesThatShow(chatId: string): Caller[];
  /** Called when a page begins to show a chat. Answers the function that ends the listening. */
  onShown(listener: (chatId: string) => void): () => void;
  /** called when a permission request is answered in another window than the one that runs the turn */
  onPermissionResponse(listener: (answer: PermissionResponse) => void): void;
}
