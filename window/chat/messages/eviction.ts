import type { AssistantMessageData } from "../../../contract";
import { needs } from "../needs";
import { type MarkedReply, markToolResultsEvictedInData } from "./evictionMarks";

export const markEvicted = (data: AssistantMessageData, ids: Iterable<string>): MarkedReply =>
  markToolResultsEvictedInData(data, new Set(ids), stubMedia);

/** Replaces images with short texts, if each image can be read again from its file. */
function stubMedia(content: unknown): unknown {
  const images = needs.extractImagesFromToolResult(content);
  if (images.length === 0 || !images.every(({ filePath }) => filePath)) return content;
  return Array.isArray(content)
    ? content.map((item) => needs.stubMediaInToolResult(item))
    : needs.stubMediaInToolResult(content);
}
