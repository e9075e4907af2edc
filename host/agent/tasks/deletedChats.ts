/**
 * When a chat is deleted, its tasks are deleted too, and so are the chats of the agents that it has started. But an
 * agent's chat is kept if the user has copied the deleted chat, since the copy still refers to it.
 */

import { createReadStream, existsSync } from "node:fs";
import { lstat } from "node:fs/promises";
import { join } from "node:path";
import { agentsOf } from "../../chats/agentsOf";
import { isFileName } from "../../chats/chatFolder";
import type { ListedChat } from "../../chats/chats";
import { HISTORY_FILE } from "../../chats/history/openHistories";
import { ANY_UUID, layoutsIn } from "../../chats/movedProjects";
import type { OpenChats } from "../../chats/openChats";
import { CHAT_FILE } from "../../chats/records/chatRecords";
import { ignoreMissing } from "../../storage/ignoreMissing";
import type { Project } from "../../storage/knownProjects";
import type { Runs } from "../runs/runs";
import type { Notifications } from "./notifications";
import type { Tasks } from "./tasks";

interface Services {
  chats: OpenChats;
  agent: { runs: Pick<Runs, "abortChat">; tasks: Tasks; notifications: Pick<Notifications, "clear"> };
  reportDamage(what: string): void;
}

const LONGEST_ID = 200;
/**
 * An agent's id in the result of the call that started the agent. Elsewhere in a chat's history, an id can also come
 * from a search through past chats.
 */
const ID_IN_RESULT = new RegExp(`(?<="session_id":")${ANY_UUID.source}`, "g");

/**
 * Cleans up after each deleted chat. If the program ended before it had cleaned up, the returned function does the rest
 * at the next start.
 */
export function followDeletedChats({ chats, agent, reportDamage }: Services) {
  const { runs, tasks, notifications } = agent;
  const startedAt = Date.now();

  chats.onChange(({ project, chatId, isRemoved, isMoved, isUnsent }) => {
    if (isRemoved && !isMoved && !isUnsent)
      clearAfter(project, chatId).catch((error: Error) => reportDamage(error.message));
  });

  async function clearAfter(project: Project, chatId: string): Promise<void> {
    // Running agents and commands end first, since they could still write files that are deleted here.
    await Promise.all([runs.abortChat(chatId), tasks.stopAll(chatId)]);
    // The whole project may have been deleted with the chat.
    const isProjectThere = existsSync(chats.projectFolder(project));
    const agents = isProjectThere ? agentsOf(chatId, await chats.records(project)) : [];
    await tasks.remove(chatId, await removeUnlessCopied(project, agents));
    notifications.clear(chatId);
    if (isProjectThere) await chats.clearRemains(project, chatId);
  }

  /** Removes agents' chats, except those that a copy of the deleted chat still shows. Returns the kept ids. */
  async function removeUnlessCopied(project: Project, agents: ListedChat[]): Promise<Set<string>> {
    const copies = await findCopies(project, agents);
    for (const { id } of agents) {
      const parentSessionId = copies.get(id);
      if (parentSessionId) await chats.change(project, id, () => ({ parentSessionId }));
      else await chats.remove(project, id);
    }
    return new Set(copies.keys());
  }

  /**
   * Copying a chat doesn't copy its agents' chats, so the copy shows those of the original. This finds such a copy for
   * each agent: a later chat whose history has the call that started the agent.
   */
  async function findCopies(project: Project, agents: ListedChat[]): Promise<Map<string, string>> {
    const copies = new Map<string, string>();
    if (agents.length === 0) return copies;
    const oldest = Math.min(...agents.map(({ createdAt }) => createdAt));
    for (const { id, sessionType, createdAt } of await chats.records(project)) {
      if (sessionType === "headless" || createdAt < oldest) continue;
      const history = join(chats.folder(project, id).path, HISTORY_FILE);
      for (const agentId of await findIds(history, agents, ID_IN_RESULT, callsOfStopped()))
        copies.set(agentId, id);
    }
    return copies;
  }

  /**
   * A chat's history normally contains an agent's id in the result of the call that started the agent. If the agent was
   * stopped, that result lacks the id. So this returns the ids of stopped agents, each with the id of its call, which
   * can be looked for instead.
   */
  const callsOfStopped = () =>
    tasks
      .list()
      .flatMap(({ status, childSessionId, toolCallId }): [string, string][] =>
        status === "cancelled" && childSessionId && toolCallId ? [[childSessionId, toolCallId]] : [],
      );

  return async function clearLeft(project: Project): Promise<void> {
    if (!existsSync(chats.projectFolder(project))) return;
    // This throws if the chats can't be listed. Without the list, existing chats could be taken for deleted ones.
    await (await chats.of(project)).reconcile();
    const records = await chats.records(project);
    const listed = new Set(records.map(({ id }) => id));
    const isDeleted = async (parent: string) =>
      !listed.has(parent) &&
      isFileName(parent) &&
      !(await chats.record(project, parent)) &&
      (await isMissing(join(chats.folder(project, parent).path, CHAT_FILE))) &&
      (await isMissing(join(chats.folder(project, parent).path, HISTORY_FILE)));
    const left: ListedChat[] = [];
    for (const parent of new Set(records.map(({ parentSessionId }) => parentSessionId)))
      if (parent && (await isDeleted(parent))) left.push(...agentsOf(parent, records));
    if (left.length === 0) return;
    const inTabs = new Set<string>();
    for (const layout of layoutsIn(chats.projectFolder(project)))
      for (const id of await findIds(layout, left, ANY_UUID)) inTabs.add(id);
    await removeUnlessCopied(
      project,
      left.filter(({ id, isOpen, updatedAt }) => !isOpen && !inTabs.has(id) && updatedAt <= startedAt),
    );
  };
}

const isMissing = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => false,
    ({ code }: NodeJS.ErrnoException) => code === "ENOENT",
  );

/** Finds out which of the agents a file mentions, by the agents' own ids or by the ids of their calls. */
async function findIds(
  path: string,
  agents: ListedChat[],
  idPattern: RegExp,
  calls: [agentId: string, callId: string][] = [],
): Promise<Set<string>> {
  const ids = new Set(agents.map(({ id }) => id));
  const ownCalls = calls.filter(([id]) => ids.has(id));
  const found = new Set<string>();
  let before = "";
  const search = async () => {
    for await (const piece of createReadStream(path, "latin1")) {
      const text = before + piece;
      for (const [id] of text.matchAll(idPattern)) if (ids.has(id)) found.add(id);
      for (const [id, callId] of ownCalls) if (text.includes(callId)) found.add(id);
      before = text.slice(-LONGEST_ID);
    }
  };
  await search().catch(ignoreMissing);
  return found;
}
