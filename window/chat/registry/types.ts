export interface ChatRecord {
  id: string;
  title: string;
  /** in epoch milliseconds */
  createdAt: number;
  updatedAt: number;
  deletedAt?: number;
  /** the id of the chat that started this one */
  parentSessionId?: string;
  /** undefined or "normal" for ordinary chats */
  sessionType?: string;
  groupId?: string;
  groupName?: string;
}

export interface ChatPagination {
  loadedOffset: number;
  /** null until the first page is loaded */
  total: number | null;
  hasMore: boolean;
  isLoading: boolean;
}

export interface ChatRegistry {
  chatsById: ReadonlyMap<string, ChatRecord>;
  pagination: ChatPagination;
  upsertChats(records: ChatRecord[]): void;
  replaceAllChats(records: ChatRecord[]): void;
  /** Removes a chat that no longer belongs to the project. */
  forgetChat(chatId: string): void;
  touchChat(chatId: string): void;
  /** gives the chat the title that the user has chosen */
  renameChat(chatId: string, title: string): Promise<boolean>;
  /** gives the chat a title that the program made up, unless the user has chosen one */
  proposeTitle(chatId: string, title: string): Promise<void>;
  closeChat(chatId: string): Promise<void>;
  deleteChat(chatId: string): Promise<boolean>;
  reopenChat(chatId: string): Promise<boolean>;
  /** ordinary chats without a tab, newest first */
  listInactive(openChatIds: ReadonlySet<string>): ChatRecord[];
  /** ordinary chats with a tab, newest first */
  listActive(openChatIds: ReadonlySet<string>): ChatRecord[];
  getChat(chatId: string): ChatRecord | undefined;
  loadNextPage(limit?: number): Promise<void>;
  refreshChats(): Promise<void>;
  resetPagination(): void;
}
