/*
 * Logs how a built prompt relates to the chat it came from: one summary line at INFO, then a line
 * for each message at DEBUG. Both levels are checked first, so the contents aren't serialized when
 * nobody reads them.
 */
import type { ProviderMessage } from "../../../../contract";
import { LogCategory, LogLevel, logger } from "../../../core";
import type { PromptBranch } from "./readBranch";

const PREVIEW = 200;

export function logHistory(
  built: readonly ProviderMessage[],
  { all, earlier, kept, anchor }: PromptBranch,
  total: number,
): void {
  if (!logger.isEnabled(LogLevel.INFO, LogCategory.CHAT)) return;
  logger.info(
    LogCategory.CHAT,
    `[PromptBuilder] ${built.length} messages from ${kept.length} of the chat's ${total}, ${all.length} of them shown${anchor ? `; a summary and ${earlier.length} earlier messages stand for the rest` : ""}`,
  );
  if (!logger.isEnabled(LogLevel.DEBUG, LogCategory.CHAT)) return;
  for (const [index, { role, content }] of built.entries()) {
    const text = typeof content === "string" ? content : JSON.stringify(content);
    // Cut before the line breaks are escaped, so a preview can exceed 200 characters; `len` is the
    // uncut length.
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
