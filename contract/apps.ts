/** Local apps: small web programs that are installed from one file and run in a tab. */

interface AppCapabilities {
  routines: string[];
  events: string[];
  notifications: boolean;
  /** folders that the app may read */
  read: string[];
  /** names of the keys and environment variables that the app gets */
  secrets: string[];
}

export interface AppDetail {
  publisher?: { name: string; verified: boolean; url?: string };
  highlights: string[];
  screenshots: string[];
  capabilities: AppCapabilities;
  networkDomains: string[];
  longDescription?: string;
  changelog: { version: string; date?: string; notes?: string }[];
  license?: string;
  homepage?: string;
  repository?: string;
}

export type AppRuntime = "idle" | "starting" | "serving" | "degraded" | "backoff" | "failed";

export interface AppRecord {
  id: string;
  name: string;
  tagline?: string;
  description?: string;
  category: string;
  version?: string;
  status: "ready" | "error";
  /** why the app isn't ready, or why its server isn't restarted any more */
  error?: string;
  /** minor problems in the app's manifest */
  warnings: string[];
  disabled: boolean;
  /** false for an app that somebody is writing in the data folder's `apps/local/`, and that runs from there */
  installed: boolean;
  dir: string;
  serveMode?: "static" | "node" | "url";
  /** only for an app that is served from an address of its own */
  url?: string;
  /** only for an app with a server */
  runtime?: AppRuntime;
  iconUrl?: string;
  mark: string;
  accent?: string;
  detail: AppDetail;
}

export type AppInstallKind = "new" | "reinstall" | "upgrade" | "downgrade" | "id-collision" | "shadowed";

export interface AppPackageInfo {
  appId: string;
  name: string;
  version: string;
  capabilities: AppCapabilities;
  networkDomains: string[];
  install: {
    kind: AppInstallKind;
    existing?: { name: string; version: string };
    incoming: { name: string; version: string; publisher?: string };
    dataDirExists: boolean;
  };
}

export interface AppInstallOptions {
  replaceDifferentApp?: true;
  downgrade?: true;
}

export type AppResult<Data = object> = ({ ok: true } & Data) | { ok: false; error: string };
export type AppUpdate = { updated: true; version: string } | { updated: false; installedVersion: string };

export interface AppOpenRequest {
  appId: string;
  /** the page of the app to open */
  path?: string;
}

export interface AppNotification extends AppOpenRequest {
  id: string;
  appName: string;
  title: string;
  body?: string;
  /** "in-app" if the window itself shows the notification */
  shownAs: string;
}

/**
 * A page that shows whether an app hangs. It's on the app's own origin, so the browser runs it in the same process as
 * the app's pages. While they hang, it can't answer messages.
 */
export const APP_PING_PATH = "/.vantre/ping";

/** Whether an app's declared hosts, such as `api.example.org` or `*.example.org`, include this host. */
export const isDeclaredHost = (host: string, domains: string[]): boolean =>
  domains.some((domain) => (domain.startsWith("*.") ? host.endsWith(domain.slice(1)) : host === domain));

export interface AppRequests {
  "apps:list"(): AppRecord[];
  "apps:pickVtr"(): string | null;
  "apps:previewVtr"(packagePath: string): AppPackageInfo | { error: string };
  /** refuses any file but the one that was previewed */
  "apps:installVtr"(packagePath: string, options?: AppInstallOptions): AppResult;
  "apps:updateFromVtr"(appId: string, packagePath: string): AppResult<AppUpdate>;
  "apps:setEnabled"(appId: string, enabled: boolean): void;
  "apps:uninstall"(appId: string): AppResult<{ trashId: string }>;
  "apps:restoreApp"(trashId: string): AppResult;
  /** An error is one line, then "Last output:" and what the app's server printed. */
  "apps:resolveUrl"(appId: string): AppResult<{ url: string }>;
  "apps:health"(appId: string): { ready: boolean };
  "apps:releaseServer"(appId: string): void;
}

export interface AppEvents {
  "apps:changed"(): void;
  "apps:notify"(notice: AppNotification): void;
  "apps:open"(request: AppOpenRequest): void;
  "apps:window-focus"(): void;
}
