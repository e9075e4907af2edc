import { create } from "zustand";
import { useNow } from "../../kit";

interface AutoAnswer {
  /** milliseconds until the first options are chosen automatically; undefined if that won't happen */
  timeLeft: number | undefined;
  /** stops the countdown, since the user is working on the question */
  noteInteraction(): void;
}

interface AskedClock {
  autoAnswerDeadline?: number;
  isAutoAnswerCancelled?: boolean;
  autoAnswerRequestId?: string;
}

const TICK_MS = 500;

/** The questions whose countdown the host has cancelled while this page was open. */
export const useCancelledClocks = create<ReadonlySet<string>>()(() => new Set());

/** The countdown until a question is answered automatically. The host runs it. */
export function useAutoAnswer({
  autoAnswerDeadline: deadline,
  isAutoAnswerCancelled = false,
  autoAnswerRequestId: requestId = "",
}: AskedClock): AutoAnswer {
  const isCancelled = useCancelledClocks((cancelled) => cancelled.has(requestId)) || isAutoAnswerCancelled;
  const isRunning = deadline !== undefined && !isCancelled;
  const now = useNow(isRunning ? TICK_MS : null);
  return {
    timeLeft: isRunning ? Math.max(0, deadline - now) : undefined,
    noteInteraction: () => {
      if (isRunning) window.hostAPI?.cancelQuestionAutoAnswer?.(requestId);
    },
  };
}
