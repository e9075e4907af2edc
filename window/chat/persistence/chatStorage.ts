/*
 * Passes the chat operations of a project to the host, and handles chats that exist only in this
 * window through the records in ephemeralChats. getChatStorage hands out one instance for each
 * storage path, and each instance remembers its own current chat. Most calls go through ask or
 * askForList, which turn a failure or a missing host function into false or an empty list. Closing
 * and deleting share one path, which decides whether the host has to be asked at all.
 */
import type { ChatMetadata, ChatPage, ChatPageRequest } from "../../../contract";
import { LogCategory, logger, removeChatStorage } from "../../core";
import { attempt, attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { needs } from "../needs";
import { forgetEphemeralChat, isEphemeralChat, requestedChatIds, setEphemeralChat } from "./ephemeralChats";
import { adoptMaterializedChat, ensureChatExists, UNTITLED_CHAT } from "./materialize";
import { toStoragePath } from "./projectPath";

/**
 * One shared object for each empty answer, so callers must not change it.
 */
const NO_CHATS: ChatPage = { chats: [], total: 0, hasMore: false };

/** Stores the chats of one project. Errors are logged, and the result is then empty or false. */
export class ChatStorage {
  readonly projectPath: string;
  /**
   * Follows creating, switching and leaving in this instance; the host's own value is read only in
   * loadChats.
   */
  private currentChatId: string | null = null;

  constructor(projectPath: string) {
    if (!projectPath) throw new Error("Project path is required for ChatStorage");
    this.projectPath = toStoragePath(projectPath);
    // A constructor can't wait, so loading goes on in the background and getCurrentChatId may
    // still return null right after construction.
    void attemptStep(async () => {
      await hostAPI().chatEnsureRepo?.(this.projectPath);
      await this.loadChats();
    }, "Failed to initialize chat storage");
  }

  async loadChats(): Promise<void> {
    try {
      // The list serves only the log line. If this call fails, the current chat isn't asked for.
      const chats = await hostAPI().chatGetAllChats?.(this.projectPath);
      logger.info(LogCategory.CHAT, "Loaded {} chats", chats?.length ?? 0);
      this.currentChatId = (await hostAPI().chatGetCurrentChatId?.(this.projectPath)) ?? null;
    } catch (error) {
      // Cleared before the error goes on, so that no outdated id remains after a failed load.
      this.currentChatId = null;
      throw error;
    }
  }

  refreshChatList = (): Promise<void> => attempt("Error refreshing chats", () => this.loadChats(), undefined);

  /**
   * Looks only at the host's list, so a failed request also gives false.
   */
  chatExists = async (chatId: string): Promise<boolean> =>
    (await this.listAllChats()).some(({ id }) => id === chatId);

  isActive = async (chatId: string): Promise<boolean> =>
    (await this.getActiveChats()).some(({ id }) => id === chatId);

  getCurrentChatId = (): string | null => this.currentChatId;

  isEphemeral = (chatId: string): boolean => isEphemeralChat(this.projectPath, chatId);

  /** creates a chat that exists only in this window until some of its data is stored */
  async createChat(title = UNTITLED_CHAT, chatId: string = crypto.randomUUID()): Promise<string> {
    setEphemeralChat(this.projectPath, chatId, title);
    this.currentChatId = chatId;
    return chatId;
  }

  async switchToChat(chatId: string): Promise<boolean> {
    // A chat that exists only in this window needs no answer from the host. For other chats, a
    // refusal leaves the current chat unchanged.
    const switched =
      this.isEphemeral(chatId) ||
      (await this.ask("switching to chat", (host) => host.chatSwitchChat?.(this.projectPath, chatId)));
    if (switched) this.currentChatId = chatId;
    else logger.error(LogCategory.CHAT, "Could not switch to chat {}", chatId);
    return switched;
  }

  /** Closes a chat, which can be opened again. A chat that exists only in this window is deleted. */
  closeChat = (chatId: string, forgetsUnsent = false): Promise<boolean> =>
    this.leave(chatId, () =>
      this.ask("closing chat", (host) => host.chatCloseChat?.(this.projectPath, chatId, forgetsUnsent)),
    );

  /**
   * If the caller has already moved on to another chat, `switchedToAlternative` keeps leave from
   * resetting the current chat.
   */
  deleteChat = async (chatId: string, switchedToAlternative = false): Promise<boolean> => {
    const isDeleted = await this.leave(
      chatId,
      () => this.ask("deleting chat", (host) => host.chatDeleteChat?.(this.projectPath, chatId)),
      switchedToAlternative,
    );
    // The chat's data in this window goes only after a successful deletion, since a chat that the
    // host kept still needs it.
    if (isDeleted) removeChatStorage(this.projectPath, chatId);
    return isDeleted;
  };

  private async leave(
    chatId: string,
    askHost: () => Promise<boolean>,
    keepCurrent = false,
  ): Promise<boolean> {
    // The host may be creating the chat just now, since it does so when the user begins to write a draft.
    const isWithHost = !this.isEphemeral(chatId) || requestedChatIds.has(chatId);
    // Must come after the check above, since it also removes the id from `requestedChatIds`. If
    // ensureChatExists is still waiting for the host, its promote step then finds no entry and
    // doesn't list the chat again.
    forgetEphemeralChat(this.projectPath, chatId);
    // A chat that the host was never asked to create counts as left without a request. If the host
    // refuses, the current chat and the session stay.
    const left = !isWithHost || (await askHost());
    if (!left) {
      logger.error(LogCategory.CHAT, "Could not close or delete chat {}", chatId);
      return false;
    }
    if (this.currentChatId === chatId && !keepCurrent) this.currentChatId = null;
    // Comes last, because a chat that couldn't be left still needs its session.
    await attemptStep(() => needs.purgeSession(chatId), `Could not forget the session of chat ${chatId}:`);
    return true;
  }

  /** A title that the program made up (`isMadeUp`) doesn't replace one that the user gave. Then this returns false. */
  async renameChat(chatId: string, title: string, isMadeUp = false): Promise<boolean> {
    // For a chat only in this window, the new title replaces the old one whatever `isMadeUp` says,
    // and ensureChatExists later creates the chat with it.
    if (!this.isEphemeral(chatId))
      return this.ask("renaming chat", (host) =>
        host.chatRenameChat?.(this.projectPath, chatId, title, isMadeUp),
      );
    setEphemeralChat(this.projectPath, chatId, title);
    return true;
  }

  async reopenChat(chatId: string): Promise<boolean> {
    // The check comes first, so an id that the host doesn't list never becomes the current chat
    // here.
    if (await this.chatExists(chatId)) return this.switchToChat(chatId);
    logger.warn(LogCategory.CHAT, "Cannot reopen chat {}: it does not exist", chatId);
    return false;
  }

  /**
   * Null stands for an unknown chat as well as for a failed request.
   */
  getChatMetadata = async (chatId: string): Promise<ChatMetadata | null> =>
    (await this.getChatsByIds([chatId]))[0] ?? null;

  getChatsByIds = (chatIds: string[]): Promise<ChatMetadata[]> =>
    attempt<ChatMetadata[]>("Error getting chats", () => this.fetchChatsByIds(chatIds), []);

  /**
   * Hides a failure behind an empty page; callers that must tell the two apart use fetchChatPage.
   */
  getChatPage = (request: ChatPageRequest): Promise<ChatPage> =>
    attempt("Error getting a page of chats", () => this.fetchChatPage(request), NO_CHATS);

  // The next two functions reject if the host fails, since an empty result would mean that there are no chats.

  fetchChatsByIds = async (chatIds: string[]): Promise<ChatMetadata[]> =>
    (await hostAPI().chatGetChatsByIds?.(this.projectPath, chatIds)) ?? [];

  fetchChatPage = async (request: ChatPageRequest): Promise<ChatPage> =>
    (await hostAPI().chatGetChatPage?.(this.projectPath, request)) ?? NO_CHATS;

  searchChats = (query: string): Promise<ChatMetadata[]> =>
    this.askForList("searching chats", (host) => host.chatSearchChats?.(this.projectPath, query));

  reconcileChatIndex = (): Promise<{ added: number; removed: number }> => {
    // Serves two cases: a host without this function and a failed request.
    const none = { added: 0, removed: 0 };
    return attempt(
      "Error reconciling the chat index",
      async () => (await hostAPI().chatReconcileIndex?.(this.projectPath)) ?? none,
      none,
    );
  };

  /** newest first */
  getAllChats = async (): Promise<ChatMetadata[]> =>
    (await this.listAllChats()).toSorted((a, b) => b.updatedAt - a.updatedAt);

  /** in the host's order */
  listAllChats = (): Promise<ChatMetadata[]> =>
    this.askForList("listing chats", (host) => host.chatGetAllChats?.(this.projectPath));

  getActiveChats = (): Promise<ChatMetadata[]> =>
    this.askForList("getting open chats", (host) => host.chatGetActiveChats?.(this.projectPath));

  /** Rejects if the host can't create the chat, since its data then couldn't be stored. */
  ensureChatExists = (chatId: string, fallbackTitle?: string): Promise<void> =>
    ensureChatExists(this.projectPath, chatId, fallbackTitle);

  /**
   * Inside the arrow function, the bare name means the imported function, not this property, so it
   * doesn't call itself.
   */
  adoptMaterializedChat = (chatId: string): Promise<void> => adoptMaterializedChat(this.projectPath, chatId);

  saveChatFile = (chatId: string, fileName: string, content: string): Promise<boolean> =>
    this.ask("saving a chat file", (host) =>
      host.chatSaveChatFile?.(this.projectPath, chatId, fileName, content),
    );

  isChatAvailable = (): Promise<boolean> =>
    this.ask("checking for chats", (host) => host.chatIsAvailable?.(this.projectPath));

  private async ask(
    what: string,
    question: (host: ReturnType<typeof hostAPI>) => Promise<boolean | undefined> | undefined,
  ): Promise<boolean> {
    // The question is asked inside the async function, so an error thrown by hostAPI itself is
    // handled like a rejected request. Undefined, from a host without the function, becomes false.
    return attempt(`Error ${what}`, async () => Boolean(await question(hostAPI())), false);
  }

  private askForList<T>(
    what: string,
    question: (host: ReturnType<typeof hostAPI>) => Promise<T[]> | undefined,
  ): Promise<T[]> {
    return attempt<T[]>(`Error ${what}`, async () => (await question(hostAPI())) ?? [], []);
  }
}

/**
 * Keyed by storage path, so spellings that toStoragePath makes equal share one instance and one
 * current chat.
 */
const storages = new Map<string, ChatStorage>();

export function getChatStorage(projectPath: string): ChatStorage {
  if (!projectPath) throw new Error("Project path is required to get or create ChatStorage");
  const key = toStoragePath(projectPath);
  const known = storages.get(key);
  if (known) return known;
  const storage = new ChatStorage(key);
  storages.set(key, storage);
  return storage;
}

// The optional calls let this module load where there is no window. Instances that callers already
// hold keep their old path; the next getChatStorage call builds a new one, which loads again.
// Chats that exist only in this window survive, since their records are kept elsewhere.
globalThis.window?.addEventListener?.("project:path-changed", () => {
  logger.info(LogCategory.CHAT, "Project path changed event received, clearing all chat storage instances");
  storages.clear();
});
