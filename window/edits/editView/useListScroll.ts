import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from "react";

/** Keeps a growing list scrolled to its end, as long as the end is visible. */
export function useFollowedEnd(
  list: RefObject<HTMLElement | null>,
  isGrowing: boolean,
  change: unknown,
): { onScroll(): void } {
  const isFollowing = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change may have made the list longer
  useLayoutEffect(() => {
    if (isGrowing && isFollowing.current && list.current) list.current.scrollTop = list.current.scrollHeight;
  }, [list, change]);
  return {
    onScroll: () => {
      if (!list.current) return;
      const { scrollHeight, clientHeight, scrollTop } = list.current;
      isFollowing.current = Math.abs(scrollHeight - clientHeight - scrollTop) < 1;
    },
  };
}

const places = new Map<string, number>();
export const forgetScroll = (name: string): void => void places.delete(name);

/** Restores the scroll position of the list with this name, once the list is long enough. */
export function useRememberedScroll(list: RefObject<HTMLElement | null>, name: string): { onScroll(): void } {
  const isPending = useRef(true);
  const restore = useCallback(() => {
    if (!isPending.current || !list.current) return;
    const target = places.get(name) ?? 0;
    const range = Math.max(0, list.current.scrollHeight - list.current.clientHeight);
    if (range < target) return;
    isPending.current = false;
    list.current.scrollTop = target;
  }, [list, name]);

  useEffect(restore);
  useEffect(() => {
    const content = list.current?.firstElementChild;
    if (!content) return;
    const observer = new ResizeObserver(restore);
    observer.observe(content);
    return () => observer.disconnect();
  }, [list, restore]);

  return {
    onScroll: () => {
      if (!isPending.current && list.current) places.set(name, list.current.scrollTop);
    },
  };
}
