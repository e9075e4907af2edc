import { useEffect, useRef } from "react";
import type { ChatMessage, SubagentLiveEvent } from "../../../contract";
import { chatStore, historyValuesEqual } from "../../chat";
import { buildResponseContent, subagentAssistantId } from "../../engine";
import { useSubagentLiveStore } from "./subagentLiveStore";

/** Shows in an agent's own tab what it does, until the stored conversation is there. */
export function useSubagentSnapshotMirror(chatId: string | null, isSubagentTab: boolean): void {
  const snapshot = useSubagentLiveStore(({ bySessionId }) =>
    isSubagentTab && chatId ? bySessionId.get(chatId) : undefined,
  );
  const applied = useRef<{ snapshot: SubagentLiveEvent; chatId: string; segments: Segments }>(undefined);

  useEffect(() => {
    if (isSubagentTab && chatId) useSubagentLiveStore.getState().ensureListener();
  }, [isSubagentTab, chatId]);
  useEffect(() => {
    if (!snapshot || !chatId) return;
    const { getChatStateBySession, updateChatState, setMessages } = chatStore.getState();
    const state = getChatStateBySession(chatId);
    const isRunning = snapshot.status === "running";
    if ((state?.isGenerating ?? false) !== isRunning) updateChatState({ isGenerating: isRunning }, chatId);
    if (applied.current?.snapshot === snapshot && applied.current.chatId === chatId) return;
    const segments = reuseKnown(snapshot.segments, applied.current?.segments);
    applied.current = { snapshot, chatId, segments };
    const isStored = state?.historyRevision !== undefined && Boolean(state.activeBranchPath?.length);
    if (isRunning || !isStored) setMessages(chatId, toMessages({ ...snapshot, segments }));
  }, [snapshot, chatId]);
  useEffect(() => {
    if (!isSubagentTab || !chatId) return;
    return () => chatStore.getState().updateChatState({ isGenerating: false }, chatId);
  }, [isSubagentTab, chatId]);
}

type Segments = NonNullable<SubagentLiveEvent["segments"]>;

/** Each snapshot comes whole; what hasn't changed in it needn't be drawn again. */
const reuseKnown = (segments: Segments = [], known: Segments = []): Segments =>
  segments.map((segment, index) => (historyValuesEqual(segment, known[index]) ? known[index] : segment));

function toMessages({
  sessionId,
  startedAt = 0,
  userPrompt,
  segments = [],
  reasoning,
}: SubagentLiveEvent): ChatMessage[] {
  const timestamp = new Date(startedAt);
  const replyId = subagentAssistantId(sessionId);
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
