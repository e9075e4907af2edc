import { create } from "zustand";
import type { InstalledLocalModel, LocalCatalogEntry, LocalEngineState } from "../../../contract";

export interface LocalEngineMirror {
  /** null until the engine has told its state */
  engine: LocalEngineState | null;
  installed: readonly InstalledLocalModel[];
  /** by model id */
  catalog: Readonly<Record<string, LocalCatalogEntry>>;
}

/** What the window knows of the host's local engine; `subscribeLocalEngineState` keeps it up to date. */
export const useLocalEngineStore = create<LocalEngineMirror>()(() => ({
  engine: null,
  installed: [],
  catalog: {},
}));
