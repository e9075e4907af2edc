/*
 * Turns the prompt and the segments of a remote turn into ordinary messages in `chatStore`.
 * `mirrorPrompt` appends the user's message; `mirrorReply` appends the reply the first time and
 * afterwards replaces it with one rebuilt from the segments so far. New messages go to the end of
 * the shown branch, so the prompt has to be mirrored before its reply.
 */
import type {
  AssistantMessageData,
  ChatMessage,
  FileAttachment,
  ResponseContentItem,
  SessionEvent,
} from "../../../contract";
import { chatStore, computeActiveBranchPath } from "../../chat";
import { type RemoteSegment, type RemoteSessionState, useRemoteSessionStore } from "../../context";

/** Messages of a turn that another device runs, until the host has stored them. They exist only in this window. */

const MIRRORED = "mirrored-";
/**
 * A mirrored prompt that came with a `userMessageId` gives false here, since it carries that id
 * without the prefix.
 */
export const isMirroredId = (id: string): boolean => id.startsWith(MIRRORED);

type TurnStart = Extract<SessionEvent, { kind: "turn-start" }>["data"];

/**
 * Gives `undefined` for empty text, which the caller drops. Each status except `running` becomes a
 * result, so a tool with status `error` is a result whose payload has `error: true`.
 */
const toItem = (segment: RemoteSegment): ResponseContentItem | undefined => {
  if (segment.kind === "text") return segment.text ? { type: "raw_text", content: segment.text } : undefined;
  const { id, name, status, input } = segment.tool;
  return {
    type: "tool_event",
    content: {
      eventType: status === "running" ? "call" : "result",
      toolName: name,
      toolCallId: id,
      payload: {
        name,
        displayName: name,
        toolCallId: id,
        meta: { call_id: id },
        ...(input !== undefined && { args: input as Record<string, unknown> }),
        ...(status === "error" && { error: true }),
      },
      timestamp: new Date(),
    },
  };
};

/**
 * The null parent is provisional: `append` sets the real one when it places the message.
 */
const messageWith = (id: string, isUser: boolean, messageData: ChatMessage["messageData"]): ChatMessage => ({
  id,
  format_ver: "v2",
  parent_id: null,
  children_id: [],
  isUser,
  timestamp: new Date(),
  messageData,
});

/** Adds the message to the end of the shown branch. */
function append(chatId: string, message: ChatMessage): void {
  const { _messagesBySession, getChatStateBySession, setMessages, updateActiveBranchPath } =
    chatStore.getState();
  const messages = _messagesBySession.get(chatId) ?? [];
  const { activeBranchPath = [], branchSelections } = getChatStateBySession(chatId) ?? {};
  const known = new Set(messages.map(({ id }) => id));
  // The stored path is used if at least one of its ids is among the held messages. Otherwise it is
  // worked out anew from the messages and the branch selections.
  const path = activeBranchPath.some((id) => known.has(id))
    ? activeBranchPath
    : computeActiveBranchPath(messages, branchSelections);
  // The path may name messages that aren't held. With path a, b, x and only a and b held, the
  // parent is b, and the new path is a, b, x and the new id. If nothing is held, the parent is
  // null.
  const parentId = path.findLast((id) => known.has(id)) ?? null;
  const placed = { ...message, parent_id: parentId };
  setMessages(chatId, [
    ...messages.map((held) =>
      held.id === parentId ? { ...held, children_id: [...held.children_id, message.id] } : held,
    ),
    placed,
  ]);
  // The message is stored before the path names it, so the path doesn't point to a message that is
  // still to come.
  updateActiveBranchPath(chatId, [...path, message.id]);
}

function replace(chatId: string, message: ChatMessage): void {
  const { _messagesBySession, setMessages } = chatStore.getState();
  const messages = _messagesBySession.get(chatId) ?? [];
  setMessages(
    chatId,
    messages.map((held) => (held.id === message.id ? message : held)),
  );
}

export function mirrorPrompt(
  chatId: string,
  { prompt, turnId, userMessageId, attachments }: TurnStart,
): void {
  const id = userMessageId ?? `${MIRRORED}prompt-${turnId}`;
  // A repeated start of the same turn finds its message under the same id and adds nothing. An
  // empty prompt is still shown; only a missing one is skipped.
  if (prompt === undefined || chatStore.getState().getMessage(chatId, id)) return;
  const fileAttachments = (attachments as FileAttachment[] | undefined)?.map((file) => ({
    ...file,
    path: "",
  }));
  append(
    chatId,
    messageWith(id, true, {
      variants: { original: { text: prompt, createdAt: new Date() } },
      images: [],
      ...(fileAttachments && { fileAttachments }),
      isHidden: false,
    }),
  );
}

/** Updates the reply with what the other device's turn has written so far. */
export function mirrorReply(chatId: string, { hasEnded = false } = {}): void {
  const turn: RemoteSessionState | undefined = useRemoteSessionStore.getState().bySession[chatId];
  if (!turn?.turnId || turn.isOwnTurn || turn.segments.length === 0) return;
  const held = chatStore
    .getState()
    .getMessage(chatId, turn.assistantMessageId ?? `${MIRRORED}turn-${turn.turnId}`);
  // A reply that the host has already stored is shown as soon as the chat is read again.
  if (!held && (hasEnded || turn.assistantMessageId)) return;
  // The content is rebuilt from all segments instead of being added to, so calling this twice with
  // the same segments doesn't double any text. Other fields of the held reply are kept.
  const messageData: AssistantMessageData = {
    ...(held?.messageData as AssistantMessageData | undefined),
    processingTime: 0,
    responseContent: turn.segments.flatMap((segment) => toItem(segment) ?? []),
    isStreaming: !hasEnded,
  };
  // Spreading the held message keeps its parent and children, so the reply stays at its place in
  // the branch.
  if (held) replace(chatId, { ...held, messageData });
  else append(chatId, messageWith(`${MIRRORED}turn-${turn.turnId}`, false, messageData));
}
