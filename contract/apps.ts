/** Local apps: small web programs that are installed from one file and run in a tab. */

interface AppCapabilities {
  routines: string[];
  events: string[];
  notifications: boolean;
  /** folders */
  read: string[];
  /** names of variables */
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
  /** why it isn't ready, or why its server was given up */
  error?: string;
  /** small faults of its manifest */
  warnings: string[];
  disabled: boolean;
  /** false for a local copy, which is served from its folder */
  installed: boolean;
  dir: string;
  serveMode?: "static" | "node" | "url";
  /** of an app that is served from an address of its own */
  url?: string;
  /** of an app with a server */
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
  /** where in the app */
  path?: string;
}

export interface AppNotification extends AppOpenRequest {
  id: string;
  appName: string;
  title: string;
  body?: string;
  /** with "in-app" the window shows it itself */
  shownAs: string;
}

/** On every app's own origin: a page that answers each message, for as long as the app's process does. */
export const APP_PING_PATH = "/.vantre/ping";

/** Whether an app's declared hosts, such as `api.example.org` or `*.example.org`, include this one. */
export const isDeclaredHost = (host: string, domains: string[]): boolean =>
  domains.some((domain) => (domain.startsWith("*.") ? host.endsWith(domain.slice(1)) : host === domain));

export interface AppRequests {
  "apps:list"(): AppRecord[];
  "apps:pickVtr"(): string | null;
  "apps:previewVtr"(packagePath: string): AppPackageInfo | { error: string };
  /** only the very file that was previewed */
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
