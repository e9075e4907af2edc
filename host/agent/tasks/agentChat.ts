/*
 * Builds a two-message history from an agent's task and what the agent has produced so far, and
 * hands it to the chat store in one write. Nothing is kept between calls, so each call builds the
 * whole conversation anew from the values it gets.
 */
import type { ChatMessage, ResponseContentItem, StopReason } from "../../../contract";
import type { Chats } from "../../chats/chats";
import type { Project } from "../../storage/knownProjects";

export interface AgentChat {
  id: string;
  project: Project;
  prompt: string;
  modelLabel: string;
  startedAt: Date;
}

export interface AgentReply {
  segments: ResponseContentItem[];
  /** undefined while the agent works */
  stopReason?: StopReason;
  errorMessage?: string;
  /**
   * A cost of 0 is stored, while an undefined one is left out of the message.
   */
  cost?: number;
}

/** Stores an agent's work as a chat with two messages: the task that it was given, and its reply. */
export async function writeAgentChat(chats: Chats, chat: AgentChat, reply: AgentReply): Promise<void> {
  const { id, project, prompt, modelLabel, startedAt } = chat;
  // Both ids derive from the chat's id, so writing the same chat again gives the same two
  // messages, not new ones.
  const [userId, replyId] = [`${id}::subagent-user`, `${id}::subagent-assistant`];
  const { segments, stopReason, errorMessage, cost } = reply;
  // The segments are cloned, so later changes to the caller's array don't reach these messages.
  // The processing time runs up to this call, so it grows with each write.
  const messages: ChatMessage[] = [
    {
      id: userId,
      format_ver: "v2",
      parent_id: null,
      children_id: [replyId],
      isUser: true,
      timestamp: startedAt,
      messageData: {
        variants: { original: { text: prompt, createdAt: startedAt, isDefault: true } },
        images: [],
        isHidden: false,
      },
    },
    {
      id: replyId,
      format_ver: "v2",
      parent_id: userId,
      children_id: [],
      isUser: false,
      timestamp: startedAt,
      messageData: {
        processingTime: Date.now() - startedAt.getTime(),
        responseContent: structuredClone(segments),
        isStreaming: !stopReason,
        modelLabel,
        ...(stopReason ? { stopReason } : {}),
        ...(errorMessage ? { errorMessage } : {}),
        ...(cost === undefined ? {} : { cost: { amount: cost, isEstimation: false } }),
      },
    },
  ];
  await chats.writeHistory(project, id, messages, [userId, replyId]);
}
