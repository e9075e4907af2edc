import { create } from "zustand";

export interface DbConnectionSettings {
  dbType: "postgres" | "mysql";
  username: string;
  password: string;
  host: string;
  port: string;
  database: string;
  schema: string;
  useSSHTunnel: boolean;
  sshUser: string;
  sshHost: string;
  sshPassword: string;
  sshPrivateKey: string;
}

export type DbState =
  "disconnected" | "connecting" | "invalid_host" | "invalid_port" | "no_server" | "connected";

interface DbSettingsStore {
  dbSettings: DbConnectionSettings;
  dbState: DbState;
  /** the statement that creates each table of the connected database */
  dbStructure: Record<string, string>;
  /** the tables whose definitions go to the model, in the order in which they were ticked */
  selectedTables: Set<string>;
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
  useSSHTunnel: false,
  sshUser: "",
  sshHost: "",
  sshPassword: "",
  sshPrivateKey: "",
});

/** The connection to the user's database. It holds passwords, so it's written nowhere. */
export const useDbSettingsStore = create<DbSettingsStore>()((set) => ({
  dbSettings: createDbConnectionSettings(),
  dbState: "disconnected",
  dbStructure: {},
  selectedTables: new Set(),
  setDbSettings: (dbSettings) => set({ dbSettings }),
  setDbState: (dbState) => set({ dbState }),
  setDbStructure: (dbStructure) => set({ dbStructure }),
  setSelectedTables: (selectedTables) => set({ selectedTables }),
}));
