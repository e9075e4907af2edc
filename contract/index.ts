import type { AccountRequests } from "./account";
import type { AgentEvents, AgentMessages, AgentRequests, NotificationRequests, TaskRequests } from "./agent";
import type { ApplicationEvents, ApplicationMessages, ApplicationRequests, HostOffers } from "./application";
import type { AppEvents, AppRequests } from "./apps";
import type { AssistanceEvents, AssistanceRequests } from "./assistance";
import type { BenchmarkEvents, BenchmarkMessages, BenchmarkRequests } from "./benchmarks";
import type { BrowserEvents, BrowserMessages, BrowserRequests } from "./browser";
import type { ChatEvents, ChatRequests, HistoryTransferRequests } from "./chats";
import type { CodeMapEvents, CodeMapRequests } from "./codeMap";
import type { DatabaseRequests } from "./databases";
import type { DictationEvents, DictationMessages, DictationRequests } from "./dictation";
import type { FileChangeEvents, FileChangeRequests } from "./fileChanges";
import type { FileEvents, FileMessages, FileRequests } from "./files";
import type { HookRequests } from "./hooks";
import type { LocalEngineEvents, LocalEngineMessages, LocalEngineRequests } from "./localEngine";
import type { McpEvents, McpRequests } from "./mcp";
import type { ModelProvider, ModelRequests } from "./models";
import type { PermissionEvents, PermissionMessages, PermissionRequests } from "./permissions";
import type { RoutineEvents, RoutineMessages, RoutineRequests } from "./routines";
import type { SettingsEvents, SettingsMessages, SettingsRequests, SettingsSnapshot } from "./settings";
import type { SkillEvents, SkillRequests } from "./skills";
import type { SourceControlEvents, SourceControlRequests } from "./sourceControl";
import type { SpeechEvents, SpeechRequests } from "./speech";
import type { StudioRequests } from "./studio";
import type { TaskGraphEvents, TaskGraphRequests } from "./taskGraph";
import type { TerminalEvents, TerminalMessages, TerminalRequests } from "./terminals";
import type { TurnEvents, TurnMessages, TurnRequests } from "./turns";
import type { VoiceEvents, VoiceRequests } from "./voice";
import type { WebViewEvents, WebViewMessages, WebViewRequests } from "./webViews";

/**
 * Every channel between a window and the host. Each is written as a function: its arguments are sent, and its result is
 * the reply.
 */

/**
 * Requests from a window to the host. About eighty have no caller in the window's views, but still belong to the
 * interface.
 */
export interface Requests
  extends AccountRequests,
    AgentRequests,
    ApplicationRequests,
    AssistanceRequests,
    BenchmarkRequests,
    BrowserRequests,
    ChatRequests,
    CodeMapRequests,
    DatabaseRequests,
    DictationRequests,
    FileChangeRequests,
    FileRequests,
    HistoryTransferRequests,
    HookRequests,
    LocalEngineRequests,
    McpRequests,
    ModelRequests,
    NotificationRequests,
    PermissionRequests,
    RoutineRequests,
    SettingsRequests,
    SkillRequests,
    SourceControlRequests,
    SpeechRequests,
    StudioRequests,
    AppRequests,
    TaskGraphRequests,
    TaskRequests,
    TerminalRequests,
    TurnRequests,
    VoiceRequests,
    WebViewRequests {}

/** Sent by a window, without a reply. */
export interface Messages
  extends AgentMessages,
    ApplicationMessages,
    BenchmarkMessages,
    BrowserMessages,
    DictationMessages,
    FileMessages,
    LocalEngineMessages,
    PermissionMessages,
    RoutineMessages,
    SettingsMessages,
    TerminalMessages,
    TurnMessages,
    WebViewMessages {}

/** Sent by the host to windows. */
export interface Events
  extends AgentEvents,
    ApplicationEvents,
    AssistanceEvents,
    BenchmarkEvents,
    BrowserEvents,
    ChatEvents,
    CodeMapEvents,
    DictationEvents,
    FileChangeEvents,
    FileEvents,
    LocalEngineEvents,
    McpEvents,
    PermissionEvents,
    RoutineEvents,
    SettingsEvents,
    SkillEvents,
    SourceControlEvents,
    SpeechEvents,
    AppEvents,
    TaskGraphEvents,
    TerminalEvents,
    TurnEvents,
    VoiceEvents,
    WebViewEvents {}

/** Values that a window reads once while it loads. The host puts them into the served page. */
export interface StartReads {
  "store:getInitialState-sync": SettingsSnapshot;
  "providers:get-sync": ModelProvider[] | null;
  "skill:get-user-dir-sync": string;
  "commands:get-dir-sync": string;
  "selfdocs:get-index-sync": { dirPath: string; indexContent: string };
  "onboarding:should-skip-sync": boolean;
  "data-profile:get-sync": "default" | "guest";
  "offers:get-sync": HostOffers;
}

export type RequestChannel = keyof Requests;
export type MessageChannel = keyof Messages;
export type EventChannel = keyof Events;
export type Answer<C extends RequestChannel> = ReturnType<Requests[C]>;

export type * from "./account";
export * from "./addressInput";
export * from "./agent";
export type * from "./application";
export type * from "./approvedPlans";
export * from "./apps";
export type * from "./assistance";
export * from "./autoAnswerNotes";
export * from "./autoAnswerTimeout";
export * from "./benchmarkRuns";
export type * from "./benchmarks";
export * from "./browser";
export type * from "./chatMessages";
export * from "./chatModels";
export * from "./chats";
export * from "./codeMap";
export * from "./codeMapSettings";
export * from "./commandLine";
export * from "./companionConfig";
export type * from "./databases";
export * from "./dictation";
export * from "./endpoints";
export * from "./escapeMarkup";
export * from "./fileChanges";
export type * from "./fileDiffs";
export * from "./files";
export * from "./fullWindow";
export * from "./hooks";
export * from "./hostTexts";
export * from "./localEngine";
export * from "./logLevels";
export * from "./logMessage";
export * from "./mcp";
export * from "./mcpSecrets";
export type { DecidedFile, DecidedFiles, FileDiffChanges } from "./mergeFileDiffs";
export * from "./models";
export * from "./news";
export * from "./outputTail";
export * from "./permissionModes";
export type * from "./permissions";
export * from "./planLinks";
export * from "./preferences";
export * from "./profile";
export * from "./projectFolderName";
export * from "./providerList";
export type * from "./providerMessages";
export * from "./railWidths";
export * from "./records";
export * from "./routineFailures";
export * from "./routineRecords";
export type * from "./routines";
export * from "./settings";
export * from "./sideWorkModels";
export * from "./skills";
export type * from "./sourceControl";
export * from "./speech";
export * from "./stripThinkTags";
export * from "./studio";
export * from "./subagentSettings";
export * from "./summaryFrame";
export type * from "./sweBench";
export type * from "./tabLayout";
export * from "./taskGraph";
export type * from "./terminals";
export * from "./tokenBudget";
export * from "./toolResults";
export * from "./truncateMiddle";
export type * from "./turns";
export * from "./uiLanguage";
export type * from "./voice";
export * from "./voiceConfig";
export type * from "./webViews";
export * from "./workspaceMode";
