import {
  type MouseEvent,
  type RefObject,
  startTransition,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { definitionsIn, MarkdownContent, MarkdownTextSegment } from "../../transcript";
import styles from "./MarkdownPreview.module.css";
import { onPartWanted, rememberScroll, restoreScroll } from "./previewScroll";

/** For this long after a resize, scrolling isn't remembered, since the user didn't cause it. */
const RESIZE_PAUSE_MS = 250;

/** A long text is drawn in parts of this length, so that it doesn't block the window. */
const PART_LENGTH = 20_000;

/** How much of the text is drawn. Once that's the whole text, it stays so when the text changes. */
function useDrawnLength({ length }: string) {
  const [drawn, setDrawn] = useState(length > PART_LENGTH ? PART_LENGTH : Infinity);
  useEffect(() => {
    const next = drawn + PART_LENGTH;
    startTransition(() => setDrawn(next < length ? next : Infinity));
  }, [drawn, length]);
  return [drawn, setDrawn] as const;
}

interface MarkdownPreviewProps {
  path: string;
  text: string;
  isShown: boolean;
  page: RefObject<HTMLDivElement | null>;
}

export function MarkdownPreview({ path, text: latest, isShown, page }: MarkdownPreviewProps) {
  // A change can mean drawing much of a long text again, which must not block the window.
  const text = useDeferredValue(latest);
  const [drawn, setDrawn] = useDrawnLength(text);
  const isWhole = useRef(false);
  const definitions = useMemo(() => definitionsIn(text), [text]);
  const latestText = useRef(text);
  latestText.current = text;
  const isRestoring = useRef(false);
  const resizedAt = useRef(0);

  useLayoutEffect(() => {
    isWhole.current = drawn === Infinity;
  }, [drawn]);

  useLayoutEffect(() => {
    const element = page.current;
    if (!element || !isShown) return;
    let end = () => {};
    const restore = () => {
      end();
      isRestoring.current = true;
      end = restoreScroll(element, path, latestText.current, isWhole, () => {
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
  }, [path, page, isShown]);

  const noteScroll = () => {
    const element = page.current;
    const isMoving = performance.now() - resizedAt.current < RESIZE_PAUSE_MS;
    if (!element || isRestoring.current || isMoving || element.scrollHeight <= element.clientHeight) return;
    rememberScroll(path, element.scrollTop);
  };

  // A link can lead to a part of the text that isn't drawn yet.
  const drawTarget = ({ target }: MouseEvent<HTMLElement>) => {
    if (!isWhole.current && (target as Element).closest('a[href="#"]')) flushSync(() => setDrawn(Infinity));
  };

  return (
    <div
      ref={page}
      hidden={!isShown}
      className={styles.page}
      onScroll={noteScroll}
      onClickCapture={drawTarget}
    >
      <MarkdownContent file={path}>
        <MarkdownTextSegment text={text.slice(0, drawn)} definitions={definitions} finalized />
      </MarkdownContent>
    </div>
  );
}
