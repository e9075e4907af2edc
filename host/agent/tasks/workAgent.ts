import type { ModelPreset, RequestUsage, TaskStatus } from "../../../contract";
import type { Actor } from "../actor";
import { LoopFailure } from "../loop/loopFailure";
import { hideSecrets } from "../loop/providerFailure";
import type { Steering } from "../loop/steering";
import type { AgentServices } from "./agents";
import { liveAgent } from "./liveAgent";
import type { Slots } from "./slots";

export interface AgentWork {
  taskId: string;
  chatId: string;
  name: string;
  prompt: string;
  preset: ModelPreset;
  mostCalls?: number;
  parent: Actor;
  startedAt: Date;
  steering: Steering;
  signal: AbortSignal;
}

export interface AgentOutcome {
  status: TaskStatus;
  /** the agent's report, or what went wrong */
  text: string;
  /** the agent used up its tool calls before it was done */
  ranOut: boolean;
  usage: RequestUsage;
}

const instructions = (projectDir: string): string =>
  `You are an agent that carries out one task in the project ${projectDir}. Nobody answers while you work, so decide yourself and say what you decided. With your first look at the project, and before you run, query or change anything, read AGENTS.md or CLAUDE.md at its root, if there is one. Keep to it, also in what you answer. Your last message goes to the one who gave you the task: make it a complete report, with the paths of files that matter.`;

/**
 * Runs an agent that a chat has started. Only a certain number of agents may work at the same time, so the agent may
 * first have to wait for others. If it fails, this function returns the failure as the outcome instead of throwing it.
 */
export async function workAgent(
  work: AgentWork,
  slots: Slots,
  services: AgentServices,
): Promise<AgentOutcome> {
  const { taskId, chatId, name, prompt, preset, mostCalls, parent, startedAt, steering, signal } = work;
  const { chats, tasks, notifications, runLoop, pathsOf } = services;
  const { project } = parent;
  const live = liveAgent({ id: chatId, project, prompt, startedAt }, taskId, services);
  const standIn = parent.models?.mode === "helper" ? parent.models.main : undefined;
  let release = () => {};

  async function run(): Promise<AgentOutcome> {
    try {
      const chat = { id: chatId, title: name, permissionMode: parent.mode() };
      await chats.create(project, { ...chat, sessionType: "headless", parentSessionId: parent.chatId });
      release = await slots.take(signal);
      tasks.update(taskId, { status: "running" });
      live.start();
      const { text, ranOut, usage } = await runLoop({
        preset,
        standIn,
        onStandIn: () => tasks.update(taskId, { model: standIn?.displayName || standIn?.name }),
        messages: [
          { role: "system", content: instructions(project.folder) },
          { role: "user", content: prompt },
        ],
        actor: {
          chatId,
          project,
          mode: parent.mode,
          options: parent.options,
          paths: pathsOf(project, chatId),
          agent: { name, parentChatId: parent.chatId },
        },
        worksFor: { chatId: parent.chatId, project },
        steering,
        signal,
        emit: live.take,
        mostCalls,
        finishesAnswers: true,
        isUnattended: true,
      });
      const status = signal.aborted ? "cancelled" : ranOut ? "failed" : "completed";
      const note = ranOut ? `(It used up its ${mostCalls} tool calls before it was done.)\n` : "";
      return { status, text: note + text, ranOut, usage };
    } catch (failure) {
      const usage = failure instanceof LoopFailure ? failure.usage : {};
      const text = hideSecrets((failure as Error).message ?? String(failure), [preset.apiKey ?? ""]);
      return { status: signal.aborted ? "cancelled" : "failed", text, ranOut: false, usage };
    } finally {
      release();
    }
  }

  const outcome = await run();
  // The agent may have left tasks running in the background. They end with it.
  await tasks.stopAll(chatId);
  notifications.clear(chatId);
  await live.end(outcome);
  return outcome;
}
