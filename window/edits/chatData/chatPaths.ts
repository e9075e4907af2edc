import * as resultFiles from "../../../contract/toolResults/resultFiles";
import { currentDataProfile, type DataProfile } from "../../context";

export {
  chatsDirSegments,
  currentDataProfile,
  DATA_PROFILES,
  type DataProfile,
  mediaRefPath,
  normalizeDataProfile,
} from "../../context";

/** The name that a profile gives to a file or folder of its own; an extension stays last. */
export function profiledName(name: string, profile: DataProfile): string {
  if (profile === "default") return name;
  const dot = name.lastIndexOf(".");
  return dot > 0 ? `${name.slice(0, dot)}.${profile}${name.slice(dot)}` : `${name}.${profile}`;
}

/** Matches what lies in such a folder of some chat; with `fileOnly` a file there, whose name it captures. */
export function chatArtifactPathRegex(
  folder: "media" | "tool-output",
  { fileOnly = false }: { fileOnly?: boolean } = {},
): RegExp {
  const inFolder = resultFiles.chatArtifactPathRegex(folder, currentDataProfile());
  return fileOnly ? new RegExp(`${inFolder.source}([^/\\\\]+)$`) : inFolder;
}

export const isChatArtifactPath = (path: string): boolean =>
  resultFiles.isChatArtifactPath(path, currentDataProfile());
