import { type ChatMetadata, isValidPermissionMode } from "../../contract";
import type { RequestHandlers } from "../channels";
import { ignore } from "../refuse";
import { realFolder } from "../storage/realFolder";
import { isFileName } from "./chatFolder";
import type { ChatRecord } from "./chats";
import { historyChannels } from "./historyChannels";
import type { OpenChats } from "./openChats";
import { permissionChannels } from "./permissionChannels";
import { sideRecordChannels } from "./sideRecordChannels";

export const chatsChannels = ({ chats }: { chats: OpenChats }) => ({
  requests: {
    ...listChannels(chats),
    ...historyChannels(chats),
    ...sideRecordChannels(chats),
    ...permissionChannels(chats),
  },
  messages: ignore([]),
});

/** The list of a project's chats, which of them are open, and which one is the current one. */
function listChannels(chats: OpenChats) {
  const requests = {
    "chat:ensure-repo": async (_caller, project) => {
      await chats.makeProjectFolder(project);
      // Only now there is a place where it can be noted whose chats these are.
      await chats.settle(project);
      await chats.of(project);
    },
    "chat:settle-project": async (_caller, project) => ({
      path: realFolder(project),
      formerPath: await chats.settle(project),
    }),
    "chat:is-available": (_caller, project) =>
      chats.of(project).then(
        () => true,
        () => false,
      ),
    "chat:get-all-chats": async (_caller, project) => (await chats.records(project)).map(toMetadata),
    "chat:get-active-chats": async (_caller, project) =>
      (await chats.records(project))
        .filter(({ isOpen, sessionType = "normal" }) => isOpen && sessionType === "normal")
        .sort((a, b) => a.createdAt - b.createdAt)
        .map(toMetadata),
    "chat:get-chats-by-ids": async (_caller, project, chatIds) =>
      (await (await chats.of(project)).find(chatIds.filter(isFileName))).map(toMetadata),
    "chat:get-chat-page": async (_caller, project, { offset, limit }) => {
      const all = await chats.records(project);
      const page = all.slice(offset, offset + limit).map(toMetadata);
      return { chats: page, total: all.length, hasMore: offset + page.length < all.length };
    },
    "chat:search-chats": async (_caller, project, query) => {
      const words = query.toLocaleLowerCase().split(/\s+/).filter(Boolean);
      const matches = ({ title }: ChatRecord) =>
        words.every((word) => title.toLocaleLowerCase().includes(word));
      return (await chats.records(project)).filter(matches).map(toMetadata);
    },
    "chat:reconcile-index": async (_caller, project) => (await chats.of(project)).reconcile(),
    "chat:get-current-chat-id": async (_caller, project) => (await chats.of(project)).current,

    "chat:create-chat": async (caller, project, title, id, mode) => {
      const permissionMode = isValidPermissionMode(mode) ? mode : undefined;
      return (await chats.create(project, { id, title, permissionMode }, caller)).id;
    },
    "chat:switch-chat": async (caller, project, chatId) => {
      const record = await chats.change(
        project,
        chatId,
        () => ({ isOpen: true, updatedAt: Date.now() }),
        caller,
      );
      if (record) await (await chats.of(project)).setCurrent(chatId);
      return record !== null;
    },
    "chat:close-chat": async (caller, project, chatId, forgetsUnsent) => {
      if (forgetsUnsent && (await chats.removeUnsent(project, chatId, caller))) return true;
      const closed = () => ({ isOpen: false, updatedAt: Date.now() });
      const record = await chats.change(project, chatId, closed, caller);
      const records = await chats.of(project);
      if (records.current === chatId) await records.setCurrent(null);
      return record !== null;
    },
    "chat:delete-chat": async (caller, project, chatId) => {
      await chats.remove(project, chatId, caller);
      return true;
    },
    "chat:rename-chat": async (caller, project, chatId, title) =>
      (await chats.change(project, chatId, () => ({ title, updatedAt: Date.now() }), caller)) !== null,
    "chat:fork-chat": async (caller, project, chatId, title) =>
      (await chats.fork(project, chatId, title, caller))?.id ?? null,
  } satisfies Partial<RequestHandlers>;
  return requests;
}

const toMetadata = ({
  isOpen: _isOpen,
  permissionMode: _mode,
  grants: _grants,
  seal: _seal,
  ...metadata
}: ChatRecord): ChatMetadata => metadata;
