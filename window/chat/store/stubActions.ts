import type { ChatMessage, UserMessageVariant } from "../../../contract";
import { attemptStep } from "../attempt";
import { extendPath } from "../messages/branches";
import { isAssistantMessage, isUserMessage } from "../messages/messageKinds";
import { replaceMessages } from "../messages/messageList";
import { chatPersistence } from "../persistence/chatPersistence";
import { appendNode, hostAppendsNodes, requireAppended } from "./appendNode";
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

  /** the window adds the reply itself if the chat has no project, or if the host can't add messages */
  async function appendHere(chatId: string, stub: ChatMessage, input: NewAssistantStub): Promise<void> {
    const projectPath = chats.get().getSessionProject(chatId);
    const parent = chats.findMessage(chatId, stub.parent_id);
    if (parent) {
      const joined = joinParent(parent, stub.id, input.parentVariantSnapshot);
      const branchSelections = { ...chats.stateOf(chatId)?.branchSelections, [parent.id]: stub.id };
      chats.install(chatId, { messages: replaceMessages(chats.messagesOf(chatId) ?? [], joined) });
      chats.patchState(chatId, { branchSelections });
      if (projectPath)
        void attemptStep(() =>
          chatPersistence.saveBranchSelectionsForPath(projectPath, chatId, branchSelections),
        );
    }
    chats.get()._streamJobIndex.set(input.streamJobId, { sessionId: chatId, messageId: stub.id });
    chats.get().appendMessage(chatId, stub);
    const path = chats.stateOf(chatId)?.activeBranchPath ?? [];
    chats
      .get()
      .updateActiveBranchPath(
        chatId,
        path.length > 0 && !stub.parent_id
          ? [...path, stub.id]
          : extendPath(path, chats.messagesOf(chatId) ?? [], stub),
      );
    if (projectPath)
      await attemptStep(() =>
        chatPersistence.saveMessagesForPath(projectPath, chatId, chats.messagesOf(chatId) ?? [], {
          immediate: false,
        }),
      );
  }

  return {
    addAssistantStub: async (chatId, input) => {
      const token = input.turnToken ?? chats.stateOf(chatId)?.turnToken ?? undefined;
      const stub = createStub(chatId, input, token);
      const projectPath = chats.get().getSessionProject(chatId);
      if (!projectPath || !hostAppendsNodes()) {
        await appendHere(chatId, stub, input);
        return stub;
      }
      const messages = await appendNode(
        chats,
        {
          projectPath,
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
      return requireAppended(messages, stub.id);
    },
  };
}

function joinParent(
  parent: ChatMessage,
  replyId: string,
  variant: NewAssistantStub["parentVariantSnapshot"],
): ChatMessage {
  const joined = { ...parent, children_id: [...parent.children_id, replyId] };
  if (!variant || !isUserMessage(parent)) return joined;
  const answered: UserMessageVariant = {
    text: variant.text,
    isDefault: false,
    createdAt: new Date(),
    ...(variant.llmTextOverride && { llmTextOverride: variant.llmTextOverride }),
  };
  const { messageData } = parent;
  return {
    ...joined,
    messageData: { ...messageData, variants: { ...messageData.variants, [replyId]: answered } },
  };
}
