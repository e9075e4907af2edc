/*
 * Shows the companion's pending questions and passes the user's choice to the question's own
 * `answer`. Toasts come one at a time from a queue, while destructive actions get a modal that may
 * also demand a typed phrase. Both hosts use the token as key, so a new question starts with fresh
 * state, and usePresence lets the last one stay while it leaves. The buttons that agree go through
 * onceRead, whereas refusing works at once.
 */
import { type MouseEvent, useEffect, useMemo, useRef, useState } from "react";
import { getDisplayName } from "../../catalogue";
import { useProviders } from "../../core";
import { useTranslation } from "../../i18n";
import { isText, readsOnAt } from "../../keyboard";
import {
  Button,
  ConfirmModal,
  ReadingArea,
  SparkleIcon,
  showHidden,
  TextInput,
  usePresence,
  useSettledKeys,
  WarningIcon,
} from "../../kit";
import { CallArguments } from "../../transcript";
import { findTarget } from "../guide/uiTargets";
import { useCompanionTalkStore } from "../panel/talkStore";
import { findModel, isNamedModel } from "./actionRuns";
import styles from "./Confirmations.module.css";
import {
  type DestructiveQuestion,
  type ToastQuestion,
  useCompanionConfirmationStore,
  useCompanionDestructiveConfirmStore,
} from "./confirmationStores";

/**
 * A model wrote the message or the arguments, so the user must have seen all of it. A click before that only scrolls
 * on.
 */
const onceRead = (answer: () => void) => (event: MouseEvent) =>
  readsOnAt(event.currentTarget as Element) || answer();

/** Makes hidden characters visible, since a model may have chosen the title. */
const ChatTitle = ({ title }: { title?: string }) =>
  title && <strong className={styles.chat}>“{showHidden(title)}”</strong>;

/** Places the questions above the composer, so that they don't cover the chat's buttons. */
function freeBottom(): number | undefined {
  const composer = findTarget("chat-input")?.getBoundingClientRect();
  // In a window 800 high with the composer's top at 700, this gives 800 - 700 + 12 = 112, which is
  // 12 pixels above the composer.
  const bottom = composer && innerHeight - composer.top + 12;
  // A composer that starts at 300 of 800 would give 512, more than half the height. Then, as
  // without a composer, the result is undefined and the stylesheet decides the position.
  return bottom && bottom < innerHeight / 2 ? bottom : undefined;
}

export function CompanionConfirmationToastHost() {
  // Takes the first entry only. Later questions wait until the store has dropped this one.
  const oldest = useCompanionConfirmationStore(({ pending }) => pending.at(0));
  const { shown, isLeaving } = usePresence(oldest);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a question keeps its place
  const bottom = useMemo(freeBottom, [shown?.token]);
  return (
    <div className={styles.corner} style={{ bottom }} aria-live="polite">
      {shown && <ConfirmationToast key={shown.token} item={shown} isLeaving={isLeaving} />}
    </div>
  );
}

function ConfirmationToast({ item, isLeaving }: { item: ToastQuestion; isLeaving: boolean }) {
  const { t } = useTranslation();
  const { verb, actionId, args, token } = item;
  const providers = useProviders();
  const deny = useRef<HTMLButtonElement>(null);
  // Attached to the capture phase below, so it sees a key before the buttons do. This matters
  // because the question can take the focus while the user is pressing keys.
  const guardKeys = useSettledKeys();
  useEffect(() => {
    // An answered toast is mounted only for its exit. The earlier run's cleanup has removed the
    // blur listener by then, and no new one is added, so leaving the window can't answer again.
    if (isLeaving) return;
    // Read before the focus moves, because the cleanup returns the focus to this element.
    const before = document.activeElement;
    const refuse = () => item.answer("deny");
    // The focus moves to the question only if the user isn't writing; otherwise the question is just read out. An empty
    // companion field doesn't count as writing.
    const isWaiting = before?.matches("[data-companion-field]") && !useCompanionTalkStore.getState().draft;
    // Text fields and frames keep the focus, or the user's next keystroke would land on a button.
    // An empty companion field makes `isWaiting` true and so `isWriting` false; with a draft in
    // it, the field counts like any other.
    const isWriting = !isWaiting && (isText(before) || before?.matches("iframe"));
    // Copied now, because React has already cleared the ref when this cleanup runs after an
    // unmount.
    const button = deny.current;
    // The focus goes to the refusing button, so a reflexive Enter doesn't agree to anything.
    if (!isWriting) button?.focus();
    // Leaving the window refuses the question, so it doesn't stay open unattended.
    window.addEventListener("blur", refuse);
    return () => {
      window.removeEventListener("blur", refuse);
      // The focus is returned only if it's still on one of the toast's buttons or has dropped to
      // the body, as happens when a focused button is removed. If the user has moved on to another
      // element, it stays there.
      const isLeft =
        document.activeElement === document.body || button?.parentElement?.contains(document.activeElement);
      if (isLeft && before instanceof HTMLElement) before.focus();
    };
  }, [item, isLeaving]);
  return (
    <div
      role="dialog"
      data-asks
      onKeyDownCapture={guardKeys}
      inert={isLeaving}
      aria-label={t("common:companion.confirm.label")}
      aria-describedby={`companion-toast-body-${token}`}
      data-companion-target="companion-confirmation-toast"
      className={styles.toast}
    >
      <strong className={styles.head}>
        <SparkleIcon /> {t("common:companion.confirm.wants", { verb })}
      </strong>
      <small className={styles.action}>{t("common:companion.confirm.action", { id: actionId })}</small>
      <ReadingArea id={`companion-toast-body-${token}`} className={styles.question}>
        <p>{t("common:companion.confirm.question", { verb })}</p>
        <ChatTitle title={item.chatTitle} />
        {isNamedModel(args.preset) ? (
          <strong className={styles.chat}>{getDisplayName(findModel(args.preset), providers)}</strong>
        ) : (
          <CallArguments args={args} />
        )}
      </ReadingArea>
      <div className={styles.buttons}>
        <Button
          ref={deny}
          id={`companion-toast-deny-${token}`}
          data-allows="nothing"
          onClick={() => item.answer("deny")}
        >
          {t("common:buttons.deny")}
        </Button>
        <Button onClick={onceRead(() => item.answer("always"))}>{t("common:buttons.alwaysAllow")}</Button>
        <Button variant="primary" onClick={onceRead(() => item.answer("allow"))}>
          {t("common:companion.confirm.allow")}
        </Button>
      </div>
    </div>
  );
}

export function DestructiveConfirmHost() {
  const { shown, isLeaving } = usePresence(useCompanionDestructiveConfirmStore(({ pending }) => pending));
  // `shown` can outlast the pending entry while the modal leaves. The key clears the typed phrase
  // between two questions.
  return shown && <DestructiveConfirmationModal key={shown.token} item={shown} isLeaving={isLeaving} />;
}

/**
 * Asks about a destructive action. The confirming button needs two things: the phrase, if the
 * question has one, and then a click that onceRead lets through. The declining button has the
 * focus from the start.
 */
function DestructiveConfirmationModal({
  item,
  isLeaving,
}: {
  item: DestructiveQuestion;
  isLeaving: boolean;
}) {
  const { t } = useTranslation();
  const { verb, confirmationText: phrase, token } = item;
  const [typed, setTyped] = useState("");
  // The comparison is exact, so for the phrase "delete" neither "Delete" nor "delete" with a space
  // after it matches. A question without a phrase matches at once.
  const matches = !phrase || typed === phrase;
  // Serves the button and the modal's own cancelling, so closing the modal also gives the question
  // an answer.
  const decline = () => item.answer("decline");
  return (
    <ConfirmModal
      tone="danger"
      comesByItself
      isLeaving={isLeaving}
      onCancel={decline}
      title={
        <span className={styles.head}>
          <WarningIcon /> {t("common:companion.confirm.wants", { verb })}.
        </span>
      }
      actions={
        <>
          <Button autoFocus data-allows="nothing" onClick={decline}>
            {t("common:buttons.decline")}
          </Button>
          <Button
            variant="danger"
            data-testid="destructive-confirm-btn"
            disabled={!matches}
            onClick={onceRead(() => item.answer("confirm"))}
          >
            {verb[0].toUpperCase() + verb.slice(1)}
          </Button>
        </>
      }
    >
      <div className={styles.body} data-companion-target="companion-destructive-modal">
        <small className={styles.action}>{t("common:companion.confirm.action", { id: item.actionId })}</small>
        <ChatTitle title={item.chatTitle} />
        {item.destructiveDetail}
        {item.bodyPreview && (
          <figure>
            <figcaption>{t("common:companion.confirm.messageToSend")}</figcaption>
            <ReadingArea className={styles.message}>{item.bodyPreview}</ReadingArea>
          </figure>
        )}
        {phrase && (
          <>
            <span id={`destructive-hint-${token}`}>
              {t("common:companion.confirm.hint")} <code>{phrase}</code>:
            </span>
            <TextInput
              value={typed}
              autoComplete="off"
              autoCorrect="off"
              spellCheck={false}
              aria-label={t("common:companion.confirm.typePhrase", { phrase })}
              aria-describedby={`destructive-hint-${token}`}
              aria-invalid={typed ? !matches : undefined}
              onChange={({ target }) => setTyped(target.value)}
            />
            <span role="status" className={styles.unseen}>
              {matches && t("common:companion.confirm.matches")}
            </span>
          </>
        )}
      </div>
    </ConfirmModal>
  );
}
