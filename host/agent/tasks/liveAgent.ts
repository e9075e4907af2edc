import { setTimeout as sleep } from "node:timers/promises";
import { type StopReason, summarizeToolArgs, type TaskStatus } from "../../../contract";
import type { LoopEvent } from "../loop/events";
import { type AgentChat, writeAgentChat } from "./agentChat";
import type { AgentServices } from "./agents";
import { Transcript } from "./transcript";
import type { AgentOutcome } from "./workAgent";

const SNAPSHOT_MS = 500;
/** A window that has loaded the stored chat leaves the last snapshot out, so the one before is complete. */
const LAST_SNAPSHOT_MS = 200;

export interface LiveAgent {
  start(): void;
  take(event: LoopEvent): void;
  end(outcome: AgentOutcome): Promise<void>;
}

const STOP_REASONS: Partial<Record<TaskStatus, StopReason>> = { cancelled: "user_stop", failed: "error" };

/** Shows an agent's work while it goes on, and keeps it as a chat. */
export function liveAgent(
  chat: AgentChat,
  taskId: string,
  { windows, chats, tasks }: AgentServices,
): LiveAgent {
  const transcript = new Transcript();
  let timer: NodeJS.Timeout | undefined;

  const show = (status: string) => {
    clearTimeout(timer);
    timer = undefined;
    windows.broadcast("subagent:live-event", {
      sessionId: chat.id,
      status,
      startedAt: chat.startedAt.getTime(),
      userPrompt: chat.prompt,
      segments: transcript.segments,
    });
  };
  const store = (reply: Omit<Parameters<typeof writeAgentChat>[2], "segments">) =>
    writeAgentChat(chats, chat, { segments: transcript.segments, ...reply }).catch(() => {});

  function follow({ toolCall, usageUpdate }: LoopEvent): void {
    const task = tasks.get(taskId);
    if (!task) return;
    if (toolCall) {
      const preview = summarizeToolArgs(toolCall.name, toolCall.args);
      tasks.update(taskId, {
        currentActivity: `${toolCall.name} ${preview}`,
        toolUseCount: (task.toolUseCount ?? 0) + 1,
        toolHistory: [...(task.toolHistory ?? []), { name: toolCall.name ?? "", preview, ts: Date.now() }],
      });
    }
    if (usageUpdate)
      tasks.update(taskId, {
        turnCount: (task.turnCount ?? 0) + 1,
        tokenCount: usageUpdate.prompt_tokens + usageUpdate.completion_tokens,
      });
  }

  return {
    start: () => {
      show("running");
      store({});
    },
    take: (event) => {
      transcript.take(event);
      follow(event);
      timer ??= setTimeout(() => show("running"), SNAPSHOT_MS);
    },
    end: async ({ status, text, ranOut, usage: { cost } }) => {
      transcript.endReasoning();
      show("running");
      const errorMessage = status === "failed" && !ranOut ? text : undefined;
      await store({ stopReason: STOP_REASONS[status] ?? "response_finish", errorMessage, cost });
      sleep(LAST_SNAPSHOT_MS).then(() => show(status));
    },
  };
}
