import { connectChat, LIVE_STREAM_STATUSES, streamRegistry } from "../chat";
import { ChatInput, composerForContext } from "../composer";
import { connectContext, contextForChat } from "../context";
import { connectCore } from "../core";
import { connectEdits, editsForChat, editsForNotices } from "../edits";
import { connectNotices, useNotificationQueueStore } from "../edits/notices";
import { connectEngine, engineForChat, engineForContext } from "../engine";
import { SettingsModal, useSettingsModalStore } from "../settings";
import {
  connectTranscript,
  QuestionDialog,
  useQuestionDraftStore,
  useQuestionHostStore,
} from "../transcript";
import { PlainFiles } from "./standIn/PlainFiles";

/** Gives each room the services that it needs from rooms above it. */
export function connectRooms(): void {
  connectCore({
    liveModelRequests: () => streamRegistry.list({ status: LIVE_STREAM_STATUSES }),
    showTransientToast: (level, text) => useNotificationQueueStore.getState().showTransientToast(text, level),
  });
  connectNotices(editsForNotices);
  connectChat({ ...contextForChat, ...editsForChat, ...engineForChat });
  connectContext({ ...engineForContext, ...composerForContext });
  connectEngine({
    QuestionDialog,
    useQuestionHostCount: (key) => useQuestionHostStore(({ hosts }) => hosts.get(key) ?? 0),
    clearQuestionDraft: useQuestionDraftStore.getState().clearDraft,
  });
  connectEdits({ FileSearch: () => null, FileBrowser: PlainFiles });
  connectTranscript({
    ChatInput,
    SettingsModal,
    showSettingsTab: useSettingsModalStore.getState().setActiveTab,
  });
}
