import { useLayoutEffect, useRef, useState } from "react";
import { createRevealPacer } from "./createRevealPacer";

interface StreamingRevealOptions {
  enabled: boolean;
  /** shows the whole text at once */
  finalized: boolean;
  sprint?: boolean;
  rateMultiplier?: number;
  /** the text is complete, though perhaps not fully shown yet */
  textComplete?: boolean;
  onDrainingChange?(isDraining: boolean): void;
}

/** The part of a growing text that is visible now. Text that is there at the start is shown at once. */
export function useStreamingReveal(
  text: string,
  {
    enabled,
    finalized,
    sprint = false,
    rateMultiplier = 1,
    textComplete = false,
    ...rest
  }: StreamingRevealOptions,
): string {
  const [shownLength, setShownLength] = useState(text.length);
  const onDrainingChange = useRef(rest.onDrainingChange);
  onDrainingChange.current = rest.onDrainingChange;
  const isAnimated = enabled && !finalized;
  const pacer = useRef<ReturnType<typeof createRevealPacer>>(undefined);
  const firstLength = useRef(text.length);

  useLayoutEffect(() => {
    // Not in a transition: fast text would interrupt it again and again, until everything appears at once.
    const created = createRevealPacer(firstLength.current, setShownLength, (isDraining) =>
      onDrainingChange.current?.(isDraining),
    );
    pacer.current = created;
    return created.stop;
  }, []);
  useLayoutEffect(
    () => pacer.current?.update(text, { isAnimated, sprint, rateMultiplier, isTextComplete: textComplete }),
    [text, isAnimated, sprint, rateMultiplier, textComplete],
  );

  return isAnimated ? text.slice(0, shownLength) : text;
}
