import { type RefObject, useEffect, useState } from "react";

/** How far around the visible part of a list its files are drawn, in px. */
export const DIFF_OVERSCROLL = 4000;

/** Whether the element is in view, or soon will be. What was drawn once stays. */
export function useIsNearView(element: RefObject<HTMLElement | null>): boolean {
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    if (!element.current || isNear) return;
    const scroller = element.current.closest("[data-scroller]");
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setNear(true),
      { root: scroller, rootMargin: `${DIFF_OVERSCROLL}px 0px` },
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, isNear]);
  return isNear;
}
