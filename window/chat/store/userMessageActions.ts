import type {
  ChatMessage,
  FileAttachment,
  FileMentionContext,
  McpResourceMention,
  UserMessageVariant,
} from "../../../contract";

export interface NewUserMessage {
  text?: string;
  /** sent to the model in place of the text */
  llmTextOverride?: string;
  images?: string[];
  fileAttachments?: FileAttachment[];
  isHidden?: boolean;
  toolResultForCallId?: string;
  mcpResourceContext?: McpResourceMention[];
  fileMentionContext?: FileMentionContext[];
  modelLabel?: string;
  /** null makes a root; absent lets the store choose */
  parentId?: string | null;
  children_id?: string[];
  timestamp?: Date;
  turnToken?: string;
  /** the message is steered into a running turn */
  continuesTurn?: boolean;
}

export interface UserMessageChange {
  variants?: Record<string, UserMessageVariant>;
  text?: string;
  images?: string[];
  fileAttachments?: FileAttachment[];
}

export interface UserMessageActions {
  addUserMessage(chatId: string, input: NewUserMessage): Promise<ChatMessage>;
  /** keeps the texts from which the existing replies were made */
  updateUserMessage(chatId: string, messageId: string, change: UserMessageChange): Promise<void>;
  addUserMessageVariant(chatId: string, messageId: string, variantKey: string, text: string): Promise<void>;
  updateUserMessageVariant(
    chatId: string,
    messageId: string,
    variantKey: string,
    text: string,
  ): Promise<void>;
  /** whether the text was taken */
  setUserMessageLlmTextOverride(chatId: string, messageId: string, text: string): Promise<boolean>;
  /** copies what is visible in one chat into another, in this window only */
  cloneMessagesIntoSession(sourceChatId: string, targetChatId: string): void;
}
