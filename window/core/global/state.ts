import type {
  CompanionConfig,
  ModelLadderEntry,
  ModelPreset,
  ModelProvider,
  Preferences,
} from "../../../contract";
import type { KeyValidationStates, ModelListings } from "../../catalogue";
import type { MediaRejections } from "../media/mediaRejections";
import type { ApiKeyActions } from "./actions/apiKeyActions";
import type { CodeMapActions } from "./actions/codeMapActions";
import type { InterfaceActions } from "./actions/interfaceActions";
import type { MediaRejectionActions } from "./actions/mediaRejectionActions";
import type { PresetActions } from "./actions/presetActions";
import type { ProviderActions } from "./actions/providerActions";
import type { SharedFlagActions } from "./actions/sharedFlagActions";
import type { SubagentActions } from "./actions/subagentActions";
import type { SwitchActions } from "./actions/switchActions";
import type { VoiceActions } from "./actions/voiceActions";
import type { WebSearchKeyActions } from "./actions/webSearchKeyActions";

/** The connection to a model server on the user's machine, as the settings show it. */
export interface LocalServerConnectionState {
  isFetching: boolean;
  fetchTimeout?: boolean;
  errorMessage?: string | null;
}

/**
 * The window's copy of the user's settings, with its providers and models. Every update replaces what it
 * changes, so a subscriber can compare by identity. Keys live here in memory only.
 */
export interface GlobalState extends Preferences {
  hasBraveSearchApiKey: boolean;
  globalDictationEnabled: boolean;
  globalDictationShortcut: string;
  /** the predefined ones first; each with its key from `providerApiKeys` */
  providers: ModelProvider[];
  modelListings: ModelListings;
  mediaRejections: MediaRejections;
  apiKeyValidationStatus: KeyValidationStates;
  /** by provider id */
  providerApiKeys: Record<string, string>;
  /** why the host couldn't keep the last key */
  keysNotKept: string | null;
  /** the helper model, for side work such as titles and summaries */
  selectedMergeModelPreset: ModelPreset | null;
  /** the model that new chats start with */
  defaultMainModelPreset: ModelPreset | null;
  expandedProviders: Record<string, boolean>;
  /** by provider id; windows share it through local storage */
  isAddingModel: Record<string, boolean>;
  /** by provider id; windows share it through local storage */
  localServerConnectionState: Record<string, LocalServerConnectionState>;
  /** a file that the system asked to open before a project was open */
  pendingFileAssociationPath: string | null;
  orchestrationModels: ModelLadderEntry[];
  subagentModelPreset: ModelPreset | null;
  companionConfig: CompanionConfig;
  /** grows each time that a write of the code-map settings has ended */
  codeMapSettingsSaved: number;
}

export interface GlobalStore
  extends GlobalState,
    ApiKeyActions,
    CodeMapActions,
    InterfaceActions,
    MediaRejectionActions,
    PresetActions,
    ProviderActions,
    SharedFlagActions,
    SubagentActions,
    SwitchActions,
    VoiceActions,
    WebSearchKeyActions {}

/** How a group of actions reads and changes the store. */
export interface StoreAccess {
  get(): GlobalStore;
  set(change: Partial<GlobalState> | ((state: GlobalStore) => Partial<GlobalState>)): void;
}
