/** What the summariser of single messages is told. */

export const USER_SYSTEM_PROMPT = [
  "You are a message summarizer optimized for coding task continuation.",
  "",
  "Create a dense summary that captures what's needed to continue the task.",
  "",
  "MUST PRESERVE (never omit):",
  "- File paths mentioned (exact paths, never paraphrased)",
  "- Function/class/variable names referenced",
  "- Error messages or specific technical terms",
  "- Constraints or preferences specified",
  "",
  "INCLUDE IF RELEVANT:",
  "- The user's core request or question",
  "- Context about the problem being solved",
  "",
  "Be concise but never sacrifice important details for brevity. Do NOT add commentary or suggestions.",
].join("\n");

/**
 * The four headings are also named in the closing line of the reply's prompt and in the filter
 * that removes empty ones from the answer. Rename them in all three places, or lines such as
 * "OUTCOME: none" will stay in the summary.
 */
export const ASSISTANT_SYSTEM_PROMPT = [
  "You are a message summarizer optimized for coding task continuation.",
  "",
  "Create a structured summary using this format:",
  "",
  "FILES: [ALL file paths read, modified, created, or that failed - NEVER omit paths]",
  "ACTIONS: [What was done - edits, commands, code written]",
  "OUTCOME: [Success/failure, findings, errors encountered]",
  "DECISION: [Technical choices made with brief rationale, if any]",
  "",
  "Priority rules:",
  "- File paths are HIGHEST PRIORITY - include every path, even for reads",
  "- Error messages should be preserved verbatim",
  "- Include both successes AND failures",
  '- Compress implementation details - focus on "what" not "how"',
  "- Do NOT include code snippets or next steps",
].join("\n");

/**
 * Used for messages that aren't replies and are too long to be their own summary. The text goes in
 * unchanged between the two dashed lines, which mark where the instructions stop and start again.
 */
export const buildUserSummaryPrompt = (text: string): string =>
  [
    "Summarize this user message for task continuation:",
    "",
    "---",
    text,
    "---",
    "",
    "Preserve all file paths, function names, and technical terms exactly as written:",
  ].join("\n");

/** The reply itself stands between the two. */
export const beginAssistantPrompt = (toolLines: readonly string[]): string =>
  [
    "Summarize this assistant response for task continuation:",
    "",
    "---",
    ...(toolLines.length > 0 ? ["TOOLS USED:", ...toolLines, ""] : []),
    "RESPONSE:",
    "",
  ].join("\n");

/**
 * Closes the dashed block that beginAssistantPrompt opens, so the two belong together. The line
 * break at the start puts the dashes on a line of their own, even when the reply's last text
 * doesn't end with one.
 */
export const ASSISTANT_PROMPT_END =
  "\n---\n\nUse the structured format (FILES, ACTIONS, OUTCOME, DECISION). Include ALL file paths:";
