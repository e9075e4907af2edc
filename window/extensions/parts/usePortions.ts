import { useEffect, useState } from "react";

const PORTION = 40;

/**
 * Returns how many rows of a long list to render. The number grows step by step, so that long lists don't block the
 * window.
 */
export function usePortions(total: number, mayGrow = true): number {
  const [drawn, setDrawn] = useState(PORTION);
  useEffect(() => {
    if (!mayGrow || drawn >= total) return;
    const timer = setTimeout(() => setDrawn(drawn + PORTION));
    return () => clearTimeout(timer);
  }, [mayGrow, drawn, total]);
  return drawn;
}
