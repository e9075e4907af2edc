/*
 * Turns whatever the settings store holds into a complete set of preferences. normalizePreferences
 * reads an unknown value field by field: plain switches share one helper with a default, while
 * values with a range or a fixed set of choices go to their own normalizers. The result is a new
 * object with only the known fields, so the stored record stays as it was. The stored form differs
 * from the result in the code map settings, which lie flat in the store.
 */
import { normalizeAutoAnswerTimeout } from "./autoAnswerTimeout";
import { type CodeMapSettings, normalizeCodeMapSettings } from "./codeMapSettings";
import type { ModelSelection } from "./models";
import { isValidPermissionMode, PermissionMode } from "./permissionModes";
import { normalizeRailWidthsByPane } from "./railWidths";
import { isRecord } from "./records";
import {
  clampSubagentConcurrency,
  DEFAULT_SUBAGENT_MAX_TURNS,
  normalizeSubagentModelMode,
  type SubagentModelMode,
} from "./subagentSettings";
import { normalizeUiLanguage, type UiLanguage } from "./uiLanguage";
import { normalizeWorkspaceMode, type WorkspaceMode } from "./workspaceMode";

export type Theme = "dark" | "light";

/** The user's preferences. Those that were never stored have their defaults. */
export interface Preferences {
  theme: Theme;
  language: UiLanguage;
  enableWebSearch: boolean;
  enableTabVerticalLayout: boolean;
  workspaceMode: WorkspaceMode;
  /**
   * Widths by pane. A stored single width, `verticalTabRailWidth`, is passed along as the
   * fallback.
   */
  verticalTabRailWidthByPane: Record<string, number>;
  enableGraphAugmentation: boolean;
  enableTabNotificationSound: boolean;
  autoAnswerQuestionsInTakeTheWheel: boolean;
  autoAnswerQuestionsTimeoutSeconds: number;
  /**
   * A stored value that isn't a valid mode is read as EverythingYes.
   */
  lastChosenPermissionMode: PermissionMode;
  enableMcpResourceMentions: boolean;
  enableMcpPromptSlashCommands: boolean;
  autoCommitEnabled: boolean;
  autoPushEnabled: boolean;
  autoCollapseOnFinalOutput: boolean;
  /**
   * If it was never stored, it follows `autoCollapseOnFinalOutput`, so turning that one off turns
   * this off too.
   */
  collapseThinkingWhileStreaming: boolean;
  enableGitHubIssueCreation: boolean;
  enableDAGOrchestration: boolean;
  betaUpdatesEnabled: boolean;
  startOnBoot: boolean;
  minimizeToTray: boolean;
  sendCuedMessagesAfterTurn: boolean;
  subagentModelMode: SubagentModelMode;
  subagentMaxTurnsEnabled: boolean;
  /**
   * Any stored number above 0 is kept as it is, even 2.5; other values give the default.
   */
  subagentMaxTurns: number;
  subagentMaxConcurrent: number;
  codeMapSettings: CodeMapSettings;
}

/** The fields as the settings store holds them; any may be missing. */
export interface StoredPreferences extends Partial<Omit<Preferences, "codeMapSettings">> {
  /**
   * This field and the next two are gathered into `codeMapSettings` when the record is read.
   */
  codeMapNamingModel?: ModelSelection | null;
  codeMapDailyLimitUsd?: number;
  codeMapAutoBuild?: boolean;
  /** a chat that an agent closes is closed without asking */
  alwaysCloseChainedTabs?: boolean;
}

/** Completes a stored record. Any other value counts as an empty record. */
export function normalizePreferences(value: unknown): Preferences {
  // From here on every field is read as unknown, so a record from the store can hold values of any
  // type.
  const stored: Record<string, unknown> = isRecord(value) ? value : {};
  // Only null or a missing field takes the default. A stored `false` stays, which `||` would turn
  // back into true for switches that are on by default.
  const flag = (name: keyof Preferences, whenMissing: boolean) => (stored[name] ?? whenMissing) as boolean;
  // Read before the others because it's also the default of `collapseThinkingWhileStreaming`.
  const autoCollapseOnFinalOutput = flag("autoCollapseOnFinalOutput", true);
  // A new preference needs a line here, since stored fields that aren't named don't reach the
  // result. The mode is tested for validity and not for truth, because 0 is a mode: a stored 0
  // stays 0, while "3" gives 4. normalizeCodeMapSettings gets the whole record, as its fields have
  // no object of their own there.
  return {
    theme: stored.theme === "light" ? "light" : "dark",
    language: normalizeUiLanguage(stored.language),
    enableWebSearch: flag("enableWebSearch", true),
    enableTabVerticalLayout: flag("enableTabVerticalLayout", false),
    workspaceMode: normalizeWorkspaceMode(stored.workspaceMode),
    verticalTabRailWidthByPane: normalizeRailWidthsByPane(
      stored.verticalTabRailWidthByPane,
      stored.verticalTabRailWidth,
    ),
    enableGraphAugmentation: flag("enableGraphAugmentation", false),
    enableTabNotificationSound: flag("enableTabNotificationSound", true),
    autoAnswerQuestionsInTakeTheWheel: flag("autoAnswerQuestionsInTakeTheWheel", true),
    autoAnswerQuestionsTimeoutSeconds: normalizeAutoAnswerTimeout(stored.autoAnswerQuestionsTimeoutSeconds),
    lastChosenPermissionMode: isValidPermissionMode(stored.lastChosenPermissionMode)
      ? stored.lastChosenPermissionMode
      : PermissionMode.EverythingYes,
    enableMcpResourceMentions: flag("enableMcpResourceMentions", false),
    enableMcpPromptSlashCommands: flag("enableMcpPromptSlashCommands", false),
    autoCommitEnabled: flag("autoCommitEnabled", false),
    autoPushEnabled: flag("autoPushEnabled", false),
    autoCollapseOnFinalOutput,
    collapseThinkingWhileStreaming: flag("collapseThinkingWhileStreaming", autoCollapseOnFinalOutput),
    enableGitHubIssueCreation: flag("enableGitHubIssueCreation", true),
    enableDAGOrchestration: flag("enableDAGOrchestration", false),
    betaUpdatesEnabled: flag("betaUpdatesEnabled", false),
    startOnBoot: flag("startOnBoot", false),
    minimizeToTray: flag("minimizeToTray", true),
    sendCuedMessagesAfterTurn: flag("sendCuedMessagesAfterTurn", false),
    subagentModelMode: normalizeSubagentModelMode(stored.subagentModelMode),
    subagentMaxTurnsEnabled: flag("subagentMaxTurnsEnabled", false),
    subagentMaxTurns:
      typeof stored.subagentMaxTurns === "number" && stored.subagentMaxTurns > 0
        ? stored.subagentMaxTurns
        : DEFAULT_SUBAGENT_MAX_TURNS,
    subagentMaxConcurrent: clampSubagentConcurrency(stored.subagentMaxConcurrent),
    codeMapSettings: normalizeCodeMapSettings(stored),
  };
}
