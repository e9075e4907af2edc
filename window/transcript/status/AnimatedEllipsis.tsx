import { useEffect, useState } from "react";

const DOT_MS = 700;
const PAUSE_MS = 1400;

/** Dots that appear one by one, up to a different number each time. */
export function AnimatedEllipsis() {
  const [{ dots, most }, setState] = useState({ dots: 0, most: 3 });
  useEffect(() => {
    const timer = setTimeout(
      () =>
        setState(
          dots < most ? { dots: dots + 1, most } : { dots: 0, most: 2 + Math.floor(Math.random() * 4) },
        ),
      dots < most ? DOT_MS : PAUSE_MS,
    );
    return () => clearTimeout(timer);
  }, [dots, most]);
  // The dots always take the same width, so that nothing beside them moves.
  return (
    <span aria-hidden="true" style={{ display: "inline-block", minWidth: "1.4em" }}>
      {".".repeat(dots)}
    </span>
  );
}
