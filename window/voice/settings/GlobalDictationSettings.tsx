/*
 * Lets the user switch system-wide dictation on and record its shortcut. The host watches the keys
 * and reports its state, which appears as an alert under the switch while dictation is enabled. To
 * record, the component asks the host for a shortcut, shows the keys pressed meanwhile, and saves
 * the answer in the settings. Errors from both sources are codes that become translated texts.
 */
import { useEffect, useId, useState } from "react";
import { GLOBAL_DICTATION_HOOK_ERRORS, type HookStatus } from "../../../contract";
import {
  LogCategory,
  logger,
  useGlobalDictationEnabled,
  useGlobalDictationShortcut,
  useSetGlobalDictationEnabled,
  useSetGlobalDictationShortcut,
} from "../../core";
import { useTranslation } from "../../i18n";
import {
  Button,
  SettingContainer,
  SettingDescription,
  SettingLabel,
  SettingRow,
  SettingSection,
  SettingTitle,
  SwitchSetting,
} from "../../kit";
import { useSpeechStatus } from "../speechStatus";
import styles from "./GlobalDictationSettings.module.css";
import { formatShortcut, IS_MAC, shortcutKeyLabel, splitShortcut } from "./shortcutLabels";

const TEXTS = "settings:general.globalDictation";

/**
 * Codes that aren't in the contract's list, or are missing, get the text for "UNKNOWN", so a new
 * code from the host never leads to a missing translation key.
 */
const globalDictationErrorKey = (code: string | undefined) =>
  `${TEXTS}.errors.${GLOBAL_DICTATION_HOOK_ERRORS.find((known) => known === code) ?? "UNKNOWN"}` as const;

/**
 * The role makes screen readers announce the error when it appears.
 */
const Alert = ({ children }: { children: string }) => (
  <span role="alert" className={styles.alert}>
    {children}
  </span>
);

export function GlobalDictationSettings() {
  const { t } = useTranslation();
  const isEnabled = useGlobalDictationEnabled();
  const canListen = useSpeechStatus((status) => status.canListen);
  const { errorCode, cause } = useHookStatus();
  // A cause says more than the error code, so it's preferred. If the service isn't initialized and
  // speech recognition isn't available either, the missing service is named, whatever the host
  // gave as the cause.
  const reason = errorCode === "SERVICE_NOT_INITIALIZED" && !canListen ? "noService" : cause;
  return (
    <SettingContainer id="setting-global-dictation">
      <SettingTitle>{t(`${TEXTS}.title`)}</SettingTitle>
      <SwitchSetting
        label={t(`${TEXTS}.enableLabel`)}
        checked={isEnabled}
        onChange={useSetGlobalDictationEnabled()}
        description={
          isEnabled && errorCode ? (
            <Alert>{t(reason ? `${TEXTS}.causes.${reason}` : globalDictationErrorKey(errorCode))}</Alert>
          ) : (
            t(IS_MAC ? `${TEXTS}.description` : `${TEXTS}.descriptionNonMac`)
          )
        }
      />
      <ShortcutRecorder isEnabled={isEnabled} />
    </SettingContainer>
  );
}

function useHookStatus(): HookStatus {
  // An empty status means that no error is known. It also stays this way if the first request
  // fails, until the host reports a change.
  const [status, setStatus] = useState<HookStatus>({});
  useEffect(() => {
    const { getHookStatus, onHookStatusChanged } = window.hostAPI.globalDictation;
    getHookStatus().then(setStatus, () =>
      logger.warn(LogCategory.VOICE, "Global dictation hook status unavailable"),
    );
    return onHookStatusChanged(setStatus);
  }, []);
  return status;
}

function ShortcutRecorder({ isEnabled }: { isEnabled: boolean }) {
  const { t } = useTranslation();
  // The button is labelled by the setting's label and by itself, so that a screen reader reads the
  // name and then the keys.
  const id = useId();
  const shortcut = useGlobalDictationShortcut();
  const setShortcut = useSetGlobalDictationShortcut();
  const [isRecording, setIsRecording] = useState(false);
  const [pressed, setPressed] = useState<string[]>([]);
  const [error, setError] = useState<string>();
  const host = window.hostAPI.globalDictation;

  // Follows `isRecording`, so the listeners exist only during a recording. The cleanup also runs
  // when the settings are closed, and then cancels the recording in the host.
  useEffect(() => {
    if (!isRecording) return;
    const unsubscribe = host.onRecordProgress(setPressed);
    // While a shortcut is recorded, Escape mustn't close the settings and F5 mustn't reload the window.
    const swallow = (event: KeyboardEvent) => {
      // Matches F1, F12 and so on, but not the letter F, which has no digits after it.
      if (event.key !== "Escape" && !/^F\d+$/.test(event.key)) return;
      event.preventDefault();
      event.stopPropagation();
    };
    // Listens in the capture phase, to get the key before handlers further inside the page.
    window.addEventListener("keydown", swallow, true);
    return () => {
      unsubscribe();
      window.removeEventListener("keydown", swallow, true);
      host.cancelRecordShortcut().catch(() => {});
    };
  }, [isRecording, host]);

  // `isRecording` stays true until the host answers. A second click on the button therefore only
  // asks the host to cancel, and the state is reset here.
  async function record(): Promise<void> {
    setIsRecording(true);
    setPressed([]);
    setError(undefined);
    try {
      const answer = await host.recordShortcut();
      if (answer.success && answer.shortcut) setShortcut(answer.shortcut);
      else setError(answer.errorCode);
    } catch {
      logger.error(LogCategory.VOICE, "Shortcut recording IPC failed");
      setError("UNKNOWN");
    }
    setIsRecording(false);
  }

  // While recording, the list starts empty, which shows the prompt until the first key is
  // reported.
  const keys = isRecording ? pressed : splitShortcut(shortcut);
  return (
    <SettingSection>
      <SettingRow>
        <SettingLabel id={`${id}-label`}>{t(`${TEXTS}.shortcutLabel`)}</SettingLabel>
        <Button
          id={id}
          className={styles.recorder}
          aria-labelledby={`${id}-label ${id}`}
          aria-pressed={isRecording}
          disabled={!isEnabled}
          onClick={() => (isRecording ? host.cancelRecordShortcut().catch(() => {}) : record())}
        >
          {keys.length === 0 && t(`${TEXTS}.recordPrompt`)}
          {keys.map((key) => (
            <kbd key={key}>{shortcutKeyLabel(key, IS_MAC)}</kbd>
          ))}
        </Button>
      </SettingRow>
      <SettingDescription>
        {error ? (
          <Alert>{t(globalDictationErrorKey(error))}</Alert>
        ) : (
          t(shortcut ? `${TEXTS}.shortcutDescription` : `${TEXTS}.shortcutDescriptionUnset`, {
            shortcut: formatShortcut(shortcut, IS_MAC),
          })
        )}
      </SettingDescription>
    </SettingSection>
  );
}
