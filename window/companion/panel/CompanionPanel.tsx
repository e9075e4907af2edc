import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useCurrentProjectPath } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, CloseIcon, IconButton, Segmented, TextInput, TrashIcon, useArmedAction } from "../../kit";
import { openVoiceSettings, useSpeechStatus } from "../../voice";
import { hasMicrophone } from "../audio/VoiceLoop";
import { getCompanionSessionController } from "../session/CompanionSessionController";
import { type CompanionSessionState, useCompanionSessionStore } from "../session/sessionStore";
import styles from "./CompanionPanel.module.css";
import { CompanionTranscript, LastAction } from "./CompanionTranscript";
import { openPanelSession, type PanelSession } from "./openPanelSession";

const CLEAR_ARMED_MS = 3000;

function statusOf(state: CompanionSessionState, hears: boolean) {
  if (state.panelStatus !== "ready") return state.panelStatus;
  if (state.speakStartedAt) return "speaking";
  if (state.isThinking || state.isAwaitingReply) return "thinking";
  return hears && state.isListening ? "listening" : "ready";
}
const isBusy = ({ isAwaitingReply, speakStartedAt, isThinking, messages }: CompanionSessionState) =>
  isAwaitingReply || isThinking || speakStartedAt > 0 || messages.some(({ isComplete }) => !isComplete);

export function CompanionPanel({ onRequestClose }: { onRequestClose(): void }) {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  const state = useCompanionSessionStore();
  const { panelStatus, panelError } = state;
  const canListen = useSpeechStatus((speech) => speech.canListen);
  const [hasDevice, setHasDevice] = useState<boolean>();
  const [chosenMode, chooseMode] = useState<"voice" | "text">();
  const [attempt, setAttempt] = useState(0);
  const [session, setSession] = useState<PanelSession>();
  const requestClose = useRef(onRequestClose);
  requestClose.current = onRequestClose;
  const mode = chosenMode ?? (canListen && hasDevice !== false ? "voice" : "text");
  const hears = mode === "voice" && canListen && hasDevice === true;
  const restart = () => setAttempt((count) => count + 1);

  useEffect(() => void hasMicrophone().then(setHasDevice), []);
  // Without its microphone, somebody has to be able to type.
  useEffect(() => {
    if (panelError?.code === "mic-unavailable") chooseMode("text");
  }, [panelError]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt is a new session
  useEffect(() => {
    if (!projectPath) return;
    const opened = openPanelSession(projectPath, () => requestClose.current());
    setSession(opened);
    return opened.close;
  }, [projectPath, attempt]);
  useEffect(() => session?.setVoice(hears), [session, hears]);

  const clear = useArmedAction(() => {
    if (projectPath) void getCompanionSessionController().clearProject(projectPath).then(restart);
  }, CLEAR_ARMED_MS);

  const stopAnswer = isBusy(state) ? () => session?.stopAnswer() : undefined;
  function onKeyDown(event: KeyboardEvent): void {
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
        <IconButton icon={CloseIcon} label={t("common:companion.panel.close")} onClick={onRequestClose} />
      </header>
      {panelError && (
        <div role="alert" className={styles.error}>
          <span>{panelError.message}</span>
          <Button disabled={panelStatus === "connecting"} onClick={restart}>
            {t("common:buttons.retry")}
          </Button>
        </div>
      )}
      <CompanionTranscript />
      <LastAction />
      <div className={styles.row}>
        <span role="status">{t(`common:companion.panel.status.${statusOf(state, hears)}`)}</span>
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
      {mode === "voice" && (!canListen || hasDevice === false) && (
        <div className={styles.row}>
          {t(canListen ? "common:companion.panel.noMicrophone" : "common:companion.noRecognition")}
          {!canListen && <Button onClick={openVoiceSettings}>{t("common:buttons.openSettings")}</Button>}
        </div>
      )}
      {mode === "text" && <MessageField session={session} />}
    </section>
  );
}

function MessageField({ session }: { session?: PanelSession }) {
  const { t } = useTranslation();
  const [text, setText] = useState("");
  const field = useRef<HTMLInputElement>(null);
  const isLive = useCompanionSessionStore(({ panelStatus }) => panelStatus === "ready");
  const mustWait = useCompanionSessionStore(isBusy);
  useEffect(() => {
    if (isLive) field.current?.focus();
  }, [isLive]);

  async function send(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (!isLive || mustWait || !text.trim()) return;
    setText("");
    field.current?.focus();
    if (!(await session?.sendText(text.trim()))) setText((since) => text + since);
  }

  return (
    <form className={styles.composer} onSubmit={send}>
      <TextInput
        ref={field}
        value={text}
        disabled={!isLive}
        placeholder={t("common:companion.panel.placeholder")}
        aria-label={t("common:companion.panel.field")}
        onChange={({ target }) => setText(target.value)}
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
