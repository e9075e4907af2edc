/*
 * Builds the table of request handlers through which a window lists, opens, changes and closes the
 * chats of a project. Handlers wrapped by `inProject` are given a `Project`, while the last two
 * take a folder and look the project up themselves through `known`. Lists are read from the
 * records that `chats.of(project)` gives; changes to a single chat go through `chats`, along with
 * the caller. `toMetadata` cuts full records down before they are sent back.
 */
import { type ChatMetadata, hostText, isValidPermissionMode } from "../../contract";
import { inSteps } from "../async/createPause";
import type { RequestHandlers } from "../channels";
import { inProject } from "../channels/inProject";
import { ignore } from "../channels/refuse";
import { answers, LONGEST_WAIT_MS } from "../storage/answers";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { isFileName } from "./chatFolder";
import type { ChatRecord, ListedChat } from "./chats";
import { historyChannels } from "./historyChannels";
import type { OpenChats } from "./openChats";
import { permissionChannels } from "./permissionChannels";
import { sideRecordChannels } from "./sideRecordChannels";

export const chatsChannels = ({ chats, known }: { chats: OpenChats; known: KnownProjects }) => ({
  requests: {
    ...listChannels(chats, known),
    ...historyChannels(chats, known),
    ...sideRecordChannels(chats, known),
    ...permissionChannels(chats, known),
  },
  messages: ignore([]),
});

function listChannels(chats: OpenChats, known: KnownProjects) {
  const list = async (project: Project, choose = (all: ListedChat[]) => all): Promise<ChatMetadata[]> => {
    const records = await chats.of(project);
    const chosen: ChatMetadata[] = [];
    // `choose` has already cut the list down, so full records are fetched for the chosen chats
    // alone. A listed chat for which `get` finds no record is left out, so the result can be
    // shorter than the choice.
    await inSteps(choose(records.list()), ({ id }) => {
      const record = records.get(id);
      if (record) chosen.push(toMetadata(record));
    });
    return chosen;
  };
  const requests = inProject(known, {
    "chat:ensure-repo": async (_caller, project) => {
      await chats.makeProjectFolder(project);
      // If the project was moved or copied, `settle` corrects its chats. It writes into the folder for chats, so this
      // folder has to be made first.
      await chats.settle(project);
      await chats.of(project);
    },
    "chat:is-available": (_caller, project) =>
      chats.of(project).then(
        () => true,
        () => false,
      ),
    "chat:get-active-chats": (_caller, project) =>
      list(project, (all) =>
        all
          .filter(({ isOpen, sessionType = "normal" }) => isOpen && sessionType === "normal")
          .sort((a, b) => a.createdAt - b.createdAt),
      ),
    "chat:get-chats-by-ids": async (_caller, project, chatIds) =>
      (await (await chats.of(project)).find(chatIds.filter(isFileName))).map(toMetadata),
    "chat:get-chat-page": async (_caller, project, { offset, limit }) => {
      // `list` returns the page alone, so the callback notes the full count before it slices.
      let total = 0;
      const page = await list(project, (all) => {
        total = all.length;
        return all.slice(offset, offset + limit);
      });
      // With 45 chats and a limit of 20, offset 20 gives 20 + 20 < 45, so more follow; offset 40
      // gives a page of 5, and 40 + 5 < 45 is false.
      return { chats: page, total, hasMore: offset + page.length < total };
    },
    "chat:search-chats": (_caller, project, query) => {
      // " Fix  login" becomes "fix" and "login". An empty query leaves no words, and `every` on an
      // empty list is true, so it finds all chats.
      const words = query.toLocaleLowerCase().split(/\s+/).filter(Boolean);
      const matches = ({ title }: ListedChat) =>
        words.every((word) => title.toLocaleLowerCase().includes(word));
      return list(project, (all) => all.filter(matches));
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
      // `change` gives null for an unknown chat. The current chat is set only after this check, so
      // a wrong id can't replace it.
      if (record) await (await chats.of(project)).setCurrent(chatId);
      return record !== null;
    },
    "chat:close-chat": async (caller, project, chatId, forgetsUnsent) => {
      // If the unsent chat was removed, nothing is left to close. Otherwise it's closed like any
      // other and stays in the project.
      if (forgetsUnsent && (await chats.removeUnsent(project, chatId, caller))) return true;
      return chats.close(project, chatId, caller);
    },
    "chat:delete-chat": async (caller, project, chatId) => {
      await chats.remove(project, chatId, caller);
      return true;
    },
    "chat:rename-chat": (caller, project, chatId, title, isMadeUp) =>
      chats.rename(project, chatId, title, caller, isMadeUp),
    "chat:fork-chat": async (caller, project, chatId, title) =>
      (await chats.fork(project, chatId, title, caller))?.id ?? null,
  });
  return {
    ...requests,
    // This request can name a project that isn't open. If the project lies on a drive that doesn't answer,
    // `known.at` would block the whole program.
    "chat:get-all-chats": async (_caller, folder) => {
      if (await answers(folder, LONGEST_WAIT_MS)) return list(known.at(folder));
      throw new Error(hostText("projectSilent", { folder }));
    },
    "chat:settle-project": async (_caller, given) => {
      const project = await known.open(given);
      const { id, folder } = project;
      // If the disk is read-only, `settle` fails. The project can still be opened and read.
      await chats.settle(project).catch(() => {});
      // A name is dropped if it's the id of a known project. If "/a/app" is such an id, the names
      // "/a/link" and "/a/app" leave only "/a/link".
      const isFree = (name: string) => known.all().every((one) => one.id !== name);
      return { path: folder, id, otherNames: [...new Set([given, folder])].filter(isFree) };
    },
  } satisfies Partial<RequestHandlers>;
}

/**
 * A field added to `ChatRecord` reaches the windows unless it's also taken out here, and the type
 * check won't point this out.
 */
const toMetadata = ({
  isOpen: _isOpen,
  isNamedByUser: _isNamed,
  permissionMode: _mode,
  grants: _grants,
  seal: _seal,
  ...metadata
}: ChatRecord): ChatMetadata => metadata;
