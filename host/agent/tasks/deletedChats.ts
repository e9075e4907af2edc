/**
 * Deleting a chat also deletes its agents' chats and the records of its tasks. If a copy of the chat still shows the
 * agents, their chats stay and belong to the copy.
 */

import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { agentsOf } from "../../chats/agentsOf";
import type { ListedChat } from "../../chats/chats";
import { HISTORY_FILE } from "../../chats/history/openHistories";
import { ignoreMissing } from "../../chats/ignoreMissing";
import type { OpenChats } from "../../chats/openChats";
import type { Project } from "../../storage/knownProjects";
import type { Runs } from "../runs/runs";
import type { Notifications } from "./notifications";
import type { Tasks } from "./tasks";

interface Services {
  chats: OpenChats;
  agent: { runs: Pick<Runs, "abortChat">; tasks: Tasks; notifications: Pick<Notifications, "clear"> };
  reportDamage(what: string): void;
}

/** Cleans up after each chat that is deleted. */
export function followDeletedChats({ chats, agent, reportDamage }: Services): void {
  const { runs, tasks, notifications } = agent;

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

  /**
   * Removes agents' chats. Those that a copy of the deleted chat still shows are given to the copy, and their ids are
   * returned.
   */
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
   * Finds, for each agent, a copy of the chat that started it. A copy is a later chat that names the agent or its
   * starting call.
   */
  async function findCopies(project: Project, agents: ListedChat[]): Promise<Map<string, string>> {
    const copies = new Map<string, string>();
    if (agents.length === 0) return copies;
    const calls = new Map(tasks.list().map(({ childSessionId, toolCallId }) => [childSessionId, toolCallId]));
    const oldest = Math.min(...agents.map(({ createdAt }) => createdAt));
    for (const { id, sessionType, createdAt } of await chats.records(project)) {
      if (sessionType === "headless" || createdAt < oldest) continue;
      const history = await readFile(join(chats.folder(project, id).path, HISTORY_FILE)).catch(ignoreMissing);
      const isNamed = (name: string | undefined) => name !== undefined && history?.includes(name);
      for (const { id: agentId } of agents)
        if (isNamed(agentId) || isNamed(calls.get(agentId))) copies.set(agentId, id);
    }
    return copies;
  }
}
