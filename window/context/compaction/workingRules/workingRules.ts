import type { ChatMessage } from "../../../../contract";
import { isAssistantMessage, isCompactMessage } from "../../../chat";
import { constraintItems, listItems, readSections, untilNextSection } from "./markdownLists";

/**
 * A rule that the chat's work must follow. Summaries repeat these rules word for word, with fixed numbers, so that
 * none is lost or changed from one summary to the next.
 */
export interface WorkingRule {
  id: number;
  text: string;
}

export const WORKING_RULES = "WORKING RULES";
export const USER_CONSTRAINTS = "USER CONSTRAINTS";

const RULE_LINE = /^R(\d+):\s+(\S.*)$/;

/** The first line that is neither a rule nor empty ends the list. */
export const isRuleLine = (line: string): boolean => !line.trim() || RULE_LINE.test(line.trim());

/** Removes differences in emphasis, letter case and spaces, so that equal rules can be recognised. */
export const comparable = (text: string): string =>
  text
    .replace(/[*_`~]/g, "")
    .toLowerCase()
    .replace(/\s+/g, " ")
    .trim();

export const isNone = (text: string): boolean => /^none\.?$/i.test(text.trim());

export const renderWorkingRules = (rules: readonly WorkingRule[]): string =>
  rules.length > 0
    ? [`## ${WORKING_RULES}`, ...rules.map(({ id, text }) => `R${id}: ${text}`)].join("\n")
    : "";

/** Reads a summary's rules. Old summaries have no rules, so their list of the user's constraints is used. */
export function parseWorkingRules(text: string): { rules: WorkingRule[]; legacySeed: boolean } {
  const { bodies } = readSections(text, WORKING_RULES, isRuleLine);
  const rules = new Map<number, string>();
  for (const line of bodies.flat()) {
    const [, id, rule] = RULE_LINE.exec(line.trim()) ?? [];
    if (id && !rules.has(Number(id))) rules.set(Number(id), rule);
  }
  if (rules.size > 0) return { rules: [...rules].map(([id, text]) => ({ id, text })), legacySeed: false };

  const constraints = readSections(text, USER_CONSTRAINTS, constraintItems)
    .bodies.flatMap((body) => listItems(body))
    .filter((item) => !isNone(item));
  const distinct = constraints.filter(
    (item, index) => constraints.findIndex((other) => comparable(other) === comparable(item)) === index,
  );
  return {
    rules: distinct.map((text, index) => ({ id: index + 1, text })),
    legacySeed: distinct.length > 0,
  };
}

const timeOf = (time: Date | string | undefined): number => new Date(time ?? 0).getTime() || 0;

function summaryOf(message: ChatMessage): { text: string; time: number } | undefined {
  if (isCompactMessage(message))
    return { text: message.messageData.compactText, time: timeOf(message.timestamp) };
  const summary = isAssistantMessage(message) ? message.messageData.intraTurnSummary : undefined;
  return summary && { text: summary.text, time: timeOf(summary.createdAt) };
}

/** The rules of the newest summary that contains any. */
export function latestWorkingRules(messages: readonly ChatMessage[]): WorkingRule[] {
  let latest: { rules: WorkingRule[]; time: number } = { rules: [], time: Number.NEGATIVE_INFINITY };
  for (const message of messages) {
    const summary = summaryOf(message);
    if (!summary || summary.time < latest.time) continue;
    const { rules, legacySeed } = parseWorkingRules(summary.text);
    if (rules.length > 0 && !legacySeed) latest = { rules, time: summary.time };
  }
  return latest.rules;
}

export const joinParts = (...parts: string[]): string => parts.filter(Boolean).join("\n\n");

export const replaceWorkingRules = (text: string, rules: readonly WorkingRule[]): string =>
  joinParts(readSections(text, WORKING_RULES, untilNextSection).rest, renderWorkingRules(rules));
