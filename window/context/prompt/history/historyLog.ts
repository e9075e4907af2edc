import type { ProviderMessage } from "../../../../contract";
import { isAssistantMessage } from "../../../chat";
import { LogCategory, LogLevel, logger } from "../../../core";
import { REASONING_ELIDED_MARKER } from "../text/reasoning";
import type { WrittenReply } from "./assistantTurn";
import type { PromptBranch } from "./readBranch";

/** What the log tells of a built history. */

const info = (text: string): void => logger.info(LogCategory.CHAT, `[PromptBuilder] ${text}`);

export function logBranch({ compacts, coveredIds, kept }: PromptBranch, total: number): void {
  info(`compacts on branch: ${compacts.length}, compactedIds: ${coveredIds.size}, totalHistory: ${total}`);
  info(`filteredChatHistory: ${kept.length} messages (${compacts.length} compact msgs)`);
}

export function logDroppedWrites(dropped: number, registryEntries: number): void {
  info(
    dropped > 0
      ? `dropped ${dropped} registry-covered pre-anchor Write pair(s)`
      : `registry pair-drop: 0 pairs (registryEntries=${registryEntries})`,
  );
}

export function logReclaimed(pairs: number, chars: number): void {
  if (pairs > 0) info(`condensed ${pairs} oversized tool-call pair(s) (~${chars} chars)`);
}

const PREVIEW = 200;

export function logHistory(
  built: readonly ProviderMessage[],
  replies: readonly WrittenReply[],
  { kept, compacts, coveredIds }: PromptBranch,
  reasoningChars: number,
): void {
  if (!logger.isEnabled(LogLevel.INFO, LogCategory.CHAT)) return;
  const elided = built.filter(
    ({ reasoning_content }) => reasoning_content === REASONING_ELIDED_MARKER,
  ).length;
  info(
    [
      `build summary: turns=${kept.filter(isAssistantMessage).length}`,
      `assistants=${built.filter(({ role }) => role === "assistant").length}`,
      `reasoningChars=${reasoningChars}`,
      `reasoningElided=${elided}`,
      `keptFull=${replies.reduce((sum, { keptFull }) => sum + keptFull, 0)}`,
      `xmlTurns=${replies.filter(({ isLegacy }) => isLegacy).length}`,
      `compactOnBranch=${compacts.length}`,
      `coveredIds=${coveredIds.size}`,
    ].join(" "),
  );
  if (!logger.isEnabled(LogLevel.DEBUG, LogCategory.CHAT)) return;
  logger.debug(LogCategory.CHAT, "[PromptBuilder] _buildChatHistory produced {} messages:", built.length);
  for (const [index, { role, content }] of built.entries()) {
    const text = typeof content === "string" ? content : JSON.stringify(content);
    const preview = text.slice(0, PREVIEW).replaceAll("\n", "\\n");
    logger.debug(
      LogCategory.CHAT,
      "[PromptBuilder]   [{}] role={} len={} preview={}",
      index,
      role,
      text.length,
      preview,
    );
  }
}
