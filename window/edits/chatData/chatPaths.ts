import * as resultFiles from "../../../contract/toolResults/resultFiles";

/** Where a project keeps the chats of this window's data profile. */

export const DATA_PROFILES = ["default", "guest"] as const;
export type DataProfile = (typeof DATA_PROFILES)[number];

export const normalizeDataProfile = (name: unknown): DataProfile =>
  DATA_PROFILES.find((profile) => profile === name) ?? "default";

export const currentDataProfile = (): DataProfile =>
  normalizeDataProfile(typeof window === "undefined" ? undefined : window.vantreDataProfile);

/** The name that a profile gives to a file or folder of its own; an extension stays last. */
export function profiledName(name: string, profile: DataProfile): string {
  if (profile === "default") return name;
  const dot = name.lastIndexOf(".");
  return dot > 0 ? `${name.slice(0, dot)}.${profile}${name.slice(dot)}` : `${name}.${profile}`;
}

export const chatsDirSegments = (profile: DataProfile = currentDataProfile()): [string, string] =>
  resultFiles.chatsDirSegments(profile);

interface MediaFile {
  projectPath: string;
  chatId: string;
  mediaRef: string;
}
/** Where a chat's attached media lies, with slashes. */
export const mediaRefPath = ({ projectPath, chatId, mediaRef }: MediaFile): string =>
  [projectPath, ...chatsDirSegments(), `chat-${chatId}`, "media", mediaRef].join("/").replaceAll("\\", "/");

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
