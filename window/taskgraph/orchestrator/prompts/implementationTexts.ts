/*
 * Writes the messages for the agent that implements a task against its tests. The first prompt can
 * carry extracts of earlier attempts' chats, because a new conversation doesn't contain them. The
 * retry message relies on the conversation above it instead, and adds only the latest results and,
 * after a change of model, a note about that. Long transcripts and outputs are cut to limit the
 * size of a prompt.
 */
import type { ChatMessage, DagTestResult } from "../../../../contract";
import { getUserMessageText, isAssistantMessage } from "../../../chat";
import type { DagTaskEntry } from "../entry";
import { bullets, cut, interrupted, lines, outputSection, paragraphs } from "./paragraphs";

/**
 * The caller supplies messagesOf, which is called with the tabId of each earlier attempt that has
 * a test result.
 */
export function buildImplementationPrompt(
  { taskId, description, testDir, testScript, relevantFiles = [], implementationAttempts }: DagTaskEntry,
  title: string,
  messagesOf: (chatId: string) => readonly ChatMessage[],
): string {
  // Attempts without a test result are left out, as they have no outcome to learn from. flatMap
  // unpacks each pair into two plain strings, which matters because paragraphs flattens just one
  // level and the pairs would otherwise be nested too deep.
  const earlier = implementationAttempts.flatMap(({ attempt, modelTier, tabId, testResult }) =>
    testResult
      ? [
          lines(
            `### Attempt ${attempt} (${modelTier})`,
            "<conversation>",
            summarize(messagesOf(tabId)),
            "</conversation>",
          ),
          lines(
            `Test results: ${testResult.passed}/${testResult.total} passing`,
            testResult.rawOutput && ["Output:", cut(testResult.rawOutput)],
          ),
        ]
      : [],
  );
  return paragraphs(
    lines(`## Task: ${title}`, `## Task ID: ${taskId}`, description || "No description available"),
    (testDir || testScript) &&
      lines(
        "## Test Location",
        testDir && `- Test directory: ${testDir}`,
        testScript && `- Test script: ${testScript}`,
      ),
    relevantFiles.length && lines("## Relevant Source Files", bullets(relevantFiles)),
    earlier.length && [
      "## Previous Attempts",
      "This task was attempted before. Learn from these failures and do not repeat the same approach.",
      ...earlier,
      "Do not repeat approaches that already failed. Try a different strategy.",
    ],
    "## Instructions",
    "Read the test files and source files listed above, then implement the code that makes all tests pass.",
  );
}

/**
 * Shortens a chat to its spoken text, at most 1000 characters a message before the truncation
 * mark. The empty joint keeps that mark on the same line as the text. Messages that are neither
 * the user's nor an assistant's are dropped.
 */
function summarize(messages: readonly ChatMessage[]): string {
  const said = messages.flatMap((message) => {
    if (message.isUser) return `[User]: ${cut(getUserMessageText(message) || "(no text)", 1000, "")}`;
    if (!isAssistantMessage(message)) return [];
    // Takes only the raw_text items, so tool activity doesn't fill the summary. A reply without
    // such text still leaves a bare "[Assistant]: " entry, which shows that there was a turn.
    const texts = message.messageData.responseContent.flatMap((item) =>
      item.type === "raw_text" ? item.content : [],
    );
    return `[Assistant]: ${cut(texts.join("\n"), 1000, "")}`;
  });
  // No usable messages give an empty string, and the fallback then keeps the conversation tags
  // from standing empty.
  return paragraphs(said) || "(no messages captured)";
}

export const buildImplementationResumePrompt = (testScript: string | undefined): string =>
  interrupted(
    "implementation",
    `Re-check the current state of the source and test files and finish the implementation. Before you stop, run ${testScript ? `the test script (\`${testScript}\`)` : "the tests"} to confirm that all tests pass.`,
  );

export const NO_TOOL_CALL_REPROMPT =
  "Your previous turn finished without making any file edits or tool calls, so no implementation was actually written. Re-read the task and the test file, then make the necessary code changes using the Edit/Write tools. Do not just describe the change — apply it.";

/**
 * Escalation is passed only when the model has changed; without it the message opens with the
 * results. The error in the per-test callback belongs to a single test and shadows the outer one,
 * which concerns the whole run and gets its own paragraph.
 */
export function buildRetryMessage(
  { passed, total, perTestResults = [], rawOutput, error }: DagTestResult,
  escalation?: { previousModel: string; newModel: string },
): string {
  return paragraphs(
    escalation && [
      "## Model Escalation",
      lines(
        `The model has been upgraded from **${escalation.previousModel}** to **${escalation.newModel}**.`,
        "The conversation above was produced by the previous model. You have the full context of what was tried; use it to find a better approach.",
      ),
    ],
    `## Test Results: ${passed}/${total} passing`,
    error,
    perTestResults.length &&
      lines(
        "### Per-Test Results",
        perTestResults.map(({ name, status, error }) =>
          status === "FAIL" ? `- **FAIL**: \`${name}\`${error ? ` — ${error}` : ""}` : `- PASS: \`${name}\``,
        ),
      ),
    outputSection("### Test Output", rawOutput),
    "The tests are still failing. Analyze the output above and the implementation of your previous attempt(s).",
    lines(
      "**Your approach:**",
      "1. Re-read what the failing tests expect.",
      "2. Compare your previous implementation with that, and find the root cause of each failure.",
      "3. Fix the implementation code so that all tests pass.",
    ),
    "**Important:** Do NOT modify the test files — only fix the implementation code.",
  );
}
