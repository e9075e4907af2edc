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

/** The state of the connection to a model server on the user's machine. */
export interface LocalServerConnectionState {
  isFetching: boolean;
  fetchTimeout?: boolean;
  errorMessage?: string | null;
}

/**
 * The window's copy of the settings, providers and models. Updates never change existing objects, so
 * subscribers can compare with `===`. API keys are only kept in memory.
 */
export interface GlobalState extends Preferences {
  hasBraveSearchApiKey: boolean;
  globalDictationEnabled: boolean;
  globalDictationShortcut: string;
  /** the predefined providers come first; each contains its key from `providerApiKeys` */
  providers: ModelProvider[];
  modelListings: ModelListings;
  mediaRejections: MediaRejections;
  apiKeyValidationStatus: KeyValidationStates;
  /** by provider id */
  providerApiKeys: Record<string, string>;
  /** why the host couldn't store the last key */
  keysNotKept: string | null;
  /** the helper model, for side tasks such as titles and summaries */
  selectedMergeModelPreset: ModelPreset | null;
  /** the model with which new chats start */
  defaultMainModelPreset: ModelPreset | null;
  expandedProviders: Record<string, boolean>;
  /** by provider id; shared between windows through local storage */
  isAddingModel: Record<string, boolean>;
  /** by provider id; shared between windows through local storage */
  localServerConnectionState: Record<string, LocalServerConnectionState>;
  /** a file that the operating system wanted to open before a project was open */
  pendingFileAssociationPath: string | null;
  orchestrationModels: ModelLadderEntry[];
  subagentModelPreset: ModelPreset | null;
  companionConfig: CompanionConfig;
  /** increases whenever a write of the code map's settings has ended */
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

/** With this, a group of actions reads and changes the store. */
export interface StoreAccess {
  get(): GlobalStore;
  set(change: Partial<GlobalState> | ((state: GlobalStore) => Partial<GlobalState>)): void;
}
