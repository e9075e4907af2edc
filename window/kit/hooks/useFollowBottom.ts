import { type RefObject, useCallback, useRef } from "react";

interface FollowBottom<Scroller> {
  ref: RefObject<Scroller | null>;
  onScroll(): void;
  /** shows the newest line, unless the reader has gone up */
  snapToBottom(): void;
}

/** Keeps the end of a growing text in sight for as long as the reader is there. */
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
