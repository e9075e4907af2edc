/*
 * Turns a run's status and chat into what the user sees as its result. `useFinalText` reads the
 * chat once the run is done and puts the extracted text in the caller's cache. `LastRunResult`
 * checks the status first and the read's outcome after that, so a failed or stopped run shows its
 * note. `FinalText` renders the text in a scrolling region and tracks whether more lies below.
 */
import { useEffect, useRef, useState } from "react";
import type { RoutineRun } from "../../../contract";
import { useTranslation } from "../../i18n";
import { ArrowDownIcon, ChatIcon, EmptyState, Muted, Stack, StopIcon, WarningIcon } from "../../kit";
import { MarkdownContent, MarkdownTextSegment, ShownProjectContext } from "../../transcript";
import { Skeleton } from "../parts/parts";
import { runNoteText } from "../texts/runNotes";
import styles from "./detail.module.css";
import { extractFinalRunText } from "./extractFinalRunText";

/** The final texts that have been read, by run id; null for a run without a text. */
export type ResultCache = Map<string, string | null>;

interface LastRunResultProps {
  run: RoutineRun;
  projectPath: string | null;
  cache: ResultCache;
}

/**
 * The state is set from the cache at mount and isn't reset when `id` changes, so the caller must
 * give each run its own key. A run that isn't done stays at "loading"; when its status becomes
 * "done", the effect runs again and reads the text.
 */
function useFinalText({
  run: { id, status, chat_session_id: chatId, finished_at: finishedAt },
  projectPath,
  cache,
}: LastRunResultProps) {
  // Asks `has` rather than testing the value, because a cached null is a valid answer: the run had
  // no text.
  const [result, setResult] = useState<Result>(() => (cache.has(id) ? { text: cache.get(id) } : "loading"));
  useEffect(() => {
    if (status !== "done" || cache.has(id)) return;
    // Without a chat there is nothing to request, and the empty list goes on to the extraction.
    // With a chat but no project path, the list is empty too and the result is "error".
    const read = async (): Promise<Result> => {
      const messages =
        chatId && projectPath ? await window.hostAPI.chatGetChatMessages(projectPath, chatId) : [];
      // The run's chat was deleted, alone or with its worktree, so the text can't be read.
      if (chatId && messages.length === 0) return "error";
      const text = extractFinalRunText(messages, finishedAt ?? Infinity);
      // Null is stored as well, so a run without a text isn't read twice. Errors return earlier
      // and aren't stored, so the next mount tries again.
      cache.set(id, text);
      return { text };
    };
    read().then(setResult, () => setResult("error"));
  }, [id, status, chatId, finishedAt, projectPath, cache]);
  return result;
}

/**
 * "error" means the text couldn't be read; an object without a text means it was read and there
 * was none. The two lead to different messages.
 */
type Result = "loading" | "error" | { text?: string | null };

/** Shows what a run produced, or why there is nothing to show. */
export function LastRunResult(props: LastRunResultProps) {
  const { t } = useTranslation();
  const { status, note, isLast } = props.run;
  // Called before the early returns, since React needs the same hooks in the same order on every
  // render.
  const result = useFinalText(props);

  if (status === "failed") {
    const detail = runNoteText(note, isLast) ?? t("routines:lastRun.failedDetail");
    return (
      <EmptyState icon={WarningIcon} tone="error" title={t("routines:lastRun.failedTitle")} detail={detail} />
    );
  }
  if (status === "stopped") {
    const detail = runNoteText(note) ?? t("routines:lastRun.stoppedDetail");
    return <EmptyState icon={StopIcon} title={t("routines:lastRun.stoppedTitle")} detail={detail} />;
  }
  // Covers a run still in progress as well as a finished one whose chat is being read; the status
  // picks the wording.
  if (result === "loading")
    return (
      <Stack className={styles.output}>
        <Muted>
          {t(status === "running" ? "routines:lastRun.pendingLive" : "routines:lastRun.pendingFetching")}
        </Muted>
        {["92%", "78%", "85%", "64%"].map((width) => (
          <Skeleton key={width} style={{ width }} />
        ))}
      </Stack>
    );
  if (result !== "error" && result.text)
    return (
      <ShownProjectContext value={props.projectPath}>
        <FinalText text={result.text} />
      </ShownProjectContext>
    );
  const reason = result === "error" ? "outputUnavailable" : "noFinalMessage";
  return (
    <EmptyState
      icon={ChatIcon}
      title={t(`routines:lastRun.${reason}Title`)}
      detail={t(`routines:lastRun.${reason}Detail`)}
    />
  );
}

/**
 * Tolerance for rounding: `scrollTop` can be fractional while the heights are whole numbers, so
 * the end may never be hit exactly.
 */
const SLACK_PX = 4;
/** Longer texts would block the window while rendering. The run's chat shows the whole text. */
const MOST_SHOWN = 50_000;

function FinalText({ text: whole }: { text: string }) {
  // A text of 60,000 characters keeps its first 50,000, then a blank line and an ellipsis.
  const text = whole.length > MOST_SHOWN ? `${whole.slice(0, MOST_SHOWN)}\n\n…` : whole;
  const { t } = useTranslation();
  const region = useRef<HTMLElement>(null);
  const [overflows, setOverflows] = useState(false);
  const [hasMore, setHasMore] = useState(false);

  useEffect(() => {
    const element = region.current as HTMLElement;
    const measure = () => {
      // With a content height of 900 and a visible height of 600, 300 are hidden. At the top both
      // flags are true; scrolled to 298, 2 remain, so `hasMore` turns false while `overflows`
      // stays true.
      const hidden = element.scrollHeight - element.clientHeight;
      setOverflows(hidden > SLACK_PX);
      setHasMore(hidden - element.scrollTop > SLACK_PX);
    };
    // The children are watched too, because content can grow without changing the size of the
    // region itself. Observing also triggers a first measurement.
    const observer = new ResizeObserver(measure);
    for (const watched of [element, ...element.children]) observer.observe(watched);
    element.addEventListener("scroll", measure);
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", measure);
    };
  }, []);

  // `undefined` removes the `data-more` attribute, whereas false would be written out as text and
  // still match a plain attribute selector.
  return (
    <>
      <section
        ref={region}
        className={styles.output}
        aria-label={t("routines:detail.finalOutput")}
        data-more={hasMore || undefined}
      >
        <MarkdownContent>
          <MarkdownTextSegment text={text} finalized />
        </MarkdownContent>
      </section>
      {overflows && (
        <Muted className={styles.hint}>
          <ArrowDownIcon size={12} />
          {t("routines:lastRun.scrollHint")}
        </Muted>
      )}
    </>
  );
}
