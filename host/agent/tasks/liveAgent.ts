/*
 * Turns the events of a running agent into a transcript, progress fields of its task, and live
 * updates for the pages that show its chat. `take` records each event at once, but leaves the
 * sending to a timer that further events share. `show` compares the present state with `shown`,
 * the state last sent, and sends only the difference. `start` must come first, since it subscribes
 * to newly opened windows and stores the chat; `end` stores the finished reply and unsubscribes.
 */
import {
  type StopReason,
  type SubagentSnapshot,
  summarizeToolArgs,
  type TaskStatus,
} from "../../../contract";
import { applyChange, changeBetween, type ValueChange } from "../../../contract/valueChange";
import type { LoopEvent } from "../loop/events";
import { type AgentChat, writeAgentChat } from "./agentChat";
import type { AgentServices } from "./agents";
import { Transcript } from "./transcript";
import type { AgentOutcome } from "./workAgent";

const SNAPSHOT_MS = 500;

export interface LiveAgent {
  start(): void;
  take(event: LoopEvent): void;
  end(outcome: AgentOutcome): Promise<void>;
}

const STOP_REASONS: Partial<Record<TaskStatus, StopReason>> = { cancelled: "user_stop", failed: "error" };

/**
 * A chat can start an agent. This shows the agent's work in Vantre's windows while the agent runs, and stores it as a
 * chat.
 */
export function liveAgent(
  chat: Omit<AgentChat, "modelLabel">,
  taskId: string,
  { windows, turns, chats, tasks }: AgentServices,
): LiveAgent {
  const transcript = new Transcript();
  let timer: NodeJS.Timeout | undefined;
  let endFollowing = () => {};
  /** a copy of what the windows show now, so that only changes are sent */
  let shown: SubagentSnapshot | undefined;

  const show = (status: string) => {
    // A direct call replaces a pending timed one, so a timer set before `end` can't report
    // "running" after the final status.
    clearTimeout(timer);
    timer = undefined;
    const pages = turns.pagesThatShow(chat.id);
    if (!pages.length) {
      // Pages that open later have none of the earlier changes, so the next comparison must start
      // from nothing.
      shown = undefined;
      return;
    }
    const found = changeBetween(shown, {
      sessionId: chat.id,
      status,
      startedAt: chat.startedAt.getTime(),
      userPrompt: chat.prompt,
      segments: transcript.segments,
      retry: tasks.get(taskId)?.retry,
    } satisfies SubagentSnapshot);
    if (!found) return;
    // The transcript goes on changing its segments in place. Without a copy, `shown` could change
    // along with them, and the next comparison would miss the new text.
    const change: ValueChange = structuredClone(found);
    shown = applyChange(shown, change) as SubagentSnapshot;
    for (const page of pages) windows.send(page, "subagent:live-event", { sessionId: chat.id, change });
  };
  /** Sends everything again when a window begins to show the agent. */
  const showWhole = (chatId: string) => {
    if (chatId !== chat.id) return;
    shown = undefined;
    show("running");
  };
  const store = (reply: Omit<Parameters<typeof writeAgentChat>[2], "segments">) =>
    writeAgentChat(
      chats,
      { ...chat, modelLabel: tasks.get(taskId)?.model ?? "" },
      { segments: transcript.segments, ...reply },
    ).catch(() => {});

  function follow({ transientRetry, delta, toolCallStart, toolCall, usageUpdate }: LoopEvent): void {
    const task = tasks.get(taskId);
    if (!task) return;
    // The first text or tool call after a retry clears the notice, because `transientRetry` is
    // undefined then.
    if (transientRetry || (task.retry && (delta || toolCallStart)))
      tasks.update(taskId, { retry: transientRetry });
    if (toolCall) {
      const preview = summarizeToolArgs(toolCall.name, toolCall.args);
      tasks.update(taskId, {
        currentActivity: `${toolCall.name} ${preview}`,
        toolUseCount: (task.toolUseCount ?? 0) + 1,
        toolHistory: [...(task.toolHistory ?? []), { name: toolCall.name ?? "", preview, ts: Date.now() }],
      });
    }
    // The token count is replaced, not summed: 900 + 100 tokens and then 1200 + 50 leave 1250,
    // with two turns counted.
    if (usageUpdate)
      tasks.update(taskId, {
        turnCount: (task.turnCount ?? 0) + 1,
        tokenCount: usageUpdate.prompt_tokens + usageUpdate.completion_tokens,
      });
  }

  return {
    start: () => {
      endFollowing = turns.onShown(showWhole);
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
      // Vantre's windows ignore the text of an ended agent. So the last text is sent while the agent still
      // counts as running.
      show("running");
      const errorMessage = status === "failed" && !ranOut ? text : undefined;
      await store({ stopReason: STOP_REASONS[status] ?? "response_finish", errorMessage, cost });
      // Unsubscribing comes before the final status, or a window opened later would be sent
      // "running" again.
      endFollowing();
      show(status);
    },
  };
}
