import type { ChatMessage, ChatMetadata, ChatPage, ChatPageRequest } from "../../../contract";

/** The chats of one project. Failures are logged; the answer then is the empty one. */
export interface ChatStorage {
  readonly projectPath: string;
  loadChats(): Promise<void>;
  chatExists(chatId: string): Promise<boolean>;
  isActive(chatId: string): Promise<boolean>;
  /** a chat that exists only in this window until something of it is saved */
  createChat(title?: string): Promise<string>;
  switchToChat(chatId: string): Promise<boolean>;
  closeChat(chatId: string): Promise<boolean>;
  deleteChat(chatId: string, switchedToAlternative?: boolean): Promise<boolean>;
  renameChat(chatId: string, title: string): Promise<boolean>;
  reopenChat(chatId: string): Promise<boolean>;
  getChatMetadata(chatId: string): Promise<ChatMetadata | null>;
  getChatsByIds(chatIds: string[]): Promise<ChatMetadata[]>;
  getChatPage(request: ChatPageRequest): Promise<ChatPage>;
  searchChats(query: string, options?: unknown): Promise<ChatMetadata[]>;
  reconcileChatIndex(): Promise<{ added: number; removed: number }>;
  /** newest first */
  getAllChats(): Promise<ChatMetadata[]>;
  listAllChats(): Promise<ChatMetadata[]>;
  /** those that are open */
  getActiveChats(): Promise<ChatMetadata[]>;
  getCurrentChatId(): string | null;
  /** whether the chat exists only in this window */
  isEphemeral(chatId: string): boolean;
  /** has the host create a chat that existed only here; rejects when it can't */
  ensureChatExists(chatId: string, fallbackTitle?: string): Promise<void>;
  adoptMaterializedChat(chatId: string): Promise<void>;
  getChatMessages(chatId: string): Promise<ChatMessage[]>;
  saveChatMessages(chatId: string, messages: ChatMessage[]): Promise<boolean>;
  saveChatFile(chatId: string, fileName: string, content: string): Promise<boolean>;
  refreshChatList(): Promise<void>;
  isChatAvailable(): Promise<boolean>;
}
