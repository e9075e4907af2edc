import type { AssistantMessageData, ChatMessage } from "../../../contract";
import { useChatStore } from "../../chat";
import { toTimeMs } from "../thinking/thinkingRuns";

/** What a message of the user shows about a reply to it. */
export interface KnownReply {
  id: string;
  isUser: boolean;
  timestamp: Date;
  modelLabel?: string;
}

/** Redraws the message only when this data changes, not with every word of a running reply. */
export function useKnownReplies(chatId: string, message: ChatMessage | null): readonly KnownReply[] {
  const signature = useChatStore((state) =>
    JSON.stringify(
      message?.children_id.flatMap((id) => {
        const reply = state.getMessage(chatId, id);
        if (!reply) return [];
        const { modelLabel } = reply.messageData as Partial<AssistantMessageData>;
        return [[id, reply.isUser, toTimeMs(reply.timestamp) ?? 0, modelLabel ?? null]];
      }) ?? [],
    ),
  );
  return (JSON.parse(signature) as [string, boolean, number, string | null][]).map(
    ([id, isUser, time, modelLabel]) => ({
      id,
      isUser,
      timestamp: new Date(time),
      ...(modelLabel !== null && { modelLabel }),
    }),
  );
}

/** The selected reply, or else the newest. */
export function findShownReply(
  replies: readonly KnownReply[],
  selectedId: string | undefined,
): KnownReply | undefined {
  const selected = replies.find(({ id }) => id === selectedId);
  if (selected) return selected;
  const newestTime = Math.max(...replies.map(({ timestamp }) => timestamp.getTime()));
  return replies.findLast(({ timestamp }) => timestamp.getTime() === newestTime);
}
