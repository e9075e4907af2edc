/*
 * Offers a fixed list of voices, each with a button that makes it the default and another that
 * plays a sample. Choosing writes to the configuration, while playing changes only local state, so
 * a voice can be heard without being chosen. One sample at a time is marked as playing, and its
 * button then stops it.
 */
import { useEffect, useState } from "react";
import { useCompanionConfig, useSetCompanionConfig } from "../../core";
import { useTranslation } from "../../i18n";
import { IconButton, InlineResultLine, PlayIcon, SettingLabel, StopIcon } from "../../kit";
import { speakText, stopSpeech, useSpeechStatus } from "../../voice";
import styles from "./CompanionSettingsPage.module.css";

const VOICES = ["alloy", "nova", "echo", "shimmer", "fable", "onyx", "coral", "sage", "ash"];

export function VoiceGrid() {
  const { t } = useTranslation();
  const { defaultVoice } = useCompanionConfig();
  const setConfig = useSetCompanionConfig();
  const hasOneVoice = useSpeechStatus(({ speak, config }) =>
    Boolean(speak?.isSystemVoice || (speak && config.speak?.voice)),
  );
  const [playing, setPlaying] = useState<string>();
  const [error, setError] = useState<string>();
  // stopSpeech is the cleanup, so a sample doesn't go on after the grid is gone.
  useEffect(() => stopSpeech, []);

  async function preview(voice: string): Promise<void> {
    setError(undefined);
    if (playing === voice) return stopSpeech();
    setPlaying(voice);
    await speakText(t("settings:companion.defaultVoice.previewText"), {
      voiceName: voice,
      onError: setError,
    });
    // Another sample may have started meanwhile. If "nova" was clicked while "alloy" played, the
    // end of "alloy" must leave "nova" marked as playing.
    setPlaying((now) => (now === voice ? undefined : now));
  }

  // The operating system has only one voice, and a voice from the configuration is used everywhere: nothing to choose.
  if (hasOneVoice) return <SettingLabel>{t("settings:companion.defaultVoice.fixed")}</SettingLabel>;
  return (
    <>
      <div className={styles.voices}>
        {VOICES.map((voice) => (
          <div key={voice} className={styles.voice}>
            <button
              type="button"
              aria-pressed={voice === defaultVoice}
              onClick={() => setConfig({ defaultVoice: voice })}
            >
              {voice}
            </button>
            <IconButton
              icon={playing === voice ? StopIcon : PlayIcon}
              label={t("settings:companion.defaultVoice.previewAria", { voice })}
              onClick={() => preview(voice)}
            />
          </div>
        ))}
      </div>
      {error !== undefined && (
        <InlineResultLine tone="error">
          {t("settings:companion.defaultVoice.errors.playFailedUnknown", {
            error: error.replace(/\.$/, "") || t("settings:companion.defaultVoice.errors.ttsUnavailable"),
          })}
        </InlineResultLine>
      )}
    </>
  );
}
