import { buildEvictionStubIfShorter, findOutputFilePath, isReadTool, isRecord } from "../../../contract";
import { createCondensedRepresentation, isExplorationTool, isExplorationToolName } from "./explorationTools";
import { stringifyStrippedPayload, toolResultPayloadToString } from "./payloadText";
import { extractImagesFromToolResult, stubMediaInToolResult } from "./resultImages";
import { toolErrorResultJson } from "./toolErrors";
import { truncateMiddle } from "./truncateMiddle";

/** How the result of an earlier call goes to the model: whole, shortened, or as a note of what it was. */

const SHORT_RESULT = 500;
const SPILL_NOTE =
  "Output truncated. Read the outputFile path above for the full output (Read tool; offset/limit supported).";

interface RecordedResult {
  toolName: string;
  args?: unknown;
  resultPayload?: unknown;
}

export interface HistoryResult extends RecordedResult {
  keepFull?: boolean;
  /** a summary of the reply's older part stands for the call */
  isCovered?: boolean;
  evicted?: boolean;
  outputFile?: string;
  isError?: boolean;
}

export function toolResultContentForHistory(result: HistoryResult): string {
  const { resultPayload, keepFull, isCovered, evicted, isError } = result;
  const text = () => toolResultPayloadToString(resultPayload);
  if (isError) {
    const error = text() || toolErrorResultJson("");
    return keepFull ? error : truncateMiddle(error, SHORT_RESULT);
  }
  if (keepFull) return text() || "[No result]";
  if (isCovered || evicted) return condenseCoveredToolResult(result);
  return condenseSpilledToolResult(result) ?? truncateToolResultForHistory(result);
}

/** Nothing when there is no picture in the result. */
export function condenseImageToolResultToStub(payload: unknown): string | undefined {
  if (isRecord(payload) && payload.type === "image_ref") return stringifyStrippedPayload(payload);
  if (extractImagesFromToolResult(payload).length === 0) return undefined;
  return stringifyStrippedPayload(
    Array.isArray(payload) ? payload.map(stubMediaInToolResult) : stubMediaInToolResult(payload),
  );
}

export function truncateToolResultForHistory({ toolName, args, resultPayload }: RecordedResult): string {
  const stub = condenseImageToolResultToStub(resultPayload);
  if (stub !== undefined) return stub;
  const text = toolResultPayloadToString(resultPayload);
  return isExplorationToolName(toolName)
    ? createCondensedRepresentation({ name: toolName, args, result: text })
    : truncateMiddle(text, SHORT_RESULT);
}

export function condenseCoveredToolResult(result: HistoryResult): string {
  const { toolName, args, resultPayload, evicted, outputFile } = result;
  const stub = condenseImageToolResultToStub(resultPayload);
  if (stub !== undefined) return stub;
  const text = toolResultPayloadToString(resultPayload);
  if (!isExplorationTool(toolName, evicted)) return truncateMiddle(text, SHORT_RESULT);
  if (!evicted && !isReadTool(toolName))
    return createCondensedRepresentation({ name: toolName, args, result: text });
  const file = outputFile?.trim() ? outputFile : findOutputFilePath(resultPayload);
  return buildEvictionStubIfShorter(toolName, args, text, { outputFile: file, resultPayload }) ?? text;
}

/** For a long output whose whole text is in a file; nothing for any other result. */
function condenseSpilledToolResult({
  toolName,
  resultPayload,
  outputFile,
}: HistoryResult): string | undefined {
  if (!outputFile?.trim() || isExplorationToolName(toolName)) return undefined;
  const text = toolResultPayloadToString(resultPayload);
  if (text.length <= SHORT_RESULT || extractImagesFromToolResult(resultPayload).length > 0) return undefined;
  const { content, preview, outputLineCount, overflowMessage } = isRecord(resultPayload) ? resultPayload : {};
  const shown = [content, preview].find((value): value is string => typeof value === "string") ?? text;
  const spilled = JSON.stringify({
    content: truncateMiddle(shown, SHORT_RESULT),
    outputFile,
    ...(typeof outputLineCount === "number" && { outputLineCount }),
    overflowMessage: typeof overflowMessage === "string" ? overflowMessage : SPILL_NOTE,
  });
  return spilled.length < text.length ? spilled : text;
}
