import { isRecord } from "../records";

/** Finds where the whole text of a shortened result is: in a file, or with a background task. */

const FILE_FIELDS = ["outputFile", "filePath", "output_path", "outputPath", "overflowFile"];

const nonBlank = (value: unknown): string | undefined =>
  typeof value === "string" && value.trim() ? value.trim() : undefined;

export function findOutputFilePath(payload: unknown): string | undefined {
  if (!isRecord(payload)) return undefined;
  for (const field of FILE_FIELDS) {
    const path = nonBlank(payload[field]);
    if (path) return path;
  }
  return (
    findOutputFilePath(payload.output) ??
    findOutputFilePath(payload.result) ??
    findOutputFilePath(payload.raw)
  );
}

export function findTaskId(args: unknown, payload: unknown): string | undefined {
  const idOf = (value: unknown) => (isRecord(value) ? nonBlank(value.task_id ?? value.taskId) : undefined);
  const inner = isRecord(payload) ? (payload.output ?? payload.result) : undefined;
  return idOf(args) ?? idOf(payload) ?? idOf(inner);
}

/** The folder of a data profile's chats inside a project. */
export const chatsDirSegments = (profile?: string): [string, string] => [
  ".vantre",
  profile === "guest" ? "chats.guest" : "chats",
];

function chatArtifactPathRegex(folder: string, profile?: string): RegExp {
  const [vantre, chats] = chatsDirSegments(profile).map((name) => name.replaceAll(".", "\\."));
  return new RegExp(`[/\\\\]${vantre}[/\\\\]${chats}[/\\\\]chat-[^/\\\\]+[/\\\\]${folder}[/\\\\]`);
}

/** Whether a path lies among the media or the long outputs of some chat. */
export const isChatArtifactPath = (path: string, profile?: string): boolean =>
  chatArtifactPathRegex("(?:media|tool-output)", profile).test(path);

/** Whether a path is that of a chat's own copy of a file, such as one that the user attached. */
export const isMediaCopy = (path: string): boolean => chatArtifactPathRegex("media").test(path);
