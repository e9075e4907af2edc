/*
 * Keeps one store for each project with the chats known so far and the position in the host's
 * paged list. Actions such as renaming and deleting ask the host first and change the records and
 * tabs only after it agrees. Their failures are logged and returned as false. Pages are merged
 * into the known records, so the map can hold chats that no page has delivered. Stores are created
 * on first request and kept in a module-wide map, and a request without a path falls back to the
 * key used last.
 */
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { ChatMetadata } from "../../../contract";
import { LogCategory, logger, usePaneLayoutStore } from "../../core";
import { attemptStep } from "../attempt";
import { needs } from "../needs";
import { type ChatStorage, getChatStorage } from "../persistence/chatStorage";
import { normalizeProjectPath } from "../persistence/projectPath";
import { chatStore } from "../store/chatStore";
import { removeChatTabs, retitleChatTab, tabStoresOfChat } from "../tabs/liveTabStores";
import { getCurrentTabStoreActions } from "../tabs/publishedActions";
import type { ChatPagination, ChatRecord, ChatRegistry } from "./types";

/**
 * `hasMore` starts as true, or the first page would never be requested. The total is unknown until
 * a page has arrived.
 */
const FIRST_PAGE: ChatPagination = { loadedOffset: 0, total: null, hasMore: true, isLoading: false };
const PAGE_SIZE = 20;

/** Includes the chat's tab group, which `toPageRecord` leaves out. */
export const toChatRecord = (chat: ChatMetadata): ChatRecord => ({
  id: chat.id,
  title: chat.title,
  createdAt: chat.createdAt,
  updatedAt: chat.updatedAt,
  parentSessionId: chat.parentSessionId,
  sessionType: chat.sessionType,
  groupId: chat.groupId,
  groupName: chat.groupName,
});

const toPageRecord = ({ id, title, createdAt, updatedAt, sessionType, parentSessionId }: ChatMetadata) => ({
  id,
  title,
  createdAt,
  updatedAt,
  ...(sessionType && { sessionType }),
  ...(parentSessionId && { parentSessionId }),
});

/**
 * Sorts in place, so it must be given a fresh array, as `list` does.
 */
const newestFirst = (records: ChatRecord[]): ChatRecord[] =>
  records.sort((a, b) => b.updatedAt - a.updatedAt);

/**
 * A chat without a session type counts as ordinary. Deleted ones and other types, such as
 * "headless", are hidden from both lists.
 */
const isOrdinary = ({ deletedAt, sessionType }: ChatRecord): boolean =>
  !deletedAt && (!sessionType || sessionType === "normal");

/** The list of a project's chats, and the user's actions on them. */
function createChatRegistry(projectPath?: string): StoreApi<ChatRegistry> {
  return createStore<ChatRegistry>()((set, get) => {
    const storage = (): ChatStorage => getChatStorage(projectPath ?? "");
    const list = (filter: (record: ChatRecord) => boolean) =>
      newestFirst([...get().chatsById.values()].filter(filter));

    // Does nothing for an unknown chat, so no incomplete record can get into the map.
    function change(chatId: string, fields: Partial<ChatRecord>): void {
      const record = get().chatsById.get(chatId);
      if (record) get().upsertChats([{ ...record, ...fields }]);
    }

    /** Logs errors instead of throwing them. */
    async function attempted(what: string, task: () => Promise<boolean>): Promise<boolean> {
      try {
        if (await task()) return true;
        logger.error(LogCategory.CHAT, `ChatRegistry: Failed to ${what}`);
      } catch (error) {
        logger.error(LogCategory.CHAT, `ChatRegistry: Failed to ${what}: {}`, String(error));
      }
      return false;
    }

    // Looks in the map first and asks the host only for a chat that isn't there. What the host
    // finds is added to the map, so a later `change` has a record to work on.
    async function findRecord(chatId: string): Promise<ChatRecord | undefined> {
      if (!get().chatsById.has(chatId)) {
        const found = await storage().getChatMetadata(chatId);
        if (found) get().upsertChats([toChatRecord(found)]);
      }
      return get().chatsById.get(chatId);
    }

    async function retitle(chatId: string, title: string, isMadeUp = false): Promise<boolean> {
      // Nothing in the window changes until the host has accepted the title, so a refusal needs no
      // undoing.
      if (!(await storage().renameChat(chatId, title, isMadeUp))) return false;
      change(chatId, { title, updatedAt: Date.now() });
      retitleChatTab(chatId, title);
      // Not awaited: the rename counts as done whatever becomes of this reload.
      if (projectPath) void attemptStep(() => needs.reloadStudioChats(projectPath));
      return true;
    }

    return {
      chatsById: new Map(),
      pagination: FIRST_PAGE,

      upsertChats: (records) => {
        // The map is copied because subscribers compare by reference and would miss a change made
        // in place. A record with a known id is replaced as a whole, not merged, so `change`
        // passes all of its fields.
        const chatsById = new Map(get().chatsById);
        for (const record of records) chatsById.set(record.id, record);
        set({ chatsById });
      },
      replaceAllChats: (records) => {
        set({ chatsById: new Map(records.map((record) => [record.id, record])) });
        logger.info(LogCategory.CHAT, "ChatRegistry: holds {} chats", records.length);
      },
      forgetChat: (chatId) => {
        const { pagination, chatsById: known } = get();
        // An unknown chat must not lower the offset below.
        if (!known.has(chatId)) return;
        const chatsById = new Map(known);
        chatsById.delete(chatId);
        // Pages are loaded by offset, and all later chats have moved up by one. Loading a chat twice does no harm.
        const loadedOffset = Math.max(0, pagination.loadedOffset - 1);
        set({ chatsById, pagination: { ...pagination, loadedOffset } });
      },
      touchChat: (chatId) => {
        // The list and the studio receive the same time. The chat storage isn't called here.
        const updatedAt = Date.now();
        change(chatId, { updatedAt });
        if (projectPath) void attemptStep(() => needs.touchStudioChat(projectPath, chatId, updatedAt));
      },

      renameChat: (chatId, title) => attempted(`rename chat ${chatId}`, () => retitle(chatId, title)),
      // Unlike `renameChat`, this gives the caller no result, and it passes on that the title is
      // made up.
      proposeTitle: async (chatId, title) => {
        await attemptStep(() => retitle(chatId, title, true), `Could not name chat ${chatId}:`);
      },

      closeChat: async (chatId) => {
        if (!get().chatsById.has(chatId)) {
          logger.warn(LogCategory.CHAT, "ChatRegistry: Cannot close unknown chat {}", chatId);
          return;
        }
        await attempted(`close chat ${chatId}`, async () => {
          if (!(await storage().closeChat(chatId))) return false;
          // The record stays in the map, unlike after deletion. Once the chat's id is no longer
          // among the open ones, `listInactive` returns it.
          change(chatId, { updatedAt: Date.now() });
          for (const { removeTab } of tabStoresOfChat(chatId)) removeTab(chatId);
          return true;
        });
      },

      deleteChat: (chatId) =>
        attempted(`delete chat ${chatId}`, async () => {
          if (!(await storage().deleteChat(chatId))) return false;
          get().forgetChat(chatId);
          removeChatTabs(chatId);
          return true;
        }),

      reopenChat: (chatId) =>
        attempted(`reopen chat ${chatId}`, async () => {
          // The record supplies the title and creation time for the new tab, so a chat that
          // neither the map nor the host knows can't be reopened.
          const record = await findRecord(chatId);
          if (!record) return false;
          if (projectPath) chatStore.getState().setSessionProject(chatId, projectPath);
          if (!(await storage().reopenChat(chatId))) return false;
          const updatedAt = Date.now();
          change(chatId, { updatedAt });
          const tabs = getCurrentTabStoreActions();
          if (!tabs) return false;
          tabs.addTab({
            id: chatId,
            title: record.title,
            type: "chat",
            createdAt: record.createdAt,
            updatedAt,
            isActive: true,
            chatId,
            paneId: usePaneLayoutStore.getState().activePaneId,
          });
          // The tab must have been added before it can be selected.
          tabs.handleSelectTab(chatId, { moveToActivePane: true });
          return true;
        }),

      listInactive: (openChatIds) => list((record) => isOrdinary(record) && !openChatIds.has(record.id)),
      listActive: (openChatIds) => list((record) => isOrdinary(record) && openChatIds.has(record.id)),
      getChat: (chatId) => get().chatsById.get(chatId),

      loadNextPage: async (limit = PAGE_SIZE) => {
        const { isLoading, hasMore, loadedOffset } = get().pagination;
        // Views may ask repeatedly while a page is on its way. Without this check, two calls would
        // fetch the same offset and both count it.
        if (isLoading || !hasMore) return;
        set({ pagination: { ...get().pagination, isLoading: true } });
        const isLoaded = await attempted("load the next page", async () => {
          const page = await storage().fetchChatPage({ offset: loadedOffset, limit });
          get().upsertChats(page.chats.map(toPageRecord));
          set({
            pagination: {
              loadedOffset: loadedOffset + page.chats.length,
              total: page.total,
              hasMore: page.hasMore,
              isLoading: false,
            },
          });
          return true;
        });
        // Only the loading flag is reset. The offset stays, so the next call asks for the same
        // page again.
        if (!isLoaded) set({ pagination: { ...get().pagination, isLoading: false } });
      },
      refreshChats: async () => {
        await attempted("refresh the chats", async () => {
          // Fetches again as many chats as were already loaded, in one request from the start: 45
          // after an offset of 45, but 20 if nothing was loaded yet.
          const limit = Math.max(get().pagination.loadedOffset, PAGE_SIZE);
          const page = await storage().fetchChatPage({ offset: 0, limit });
          get().upsertChats(page.chats.map(toPageRecord));
          // Never moves backwards. If 45 were loaded and 43 arrive, the offset stays at 45.
          const loadedOffset = Math.max(page.chats.length, get().pagination.loadedOffset);
          set({ pagination: { loadedOffset, total: page.total, hasMore: page.hasMore, isLoading: false } });
          return true;
        });
      },
      // The records stay. Loading starts again at offset 0 and replaces known chats by id.
      resetPagination: () => set({ pagination: FIRST_PAGE }),
    };
  });
}

const registries = new Map<string, StoreApi<ChatRegistry>>();
/**
 * Shared by all callers: each request with a path changes what the next request without one
 * returns.
 */
let lastKey = "";

/** Without a path, returns the registry that was used last, or a shared one that belongs to no project. */
export function getChatRegistryStore(projectPath?: string | null): StoreApi<ChatRegistry> {
  if (projectPath) lastKey = normalizeProjectPath(projectPath);
  const known = registries.get(lastKey);
  if (known) return known;
  // Later requests with another spelling of the path get this same registry, which goes on using
  // the path it was created with. Without a path, this is reached only while no project has been
  // asked for.
  const registry = createChatRegistry(projectPath ?? undefined);
  registries.set(lastKey, registry);
  return registry;
}

/**
 * Neither creates a registry nor changes which one was used last.
 */
export const peekChatRegistryStore = (projectPath: string): StoreApi<ChatRegistry> | null =>
  registries.get(normalizeProjectPath(projectPath)) ?? null;

/** If the selector returns a list, the view only redraws when the list's records change. */
export const useChatRegistry = <Slice>(
  selector: (registry: ChatRegistry) => Slice,
  projectPath?: string | null,
): Slice => useStore(getChatRegistryStore(projectPath), useShallow(selector));

/** The registry's actions. They are the same object as long as the registry is the same. */
export const useChatRegistryActions = (
  projectPath?: string | null,
): Omit<ChatRegistry, "chatsById" | "pagination"> => getChatRegistryStore(projectPath).getInitialState();
