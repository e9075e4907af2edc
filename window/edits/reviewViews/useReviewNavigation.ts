/*
 * Keeps a session's selected file, its scrolling and its shortcuts together. Clicks and keys both
 * end in `select`, which stores the path, unfolds the file and scrolls to it. Accepting goes
 * through `advanceAfter`, which also runs when the session itself reports an accepted file.
 */
import { useCallback, useEffect, useRef } from "react";
import { useShortcut } from "../../keyboard";
import { scrollIntoViewWithRetry, useSubscribed } from "../../kit";
import type { ReviewSession } from "../review/ReviewSession";

/** Goes through the files of a review: by click, by key, and on to the next after one was accepted. */
export function useReviewNavigation(session: ReviewSession, paths: readonly string[]) {
  const selectedPath = useSubscribed(session.subscribeToSelectedPath, session.getSelectedPath());
  const cancelScroll = useRef<() => void>(undefined);
  // Reads the ref only on unmount, so it stops whichever frame or scroll is the latest by then.
  useEffect(() => () => cancelScroll.current?.(), []);

  const select = useCallback(
    (path: string) => {
      session.setSelectedPath(path);
      if (session.getCollapsed(path)) session.setCollapsed(path, false);
      cancelScroll.current?.();
      // Waits for the next frame, so that a file that was just unfolded can be drawn before it is
      // looked up.
      const frame = requestAnimationFrame(() => {
        const name = CSS.escape(path);
        const block = document.querySelector(`[data-block-id="${name}"], [data-filename="${name}"]`);
        if (block) cancelScroll.current = scrollIntoViewWithRetry(block);
      });
      cancelScroll.current = () => cancelAnimationFrame(frame);
    },
    [session],
  );

  const advanceAfter = useCallback(
    (path: string) => {
      // Makes a second call for the same file harmless: after the first, the selection is
      // elsewhere or null.
      if (session.getSelectedPath() !== path) return;
      const place = paths.indexOf(path);
      // Starts behind the file and wraps around: after b in a, b, c, d come c, d, a. For a path
      // that isn't listed, `place` is -1, which gives the whole list once.
      const following = [...paths.slice(place + 1), ...paths.slice(0, Math.max(place, 0))];
      const next = following.find((other) => other !== path && !session.completeByPath.has(other));
      if (next) select(next);
      else session.setSelectedPath(null);
    },
    [session, paths, select],
  );
  useEffect(() => session.subscribeToFileAccepted(advanceAfter), [session, advanceAfter]);

  const accept = useCallback(
    (path: string) => {
      // The selection moves on before the file is accepted, so the user needn't wait for the
      // result.
      advanceAfter(path);
      return session.acceptFile(path);
    },
    [session, advanceAfter],
  );

  // A selected file can drop out of the list; the selection is then cleared, as no file on screen
  // would match it.
  useEffect(() => {
    if (selectedPath && !paths.includes(selectedPath)) session.setSelectedPath(null);
  }, [session, paths, selectedPath]);

  useReviewKeys({ session, paths, select, accept });
  return { selectedPath, select, accept };
}

interface ReviewKeys {
  session: ReviewSession;
  paths: readonly string[];
  select(path: string): void;
  accept(path: string): unknown;
}

function useReviewKeys({ session, paths, select, accept }: ReviewKeys): void {
  const step = (by: -1 | 1) => {
    const place = paths.indexOf(session.getSelectedPath() ?? "");
    const next = paths[place < 0 ? 0 : place + by];
    if (next === undefined) return false;
    select(next);
  };
  const onSelected = (act: (path: string) => unknown) => () => {
    const path = session.getSelectedPath();
    if (!path) return false;
    void act(path);
  };
  useShortcut("scrollToPrevious", () => step(-1));
  useShortcut("scrollToNext", () => step(1));
  useShortcut("acceptHighlighted", onSelected(accept));
  useShortcut(
    "revertHighlighted",
    onSelected((path) => session.revertFile(path)),
  );
}
