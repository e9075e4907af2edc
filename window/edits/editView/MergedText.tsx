/*
 * Shows a file's merged text with line numbers, and a note with the starting time while the merge
 * runs. In the error state, the text is left out.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { formatTime, useTranslation } from "../../i18n";
import { CodeBlockView } from "../codeView/CodeBlockView";
import { diffBlockExtension } from "../codeView/languages";
import { splitLines } from "../codeView/splitLines";
import styles from "./StreamBlockComponent.module.css";
import type { ReviewFileBlock } from "./types";

interface MergedTextProps {
  block: ReviewFileBlock;
  text: string;
  isShown: boolean;
}

/** The file with the decisions so far. While the text grows, the view follows its end if the end is visible. */
export function MergedText({ block: { filename, state }, text, isShown }: MergedTextProps) {
  const element = useRef<HTMLDivElement>(null);
  // A ref and not state, because scrolling needn't redraw the file. It starts as true, so a merge
  // is followed until the user scrolls away from the end.
  const isFollowing = useRef(true);

  useLayoutEffect(() => {
    const content = element.current;
    if (!content || state !== "merging") return;
    const follow = () => {
      if (isFollowing.current) content.scrollTop = content.scrollHeight;
    };
    // Observes the content and not the scrolling box, whose own size can stay the same while the
    // text in it grows.
    const observer = new ResizeObserver(follow);
    observer.observe(content.firstElementChild ?? content);
    return () => observer.disconnect();
  }, [state]);

  return (
    <div
      ref={element}
      className={styles.tabContent}
      hidden={!isShown}
      onScroll={({ currentTarget: { scrollHeight, clientHeight, scrollTop } }) => {
        // Scroll positions can be fractions, so less than one pixel from the end still counts as
        // the end: 900 - 300 - 599.5 = 0.5.
        isFollowing.current = Math.abs(scrollHeight - clientHeight - scrollTop) < 1;
      }}
    >
      {state !== "error" && (
        <CodeBlockView
          extension={diffBlockExtension(filename)}
          numDigits={String(splitLines(text).length).length}
        >
          {text}
        </CodeBlockView>
      )}
      {state === "merging" && <MergingNote />}
    </div>
  );
}

function MergingNote() {
  const { t } = useTranslation();
  // Date.now is passed as a function, so React calls it once when the note appears. Later redraws
  // keep that time.
  const [start] = useState(Date.now);
  return (
    <p className={styles.note}>
      {t("chat:merge.status.mergingChanges")} {t("chat:merge.status.since", { time: formatTime(start) })}
    </p>
  );
}
