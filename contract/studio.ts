/** Studio projects and local apps. */

export type StudioResult<Data = Record<string, unknown>> =
  ({ ok: true } & Data) | { ok: false; code?: string; message?: string };

export interface StudioProject {
  path: string;
  name: string;
  [field: string]: unknown;
}

export interface AppRecord {
  id: string;
  name: string;
  [field: string]: unknown;
}

export type AppResult<Data = Record<string, unknown>> = ({ ok: true } & Data) | { ok: false; error?: string };

export interface ShelfEntry {
  name: string;
  path: string;
  updatedAt: string | number;
}

/** What a project's folder holds for its user, each list with the newest first. */
export interface ProjectShelfListing {
  /** directly in the folder */
  documents: ShelfEntry[];
  /** attached in chats */
  fromChats: ShelfEntry[];
  /** by agents, below ".vantre/artifacts/" */
  madeHere: ShelfEntry[];
  /** the full counts, when the lists are cut */
  totals?: Record<"documents" | "fromChats" | "madeHere", number>;
  truncated?: boolean;
}

export interface StudioRequests {
  "studio:list-projects"(): StudioProject[];
  "studio:get-root"(): string;
  "studio:create-project"(name: string, description: string): StudioResult;
  "studio:update-project-meta"(project: string, meta: unknown): StudioResult;
  "studio:list-context"(project: string): ProjectShelfListing;
  "studio:attach-context"(project: string): unknown;
  "studio:read-instructions"(project: string): string;
  "studio:write-instructions"(project: string, text: string): void;
  "studio:loose-root"(): string;
  "studio:loose-project"(): StudioProject | null;
  "studio:pick-folder"(): string | null;
  "studio:adopt-folder"(folder: string, name?: string, description?: string): StudioResult;
  "studio:remove-project"(project: string): StudioResult;
  "studio:move-chat"(chatId: string, from: string, to: string): StudioResult;

  "apps:list"(): AppRecord[];
  "apps:pickVtr"(): string | null;
  "apps:previewVtr"(packagePath: string): unknown;
  "apps:installVtr"(
    packagePath: string,
    options?: { replaceDifferentApp?: true; downgrade?: true },
  ): AppResult;
  "apps:updateFromVtr"(appId: string, packagePath: string): AppResult;
  "apps:setEnabled"(appId: string, enabled: boolean): void;
  "apps:uninstall"(appId: string): AppResult;
  "apps:restoreApp"(trashId: string): void;
  "apps:resolveUrl"(appId: string): AppResult;
  "apps:health"(appId: string): unknown;
  "apps:releaseServer"(appId: string): void;
}

export interface StudioEvents {
  "apps:changed"(change?: unknown): void;
  "apps:notify"(notice: unknown): void;
  "apps:open"(request: unknown): void;
  "apps:window-focus"(): void;
}
