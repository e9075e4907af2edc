import type { TextKey } from "../../i18n";

/** The parts of the next request, in the order in which they are shown. */
const MAIN_PROMPT_PARTS = [
  "appDesc",
  "directoryTree",
  "dbTables",
  "fileContents",
  "prompt",
  "memoryReminder",
  "images",
  "template",
  "chatHistory",
] as const;
type MainPromptPart = (typeof MAIN_PROMPT_PARTS)[number];
export type MainPromptTokens = Record<MainPromptPart, number>;

export const TOKEN_BREAKDOWN_LABELS: Readonly<Record<string, TextKey>> = {
  appDesc: "chat:tokenTracker.breakdown.appDesc",
  directoryTree: "chat:tokenTracker.breakdown.directoryTree",
  dbTables: "chat:tokenTracker.breakdown.dbTables",
  fileContents: "chat:tokenTracker.breakdown.fileContents",
  prompt: "chat:tokenTracker.breakdown.prompt",
  memoryReminder: "chat:tokenTracker.breakdown.memoryReminder",
  images: "chat:tokenTracker.breakdown.images",
  template: "chat:tokenTracker.breakdown.template",
  chatHistory: "chat:tokenTracker.breakdown.chatHistory",
  history: "chat:tokenTracker.breakdown.chatHistory",
  selectedPaths: "chat:tokenTracker.breakdown.selectedPaths",
  summaries: "chat:tokenTracker.breakdown.summaries",
};

/** Parts that are left out of the sum, since they are in the system prompt, which is counted as a whole. */
const TOKEN_SUM_EXCLUDED_KEYS: readonly string[] = ["appDesc", "directoryTree"];

export const isPositiveTokenCount = (value: unknown): value is number =>
  Number.isFinite(value) && Number(value) > 0;

export const sumTokenBreakdown = (
  breakdown: Readonly<Record<string, number>>,
  { includeChatHistory = true }: { includeChatHistory?: boolean } = {},
): number =>
  Object.entries(breakdown)
    .filter(([part]) => !TOKEN_SUM_EXCLUDED_KEYS.includes(part))
    .filter(([part, count]) => Number.isFinite(count) && (includeChatHistory || part !== "chatHistory"))
    .reduce((sum, [, count]) => sum + count, 0);
