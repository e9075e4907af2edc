import { create } from "zustand";
import type {
  InstalledLocalModel,
  LocalCatalogEntry,
  LocalEngineState,
  LocalModelCandidate,
} from "../../../contract";

export interface LocalEngineMirror {
  /** null until the host has reported the engine's state */
  engine: LocalEngineState | null;
  /** null until the host has reported the installed models */
  installed: readonly InstalledLocalModel[] | null;
  /** the models that can be installed, by id */
  catalog: Readonly<Record<string, LocalCatalogEntry & Pick<LocalModelCandidate, "totalBytes">>>;
}

/** The window's copy of the local engine's state; `subscribeLocalEngineState` keeps it up to date. */
export const useLocalEngineStore = create<LocalEngineMirror>()(() => ({
  engine: null,
  installed: null,
  catalog: {},
}));
