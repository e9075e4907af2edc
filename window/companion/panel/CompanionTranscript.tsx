/*
 * Renders the messages of the conversation as bubbles, followed by the live partial text, and
 * separately the last action in the active chat. Bubbles are memoized by sender and text, so while
 * one message grows the others aren't rendered again. Messages come from the session store,
 * actions from the breadcrumb store under the active chat's id.
 */
import { memo, useLayoutEffect } from "react";
import { usePromptInputStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { Button, useFollowBottom } from "../../kit";
import { MarkdownContent, MarkdownTextSegment } from "../../transcript";
import { activeChatId } from "../actions/actionRuns";
import { useCompanionBreadcrumbStore } from "../actions/breadcrumbStore";
import { shownReason } from "../actions/wording";
import { SpokenText } from "../SpokenText";
import { useCompanionSessionStore } from "../session/sessionStore";
import styles from "./CompanionPanel.module.css";

/** Short answers without layout are shown without the markdown parser, so that a long conversation appears at once. */
const LONGEST_SPEECH = 1500;
/**
 * Finds block layout at the start of a line, or a link anywhere by its "](". "1. Open it" matches
 * but "1.5 seconds" doesn't, because a space must follow the dot. Bold text or inline code alone
 * doesn't match.
 */
const HAS_LAYOUT = /^\s*(?:```|~~~|\||#{1,6} |[-*+] |\d+[.)] )|\]\(/m;

const Bubble = memo(({ from, text }: { from: string; text: string }) => (
  <div className={styles.bubble} data-from={from}>
    {from !== "assistant" ? (
      text
    ) : text.length > LONGEST_SPEECH || HAS_LAYOUT.test(text) ? (
      <MarkdownContent>
        <MarkdownTextSegment text={text} finalized />
      </MarkdownContent>
    ) : (
      <SpokenText text={text || "…"} />
    )}
  </div>
));

export function CompanionTranscript() {
  const { t } = useTranslation();
  const { messages, livePartial } = useCompanionSessionStore();
  const { ref, onScroll, snapToBottom } = useFollowBottom<HTMLDivElement>(32);
  // Without a dependency list this runs after every render and before the browser paints, so
  // growing text isn't first shown at the old scroll position.
  useLayoutEffect(snapToBottom);
  return (
    <div ref={ref} role="log" className={styles.transcript} onScroll={onScroll}>
      {messages.map(({ id, role, text }) => (
        <Bubble key={id} from={role} text={text} />
      ))}
      {livePartial && <Bubble from="partial" text={livePartial} />}
      {messages.length === 0 && !livePartial && (
        <Bubble from="system" text={t("common:companion.panel.empty")} />
      )}
    </div>
  );
}

/** The companion's last action in this chat, with an undo button. */
export function LastAction() {
  const { t } = useTranslation();
  // Renders again when another chat becomes active, because each chat has its own last action.
  usePromptInputStore((state) => state._activeSessionId);
  const chatId = activeChatId() ?? "";
  const { bySession, markUndone } = useCompanionBreadcrumbStore();
  const last = bySession[chatId]?.at(-1);
  // After an undo the row disappears; it doesn't fall back to the action before.
  if (!last || last.undone) return null;
  // Starting from a resolved promise sends an error thrown directly by `undo` down the same path
  // as a rejected promise.
  const undo = () =>
    Promise.resolve()
      .then(last.undo)
      .then(
        () => markUndone(chatId, last.id),
        (error) => markUndone(chatId, last.id, shownReason(error)),
      );
  return (
    <div className={styles.row} data-kind={last.kind}>
      {last.undoError ?? last.text}
      {last.undo && (
        <Button variant="quiet" onClick={undo}>
          {t("common:buttons.undo")}
        </Button>
      )}
    </div>
  );
}
