import { create } from "zustand";
import { useNow } from "../../kit";

interface AutoAnswer {
  /** milliseconds until the first options are taken; nothing once somebody reads the question */
  timeLeft: number | undefined;
  /** the user does something with the question */
  noteInteraction(): void;
}

interface AskedClock {
  autoAnswerDeadline?: number;
  isAutoAnswerCancelled?: boolean;
  autoAnswerRequestId?: string;
}

const TICK_MS = 500;

/** The questions whose deadline the host called off since they came to this page. */
export const useCancelledClocks = create<ReadonlySet<string>>()(() => new Set());

/** The host's clock of a question that answers itself, and what stops it. */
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
