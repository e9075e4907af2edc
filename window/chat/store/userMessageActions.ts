/*
 * Builds user messages and edits those that a chat already has. A new message gets its text as the
 * `ORIGINAL_VARIANT` version, and `appendNode` then adds it to the chat. The three kinds of edit
 * share `change`, which swaps the message in the window before it saves it, and differ only in how
 * they compute the new data. Further versions stand beside the original in `variants`; those filed
 * under a reply's id preserve what that reply answered.
 */
import type {
  ChatMessage,
  FileAttachment,
  FileMentionContext,
  McpResourceMention,
  UserMessageData,
  UserMessageVariant,
} from "../../../contract";
import { attemptStep } from "../attempt";
import { isUserMessage } from "../messages/messageKinds";
import { ORIGINAL_VARIANT, resolveUserMessageVariant } from "../messages/userMessageText";
import { appendNode } from "./appendNode";
import type { StoreParts } from "./parts";

interface NewUserMessage {
  text?: string;
  /** the text that the model reads in place of `text` */
  llmTextOverride?: string;
  images?: string[];
  fileAttachments?: FileAttachment[];
  isHidden?: boolean;
  toolResultForCallId?: string;
  mcpResourceContext?: McpResourceMention[];
  fileMentionContext?: FileMentionContext[];
  modelLabel?: string;
  sentAs?: string[];
  /** null creates a root; if undefined, the store chooses the parent */
  parentId?: string | null;
  children_id?: string[];
  timestamp?: Date;
  turnToken?: string;
  /** whether the message was sent into a running turn */
  continuesTurn?: boolean;
}

interface UserMessageChange {
  variants?: Record<string, UserMessageVariant>;
  text?: string;
  images?: string[];
  fileAttachments?: FileAttachment[];
}

export interface UserMessageActions {
  addUserMessage(chatId: string, input: NewUserMessage): Promise<ChatMessage>;
  /** keeps the versions of the text that the existing replies answer */
  updateUserMessage(chatId: string, messageId: string, change: UserMessageChange): Promise<void>;
  addUserMessageVariant(chatId: string, messageId: string, variantKey: string, text: string): Promise<void>;
  /** returns false if the chat has no such message */
  setUserMessageLlmTextOverride(chatId: string, messageId: string, text: string): Promise<boolean>;
}

export function createUserMessageActions({ chats, history }: StoreParts): UserMessageActions {
  /** If the last message has no reply, a visible message becomes a new root, and a hidden one follows that message. */
  function chooseParent(chatId: string, { isHidden, toolResultForCallId }: NewUserMessage): string | null {
    const leaf = chats.findMessage(chatId, chats.get().getActiveBranchLeafMessageId(chatId));
    if (!leaf) return null;
    // A tool result is treated like a hidden message even if `isHidden` isn't set, so it continues
    // the branch instead of starting a new root.
    return leaf.isUser && !isHidden && !toolResultForCallId ? null : leaf.id;
  }

  function createMessage(chatId: string, input: NewUserMessage): ChatMessage {
    // Only undefined leaves the choice to the store. An empty string becomes null and so gives a
    // root.
    const parentId = input.parentId === undefined ? chooseParent(chatId, input) : input.parentId || null;
    const timestamp = input.timestamp ?? new Date();
    // The parent's workflow state is carried over to the new message, so it continues down the
    // branch.
    const workflowState = chats.findMessage(chatId, parentId)?.workflowState;
    return {
      id: crypto.randomUUID(),
      format_ver: "v2",
      parent_id: parentId,
      children_id: input.children_id ?? [],
      isUser: true,
      timestamp,
      messageData: {
        variants: {
          [ORIGINAL_VARIANT]: {
            text: input.text ?? "",
            createdAt: timestamp,
            ...(input.llmTextOverride && { llmTextOverride: input.llmTextOverride }),
          },
        },
        images: input.images ?? [],
        fileAttachments: input.fileAttachments,
        isHidden: input.isHidden === true,
        toolResultForCallId: input.toolResultForCallId,
        mcpResourceContext: input.mcpResourceContext,
        fileMentionContext: input.fileMentionContext,
        modelLabel: input.modelLabel,
        sentAs: input.sentAs,
      },
      ...(workflowState && { workflowState }),
    };
  }

  /** Changes a user message in the window at once, then stores it with the host. */
  async function change(
    chatId: string,
    messageId: string,
    edit: (data: UserMessageData, message: ChatMessage) => UserMessageData | undefined,
  ): Promise<boolean> {
    const stored = history.beginChange(chatId, [messageId]);
    const message = chats.findMessage(chatId, messageId);
    // An unknown id, a message that isn't the user's, or an edit that returns undefined gives
    // false, and nothing is replaced or saved.
    const messageData = message && isUserMessage(message) && edit(message.messageData, message);
    if (!message || !messageData) return false;
    // The message is copied because messages in the store are never changed in place.
    const changed = { ...message, messageData };
    chats.replaceMessage(chatId, changed);
    // if the host can't store the change, the window keeps it until the host's next snapshot
    await attemptStep(() => stored.save([changed]));
    // The outcome of the save isn't looked at, so true says only that the window has the change.
    return true;
  }

  // Copies both levels, so the old data stays intact. A version that already has this key is
  // replaced.
  const withVariant = (data: UserMessageData, key: string, variant: UserMessageVariant): UserMessageData => ({
    ...data,
    variants: { ...data.variants, [key]: variant },
  });

  return {
    addUserMessage: async (chatId, input) => {
      const message = createMessage(chatId, input);
      // Only a parent given by the caller is passed as `parentId`. One that the store chose is
      // found in `message.parent_id` alone.
      const appended = await appendNode(chats, {
        chatId,
        token: input.turnToken ?? chats.stateOf(chatId)?.turnToken ?? undefined,
        message,
        ...(input.parentId && { parentId: input.parentId }),
        ...(input.continuesTurn && { continuesTurn: true }),
      });
      // Hidden messages and tool results leave `pendingUserTurn` as it is. For a visible message
      // it is cleared only once the append has succeeded.
      const isVisible = !input.isHidden && !input.toolResultForCallId;
      if (isVisible && chats.stateOf(chatId)?.pendingUserTurn)
        chats.patchState(chatId, { pendingUserTurn: null });
      return appended;
    },

    updateUserMessage: async (chatId, messageId, { text, ...changes }) => {
      await change(chatId, messageId, (data, { children_id }) => {
        // A copy, because the loop below writes into it and must not alter the stored message.
        const variants = { ...(changes.variants ?? data.variants) };
        for (const replyId of children_id) {
          // The version is resolved from the old `data`, so each reply keeps the text it answered.
          // With the original "Hi", one reply r1 and the new text "Hello", `variants` ends with
          // "Hi" under r1 and "Hello" under `ORIGINAL_VARIANT`. Fields that a version under r1
          // already has take precedence over the resolved ones.
          const { variants: resolved, images, fileAttachments } = resolveUserMessageVariant(data, replyId);
          const answered = resolved?.[ORIGINAL_VARIANT];
          if (answered)
            variants[replyId] = {
              ...answered,
              ...variants[replyId],
              images: variants[replyId]?.images ?? images,
              fileAttachments: variants[replyId]?.fileAttachments ?? fileAttachments ?? [],
              isDefault: false,
            };
        }
        if (text !== undefined) {
          // The new text, which may be empty, goes to the original version, else to the first one
          // there is, else to a newly made original. The old `llmTextOverride` is dropped, because
          // the model would otherwise go on reading it in place of the new text.
          const key = ORIGINAL_VARIANT in variants ? ORIGINAL_VARIANT : Object.keys(variants)[0];
          const { llmTextOverride: _, ...kept } = variants[key] ?? { createdAt: new Date() };
          variants[key ?? ORIGINAL_VARIANT] = { ...kept, text };
        }
        return {
          ...data,
          variants,
          images: changes.images ?? data.images,
          fileAttachments: changes.fileAttachments ?? data.fileAttachments,
        };
      });
    },

    addUserMessageVariant: async (chatId, messageId, variantKey, text) => {
      await change(chatId, messageId, (data) => {
        // A new version starts with the message's own images and files, while an existing one
        // keeps its own and gets a new text and creation time.
        const known = data.variants[variantKey];
        return withVariant(data, variantKey, {
          ...known,
          images: known?.images ?? data.images,
          fileAttachments: known?.fileAttachments ?? data.fileAttachments ?? [],
          text,
          isDefault: false,
          createdAt: new Date(),
        });
      });
    },

    setUserMessageLlmTextOverride: (chatId, messageId, llmTextOverride) =>
      change(chatId, messageId, (data) => {
        // Without an original version the edit yields undefined, so the result is false here too.
        // The visible text isn't touched.
        const original = data.variants[ORIGINAL_VARIANT];
        return original && withVariant(data, ORIGINAL_VARIANT, { ...original, llmTextOverride });
      }),
  };
}
