import type { MigrationProgress } from "../../contract";
import { createChannels } from "./channels";
import { askHost } from "./readStart";
import { openSocketTransport } from "./socketTransport";
import type { Transport } from "./transport";

export type MigrationAPI = ReturnType<typeof createMigrationAPI>;

declare global {
  interface Window {
    /** only in the window that shows the migration of stored settings */
    migrationAPI: MigrationAPI;
  }
}

export function createMigrationAPI(transport: Transport) {
  const { request } = createChannels(transport);
  return {
    getProgress: request("migration:getProgress"),
    retry: request("migration:retry"),
    onProgress: (listener: (progress: MigrationProgress) => void): void =>
      transport.on("migration:progress", (_event, progress) => listener(progress as MigrationProgress)),
    removeProgressListener: (): void => transport.offAll("migration:progress"),
  };
}

/** This window gets no settings and no API keys, since they are just being moved. */
if (typeof WebSocket !== "undefined" && location.pathname.endsWith("/migration.html"))
  window.migrationAPI = createMigrationAPI(
    openSocketTransport({
      ...askHost("storage-migration"),
      role: "storage-migration",
      contentServer: "",
    }),
  );
