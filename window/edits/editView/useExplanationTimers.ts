/*
 * Turns pointer movement and text selection into delayed calls on the given explanations.
 * Hovering, leaving and selecting each have their own timer, and a new event cancels those it
 * overrides. The handlers keep their identity across renders, and pointer tells where the
 * explanation was asked for.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import { LogCategory, logger } from "../../logger";
import type { SideBySideRowData } from "./sideBySideRows";
import type { ChangeExplanations } from "./useChangeExplanations";

const HOVER_MS = 1000;
const SELECTION_MS = 2000;
const CLOSE_MS = 300;

interface Point {
  x: number;
  y: number;
}

/** Requests an explanation when the pointer rests on a change, or after text was selected. */
export function useExplanationTimers(explanations: ChangeExplanations) {
  // The handlers are created once, so they and their timers reach the current explanations through
  // this ref.
  const latest = useRef(explanations);
  latest.current = explanations;
  const [pointer, setPointer] = useState<Point | null>(null);
  const hover = useRef<ReturnType<typeof setTimeout>>(undefined);
  const close = useRef<ReturnType<typeof setTimeout>>(undefined);
  const selection = useRef<ReturnType<typeof setTimeout>>(undefined);

  useEffect(
    () => () => {
      for (const timer of [hover, close, selection]) clearTimeout(timer.current);
    },
    [],
  );

  const onHover = useCallback(({ index, leftData, rightData }: SideBySideRowData, at: Point) => {
    clearTimeout(hover.current);
    // Coming back to a row before the close timer fires keeps the explanation open, even over
    // unchanged lines, which have no index.
    clearTimeout(close.current);
    if (index === undefined) return;
    // While an explanation is open, moving to another change replaces its text but leaves the
    // pointer position as it was.
    const isOpen = latest.current.explanationState.diffIndex !== null;
    if (latest.current.explanationState.diffIndex === index) return;
    hover.current = setTimeout(() => {
      if (!isOpen) setPointer(at);
      latest.current.onExplanationRequest(index, leftData ?? "", rightData ?? "");
    }, HOVER_MS);
  }, []);

  const onLeave = useCallback(() => {
    clearTimeout(hover.current);
    clearTimeout(close.current);
    close.current = setTimeout(() => latest.current.onCloseExplanation(), CLOSE_MS);
  }, []);

  const onSelectionEnd = useCallback(({ clientX, clientY }: { clientX: number; clientY: number }) => {
    // Runs before the check for text, so a click that clears the selection also cancels its
    // waiting request.
    clearTimeout(selection.current);
    const text = window.getSelection()?.toString().trim();
    if (!text) return;
    // The selection takes precedence over a hover that is still waiting.
    clearTimeout(hover.current);
    setPointer({ x: clientX, y: clientY });
    selection.current = setTimeout(() => {
      logger.info(LogCategory.RENDERER, `Requesting explanation for selected text: ${text.slice(0, 50)}...`);
      latest.current.onSelectedTextExplanationRequest(text);
    }, SELECTION_MS);
  }, []);

  return { pointer, onHover, onLeave, onSelectionEnd };
}
