import type { Viewport } from "./browser";

/** A web view: its page runs in the host's browser, and the window draws its pictures and sends it input. */

export interface PageArea extends Viewport {
  x: number;
  y: number;
}

export interface WebViewLayout extends Viewport {
  zoom: number;
  pixelRatio: number;
  isShown: boolean;
}

export interface PageDialog {
  kind: "alert" | "confirm" | "prompt" | "beforeunload" | "credentials";
  /** the site that asks */
  site: string;
  message: string;
  defaultText?: string;
}

export interface DialogAnswer {
  accept: boolean;
  /** the answer to a prompt, or the user's name */
  text?: string;
  password?: string;
}

export interface SelectOption {
  label: string;
  /** the heading above the option */
  group?: string;
  selected: boolean;
  disabled: boolean;
}

interface Suggestion {
  value: string;
  /** empty if it equals `value` */
  label: string;
}

export interface ConsoleLine {
  /** 0 verbose, 1 info, 2 warning, 3 error */
  level: number;
  message: string;
  line?: number;
  sourceId?: string;
}

export type WebViewEvent =
  | { type: "did-navigate" | "did-navigate-in-page"; url: string }
  | { type: "loading-started" | "loading-stopped" | "dom-ready" }
  | { type: "load-failed"; url: string; code: number; description: string }
  /** the page is loading, or waits for a server */
  | { type: "busy"; isBusy: boolean }
  | { type: "history"; canGoBack: boolean; canGoForward: boolean }
  | { type: "title"; title: string }
  /** null if the page has none */
  | { type: "favicon"; favicon: string | null }
  | ({ type: "console" } & ConsoleLine)
  | { type: "crashed" }
  /** the page closed itself, as pop-ups do */
  | { type: "closed" }
  | { type: "hung"; isHung: boolean }
  | { type: "cursor"; cursor: string }
  | { type: "dialog"; dialog: PageDialog | null }
  /** `place` is in fractions of the page's width and height; a list inside a frame has none */
  | { type: "select"; options: SelectOption[]; place?: PageArea }
  /** what is wrong with the field that keeps a form from being sent; null once it's corrected */
  | { type: "complaint"; message: string | null; field?: string; place?: PageArea }
  /** what the field in use suggests; `active` is the suggestion that the arrow keys have reached, or -1 */
  | { type: "suggestions"; options: Suggestion[]; active: number; place?: PageArea }
  | { type: "file-chooser"; multiple: boolean }
  | { type: "copied"; text: string }
  /** the user has clicked on the printer above a PDF */
  | { type: "print" }
  /**
   * the page has opened a pop-up, which is shown by the view that loads with this `correlationId`; `isBehind`: the user
   * opened the link in the background
   */
  | { type: "popup"; correlationId: string; isBehind: boolean };

/** The sum of the pressed keys: Alt 1, Ctrl 2, Meta 4, Shift 8. */
type Modifiers = number;

/** `x` and `y` are fractions of the page's width and height, so that they hold at any zoom. */
interface PointerPlace {
  x: number;
  y: number;
  modifiers: Modifiers;
}

export interface KeyInput {
  type: "key";
  isDown: boolean;
  key: string;
  code: string;
  keyCode: number;
  modifiers: Modifiers;
  text?: string;
  /** what the key does in a text field, if the operating system decides that and not the browser */
  commands?: string[];
}

export type WebViewInput =
  | KeyInput
  | ({
      type: "mousePressed" | "mouseReleased" | "mouseMoved";
      button: "none" | "left" | "middle" | "right";
      buttons: number;
      clickCount: number;
    } & PointerPlace)
  | ({ type: "mouseWheel"; deltaX: number; deltaY: number } & PointerPlace)
  | { type: "compose" | "insert" | "paste"; text: string }
  | { type: "copy" | "cut" }
  | ({ type: "dialog" } & DialogAnswer)
  | { type: "option"; index: number }
  | { type: "files"; files: { name: string; bytes: Uint8Array }[] };

export type HistoryStep = "back" | "forward" | "reload" | "clear";

/** Each request takes the view's id first, which the window made up. Only that window's page can use the view. */
export interface WebViewRequests {
  /** null if no browser is installed */
  "browser:view:create"(viewId: string, tabId: string): { contentsId: number } | null;
  /** Called before the view's tab closes. Returns false if the page asked the user, who chose to stay. */
  "browser:view:leave"(viewId: string): boolean;
  /** Resolves when the page has loaded. `error` is a name such as "ERR_ABORTED". */
  "browser:view:load"(viewId: string, url: string, correlationId?: string): { error?: string };
  "browser:view:go"(viewId: string, step: HistoryStep): void;
  "browser:view:evaluate"(viewId: string, script: string): unknown;
  /** a JPEG in base64 */
  "browser:view:capture"(viewId: string, area?: PageArea, quality?: number): string;
}

export interface WebViewMessages {
  "browser:view:layout"(viewId: string, layout: WebViewLayout): void;
  "browser:view:input"(viewId: string, input: WebViewInput): void;
  /** the window is ready for the next picture */
  "browser:view:drawn"(viewId: string): void;
  "browser:view:close"(viewId: string): void;
}

export interface WebViewEvents {
  "browser:view:event"(report: { viewId: string; event: WebViewEvent }): void;
  "browser:view:picture"(picture: { viewId: string; jpeg: Uint8Array }): void;
}
