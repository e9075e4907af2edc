/*
 * Shows an excerpt of changes together with a numbered list of what was changed and why.
 * `useInlineDiff` gets the div to draw in and returns the change groups, from which `useTitle`
 * counts the accepted ones. The explanation takes its own path, through `parseChangeExplanations`
 * into the list and the log. Nothing matches entries with groups, so their numbers may differ.
 */
import { memo, useEffect, useMemo, useRef, useState } from "react";
import type { AcceptedMap } from "../../../contract/diffParts";
import { linesOf } from "../../../contract/diffTexts";
import { isSameValue, LogCategory, logger } from "../../core";
import { useTranslation } from "../../i18n";
import { IconButton, WrapIcon } from "../../kit";
import { type ChangeExplanationEntry, parseChangeExplanations } from "./changeExplanations";
import type { DiffChangeGroup } from "./changeGroups";
import type { DiffExcerpt } from "./historicalTexts";
import styles from "./InlineDiffEditor.module.css";
import { useInlineDiff } from "./useInlineDiff";

export interface InlineDiffEditorProps {
  filename: string;
  excerpt: DiffExcerpt;
  isNewFile: boolean;
  /**
   * Decisions by change index. An index without an entry counts as not accepted.
   */
  saveFileStates: AcceptedMap;
  /** The file doesn't have the changes yet; only those that the user accepts are written. */
  isPending: boolean;
  explanation: string;
  fileExtension: string;
}

/** A file's changes, shown within the chat, with a description and a reason for each. */
export const InlineDiffEditor = memo(
  (props: InlineDiffEditorProps) => {
    const { filename, excerpt, explanation, fileExtension } = props;
    const { t } = useTranslation();
    const element = useRef<HTMLDivElement>(null);
    const [isWrapping, setWrapping] = useState(true);
    const { isLoading, groups } = useInlineDiff(element, { excerpt, fileExtension, isWrapping });
    // Keeping the same array between renders matters to the effect below, which depends on it. A
    // new array each time would log the explanation again whenever the user toggles wrapping.
    const entries = useMemo(() => parseChangeExplanations(explanation), [explanation]);
    useEffect(() => logExplanation(filename, explanation, entries), [filename, explanation, entries]);

    // `useTitle` is a hook called within this JSX, so no conditional return may be put before it.
    return (
      <div className={styles.frame}>
        <div className={styles.header}>
          <span>{useTitle(props, groups)}</span>
          <IconButton
            icon={WrapIcon}
            iconSize={14}
            aria-pressed={isWrapping}
            label={isWrapping ? t("common:diff.unwrapLines") : t("common:diff.wrapLines")}
            onClick={() => setWrapping(!isWrapping)}
          />
        </div>
        <div className={styles.body} style={{ height: heightOf(excerpt) }}>
          <div className={styles.diff} ref={element}>
            {isLoading && <div className={styles.note}>{t("common:diff.loadingDiff")}</div>}
          </div>
          <section className={styles.explanations} aria-label={t("common:diff.changeExplanation")}>
            {entries.length === 0 && t("common:diff.noDescription")}
            {entries.map(({ change, why }, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes its order
              <div key={place} className={styles.entry}>
                <strong>{t("common:monacoDiffEditor.changeNumber", { number: place + 1 })}</strong>
                <div>{change}</div>
                {why && (
                  <div>
                    <strong className={styles.why}>{t("common:diff.why")}</strong> {why}
                  </div>
                )}
              </div>
            ))}
          </section>
        </div>
      </div>
    );
  },
  (before, after) =>
    before.explanation === after.explanation &&
    before.fileExtension === after.fileExtension &&
    isSameValue(before.excerpt, after.excerpt) &&
    isSameValue(before.saveFileStates, after.saveFileStates),
);

/**
 * Heights are in pixels, the unit React gives to a bare number in `style`. Up to 7 lines get the
 * least height, and from 26 lines on the most applies.
 */
const LINE_HEIGHT = 15;
const LEAST_HEIGHT = 120;
const MOST_HEIGHT = 400;

/** The editor's height: its lines, and room for a scroll bar. */
function heightOf({ originalNumbers, modifiedNumbers }: DiffExcerpt): number {
  // Unchanged lines around a change count once for each side, and so does each "⋯" mark, since it
  // has an entry in both lists. With 10 entries per side the height is (20 + 1) * 15 = 315.
  const lines = originalNumbers.length + modifiedNumbers.length;
  return Math.min(MOST_HEIGHT, Math.max(LEAST_HEIGHT, (lines + 1) * LINE_HEIGHT));
}

/**
 * Picks the first title that applies: a new file's line count, nothing while the groups are
 * unknown, no changes, all accepted, some accepted, and at last the plain total.
 */
function useTitle(
  { excerpt, isNewFile, saveFileStates: decisions, isPending }: InlineDiffEditorProps,
  groups: readonly DiffChangeGroup[] | undefined,
): string {
  const { t } = useTranslation();
  // A new file doesn't wait for the groups. One with nothing but whitespace goes on to the titles
  // below.
  if (isNewFile && excerpt.modified.trim())
    return t("common:monacoDiffEditor.newFile", { count: linesOf(excerpt.modified).length });
  if (!groups) return "";
  const total = groups.length;
  if (!total) return t("common:diff.noChanges");
  // A group may join several changes and counts as accepted when all of them are. With groups [0,
  // 1] and [2] and decisions {0: true, 2: true}, the title says 1 of 2.
  const accepted = groups.filter(({ indices }) => indices.every((index) => decisions[index])).length;
  if (accepted === total) return t("common:monacoDiffEditor.allChangesAccepted", { total });
  if (accepted) return t("common:monacoDiffEditor.changesAccepted", { accepted, total });
  // Reached with no group fully accepted, whether the user refused the changes, accepted part of a
  // group or hasn't decided.
  return isPending
    ? t("common:monacoDiffEditor.pendingChanges", { total })
    : t("common:monacoDiffEditor.changes", { count: total });
}

function logExplanation(
  filename: string,
  explanation: string,
  entries: readonly ChangeExplanationEntry[],
): void {
  if (!entries.length) return logger.info(LogCategory.DIFF, "No explanation provided for {}", filename);
  // "(none)" stands for an entry without the reason marker. A marker with no text after it gives
  // an empty reason, which is logged as it is.
  const list = entries.map(({ change, why }) => `${change} / ${why ?? "(none)"}`).join("\n");
  logger.info(LogCategory.DIFF, "Explanation of {}: {}\n{}", filename, explanation, list);
}
