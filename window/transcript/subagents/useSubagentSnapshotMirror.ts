/*
 * Feeds an agent's live steps into the chat store as ordinary messages, so its tab can draw them
 * like any chat. Each change is applied to a snapshot held by the effect, and show writes the
 * outcome to the store. The stored conversation is asked for when the effect starts and again when
 * a change leaves the agent not running. It is accepted only while no snapshot says the agent is
 * at work.
 */
import { useEffect } from "react";
import type { ChatMessage, SubagentLiveEvent, SubagentSnapshot } from "../../../contract";
import { applyChange } from "../../../contract/valueChange";
import { chatStore } from "../../chat";
import { buildResponseContent, subagentAssistantId } from "../../engine";

/**
 * Shows an agent's work in its own tab until the stored conversation is available. The host sends each step
 * to the windows that watch the chat. A window that starts to watch gets all earlier steps at once.
 */
export function useSubagentSnapshotMirror(chatId: string | null, isSubagentTab: boolean): void {
  useEffect(() => {
    const host = window.hostAPI;
    if (!isSubagentTab || !chatId || !host?.onSubagentLiveEvent) return;
    // Belongs to one run of the effect, so another chat starts without a snapshot.
    let snapshot: SubagentSnapshot | undefined;
    const isAtWork = () => snapshot?.status === "running";
    const follow = (_event: unknown, { sessionId, change }: SubagentLiveEvent) => {
      // A change other than "set" needs a snapshot to build on. Until the first "set" arrives such
      // changes are dropped.
      if (sessionId !== chatId || !(snapshot || "set" in change)) return;
      snapshot = applyChange(snapshot, change) as SubagentSnapshot;
      show(snapshot);
      // Only the stored reply says how the agent's work ended.
      if (!isAtWork()) void showStored(chatId, isAtWork);
    };
    host.onSubagentLiveEvent(follow);
    void showStored(chatId, isAtWork);
    return () => {
      host.removeSubagentLiveEventListener(follow);
      // After the listener is gone no later step could reset this flag, and the chat would seem to
      // generate without end.
      chatStore.getState().updateChatState({ isGenerating: false }, chatId);
    };
  }, [chatId, isSubagentTab]);
}

function show(snapshot: SubagentSnapshot): void {
  const chatId = snapshot.sessionId;
  const { getChatStateBySession, updateChatState, setMessages } = chatStore.getState();
  const state = getChatStateBySession(chatId);
  const isRunning = snapshot.status === "running";
  updateChatState({ isGenerating: isRunning, transientRetryWait: snapshot.retry ?? null }, chatId);
  // A revision together with a branch that isn't empty marks a chat whose stored conversation has
  // been taken over.
  const isStored = state?.historyRevision !== undefined && Boolean(state.activeBranchPath?.length);
  // A running agent's steps always replace the messages. Once it has ended, they are written only
  // if there is no stored conversation they would overwrite.
  if (isRunning || !isStored) setMessages(chatId, toMessages(snapshot));
}

/** Loads the stored chat, since the agent may have ended while another tab was shown. */
async function showStored(chatId: string, isAtWork: () => boolean): Promise<void> {
  const { _messagesBySession, getSessionProject, acceptConversationSnapshot } = chatStore.getState();
  const project = getSessionProject(chatId);
  // The history is loaded only for a chat that has a project and already holds messages in the
  // store.
  if (!project || !_messagesBySession.get(chatId)?.length) return;
  const stored = await window.hostAPI.getConversationHistory(project, chatId).catch(() => null);
  // Steps may have arrived during the wait, so the check is made after it. Otherwise an older
  // stored chat could replace the live one. A failed load gives null and changes nothing.
  if (stored?.messages.length && !isAtWork()) acceptConversationSnapshot(chatId, stored);
}

function toMessages({
  sessionId,
  startedAt = 0,
  userPrompt,
  segments = [],
  reasoning,
}: SubagentSnapshot): ChatMessage[] {
  const timestamp = new Date(startedAt);
  const replyId = subagentAssistantId(sessionId);
  // Both ids derive from the chat's id, so every rebuild from a snapshot yields the same messages
  // instead of new ones.
  const promptId = `${sessionId}::subagent-user`;
  const common = { format_ver: "v2", timestamp } as const;
  const reply: ChatMessage = {
    ...common,
    id: replyId,
    parent_id: userPrompt ? promptId : null,
    children_id: [],
    isUser: false,
    messageData: {
      isStreaming: false,
      ...buildResponseContent(segments, reasoning),
    },
  };
  // Without a prompt the reply stands alone, and its parent is null to match.
  if (!userPrompt) return [reply];
  const variants = { original: { text: userPrompt, isDefault: true, createdAt: timestamp } };
  const prompt: ChatMessage = {
    ...common,
    id: promptId,
    parent_id: null,
    children_id: [replyId],
    isUser: true,
    messageData: { variants, images: [] },
  };
  return [prompt, reply];
}
