import type {
  BrowserBridgeRequest,
  FileRename,
  OpenBrowserTabRequest,
  OpenInEditorEvent,
  StartNewChatRequest,
} from "../../contract";

/**
 * The events between parts of the window that don't import each other, with their `detail`. Use `raise` to
 * send one. To listen, use `hear`, or `useWindowEvent` in a component.
 */
export interface WindowEvents {
  // files, pages and tabs
  /** `match` is the text that was found in the line, with its column counted from 0 */
  "vantre-show-monaco-editor": OpenInEditorEvent & { match?: { text: string; column: number } };
  "vantre-show-file-part": { filePath: string; part: string };
  "vantre-monaco-reveal-line": { filePath: string; lineNumber: number };
  /** opens beside the active chat, unless `isAlone` is set */
  "vantre-open-browser-tab": { url: string; title?: string; isAlone?: boolean };
  /** the user wants to install the app in this package */
  "vantre-install-app": { path: string };
  "browser:open-internal-tab": OpenBrowserTabRequest;
  "browser:bridge:request": BrowserBridgeRequest;
  "new-tab": undefined;
  "close-current-tab": undefined;
  "file-renamed": FileRename[];
  "focus-file-search": { mode: "all" | "filename" | "content" };
  "project:path-changed": { path: string };

  // an editor's unsaved text
  "monaco-unsaved-changes": { filePath: string; hasUnsavedChanges: boolean };
  /** `until` registers a promise for which the sender waits; it tells whether the file was saved */
  "monaco-save-file": { filePath: string; until?(isSaved: Promise<boolean>): void };
  "monaco-discard-file": { filePath: string };
  "discard-unsaved-files": { files: string[] };

  // chats
  "chat:start-new": StartNewChatRequest;
  /** without an id, this concerns every visible chat */
  "chat:compact": { sessionId?: string };
  "vantre-chat-selected": { chatId: string };
  /** a chat has stopped generating */
  CHAT_RESPONSE_RECEIVED: { chatId: string };
  "vantre:session-aborted": { sessionId: string };
  "vantre-reveal-skip": { chatId: string };
  /** the file goes to the active chat, unless `chatId` names another */
  "vantre-attach-file": { file: File; chatId?: string } | { filePath: string };
  /** a view that lies over the chats can take these files; otherwise they are attached to a chat */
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
  /** the detail may name the page to show */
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

/** an event's name and its detail */
export type RaisedEvent = {
  [Name in keyof WindowEvents]: undefined extends WindowEvents[Name]
    ? [name: Name, detail?: WindowEvents[Name]]
    : [name: Name, detail: WindowEvents[Name]];
}[keyof WindowEvents];

export const raise = (...event: RaisedEvent): void => void offer(...event);

/** Sends an event, and returns whether a listener has handled it by calling `preventDefault`. */
export const offer = (...[name, detail]: RaisedEvent): boolean =>
  !globalThis.dispatchEvent(new CustomEvent(name, { detail, cancelable: true }));

/** Calls the listener for each event with this name, until the returned function is called. */
export function hear<Name extends keyof WindowEvents>(
  name: Name,
  listener: (detail: WindowEvents[Name]) => void,
): () => void {
  const call = ({ detail }: CustomEvent<WindowEvents[Name]>) => listener(detail);
  window.addEventListener(name, call as EventListener);
  return () => window.removeEventListener(name, call as EventListener);
}
