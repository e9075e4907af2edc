import { type RefObject, useCallback, useRef } from "react";

interface FollowBottom<Scroller> {
  ref: RefObject<Scroller | null>;
  onScroll(): void;
  /** scrolls to the newest line, unless the user has scrolled up */
  snapToBottom(): void;
}

/** Keeps a growing text scrolled to its end, as long as the user doesn't scroll up. */
export function useFollowBottom<Scroller extends HTMLElement>(threshold: number): FollowBottom<Scroller> {
  const ref = useRef<Scroller>(null);
  const isFollowing = useRef(true);
  return {
    ref,
    onScroll: useCallback(() => {
      const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = ref.current ?? {};
      isFollowing.current = scrollHeight - scrollTop - clientHeight < threshold;
    }, [threshold]),
    snapToBottom: useCallback(() => {
      if (ref.current && isFollowing.current) ref.current.scrollTop = ref.current.scrollHeight;
    }, []),
  };
}
