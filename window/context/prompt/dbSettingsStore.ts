import { create } from "zustand";
import { getProjectStorageItem, setProjectStorageItem } from "../../core";
import { LogCategory, logger } from "../../logger";

export interface DbConnectionSettings {
  dbType: "postgres" | "mysql";
  username: string;
  password: string;
  host: string;
  port: string;
  database: string;
  schema: string;
  /** null until the user chooses a mode */
  sslMode: "require" | "disable" | null;
  useSSHTunnel: boolean;
  sshUser: string;
  sshHost: string;
  sshPassword: string;
  sshPrivateKey: string;
}

export type DbState =
  "disconnected" | "connecting" | "invalid_host" | "invalid_port" | "no_server" | "connected";

interface DbSettingsStore {
  currentPath: string | null;
  dbSettings: DbConnectionSettings;
  dbState: DbState;
  /** the SQL statement that creates each table, by the table's name */
  dbStructure: Record<string, string>;
  /** the tables whose definitions are sent to the model, in the order in which the user selected them */
  selectedTables: Set<string>;
  /** `opened` settles when the host has opened the project. Until then, the host returns no passwords. */
  setCurrentPath(path: string | null, opened?: Promise<unknown>): void;
  setDbSettings(settings: DbConnectionSettings): void;
  setDbState(state: DbState): void;
  setDbStructure(structure: Record<string, string>): void;
  setSelectedTables(tables: Set<string>): void;
}

const createDbConnectionSettings = (): DbConnectionSettings => ({
  dbType: "postgres",
  username: "",
  password: "",
  host: "",
  port: "",
  database: "",
  schema: "",
  sslMode: null,
  useSSHTunnel: false,
  sshUser: "",
  sshHost: "",
  sshPassword: "",
  sshPrivateKey: "",
});

const STORAGE_KEY = "dbSettings";

const reportFailure = (error: unknown) =>
  logger.warn(LogCategory.DATABASE, "The database's passwords can't be reached: {}", error);

/** The connection to the user's database. Settings are stored by project, passwords in the host's vault. */
export const useDbSettingsStore = create<DbSettingsStore>()((set, get) => ({
  currentPath: null,
  dbSettings: createDbConnectionSettings(),
  dbState: "disconnected",
  dbStructure: {},
  selectedTables: new Set(),
  setCurrentPath: (currentPath, opened) => {
    if (currentPath === get().currentPath) return;
    const stored = currentPath
      ? getProjectStorageItem<Partial<DbConnectionSettings>>(currentPath, STORAGE_KEY)
      : null;
    const dbSettings = { ...createDbConnectionSettings(), ...stored };
    // The tables of one project must not appear in another project's prompts.
    set({
      currentPath,
      dbSettings,
      dbState: "disconnected",
      dbStructure: {},
      selectedTables: new Set(),
    });
    if (!currentPath || !stored) return;
    const read = () => window.hostAPI?.getDatabaseSecrets(currentPath);
    read()
      ?.catch(() => Promise.resolve(opened).then(read))
      .then((secrets) => {
        if (get().dbSettings === dbSettings) set({ dbSettings: { ...dbSettings, ...secrets } });
      }, reportFailure);
  },
  setDbSettings: (dbSettings) => {
    const { currentPath } = get();
    if (currentPath) {
      const { password, sshPassword, sshPrivateKey, ...open } = dbSettings;
      setProjectStorageItem(currentPath, STORAGE_KEY, open);
      window.hostAPI
        ?.setDatabaseSecrets(currentPath, { password, sshPassword, sshPrivateKey })
        .catch(reportFailure);
    }
    set({ dbSettings });
  },
  setDbState: (dbState) => set({ dbState }),
  setDbStructure: (dbStructure) => set({ dbStructure }),
  setSelectedTables: (selectedTables) => set({ selectedTables }),
}));
