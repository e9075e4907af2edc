import type { LocalCatalogEntry } from "../../../contract";
import type { LocalEngineMirror } from "../localEngine/localEngineStore";

/** An installed model that the local engine doesn't serve now. */
export interface StoppedLocalModelEntry {
  modelId: string;
  displayName: string;
  /** the path of the model's file, which the engine uses as the model's name; null if unknown */
  servedName: string | null;
  contextSize: number | null;
  isStarting: boolean;
}

export const findStoppedLocalModels = ({
  engine,
  installed,
  catalog,
}: LocalEngineMirror): StoppedLocalModelEntry[] =>
  (installed ?? [])
    .map(({ modelId, displayName, directory, path }) => {
      const known: LocalCatalogEntry | undefined = catalog[modelId];
      const status = engine?.modelId === modelId ? engine.status : "stopped";
      return {
        status,
        modelId,
        displayName: known?.displayName ?? displayName,
        servedName: path ?? (known ? joinPath(directory, known.primaryFile) : null),
        contextSize: known?.contextSize ?? null,
        isStarting: status === "starting" || status === "restarting",
      };
    })
    .filter(({ status }) => status !== "ready");

function joinPath(folder: string, file: string): string {
  const separator = folder.includes("\\") && !folder.includes("/") ? "\\" : "/";
  return folder.endsWith(separator) ? folder + file : folder + separator + file;
}
