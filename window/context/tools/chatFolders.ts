import {
  chatsDirSegments as chatsDirSegmentsOf,
  isEvictableToolResult as isEvictable,
} from "../../../contract";

/** Where chats keep their files, for the data profile that this window runs with. */

const dataProfile = (): string | undefined =>
  globalThis.window?.vantreDataProfile ?? globalThis.process?.env.VANTRE_DATA_PROFILE;

export const chatsDirSegments = (profile = dataProfile()): [string, string] => chatsDirSegmentsOf(profile);

/** The path of a file among a chat's media, relative to the project. */
export const chatMediaRelPath = (chatId: string, mediaRef: string): string =>
  [...chatsDirSegments(), `chat-${chatId}`, "media", mediaRef].join("/");

export const mediaRefPath = (file: { projectPath: string; chatId: string; mediaRef: string }): string =>
  `${file.projectPath}/${chatMediaRelPath(file.chatId, file.mediaRef)}`.replaceAll("\\", "/");

export const isEvictableToolResult = (call: Parameters<typeof isEvictable>[0]): boolean =>
  isEvictable(call, dataProfile());
