/*
 * Offers the global store to views as small hooks. The helper field takes the name of a state
 * field or action and returns a hook that selects just that entry; the two hooks with a selector
 * of their own derive a value instead. Objects and lists are compared by identity, so a new copy
 * with equal content still renders the view.
 */
import { DEFAULT_RAIL_WIDTH } from "../../../contract";
import type { GlobalStore } from "./state";
import { useGlobalStore } from "./store";

/** Hooks for single fields and actions, so that a view only renders again when the fields it reads have changed. */

const field =
  <Name extends keyof GlobalStore>(name: Name) =>
  (): GlobalStore[Name] =>
    useGlobalStore((state) => state[name]);

/**
 * Selects the result of the comparison, so a switch between two other modes doesn't render the
 * view.
 */
export const useIsStudioMode = (): boolean =>
  useGlobalStore(({ workspaceMode }) => workspaceMode === "studio");
/**
 * A pane that was never resized, or whose width was dropped, gets the default. The pane id is
 * needed in the selector, so field can't build this hook.
 */
export const useVerticalTabRailWidth = (paneId: string): number =>
  useGlobalStore(
    ({ verticalTabRailWidthByPane }) => verticalTabRailWidthByPane[paneId] ?? DEFAULT_RAIL_WIDTH,
  );

/**
 * field runs once per name when the module loads. A name that isn't in the store's type doesn't
 * compile.
 */
export const useApiKeyValidationStatus = field("apiKeyValidationStatus");
export const useAutoAnswerQuestionsInTakeTheWheel = field("autoAnswerQuestionsInTakeTheWheel");
export const useAutoAnswerQuestionsTimeoutSeconds = field("autoAnswerQuestionsTimeoutSeconds");
export const useAutoCollapseOnFinalOutput = field("autoCollapseOnFinalOutput");
export const useAutoCommitEnabled = field("autoCommitEnabled");
export const useAutoPushEnabled = field("autoPushEnabled");
export const useBetaUpdatesEnabled = field("betaUpdatesEnabled");
/**
 * The returned action rejects if the key can't be deleted, so the caller has to handle that.
 */
export const useClearBraveSearchApiKey = field("clearBraveSearchApiKey");
/**
 * Each patch creates a new object, so readers render even if the values are equal.
 */
export const useCodeMapSettings = field("codeMapSettings");
/**
 * Rises by one after a save has ended; a view can watch it to notice that.
 */
export const useCodeMapSettingsSaved = field("codeMapSettingsSaved");
export const useCollapseThinkingWhileStreaming = field("collapseThinkingWhileStreaming");
export const useCompanionConfig = field("companionConfig");
export const useEnableDAGOrchestration = field("enableDAGOrchestration");
export const useEnableGitHubIssueCreation = field("enableGitHubIssueCreation");
export const useEnableGraphAugmentation = field("enableGraphAugmentation");
export const useEnableMcpPromptSlashCommands = field("enableMcpPromptSlashCommands");
export const useEnableMcpResourceMentions = field("enableMcpResourceMentions");
export const useEnableTabNotificationSound = field("enableTabNotificationSound");
export const useEnableTabVerticalLayout = field("enableTabVerticalLayout");
export const useEnableWebSearch = field("enableWebSearch");
export const useGlobalDictationEnabled = field("globalDictationEnabled");
export const useGlobalDictationShortcut = field("globalDictationShortcut");
export const useHasBraveSearchApiKey = field("hasBraveSearchApiKey");
/**
 * One map for all providers: a change to one of them reaches every reader.
 */
export const useLocalServerConnectionState = field("localServerConnectionState");
export const useMinimizeToTray = field("minimizeToTray");
export const useOrchestrationModels = field("orchestrationModels");
export const usePendingFileAssociationPath = field("pendingFileAssociationPath");
/**
 * The whole list, replaced even when a single model is edited.
 */
export const useProviders = field("providers");
export const useSelectedMergeModelPreset = field("selectedMergeModelPreset");
export const useSendCuedMessagesAfterTurn = field("sendCuedMessagesAfterTurn");
export const useSetApiKeyValidationStatus = field("setApiKeyValidationStatus");
export const useSetAutoAnswerQuestionsInTakeTheWheel = field("setAutoAnswerQuestionsInTakeTheWheel");
export const useSetAutoAnswerQuestionsTimeoutSeconds = field("setAutoAnswerQuestionsTimeoutSeconds");
export const useSetAutoCommitEnabled = field("setAutoCommitEnabled");
export const useSetAutoPushEnabled = field("setAutoPushEnabled");
export const useSetBetaUpdatesEnabled = field("setBetaUpdatesEnabled");
export const useSetBraveSearchApiKey = field("setBraveSearchApiKey");
export const useSetCodeMapSettings = field("setCodeMapSettings");
export const useSetCompanionConfig = field("setCompanionConfig");
export const useSetEnableDAGOrchestration = field("setEnableDAGOrchestration");
export const useSetEnableGitHubIssueCreation = field("setEnableGitHubIssueCreation");
export const useSetEnableGraphAugmentation = field("setEnableGraphAugmentation");
export const useSetEnableMcpPromptSlashCommands = field("setEnableMcpPromptSlashCommands");
export const useSetEnableMcpResourceMentions = field("setEnableMcpResourceMentions");
export const useSetEnableTabNotificationSound = field("setEnableTabNotificationSound");
export const useSetEnableTabVerticalLayout = field("setEnableTabVerticalLayout");
export const useSetEnableWebSearch = field("setEnableWebSearch");
export const useSetGlobalDictationEnabled = field("setGlobalDictationEnabled");
export const useSetGlobalDictationShortcut = field("setGlobalDictationShortcut");
export const useSetMinimizeToTray = field("setMinimizeToTray");
export const useSetProviders = field("setProviders");
/**
 * The action strips the API key, so the preset read back can differ from the one passed in.
 */
export const useSetSelectedMergeModelPreset = field("setSelectedMergeModelPreset");
export const useSetSendCuedMessagesAfterTurn = field("setSendCuedMessagesAfterTurn");
export const useSetStartOnBoot = field("setStartOnBoot");
export const useSetSubagentMaxConcurrent = field("setSubagentMaxConcurrent");
/**
 * Takes unchecked input; a view should read the turns back, since invalid ones become the default.
 */
export const useSetSubagentMaxTurns = field("setSubagentMaxTurns");
export const useSetSubagentMaxTurnsEnabled = field("setSubagentMaxTurnsEnabled");
export const useSetSubagentModelMode = field("setSubagentModelMode");
export const useSetSubagentModelPreset = field("setSubagentModelPreset");
export const useSetTheme = field("setTheme");
export const useSetThinkingCollapseFlags = field("setThinkingCollapseFlags");
export const useSetVerticalTabRailWidth = field("setVerticalTabRailWidth");
/**
 * Can change twice after one click: to the wanted value at once, and back if the host reports the
 * other one.
 */
export const useStartOnBoot = field("startOnBoot");
export const useSubagentMaxConcurrent = field("subagentMaxConcurrent");
export const useSubagentMaxTurns = field("subagentMaxTurns");
export const useSubagentMaxTurnsEnabled = field("subagentMaxTurnsEnabled");
export const useSubagentModelMode = field("subagentModelMode");
export const useSubagentModelPreset = field("subagentModelPreset");
export const useTheme = field("theme");
/**
 * Unknown provider or model ids are ignored without an error.
 */
export const useUpdateModelOnProvider = field("updateModelOnProvider");
export const useUpdateProviderFields = field("updateProviderFields");
/**
 * Renders on every change of mode; useIsStudioMode is enough where only that mode matters.
 */
export const useWorkspaceMode = field("workspaceMode");
