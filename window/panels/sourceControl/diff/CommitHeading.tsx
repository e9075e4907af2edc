/*
 * Draws the top of a commit's diff: a title line and the message body, which gets a toggle if it
 * doesn't fit. Title and body are separate components that share no state.
 */
import { useLayoutEffect, useRef, useState } from "react";
import type { GitCommit } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import styles from "./SourceControlTab.module.css";

/** `commit` is undefined if it isn't among the loaded commits. */
export function CommitTitle({ sha, commit }: { sha: string; commit?: GitCommit }) {
  const { t } = useTranslation();
  // Also covers a loaded commit with an empty subject. The header then names the first 7
  // characters of the hash.
  if (!commit?.subject)
    return (
      <div className={styles.title}>
        {t("common:sourceControl.commitDiffHeader", { sha: sha.slice(0, 7) })}
      </div>
    );
  return (
    <div className={styles.title}>
      <strong title={commit.subject}>{commit.subject}</strong>
      <span aria-hidden="true">·</span>
      <code>{commit.shortSha}</code>
      <span aria-hidden="true">·</span>
      <span className={styles.author} title={commit.author}>
        {commit.author}
      </span>
    </div>
  );
}

export function CommitBody({ body }: { body: string }) {
  const { t } = useTranslation();
  const text = useRef<HTMLParagraphElement>(null);
  const [isExpanded, setExpanded] = useState(false);
  const [isCut, setCut] = useState(false);
  useLayoutEffect(() => {
    // Measures again at each change of size, as a narrower pane wraps more lines. Both heights are
    // rounded, so a difference of 1 px doesn't count as cut.
    const observer = new ResizeObserver(([{ target }]) =>
      setCut(target.scrollHeight > target.clientHeight + 1),
    );
    if (text.current) observer.observe(text.current);
    return () => observer.disconnect();
  }, []);
  // An expanded text may no longer overflow, so `isExpanded` keeps the button there to collapse it
  // again.
  return (
    <>
      <p ref={text} className={styles.message} data-expanded={isExpanded || undefined}>
        {body}
      </p>
      {(isCut || isExpanded) && (
        <button
          type="button"
          className={styles.toggle}
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        >
          {t(isExpanded ? "common:buttons.showLess" : "common:buttons.showMore")}
        </button>
      )}
    </>
  );
}
