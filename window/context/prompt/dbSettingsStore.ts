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
  /** null until the user chooses */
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
  /** grows with each change of project: an answer asked for before that is dropped */
  visit: number;
  dbSettings: DbConnectionSettings;
  dbState: DbState;
  /** the statement that creates each table of the connected database */
  dbStructure: Record<string, string>;
  /** the tables whose definitions go to the model, in the order in which they were ticked */
  selectedTables: Set<string>;
  /** `opened` settles when the host knows the project. Before that it gives out none of its secrets. */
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

/** The connection to the user's database. Its settings are stored for each project, the secrets in the host's vault. */
export const useDbSettingsStore = create<DbSettingsStore>()((set, get) => ({
  currentPath: null,
  visit: 0,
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
    // One project's tables must not reach another's prompts.
    set({
      currentPath,
      visit: get().visit + 1,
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
