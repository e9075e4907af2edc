import { createContext } from "react";

/** Reports when rows come near the visible part of the list, and how high they are. */
export interface RowObserver {
  /** Calls `onNear` once, when the row is near. The returned function cancels that. */
  awaitNear(row: Element, onNear: () => void): () => void;
  measure(row: Element, onHeight: (height: number) => void): () => void;
  disconnect(): void;
}

/** rows are drawn this many px before they come into view */
const AHEAD = 1200;

export function createRowObserver(list: Element): RowObserver {
  const waiting = new Map<Element, () => void>();
  const measured = new Map<Element, (height: number) => void>();
  const near = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) if (isIntersecting) waiting.get(target)?.();
    },
    { root: list, rootMargin: `${AHEAD}px 0px` },
  );
  const sizes = new ResizeObserver((entries) => {
    for (const { target, borderBoxSize } of entries) measured.get(target)?.(borderBoxSize[0].blockSize);
  });
  return {
    awaitNear: (row, onNear) => {
      waiting.set(row, onNear);
      near.observe(row);
      return () => {
        waiting.delete(row);
        near.unobserve(row);
      };
    },
    measure: (row, onHeight) => {
      measured.set(row, onHeight);
      sizes.observe(row);
      return () => {
        measured.delete(row);
        sizes.unobserve(row);
      };
    },
    disconnect: () => {
      near.disconnect();
      sizes.disconnect();
    },
  };
}

/** Null until the list exists. */
export const RowObserverContext = createContext<RowObserver | null>(null);
