/*
 * Draws the microphone button from a dictation store that isn't tied to one chat. The session ids
 * in the store tell whether the dictation or its feedback belongs to this chat, so another chat's
 * dictation leaves this button idle. A click toggles dictation, or opens the voice settings if
 * listening isn't possible.
 */
import { useCurrentProjectPath } from "../../core";
import { platform } from "../../files";
import { nameOfKey, useTranslation } from "../../i18n";
import { MicrophoneIcon, Spinner } from "../../kit";
import { dictationController, openVoiceSettings, useDictationStore, useSpeechStatus } from "../../voice";
import { useComposer } from "../chatInput/composerContext";
import { VoiceWaveform } from "../voice/VoiceWaveform";
import { ControlButton } from "./ControlButton";
import styles from "./VoiceButton.module.css";

export function VoiceButton() {
  const { t } = useTranslation();
  const { chatId } = useComposer();
  const canListen = useSpeechStatus((status) => status.canListen);
  const hasProject = Boolean(useCurrentProjectPath());
  const dictation = useDictationStore();
  const isOwned = dictation.ownerChatSessionId === chatId;
  const isListening = isOwned && dictation.isListening;
  // Owning the dictation without listening counts as waiting, so the button shows a spinner then
  // even if the store's `isProcessing` is false.
  const isWaiting = isOwned && !isListening;
  const isProcessing = isWaiting || (isOwned && dictation.isProcessing);
  const feedback = dictation.feedbackChatSessionId === chatId ? dictation.voiceFeedback : null;

  // The first match wins. `isWaiting` has to come before `isProcessing`, which includes it; the
  // other way round, the hint on stopping the wait would never show.
  const tooltip = () => {
    if (feedback) return feedback;
    if (!canListen) return t("chat:input.voice.setUp");
    if (isWaiting) return t("chat:input.voice.stopWaiting");
    if (isProcessing) return t("common:status.processing");
    const voiceModeDescription = t("chat:input.voice.modeDescription");
    if (isListening) return voiceModeDescription;
    const modifier = t("chat:input.voice.rightKey", { key: platform === "darwin" ? "⌥" : nameOfKey("Ctrl") });
    return t("chat:input.voice.holdHint", { voiceModeDescription, modifier });
  };

  // A dictation that is listening can be toggled even when `canListen` has turned false, so that
  // it can still be ended from here.
  return (
    <ControlButton
      look="square"
      label={t("chat:input.voice.ariaLabel")}
      tooltip={tooltip()}
      forceTooltip={Boolean(feedback)}
      isDisabled={!hasProject}
      className={isListening ? styles.listening : ""}
      aria-pressed={isListening}
      data-voice-button=""
      onClick={() =>
        canListen || isListening ? dictationController.toggle({ chatSessionId: chatId }) : openVoiceSettings()
      }
    >
      {isProcessing ? (
        <Spinner size={16} />
      ) : isListening ? (
        <VoiceWaveform
          state="listening"
          width={20}
          height={20}
          color="currentColor"
          getFrequencyData={dictationController.getFrequencyData}
        />
      ) : (
        <MicrophoneIcon size={20} />
      )}
    </ControlButton>
  );
}
