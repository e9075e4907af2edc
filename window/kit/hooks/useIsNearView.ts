import { type RefObject, useEffect, useState } from "react";

type Tell = (entry: IntersectionObserverEntry) => void;

/** Reports when elements come near the view and when they leave. There's one observer for each distance. */
class NearnessWatch {
  readonly #tell = new Map<Element, Tell>();
  readonly #observer: IntersectionObserver;

  constructor(distance: number) {
    const margin = `${distance}px`;
    this.#observer = new IntersectionObserver(
      (entries) => {
        for (const entry of entries) this.#tell.get(entry.target)?.(entry);
      },
      // `scrollMargin` is needed too, or a list in another scrolling area would ignore the distance.
      { rootMargin: margin, scrollMargin: margin } as IntersectionObserverInit,
    );
  }

  watch(element: Element, tell: Tell): () => void {
    this.#tell.set(element, tell);
    this.#observer.observe(element);
    return () => {
      this.#tell.delete(element);
      this.#observer.unobserve(element);
    };
  }
}

const watches = new Map<number, NearnessWatch>();

function watchNearness(element: Element, distance: number, tell: Tell): () => void {
  const watch = watches.get(distance) ?? new NearnessWatch(distance);
  watches.set(distance, watch);
  return watch.watch(element, tell);
}

/** Whether the element has ever been within `distance` px of the visible part of its list. */
export function useIsNearView(element: RefObject<HTMLElement | null>, distance: number): boolean {
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    if (!element.current || isNear) return;
    return watchNearness(element.current, distance, ({ isIntersecting }) => isIntersecting && setNear(true));
  }, [element, distance, isNear]);
  return isNear;
}

interface Nearness {
  isNear: boolean;
  /** the element's height when it left */
  height?: number;
}

/** Whether the element is near now. Content that is no longer near can be removed. */
export function useNearness(
  element: RefObject<HTMLElement | null>,
  distance: number,
  isNearAtFirst: boolean,
): Nearness {
  const [nearness, setNearness] = useState<Nearness>({ isNear: isNearAtFirst });
  useEffect(() => {
    if (!element.current) return;
    return watchNearness(element.current, distance, ({ isIntersecting: isNear, boundingClientRect }) =>
      setNearness((last) =>
        last.isNear === isNear ? last : { isNear, height: isNear ? undefined : boundingClientRect.height },
      ),
    );
  }, [element, distance]);
  return nearness;
}
