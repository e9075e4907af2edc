import type { LogLevel } from "./logLevels";

/** The window itself, the log, updates, reports, quitting, and the built-in documentation. */

interface LogEntry {
  level: LogLevel;
  category: string;
  /** a template with "{}" for each argument */
  message: string;
  args: unknown[];
}

/** What a user tells about a problem; the attachments are base64. */
export interface ErrorReport {
  description: string;
  userInfo: { appVersion: string; os: string };
  logs?: string;
  /** a zip of one chat's folder */
  chatArchive?: string;
  screenshot?: string;
  chatSource?: { projectPath: string; chatId: string };
}

/** What the end of the program would break off. */
export interface WorkUnderWay {
  /** chats that get a reply */
  generations: number;
  /** terminals with a command running */
  terminals: number;
  backgroundTasks: number;
}

export interface ApplicationRequests {
  "logger:log"(entry: LogEntry): void;
  "logger:setLogLevel"(setting: { level: number; category: string }): void;
  "updater:apply-beta-preference"(): void;
  "updater:download"(): void;
  "updater:restart"(): void;
  "error:restartApp"(): void;
  "error:getAppVersion"(): string;
  "error:getPlatform"(): string;
  "error:getRecentLogs"(lines: number): string;
  "error:captureScreenshot"(): { success: boolean; data?: string; error?: string };
  "error:sendErrorReport"(report: ErrorReport): {
    success: boolean;
    issueNumber?: number;
    issueUrl?: string;
    /** the folder, where the host has nobody to send it to */
    savedIn?: string;
    error?: string;
    errorCode?: string;
  };
  "error:zipChatFolderAsZip"(
    project: string,
    chatId: string,
  ): { success: boolean; data?: string; mediaExcluded?: boolean; error?: string };
  "error:showNotification"(notification: { title: string; body: string }): void;
  "window:set-native-theme"(theme: "light" | "dark"): void;
  "window:get-project"(): string | null;
  "window:save-project"(project: string): void;
  "window:hold-project"(project: string, held: boolean): void;
  "window:clear-project"(): void;
  "is-first-window"(): boolean;
  "close-window"(): void;
  "system:open-screen-recording-settings"(): void;
  "system:open-accessibility-settings"(): void;
  "get-user-data-path"(): string;
  "get-temp-path"(): string;
  "selfdocs:read"(page: string): { ok: true; content: string } | { ok: false; error: string };
}

export interface ApplicationMessages {
  /** the program is to end, once its windows agree */
  "app:quit"(): void;
  "app-close-response"(answer: "save" | "discard" | "cancel"): void;
  /** also unasked, whenever the list changes */
  "unsaved-files-response"(answer: { reqId?: number; list: string[] }): void;
  "discard-all-unsaved-files-complete"(answer: { reqId: number }): void;
  /** each file is written, or couldn't be */
  "save-all-unsaved-files-complete"(): void;
  "zoom-in"(): void;
  "zoom-out"(): void;
  "reset-zoom"(): void;
}

export interface ApplicationEvents {
  "request-unsaved-files"(request: { reqId: number }): void;
  "request-save-all-unsaved-files"(): void;
  "request-discard-all-unsaved-files"(request: { reqId: number }): void;
  /** the program or this window is to end, with these unsaved files and this work */
  "show-app-close-unsaved-modal"(
    paths: string[],
    end: { ends: "program" | "window"; work: WorkUnderWay },
  ): void;
  /** in this window or another */
  "app-close-answered"(): void;
  /**
   * something the user should know that no part of the window is waiting for; it takes the place of the last one about
   * the same, and one without a text only takes that away
   */
  "host:notice"(notice: { text: string; about?: string }): void;
  "window-focused"(): void;
  "new-tab"(): void;
  "close-current-tab"(): void;
  "reopen-closed-tab"(): void;
  "open-vantre-docs"(): void;
  "webview-forwarded-shortcut"(shortcut: { key: string }): void;
  "update-available"(update: { version: string; releaseNotes?: string; expand?: boolean }): void;
  "update-downloading"(update: { version: string }): void;
  "update-download-progress"(progress: UpdateProgress): void;
  "update-downloaded"(update: { version: string }): void;
  "update-not-available-manual"(update: { version: string }): void;
  "update-error"(failure: { error: string }): void;
}

export interface UpdateProgress {
  percent: number;
  /** in bytes */
  transferred: number;
  total: number;
  bytesPerSecond: number;
}

/** The services behind a host. What needs one of them shows only where the host offers it. */
export interface HostOffers {
  /** signing in, billing and the hosted models */
  account: boolean;
  /** somebody receives reports; else they are saved on this computer */
  reports: boolean;
  updates: boolean;
  phoneAccess: boolean;
}
