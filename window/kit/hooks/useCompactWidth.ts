import { useLayoutEffect, useRef, useState } from "react";

/** Whether the element with this ref is narrower than the threshold, in px. */
export function useCompactWidth<Element extends HTMLElement = HTMLDivElement>(threshold: number) {
  const ref = useRef<Element>(null);
  const [isCompact, setCompact] = useState(false);
  useLayoutEffect(() => {
    if (!ref.current) return;
    const judge = (width: number) => {
      // a hidden element has the width 0, which is ignored
      if (width > 0) setCompact(width < threshold);
    };
    judge(ref.current.getBoundingClientRect().width);
    if (typeof ResizeObserver === "undefined") return;
    const observer = new ResizeObserver((entries) => judge(entries[entries.length - 1].contentRect.width));
    observer.observe(ref.current);
    return () => observer.disconnect();
  }, [threshold]);
  return { ref, isCompact };
}
