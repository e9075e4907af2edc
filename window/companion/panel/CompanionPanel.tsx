/*
 * Renders the companion's side panel and turns clicks, Escape and typed text into calls on the
 * talk store, the current session and the session controller. Mounting it marks the conversation
 * as open and in sight; unmounting only marks it as out of sight, so the conversation can go on
 * behind it. Status, errors and busy state come from the session store, while mode, draft and
 * session handle come from the talk store. Once the talk store's `isOpen` turns false, the panel
 * asks its parent to close it.
 */
import { type FormEvent, type KeyboardEvent, useEffect, useRef } from "react";
import { useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import {
  Button,
  CloseIcon,
  IconButton,
  isUserWriting,
  Segmented,
  TextInput,
  TrashIcon,
  useArmedAction,
} from "../../kit";
import { openVoiceSettings, useDictationStore } from "../../voice";
import { getCompanionSessionController } from "../session/CompanionSessionController";
import { isAnswerFailure } from "../session/describeFailure";
import { type CompanionSessionState, useCompanionSessionStore } from "../session/sessionStore";
import styles from "./CompanionPanel.module.css";
import { useTalkMode } from "./CompanionTalk";
import { CompanionTranscript, LastAction } from "./CompanionTranscript";
import { beginAnew, chooseMode, hangUp, setDraft, useCompanionTalkStore } from "./talkStore";

const CLEAR_ARMED_MS = 3000;

/**
 * The first match wins: a panel that isn't ready hides everything else, speaking outranks
 * thinking, and thinking outranks listening. Each result is also the last part of a translation
 * key, so a new one needs its own text.
 */
function statusOf(state: CompanionSessionState, hears: boolean) {
  if (state.panelStatus !== "ready") return state.panelStatus;
  if (state.speakStartedAt) return "speaking";
  if (state.isThinking || state.isAwaitingReply) return "thinking";
  return hears && state.isListening ? "listening" : "ready";
}

/**
 * Decides both whether an answer can be stopped and whether sending has to wait. An unfinished
 * message counts whoever it is from, so a user turn that is still open also blocks sending.
 */
const isBusy = ({ isAwaitingReply, speakStartedAt, isThinking, messages }: CompanionSessionState) =>
  isAwaitingReply || isThinking || speakStartedAt > 0 || messages.some(({ isComplete }) => !isComplete);

export function CompanionPanel({ onRequestClose }: { onRequestClose(): void }) {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  const state = useCompanionSessionStore();
  const { panelStatus, panelError } = state;
  const { session, hasMicrophone } = useCompanionTalkStore();
  const { mode, hears, canListen } = useTalkMode();
  const isDictating = useDictationStore(({ isListening }) => isListening);
  // Holds the newest callback, because the effect below runs only once and would otherwise keep
  // calling the function from the first render.
  const requestClose = useRef(onRequestClose);
  requestClose.current = onRequestClose;

  useEffect(() => {
    // Read once from the store, since only the status at mounting counts. A conversation that is
    // connecting or ready is left running when the panel is shown again.
    const { panelStatus } = useCompanionSessionStore.getState();
    if (panelStatus === "idle" || panelStatus === "error") beginAnew();
    useCompanionTalkStore.setState({ isOpen: true, isInSight: true, hearsOnBehind: false });
    // Subscribed only after `isOpen` has been set. Any earlier, the update from `beginAnew` could
    // arrive with `isOpen` still false and close the panel at once.
    const unfollow = useCompanionTalkStore.subscribe(({ isOpen }) => isOpen || requestClose.current());
    return () => {
      unfollow();
      useCompanionTalkStore.setState({ isInSight: false });
    };
  }, []);
  // The new attempt waits until the session has ended and the host has been asked to clear the
  // history, so that it doesn't load the old messages again.
  const clear = useArmedAction(() => {
    if (projectPath)
      void getCompanionSessionController()
        .clearProject(projectPath)
        .then(() => beginAnew());
  }, CLEAR_ARMED_MS);

  // Undefined while nothing is running, so it also tells the stop button and the Escape key
  // whether there is anything to stop.
  const stopAnswer = isBusy(state) ? () => session?.stopAnswer() : undefined;
  function onKeyDown(event: KeyboardEvent): void {
    // Escape is used up only while there is something to stop. Otherwise it stays available to
    // handlers outside the panel, and one that an inner element has already handled is left alone.
    if (event.key !== "Escape" || !stopAnswer || event.defaultPrevented) return;
    event.preventDefault();
    stopAnswer();
  }

  return (
    <section className={styles.panel} aria-label={t("common:companion.panel.label")} onKeyDown={onKeyDown}>
      <header className={styles.header}>
        <span className={styles.dot} data-live={panelStatus === "ready" || undefined} />
        <h2>
          {t("common:sidePanel.companionAlt")} <span>· {t("common:companion.panel.model")}</span>
        </h2>
        <Segmented
          label={t("common:companion.panel.mode")}
          value={mode}
          onChange={chooseMode}
          options={(["voice", "text"] as const).map((id) => ({
            id,
            label: t(`settings:companion.voiceMode.options.${id}`),
          }))}
        />
        <IconButton
          icon={TrashIcon}
          label={t(clear.isArmed ? "common:companion.panel.confirmClear" : "common:companion.panel.clear")}
          tooltip={clear.isArmed ? { content: t("common:companion.panel.clickAgain") } : undefined}
          aria-expanded={clear.isArmed}
          disabled={panelStatus === "connecting" || panelStatus === "idle"}
          onClick={clear.click}
        />
        <IconButton icon={CloseIcon} label={t("common:companion.panel.close")} onClick={hangUp} />
      </header>
      {panelError && (
        <div role="alert" className={styles.error}>
          <span>{panelError.message}</span>
          <Button
            disabled={panelStatus === "connecting"}
            onClick={() => beginAnew(isAnswerFailure(panelError.code))}
          >
            {t("common:buttons.retry")}
          </Button>
        </div>
      )}
      <CompanionTranscript />
      <LastAction />
      <div className={styles.row}>
        <span role="status">
          {t(`common:companion.panel.status.${statusOf(state, hears && !isDictating)}`)}
        </span>
        {stopAnswer && (
          <Button variant="quiet" onClick={stopAnswer}>
            {t("common:buttons.stop")}
          </Button>
        )}
        {hears && (
          <span>
            {t("common:companion.panel.closeHint", { words: t("common:companion.panel.closeWords") })}
          </span>
        )}
      </div>
      {mode === "voice" && (!canListen || hasMicrophone === false) && (
        <div className={styles.row}>
          {t(canListen ? "common:companion.panel.noMicrophone" : "common:companion.noRecognition")}
          {!canListen && <Button onClick={openVoiceSettings}>{t("common:buttons.openSettings")}</Button>}
        </div>
      )}
      {mode === "text" && <MessageField />}
    </section>
  );
}

/**
 * The draft is kept in the talk store rather than in the component, so it survives when the panel
 * is hidden or the mode changes. Typing stays possible during an answer; only sending has to wait.
 */
function MessageField() {
  const { t } = useTranslation();
  const { session, draft: text } = useCompanionTalkStore();
  const field = useRef<HTMLInputElement>(null);
  const isLive = useCompanionSessionStore(({ panelStatus }) => panelStatus === "ready");
  const mustWait = useCompanionSessionStore(isBusy);
  useEffect(() => {
    // The field is disabled until the session is ready, so it can't take the focus any earlier.
    if (isLive && !isUserWriting()) field.current?.focus();
  }, [isLive]);

  async function send(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (!isLive || mustWait || !text.trim()) return;
    setDraft("");
    field.current?.focus();
    // The field is emptied before the result is known, so the user may have typed more by now. If
    // sending fails or there is no session, the old text goes in front: "hello" sent and " you"
    // typed meanwhile become "hello you".
    if (!(await session?.sendText(text.trim()))) setDraft(text + useCompanionTalkStore.getState().draft);
  }

  return (
    <form className={styles.composer} onSubmit={send}>
      <TextInput
        ref={field}
        data-companion-field=""
        value={text}
        disabled={!isLive}
        placeholder={t("common:companion.panel.placeholder")}
        aria-label={t("common:companion.panel.field")}
        onChange={({ target }) => setDraft(target.value)}
      />
      <Button
        type="submit"
        variant="primary"
        disabled={!isLive || mustWait}
        aria-busy={mustWait}
        title={mustWait ? t("common:companion.panel.wait") : undefined}
      >
        {t("common:buttons.send")}
      </Button>
    </form>
  );
}
