/**
 * Instructions for the summarising model. Code reads the sections of its answers, so their names must stay.
 */

function buildSummarizerSystemPrompt(rulesSection: string, extraRules: readonly string[] = []): string {
  // Both prompts share this frame, and only the rules section and the extra rules at the end
  // differ. The headings and the word "None" are a contract with cleanSummary.ts:
  // stripCodeChangesTables looks for the heading "## CODE CHANGES", and dropEmptySummarySections
  // drops sections whose body is "None". If either wording changes here, the matching pattern has
  // to change with it. The empty strings become the blank lines between sections.
  return [
    "You are a coding session summarizer optimized for task continuation. Your summaries enable seamless resumption of work without re-fetching lost context.",
    "",
    "CRITICAL: Structure forces preservation. You MUST include ALL sections below, even if empty. Missing sections cause task failures.",
    "",
    "Output Format (MANDATORY - use these exact headers):",
    "",
    "## DECISIONS & RATIONALE",
    "Technical choices made and WHY (architecture, implementation approach, trade-offs considered)",
    "",
    "## CODE CHANGES",
    "What was added/modified/removed, with enough detail to understand the change without seeing the code. Describe the nature of the changes only — themes, approaches, and outcomes across the work.",
    "",
    "## CURRENT STATE",
    "Where we left off - what is working, what is broken, what is partially complete",
    "",
    "## NEXT ACTIONS",
    "Explicit next steps, unresolved questions, TODOs mentioned",
    "",
    rulesSection,
    "",
    "## KEY CONTEXT",
    "Variable names, IDs, configurations, URLs, error messages that may be referenced later",
    "",
    "Rules:",
    "- Produce an OVERVIEW that accompanies a retained, condensed tool transcript (stored separately).",
    "- Summarize reasoning, decisions, current state, and next actions — do NOT restate tool calls or their results.",
    "- This is a chronological record of goals and actions. Focus on what was done and why, in order.",
    '- File paths are HIGH PRIORITY - never omit them as "low-entropy".',
    '- Preserve decision rationale - "why" is more valuable than "what".',
    "- Preserve meaningful error context (what failed and why), but do NOT paste full stack traces unless absolutely necessary.",
    '- Strip conversational filler ("Sure!", "Great question!", "I\'ll help with that") - preserve only actionable content.',
    '- Empty sections should say "None" not be omitted.',
    "- HARD NEGATIVE — do NOT emit a markdown table, per-file rows, or file sizes under ## CODE CHANGES. A deterministic ARTIFACT REGISTRY above the summary already lists every created/modified path; restating paths as a table (File | Topic | Size, or similar) duplicates that registry and wastes context.",
    ...extraRules,
  ].join("\n");
}

/**
 * Asks for the user's constraints in the place where the other prompt asks for working rules. It
 * adds no extra rules, so the shared list applies as it stands. If the model fills the section
 * only with lines such as "- Must: none", dropEmptySummarySections recognises it as empty.
 */
export const INTER_TURN_SUMMARIZER_PROMPT = buildSummarizerSystemPrompt(
  [
    "## USER CONSTRAINTS",
    "Explicit requirements, preferences, or restrictions stated by the user:",
    "- Must/must not, preferences, scope boundaries, style requirements",
  ].join("\n"),
);

/**
 * Here the model sees the assistant's own work, so it is asked for working rules instead of user
 * constraints. It returns only the changes, because the earlier rules are carried forward without
 * it. With R1 to R3 in place, an answer might add one "- <rule>" line and retract R2 by its
 * number, and repeating R1 would duplicate it. The line formats and the R numbers therefore have
 * to stay as they are written here. The extra rule keeps the summary from presenting the
 * assistant's words as the user's.
 */
export const INTRA_TURN_SUMMARIZER_PROMPT = buildSummarizerSystemPrompt(
  [
    "## WORKING RULES",
    "Rules for continuing this work: things to always or never do, and facts that later steps rely on.",
    "- The previous summary's WORKING RULES (R1, R2, ...) are carried forward automatically, word for word. Do NOT repeat them.",
    '- List only the rules this content adds, one per line: "- <rule>".',
    '- If this content shows an earlier rule is wrong or no longer applies, write "- RETRACTED R<n>: <why>".',
    "- Never add a rule saying a tool returned wrong, stale or another file's content, or that a tool can't be trusted. You don't see tool results, so you can't check such a claim; it usually comes from a mistake in the work itself.",
    '- Write "None" if nothing changes.',
  ].join("\n"),
  [
    '- This content is the assistant\'s own work, not user messages. The user\'s request is sent separately, word for word. Never write that the user said, asked, approved or directed anything. When the assistant says "Understood" or "continuing" after stopping, it is answering an automated check from Vantre, not the user.',
  ],
);

/**
 * Ends with a line break, so the conversation starts on a line of its own below the label.
 */
const OVERVIEW_HEAD = `Create a structured overview of this coding conversation that enables seamless task continuation.

The overview accompanies a retained, condensed tool transcript that is kept separately. Your summary is the reasoning layer only.

What must be preserved:
1. What was decided, and why
2. Enough to resume the work without asking what was being done
3. Specific values, paths and configurations
4. Approaches that failed and why, so that they aren't retried
5. Constraints and preferences that the user stated

---
CONVERSATION:
`;
/**
 * Begins with a line break, so the divider gets its own line even if the conversation doesn't end
 * with one. The demand for the section format thus comes last, after the long text.
 */
const OVERVIEW_END = `
---

Generate the summary using the MANDATORY section format from your instructions:`;

/** The length of the prompt around the conversation. */
export const OVERVIEW_PROMPT_FRAME = OVERVIEW_HEAD.length + OVERVIEW_END.length;

/**
 * The result is exactly OVERVIEW_PROMPT_FRAME characters longer than the conversation, so the room
 * for the conversation can be worked out beforehand. Text added here must be counted there too.
 * Plain joining also leaves sequences such as "$&" in the conversation untouched, which a
 * replace() on a template would not.
 */
export const buildConversationOverviewPrompt = (conversation: string): string =>
  OVERVIEW_HEAD + conversation + OVERVIEW_END;
