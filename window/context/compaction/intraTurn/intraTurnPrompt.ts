import type { AssistantMessage } from "../../../chat";
import { formatAssistantSegmentsForSummary } from "../interTurn/summaryInput";
import { stripArtifactRegistry } from "../registry/registryText";
import { buildConversationOverviewPrompt } from "../summarizer/summarizerPrompts";
import { constraintItems, readSections } from "../workingRules/markdownLists";
import {
  isRuleLine,
  joinParts,
  parseWorkingRules,
  renderWorkingRules,
  USER_CONSTRAINTS,
  WORKING_RULES,
} from "../workingRules/workingRules";

interface PromptPart {
  start: number;
  cut: number;
  priorSummaryText?: string;
  seedWorkingRulesText?: string;
}

/** The reply's previous summary. Its rules are rewritten as a numbered list, whatever form they were stored in. */
function rewritePriorSummary(text: string): string {
  const plain = stripArtifactRegistry(text.trim());
  const withoutRules = readSections(plain, WORKING_RULES, isRuleLine).rest;
  const rest = readSections(withoutRules, USER_CONSTRAINTS, constraintItems).rest;
  return joinParts(rest, renderWorkingRules(parseWorkingRules(plain).rules));
}

/** Builds the prompt for summarising a part of a reply. Returns undefined if the part has no text. */
export function buildIntraTurnSummarizerPrompt(
  message: AssistantMessage,
  { start, cut, priorSummaryText, seedWorkingRulesText }: PromptPart,
): string | undefined {
  const events = formatAssistantSegmentsForSummary(message, { segmentStart: start, segmentEnd: cut }).trim();
  const before = priorSummaryText?.trim()
    ? `[Previous intra-turn summary]:\n${rewritePriorSummary(priorSummaryText)}`
    : seedWorkingRulesText?.trim()
      ? `[Previous summary's working rules]:\n${seedWorkingRulesText.trim()}`
      : "";
  const body = joinParts(before, events);
  return body
    ? buildConversationOverviewPrompt(`[Assistant turn — partial content to summarize]:\n${body}`)
    : undefined;
}
