/*
 * Checks how stored settings of any shape become complete, usable ones. Most cases go through
 * normalizePreferences, so they also cover the helpers that it calls for timeouts, rail widths,
 * subagents and the code map. The rail width, companion and voice helpers are also called
 * directly.
 */
import { expect, test } from "vitest";
import { normalizeCompanionConfig } from "./companionConfig";
import { normalizePreferences, type Preferences } from "./preferences";
import { clampRailWidth } from "./railWidths";
import { normalizeVoiceConfig } from "./voiceConfig";

test("a record that is missing or no record gives every default", () => {
  // An array is an object too, but it isn't a record, so its contents are ignored like a missing
  // value.
  const defaults = normalizePreferences(undefined);
  expect(normalizePreferences([{ theme: "light" }])).toEqual(defaults);
  // The whole object is compared, and `satisfies` makes the type check fail here when a new
  // preference has no expected default.
  expect(defaults).toEqual({
    theme: "dark",
    language: "en",
    enableWebSearch: true,
    enableTabVerticalLayout: false,
    workspaceMode: "code",
    verticalTabRailWidthByPane: {},
    enableGraphAugmentation: false,
    enableTabNotificationSound: true,
    autoAnswerQuestionsInTakeTheWheel: true,
    autoAnswerQuestionsTimeoutSeconds: 120,
    lastChosenPermissionMode: 4,
    enableMcpResourceMentions: false,
    enableMcpPromptSlashCommands: false,
    autoCommitEnabled: false,
    autoPushEnabled: false,
    autoCollapseOnFinalOutput: true,
    collapseThinkingWhileStreaming: true,
    enableGitHubIssueCreation: true,
    enableDAGOrchestration: false,
    betaUpdatesEnabled: false,
    startOnBoot: false,
    minimizeToTray: true,
    sendCuedMessagesAfterTurn: false,
    subagentModelMode: "helper",
    subagentMaxTurnsEnabled: false,
    subagentMaxTurns: 100,
    subagentMaxConcurrent: 5,
    codeMapSettings: { namingModel: null, dailyLimitUsd: 0.25, autoBuild: true },
  } satisfies Preferences);
});

// Each case lists only the fields it's about. Unknown names fall back even if only their case
// differs. A timeout may be numeric text and ends up between 10 and 3600, but a mode or a
// concurrency given as text is refused. The single old rail width is used for `root` when no pane
// has a valid width.
test.each<[stored: Record<string, unknown>, read: Partial<Preferences>]>([
  [
    { theme: "Light", language: "EN", workspaceMode: "Studio" },
    { theme: "dark", language: "en", workspaceMode: "code" },
  ],
  [
    { autoCollapseOnFinalOutput: false },
    { autoCollapseOnFinalOutput: false, collapseThinkingWhileStreaming: false },
  ],
  [{ autoAnswerQuestionsTimeoutSeconds: "45" }, { autoAnswerQuestionsTimeoutSeconds: 45 }],
  [{ autoAnswerQuestionsTimeoutSeconds: "" }, { autoAnswerQuestionsTimeoutSeconds: 10 }],
  [{ autoAnswerQuestionsTimeoutSeconds: 99999 }, { autoAnswerQuestionsTimeoutSeconds: 3600 }],
  [{ autoAnswerQuestionsTimeoutSeconds: "abc" }, { autoAnswerQuestionsTimeoutSeconds: 120 }],
  [{ lastChosenPermissionMode: 0 }, { lastChosenPermissionMode: 0 }],
  [{ lastChosenPermissionMode: "3" }, { lastChosenPermissionMode: 4 }],
  [
    { subagentMaxConcurrent: 20, subagentMaxTurns: 0 },
    { subagentMaxConcurrent: 16, subagentMaxTurns: 100 },
  ],
  [
    { subagentMaxConcurrent: 3.9, subagentMaxTurns: 2.5 },
    { subagentMaxConcurrent: 3, subagentMaxTurns: 2.5 },
  ],
  [{ subagentMaxConcurrent: "4" }, { subagentMaxConcurrent: 5 }],
  [{ verticalTabRailWidthByPane: { a: 1000, b: "200" } }, { verticalTabRailWidthByPane: { a: 480 } }],
  [
    { verticalTabRailWidthByPane: { a: "9" }, verticalTabRailWidth: 260 },
    { verticalTabRailWidthByPane: { root: 260 } },
  ],
])("%j reads as %j", (stored, read) => {
  // Compares only the listed fields, but the nested width records show which panes remain.
  expect(normalizePreferences(stored)).toMatchObject(read);
});

// Limits are rounded to cents and end at 100. A small positive limit becomes one cent and not 0,
// so 0.004 gives 0.01, while 0 itself stays 0.
test.each([
  [0.004, 0.01],
  [0, 0],
  [-1, 0],
  [1.237, 1.24],
  [250, 100],
  ["x", 0.25],
])("a daily limit of %j is %j dollars", (stored, limit) => {
  expect(normalizePreferences({ codeMapDailyLimitUsd: stored }).codeMapSettings.dailyLimitUsd).toBe(limit);
});

// The pane's maximum narrows the rail, but never below 140: a pane that allows 90 still gets 140.
// Without a width the rail is 200 wide.
test.each([
  [139.6, undefined, 140],
  [350, 300, 300],
  [350, 90, 140],
  [undefined, undefined, 200],
])("a rail of %j in a pane that allows %j is %j wide", (width, paneMaximum, clamped) => {
  expect(clampRailWidth(width, paneMaximum)).toBe(clamped);
});

test("a companion setting of the wrong form keeps its default", () => {
  // One wrong entry empties the whole list of actions, so "open" isn't kept either. The valid
  // `enabled` survives beside the wrong fields.
  const config = normalizeCompanionConfig({
    enabled: true,
    responseMode: "loud",
    defaultVoice: "",
    alwaysAllowedActions: ["open", 3],
  });
  expect(config).toMatchObject({
    enabled: true,
    responseMode: "either",
    defaultVoice: "jess",
    alwaysAllowedActions: [],
  });
});

test("the dictation shortcut falls back to the platform's", () => {
  // The second argument picks the platform's default: false gives the one with Win, true the one
  // with Cmd.
  expect(normalizeVoiceConfig({ globalDictation: { enabled: true, shortcut: "" } }, false)).toEqual({
    globalDictation: { enabled: true, shortcut: "Ctrl+Win" },
  });
  // "Fn" isn't empty, yet it's replaced too.
  expect(normalizeVoiceConfig({ globalDictation: { shortcut: "Fn" } }, true).globalDictation.shortcut).toBe(
    "Ctrl+Cmd",
  );
});
