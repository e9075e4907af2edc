import { useEffect, useState } from "react";

const PORTION = 40;

/** How many rows of a long list to draw by now. They come in portions, so that hundreds don't hold the window. */
export function usePortions(total: number, mayGrow = true): number {
  const [drawn, setDrawn] = useState(PORTION);
  useEffect(() => {
    if (!mayGrow || drawn >= total) return;
    const timer = setTimeout(() => setDrawn(drawn + PORTION));
    return () => clearTimeout(timer);
  }, [mayGrow, drawn, total]);
  return drawn;
}
