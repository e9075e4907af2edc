import { chatsDirSegments as chatsDirSegmentsOf } from "../../../contract";

/** The folders in which a project stores its chats, for the window's data profile. */

const DATA_PROFILES = ["default", "guest"] as const;
type DataProfile = (typeof DATA_PROFILES)[number];

const normalizeDataProfile = (name: unknown): DataProfile =>
  DATA_PROFILES.find((profile) => profile === name) ?? "default";

const currentDataProfile = (): DataProfile =>
  normalizeDataProfile(globalThis.window?.vantreDataProfile ?? globalThis.process?.env.VANTRE_DATA_PROFILE);

const chatsDirSegments = (profile: DataProfile = currentDataProfile()): [string, string] =>
  chatsDirSegmentsOf(profile);

/** The path of a chat's media file, relative to the project. */
export const chatMediaRelPath = (chatId: string, mediaRef: string): string =>
  [...chatsDirSegments(), `chat-${chatId}`, "media", mediaRef].join("/");

/** The absolute path of a chat's media file, with forward slashes. */
export const mediaRefPath = (file: { projectPath: string; chatId: string; mediaRef: string }): string =>
  `${file.projectPath}/${chatMediaRelPath(file.chatId, file.mediaRef)}`.replaceAll("\\", "/");
