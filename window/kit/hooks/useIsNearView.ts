import { type RefObject, useEffect, useState } from "react";

/** Tells each element once that it has come near. All elements of one distance share an observer. */
class NearnessWatch {
  readonly #tell = new Map<Element, () => void>();
  readonly #observer: IntersectionObserver;

  constructor(distance: number) {
    const margin = `${distance}px`;
    this.#observer = new IntersectionObserver(
      (entries) => {
        for (const { isIntersecting, target } of entries) if (isIntersecting) this.#tell.get(target)?.();
      },
      // The list may lie in other scrolling areas, each of which would cut the distance off.
      { rootMargin: margin, scrollMargin: margin } as IntersectionObserverInit,
    );
  }

  watch(element: Element, tell: () => void): () => void {
    this.#tell.set(element, tell);
    this.#observer.observe(element);
    return () => {
      this.#tell.delete(element);
      this.#observer.unobserve(element);
    };
  }
}

const watches = new Map<number, NearnessWatch>();

/** Whether the element is within so many px of the visible part of its list. What was near once stays so. */
export function useIsNearView(element: RefObject<HTMLElement | null>, distance: number): boolean {
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    if (!element.current || isNear) return;
    const watch = watches.get(distance) ?? new NearnessWatch(distance);
    watches.set(distance, watch);
    return watch.watch(element.current, () => setNear(true));
  }, [element, distance, isNear]);
  return isNear;
}
