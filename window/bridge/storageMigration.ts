import type { Transport } from "./transport";

/** Lets the host move settings that an older version stored in this window's local storage. */
export function createStorageMigration(transport: Transport) {
  let completedUnheard = false;
  let held: (() => void) | undefined;

  transport.on("migration:completed", () => {
    if (held) held();
    else completedUnheard = true;
  });

  return {
    /** Replaces the callback. If the migration has completed already, it's called at once. */
    onMigrationCompleted: (callback: () => void) => {
      held = callback;
      if (completedUnheard) {
        completedUnheard = false;
        callback();
      }
      return () => {
        held = undefined;
      };
    },
    listen(): void {
      transport.on("migration:request-localStorage", (_event, keys: string[]) => {
        const values: Record<string, unknown> = {};
        for (const key of keys) {
          const stored = localStorage.getItem(key);
          if (stored !== null) values[key.replace("app:", "")] = parseStored(stored);
        }
        transport.send("migration:localStorage-data", values);
      });
      transport.on("migration:cleanup-localStorage", (_event, keys: string[]) => {
        for (const key of keys) localStorage.removeItem(key);
      });
      transport.on("migration:ping", () => transport.send("migration:pong"));
    },
  };
}

function parseStored(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
