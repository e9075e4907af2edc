import type { ChatMessage, UserMessageVariant } from "../../../contract";
import { isAssistantMessage } from "../messages/messageKinds";
import { appendNode } from "./appendNode";
import type { StoreParts } from "./parts";

export interface NewAssistantStub {
  /** the id of the model request that will write the reply */
  streamJobId: string;
  parentId?: string | null;
  turnToken?: string;
  timestamp?: Date;
  retryMessage?: string;
  isContinuation?: boolean;
  modelLabel?: string;
  /** the version of the user's message that this reply answers */
  parentVariantSnapshot?: Pick<UserMessageVariant, "text" | "llmTextOverride" | "images" | "fileAttachments">;
  /** whether the reply follows a message that the user sent into the running turn */
  continuesTurn?: boolean;
}

export interface StubActions {
  /** adds an empty reply, which a model request then writes */
  addAssistantStub(chatId: string, input: NewAssistantStub): Promise<ChatMessage>;
}

export function createStubActions({ chats }: StoreParts): StubActions {
  function createStub(chatId: string, input: NewAssistantStub, token: string | undefined): ChatMessage {
    const parentId = input.parentId || null;
    const held = chats.findMessage(chatId, token);
    // if the host has already created the reply, the reply's id is the turn's token
    const takesOver = held && isAssistantMessage(held) && held.parent_id === parentId;
    return {
      id: takesOver ? held.id : crypto.randomUUID(),
      format_ver: "v2",
      parent_id: parentId,
      children_id: [],
      isUser: false,
      timestamp: input.timestamp ?? new Date(),
      messageData: {
        processingTime: 0,
        responseContent: [],
        isStreaming: true,
        retryMessage: input.retryMessage,
        isContinuation: input.isContinuation,
        modelLabel: input.modelLabel,
      },
    };
  }

  return {
    addAssistantStub: async (chatId, input) => {
      const token = input.turnToken ?? chats.stateOf(chatId)?.turnToken ?? undefined;
      const stub = createStub(chatId, input, token);
      return appendNode(
        chats,
        {
          chatId,
          token,
          message: stub,
          ...(input.parentId && { parentId: input.parentId }),
          ...(input.parentVariantSnapshot && {
            parentVariant: { createdAt: new Date(), ...input.parentVariantSnapshot },
          }),
          ...(input.continuesTurn && { continuesTurn: true }),
        },
        () => chats.get()._streamJobIndex.set(input.streamJobId, { sessionId: chatId, messageId: stub.id }),
      );
    },
  };
}
