import {
  buildEvictionStubIfShorter,
  findOutputFilePath,
  isEvictableToolResult,
  isSkillTool,
  splitNews,
  type ToolPayload,
  truncateMiddle,
} from "../../../contract";
import { stringifyStrippedPayload, toolResultPayloadToString } from "./payloadText";
import { extractImagesFromToolResult, stubMediaInToolResult } from "./resultImages";
import { toolErrorMessage } from "./toolErrors";

/** How the result of a call goes to the model in later requests: as it went the first time, or as a short note. */

const SHORT_RESULT = 500;

/** A result in the words in which the model read it. In older chats only the call's record can give them. */
export function toldResult(payload: ToolPayload | undefined): string {
  if (payload?.told) return payload.told;
  const error = toolErrorMessage(payload);
  if (error !== undefined) return [error, payload?.printed].filter(Boolean).join("\n");
  const result = payload?.raw ?? payload?.result ?? payload?.summary ?? payload?.output;
  return storedResultText(result) || "(no output)";
}

/** Pictures give way to texts that say where they are. */
function storedResultText(result: unknown): string {
  const isPicture = typeof result === "object" && extractImagesFromToolResult(result).length > 0;
  if (!isPicture) return toolResultPayloadToString(result);
  return stringifyStrippedPayload(
    Array.isArray(result) ? result.map(stubMediaInToolResult) : stubMediaInToolResult(result),
  );
}

interface ReadResult {
  toolName: string;
  args: unknown;
  /** as the model read it */
  text: string;
  /** the call's record, which can name a file with the whole result */
  payload?: unknown;
  isError?: boolean;
}

/** If a result can be had again, a note says how. Of any other the beginning and the end stay. */
export function shortResult({ toolName, args, text, payload, isError }: ReadResult): string {
  if (isSkillTool(toolName)) return text;
  const [result, news] = splitNews(text);
  const file = { outputFile: findOutputFilePath(payload), resultPayload: payload };
  return !isError && isEvictableToolResult({ toolName, args, ...file })
    ? (buildEvictionStubIfShorter(toolName, args, text, file) ?? text)
    : truncateMiddle(result, SHORT_RESULT) + news;
}
