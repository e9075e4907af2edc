import { create } from "zustand";
import type {
  InstalledLocalModel,
  LocalCatalogEntry,
  LocalEngineState,
  LocalModelCandidate,
} from "../../../contract";

export interface LocalEngineMirror {
  /** null until the engine has told its state */
  engine: LocalEngineState | null;
  /** null until the host has told them */
  installed: readonly InstalledLocalModel[] | null;
  /** what can be installed, by model id */
  catalog: Readonly<Record<string, LocalCatalogEntry & Pick<LocalModelCandidate, "totalBytes">>>;
}

/** What the window knows of the host's local engine; `subscribeLocalEngineState` keeps it up to date. */
export const useLocalEngineStore = create<LocalEngineMirror>()(() => ({
  engine: null,
  installed: null,
  catalog: {},
}));
