import type {
  BrowserBridgeRequest,
  OpenBrowserTabRequest,
  OpenInEditorEvent,
  StartNewChatRequest,
} from "../../contract";

/**
 * What parts of the window that don't import each other tell each other: the event's name and its `detail`. A part
 * raises one with `raise`, and hears it with `hear` or, in a view, with the kit's `useWindowEvent`.
 */
export interface WindowEvents {
  // files, pages and tabs
  /** with what was found in the line, and the column where it begins, counted from 0 */
  "vantre-show-monaco-editor": OpenInEditorEvent & { match?: { text: string; column: number } };
  "vantre-show-file-part": { filePath: string; part: string };
  "vantre-monaco-reveal-line": { filePath: string; lineNumber: number };
  /** beside the chat in front, unless it's to have a tab of its own */
  "vantre-open-browser-tab": { url: string; title?: string; isAlone?: boolean };
  /** somebody wants the app in this package */
  "vantre-install-app": { path: string };
  "browser:open-internal-tab": OpenBrowserTabRequest;
  "browser:bridge:request": BrowserBridgeRequest;
  "new-tab": undefined;
  "close-current-tab": undefined;
  "file-renamed": { oldPath: string; newPath: string };
  "focus-file-search": { mode: "all" | "filename" | "content" };
  "project:path-changed": { path: string };

  // an editor's unsaved text
  "monaco-unsaved-changes": { filePath: string; hasUnsavedChanges: boolean };
  /** `until` takes the work that whoever asks waits for */
  "monaco-save-file": { filePath: string; until?(work: Promise<unknown>): void };
  "monaco-discard-file": { filePath: string };
  "discard-unsaved-files": { files: string[] };

  // chats
  "chat:start-new": StartNewChatRequest;
  /** without an id, every chat that is shown */
  "chat:compact": { sessionId?: string };
  "vantre-chat-selected": { chatId: string };
  /** a chat has stopped generating */
  CHAT_RESPONSE_RECEIVED: { chatId: string };
  "vantre:session-aborted": { sessionId: string };
  "vantre-reveal-skip": undefined;
  /** a file can be dropped on one chat while another has the keyboard */
  "vantre-attach-file": { file: File; chatId?: string } | { filePath: string };
  /** Offered to what lies over the chats. */
  "vantre-files-dropped": { files: File[] };
  "cycle-workflow-mode": undefined;
  "open-model-picker": undefined;

  // the terminal
  "open-terminal-at-path": { path: string };
  "vantre-terminal-execute": { cmd: string; onRun?(): void };
  "vantre-terminal-write": { cmd: string };
  "terminal-kill-shortcut": undefined;
  "terminal-capture": {
    text: string;
    commandLine: string;
    shell?: string;
    truncated?: boolean;
    lineCount?: number;
  };

  // the program
  /** the detail may name a page */
  "open-settings": { tab: string } | undefined;
  "close-settings": undefined;
  "open-docs": undefined;
  "open-workspace-planner": undefined;
  apiKeyValid: undefined;
  "migration:revalidate-api-keys": undefined;
}

type OwnEvents = { [Name in keyof WindowEvents]: CustomEvent<WindowEvents[Name]> };
declare global {
  interface WindowEventMap extends OwnEvents {}
}

/** a name with its detail */
export type RaisedEvent = {
  [Name in keyof WindowEvents]: undefined extends WindowEvents[Name]
    ? [name: Name, detail?: WindowEvents[Name]]
    : [name: Name, detail: WindowEvents[Name]];
}[keyof WindowEvents];

export const raise = (...event: RaisedEvent): void => void offer(...event);

/** Answers whether a listener has taken what the event is about, and said so with `preventDefault`. */
export const offer = (...[name, detail]: RaisedEvent): boolean =>
  !globalThis.dispatchEvent(new CustomEvent(name, { detail, cancelable: true }));

/** Calls the listener for each such event, until the returned function is called. */
export function hear<Name extends keyof WindowEvents>(
  name: Name,
  listener: (detail: WindowEvents[Name]) => void,
): () => void {
  const call = ({ detail }: CustomEvent<WindowEvents[Name]>) => listener(detail);
  window.addEventListener(name, call as EventListener);
  return () => window.removeEventListener(name, call as EventListener);
}
