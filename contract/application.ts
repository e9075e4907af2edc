import type { LogLevel } from "./logLevels";

/** The window itself, the log, updates, reports, quitting, and the built-in documentation. */

interface LogEntry {
  level: LogLevel;
  category: string;
  /** a template with "{}" for each argument */
  message: string;
  args: unknown[];
}

/** A user's report of a problem. Attachments are base64. */
export interface ErrorReport {
  description: string;
  userInfo: { appVersion: string; os: string };
  logs?: string;
  /** a zip of one chat's folder */
  chatArchive?: string;
  screenshot?: string;
  chatSource?: { projectPath: string; chatId: string };
}

/** The work that would be interrupted if the program ended now. */
export interface WorkUnderWay {
  /** chats in which a reply is being written */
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
    /** the folder with the report, if the host can't send reports */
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
  /** ends the program once its windows agree */
  "app:quit"(): void;
  "app-close-response"(answer: "save" | "discard" | "cancel"): void;
  /** also sent without a request, whenever the list changes */
  "unsaved-files-response"(answer: { reqId?: number; list: string[] }): void;
  "discard-all-unsaved-files-complete"(answer: { reqId: number }): void;
  /** `failed` are the files that couldn't be written */
  "save-all-unsaved-files-complete"(answer: { reqId: number; failed: string[] }): void;
  "zoom-in"(): void;
  "zoom-out"(): void;
  "reset-zoom"(): void;
}

export interface ApplicationEvents {
  "request-unsaved-files"(request: { reqId: number }): void;
  "request-save-all-unsaved-files"(request: { reqId: number }): void;
  "request-discard-all-unsaved-files"(request: { reqId: number }): void;
  /** asks the user before the program ends or this window reloads, which would interrupt `work` */
  "show-app-close-unsaved-modal"(
    paths: string[],
    end: { ends: "program" | "window"; work: WorkUnderWay },
  ): void;
  /** the question was answered, in this window or another */
  "app-close-answered"(): void;
  /**
   * Shows a message to the user. It replaces the earlier message with the same `about`; an empty text only removes that
   * one.
   */
  "host:notice"(notice: HostNotice): void;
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

/** The online services that the host offers. The window hides what needs a missing one. */
export interface HostOffers {
  /** signing in, billing and the hosted models */
  account: boolean;
  /** problem reports can be sent; otherwise they're saved on this computer */
  reports: boolean;
  updates: boolean;
  phoneAccess: boolean;
}

/** A text of the host for the user. */
export interface HostNotice {
  text: string;
  /** Replaces an earlier notice about the same. */
  about?: string;
  /** the path of a file that the user can have shown in the system's file manager */
  file?: string;
}
