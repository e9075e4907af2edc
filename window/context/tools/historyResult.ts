import {
  buildEvictionStubIfShorter,
  findOutputFilePath,
  isEvictableToolResult,
  isQuestionTool,
  isSkillTool,
  printedText,
  splitNews,
  type ToolPayload,
  truncateMiddle,
} from "../../../contract";
import { stringifyStrippedPayload, toolResultPayloadToString } from "./payloadText";
import { extractImagesFromToolResult, stubMediaInToolResult } from "./resultImages";
import { toolErrorMessage } from "./toolErrors";

/** Prepares a call's result for later requests, either in full or as a short note. */

const SHORT_RESULT = 500;

/** The result's text as the model first read it. It's only stored if it differs from the call's result or error. */
export function toldResult(payload: ToolPayload | undefined): string {
  if (payload?.told) return payload.told;
  const error = toolErrorMessage(payload);
  if (error !== undefined) return [error, payload?.printed].filter(Boolean).join("\n");
  const result = payload?.raw ?? payload?.result ?? payload?.summary ?? payload?.output;
  return (printedText(result) ?? storedResultText(result)) || "(no output)";
}

/** Replaces images with texts that say where they are. */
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
  /** the text that the model first read */
  text: string;
  /** the stored call, which may name a file with the whole result */
  payload?: unknown;
  isError?: boolean;
}

/** If the result can be read again, a note says how. Otherwise, only its beginning and end are kept. */
export function shortResult({ toolName, args, text, payload, isError }: ReadResult): string {
  // The user's answers are their words, which stay whole.
  if (isSkillTool(toolName) || isQuestionTool(toolName)) return text;
  const [result, news] = splitNews(text);
  const file = { outputFile: findOutputFilePath(payload), resultPayload: payload };
  return !isError && isEvictableToolResult({ toolName, args, ...file })
    ? (buildEvictionStubIfShorter(toolName, args, text, file) ?? text)
    : truncateMiddle(result, SHORT_RESULT) + news;
}
