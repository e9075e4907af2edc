import { useLayoutEffect, useRef } from "react";
import { MarkdownContent, MarkdownTextSegment } from "../../transcript";
import styles from "./MarkdownPreview.module.css";
import { onPartWanted, rememberScroll, restoreScroll } from "./previewScroll";

/** For this long after a resize, scrolling isn't remembered, since the user didn't cause it. */
const RESIZE_PAUSE_MS = 250;

export function MarkdownPreview({ path, text }: { path: string; text: string }) {
  const page = useRef<HTMLDivElement>(null);
  const isRestoring = useRef(false);
  const resizedAt = useRef(0);

  useLayoutEffect(() => {
    const element = page.current;
    if (!element) return;
    let end = () => {};
    const restore = () => {
      end();
      isRestoring.current = true;
      end = restoreScroll(element, path, () => {
        isRestoring.current = false;
      });
    };
    restore();
    const forget = onPartWanted((wanted) => wanted === path && restore());
    let height = element.clientHeight;
    const observer = new ResizeObserver(() => {
      if (height && element.clientHeight && element.clientHeight !== height)
        resizedAt.current = performance.now();
      height = element.clientHeight;
    });
    observer.observe(element);
    return () => {
      forget();
      end();
      observer.disconnect();
    };
  }, [path]);

  const noteScroll = () => {
    const element = page.current;
    const isMoving = performance.now() - resizedAt.current < RESIZE_PAUSE_MS;
    if (!element || isRestoring.current || isMoving || element.scrollHeight <= element.clientHeight) return;
    rememberScroll(path, element.scrollTop);
  };

  return (
    <div ref={page} className={styles.page} onScroll={noteScroll}>
      <MarkdownContent file={path}>
        <MarkdownTextSegment text={text} finalized />
      </MarkdownContent>
    </div>
  );
}
