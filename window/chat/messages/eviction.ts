import type { AssistantMessageData } from "../../../contract";
import { needs } from "../needs";
import { type MarkedReply, markToolResultsEvictedInData } from "./evictionMarks";

/** Which results leave the prompt: those before `anchorOrdinal` (none if it's null), or else the oldest `fraction`. */
export interface EvictionChoice {
  anchorOrdinal?: number | null;
  fraction?: number;
}

export interface EvictionCandidate {
  toolCallId: string;
  ordinal: number;
}

interface EvictionCandidates {
  nonEvicted: EvictionCandidate[];
  evictedCount: number;
}

/** Replies are never changed in place, so each is looked through once. */
const knownCandidates = new WeakMap<AssistantMessageData, EvictionCandidates>();

/** The results of a reply that a prompt can do without, in the order of their calls. */
export function listEvictionCandidates(data: AssistantMessageData): EvictionCandidates {
  const known = knownCandidates.get(data);
  if (known) return known;
  const found = findCandidates(data);
  knownCandidates.set(data, found);
  return found;
}

function findCandidates(data: AssistantMessageData): EvictionCandidates {
  const nonEvicted: EvictionCandidate[] = [];
  let evictedCount = 0;
  for (const call of needs.collectToolCallsOfMessage(data)) {
    const { toolCallId, toolName, args = {}, resultPayload, outputFile, ordinal } = call;
    if (!toolCallId || !toolName || call.isError || needs.isNeverEvictedTool(toolName)) continue;
    if (!needs.isEvictableToolResult({ toolName, args, resultPayload, outputFile })) continue;
    if (call.evicted) evictedCount++;
    else if (needs.isReadTool(toolName) || hasShorterStub(toolName, args, resultPayload, outputFile))
      nonEvicted.push({ toolCallId, ordinal });
  }
  return { nonEvicted, evictedCount };
}

const hasShorterStub = (
  toolName: string,
  args: Record<string, unknown>,
  resultPayload: unknown,
  outputFile: string | undefined,
): boolean =>
  needs.buildEvictionStubIfShorter(toolName, args, needs.toolResultPayloadToText(resultPayload), {
    outputFile,
    resultPayload,
  }) !== null;

export function selectToolCallsToEvict(
  candidates: readonly EvictionCandidate[],
  { anchorOrdinal, fraction = 0.8 }: EvictionChoice,
): string[] {
  const chosen =
    anchorOrdinal === undefined
      ? candidates.slice(0, Math.ceil(candidates.length * Math.min(fraction, 1)))
      : candidates.filter(({ ordinal }) => anchorOrdinal !== null && ordinal < anchorOrdinal);
  return chosen.map(({ toolCallId }) => toolCallId);
}

export const markEvicted = (data: AssistantMessageData, ids: Iterable<string>): MarkedReply =>
  markToolResultsEvictedInData(data, new Set(ids), stubMedia);

/** Replaces pictures by short texts, provided each of them can be read again from its file. */
function stubMedia(content: unknown): unknown {
  const images = needs.extractImagesFromToolResult(content);
  if (images.length === 0 || !images.every(({ filePath }) => filePath)) return content;
  return Array.isArray(content)
    ? content.map((item) => needs.stubMediaInToolResult(item))
    : needs.stubMediaInToolResult(content);
}
