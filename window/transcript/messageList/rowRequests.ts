import { startTransition } from "react";
import { flushSync } from "react-dom";
import type { AssistantMessageData } from "../../../contract";
import { chatStore } from "../../chat";
import { toolCallIdOf } from "../../engine";
import { useTaskRegistryStore } from "../../notices";
import { whenIdle } from "./whenIdle";

/** The functions that draw the rows that aren't drawn yet, by message id. */
const waitingRows = new Map<string, Set<() => void>>();

/** Registers a row that isn't drawn yet, so that other code can have it drawn early. */
export function awaitRowRequest(messageId: string, draw: () => void): () => void {
  const waiting = waitingRows.get(messageId) ?? new Set();
  waitingRows.set(messageId, waiting.add(draw));
  return () => {
    waiting.delete(draw);
    if (waiting.size === 0) waitingRows.delete(messageId);
  };
}

/** How many messages are drawn ahead, since the browser's search works best in drawn ones. */
const MOST_AHEAD = 30;
/** How long the list may take to find its scroll position before further rows are drawn. */
const SETTLED_MS = 1500;

/**
 * Draws the last messages one by one while the window is idle and no reply is running, until the returned
 * function is called.
 */
export function drawAhead(ids: readonly string[], isBusy: () => boolean): () => void {
  const left = ids.slice(-MOST_AHEAD);
  let stop = () => {};
  function wait(): void {
    const timer = setTimeout(step, SETTLED_MS);
    stop = () => clearTimeout(timer);
  }
  function step(): void {
    if (isBusy()) return wait();
    const id = left.findLast((each) => waitingRows.has(each));
    if (id === undefined) return;
    startTransition(() => {
      for (const draw of [...(waitingRows.get(id) ?? [])]) draw();
    });
    stop = whenIdle(step);
  }
  wait();
  return () => stop();
}

/** Draws the message whose tool call started an agent. Returns false if no row of the list waits to draw it. */
export function showRowOfToolCall(taskId: string): boolean {
  const task = useTaskRegistryStore.getState().getTask(taskId);
  const messages = chatStore.getState()._messagesBySession.get(task?.sessionId ?? "") ?? [];
  const message = messages.findLast(({ isUser, messageData }) => {
    const { responseContent = [] } = messageData as Partial<AssistantMessageData>;
    return (
      !isUser &&
      responseContent.some(
        (item) => item.type === "tool_event" && toolCallIdOf(item.content) === task?.toolCallId,
      )
    );
  });
  const waiting = waitingRows.get(message?.id ?? "");
  if (!task?.toolCallId || !waiting) return false;
  flushSync(() => {
    for (const draw of [...waiting]) draw();
  });
  return true;
}
