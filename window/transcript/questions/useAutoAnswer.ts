import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { useGlobalStore } from "../../core";

interface AutoAnswer {
  /** milliseconds until the first options are taken; nothing once somebody reads the question */
  timeLeft: number | undefined;
  /** the user does something with the question */
  noteInteraction(): void;
}

const TICK_MS = 500;

/** The clock of a question that answers itself, and what stops it. */
export function useAutoAnswer(deadline: number | undefined, requestId: string | undefined): AutoAnswer {
  const isOn = useGlobalStore((state) => state.autoAnswerQuestionsInTakeTheWheel);
  const [isCancelled, setCancelled] = useState(false);
  const [timeLeft, setTimeLeft] = useState(() => (deadline ?? 0) - Date.now());
  const hasTold = useRef(false);

  useLayoutEffect(() => {
    hasTold.current = false;
    setCancelled(isOn && deadline !== undefined && deadline <= Date.now());
  }, [deadline, isOn]);
  useEffect(() => {
    if (deadline === undefined || isCancelled) return;
    const tick = () => setTimeLeft(deadline - Date.now());
    tick();
    const timer = setInterval(tick, TICK_MS);
    return () => clearInterval(timer);
  }, [deadline, isCancelled]);
  useEffect(
    () =>
      window.hostAPI?.ipc?.on("llm:question-auto-answer-cancelled", (_event, cancelled) => {
        if (cancelled.requestId === requestId) setCancelled(true);
      }),
    [requestId],
  );

  return {
    timeLeft: deadline === undefined || isCancelled || !isOn ? undefined : Math.max(0, timeLeft),
    noteInteraction: () => {
      if (deadline === undefined || !requestId) return;
      setCancelled(true);
      if (hasTold.current) return;
      hasTold.current = true;
      window.hostAPI?.cancelQuestionAutoAnswer?.(requestId);
      const detail = { requestId };
      window.dispatchEvent(new CustomEvent("vantre:question-auto-answer-interact", { detail }));
    },
  };
}
