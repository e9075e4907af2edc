/** Browser tabs: what the host asks of them and what they report. */

export interface PlanSeed {
  kind: "plan";
  planUrl: string;
  /** null for a plan without an issue */
  planIssueNumber: number | null;
}

export interface OpenBrowserTabRequest {
  url: string;
  title?: string;
  correlationId?: string;
  planSeed?: PlanSeed | null;
  sourceChatId?: string;
  sourceProjectDir?: string;
}

/** In CSS pixels. */
export interface Viewport {
  width: number;
  height: number;
}

export const VIEWPORT_LIMITS = { width: { min: 320, max: 3840 }, height: { min: 240, max: 2160 } } as const;

export const isViewportInLimits = (viewport: Viewport): boolean =>
  (["width", "height"] as const).every(
    (side) =>
      Number.isInteger(viewport[side]) &&
      viewport[side] >= VIEWPORT_LIMITS[side].min &&
      viewport[side] <= VIEWPORT_LIMITS[side].max,
  );

/** Whether a screen of this size belongs to a phone or tablet, upright or sideways. */
export const isHandheld = ({ width, height }: Viewport): boolean => width <= (height > width ? 1024 : 1200);

export const BLANK_PAGE = "about:blank";
/** Start of the address of the browser's own error page for a failed load. */
export const ERROR_PAGE = "chrome-error://";

export interface BrowserBridgeRequest {
  tabId: string;
  method: string;
  args: unknown[];
  requestId: string;
}

export interface BrowserRequests {
  "browser:open-external"(address: string): void;
  "browser:detect-plan-seed"(address: string): PlanSeed | null;
  "browser:viewport:get"(tabId: string): Viewport | null;
}

type BrowserNavigation = { tabId: string; url?: string } & (
  | { type: "did-navigate" | "did-navigate-in-page" | "dom-ready" }
  | { type: "did-fail-load"; errorCode: number; errorDescription: string }
);

export interface BrowserMessages {
  "browser:viewport:set"(viewport: { tabId: string } & Viewport): void;
  "browser:bridge:response"(answer: { requestId: string; result?: unknown; error?: string }): void;
  "browser:bridge:console"(line: {
    tabId: string;
    level: string;
    message: string;
    line?: number;
    sourceId?: string;
  }): void;
  "browser:bridge:webcontents-ready"(tab: {
    tabId: string;
    webContentsId?: number;
    correlationId?: string;
  }): void;
  "browser:bridge:navigation"(navigation: BrowserNavigation): void;
  "browser:bridge:tab-closed"(tab: { tabId: string }): void;
  "browser:bridge:tab-crashed"(tab: { tabId: string }): void;
  "browser:bridge:open-devtools"(tab: { tabId: string }): void;
}

export interface BrowserEvents {
  "browser:open-internal-tab"(request: OpenBrowserTabRequest): void;
  "browser:bridge:request"(request: BrowserBridgeRequest): void;
  /** `path` is missing if the download failed */
  "browser:download-ended"(download: { name: string; path?: string }): void;
  "browser:viewport:changed"(viewport: { tabId: string } & Viewport): void;
}
