import type { ChatMessage } from "../../../contract";
import type { SelectorStore } from "../selectorStore";
import type { AssistantActions } from "./assistantActions";
import type { BranchActions } from "./branchActions";
import type { ChatSessionState } from "./chatState";
import type { CloneActions } from "./cloneActions";
import type { CompactActions } from "./compactActions";
import type { EvictionActions } from "./evictionActions";
import type { FinishActions } from "./finishActions";
import type { HistoryActions } from "./historyActions";
import type { ReadActions } from "./readActions";
import type { RestoreActions } from "./restoreActions";
import type { SelectionActions } from "./selectionActions";
import type { SessionActions } from "./sessionActions";
import type { SettingActions } from "./settingActions";
import type { SourceControlNoteActions } from "./sourceControlNoteActions";
import type { StateActions } from "./stateActions";
import type { StubActions } from "./stubActions";
import type { TurnActions } from "./turnActions";
import type { UserMessageActions } from "./userMessageActions";

export interface ImageCarouselState {
  images: string[];
  index: number;
  chatId: string | null;
}

/**
 * The window's conversations. The four maps are changed in place, so select a chat's list or state from them, not the
 * map itself. Lists, messages and states are never changed in place, so unchanged ones stay the same objects.
 */
export interface ChatStoreFields {
  /** the active chat's state */
  chatState: ChatSessionState;
  /** the active chat's messages */
  chatMessages: ChatMessage[];
  /** the path of the project that the window shows */
  currentPath: string | null;
  imageCarouselState: ImageCarouselState | null;
  /** ids of chats with a running turn, sorted */
  generatingSessionIds: string[];
  /** ids of chats whose last turn failed, sorted */
  errorSessionIds: string[];
  _activeSessionId: string | null;
  _messagesBySession: Map<string, ChatMessage[]>;
  _stateBySession: Map<string, ChatSessionState>;
  /** the reply that each running model request writes */
  _streamJobIndex: Map<string, { sessionId: string; messageId: string }>;
  /** the path of each chat's project */
  _projectBySession: Map<string, string>;
}

export interface ChatStore
  extends ChatStoreFields,
    AssistantActions,
    BranchActions,
    CloneActions,
    CompactActions,
    EvictionActions,
    FinishActions,
    HistoryActions,
    ReadActions,
    RestoreActions,
    SelectionActions,
    SessionActions,
    SettingActions,
    SourceControlNoteActions,
    StateActions,
    StubActions,
    TurnActions,
    UserMessageActions {
  /** called for each chat that starts or stops generating */
  subscribeToGeneratingChanges(
    callback: (sessionId: string, wasGenerating: boolean, isGenerating: boolean) => void,
  ): () => void;
}

export type ChatStoreApi = SelectorStore<ChatStore>;
