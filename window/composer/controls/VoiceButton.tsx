import { useCurrentProjectPath, useProviderApiKeys, useProviders } from "../../core";
import { platform } from "../../files";
import { useTranslation } from "../../i18n";
import { MicrophoneIcon, Spinner } from "../../kit";
import { useComposer } from "../chatInput/composerContext";
import { needs } from "../needs";
import { VoiceWaveform } from "../voice/VoiceWaveform";
import { ControlButton } from "./ControlButton";
import styles from "./VoiceButton.module.css";

const HOSTED_SERVICE = "vantre";

/** The hosted service turns speech into text. */
function useHostedServiceKey(): string {
  const keys = useProviderApiKeys();
  const provider = useProviders().find(({ id }) => id === HOSTED_SERVICE);
  return keys[HOSTED_SERVICE] || provider?.apiKey || "";
}

export function VoiceButton() {
  const { t } = useTranslation();
  const { chatId } = useComposer();
  const vantreApiKey = useHostedServiceKey();
  const hasProject = Boolean(useCurrentProjectPath());
  const { dictationController } = needs;
  const dictation = needs.useDictation();
  const isOwned = dictation.ownerChatSessionId === chatId;
  const isListening = isOwned && dictation.isListening;
  const isProcessing = isOwned && dictation.isProcessing;
  const feedback = dictation.feedbackChatSessionId === chatId ? dictation.voiceFeedback : null;

  const tooltip = () => {
    if (feedback) return feedback;
    if (isProcessing) return t("common:status.processing");
    const voiceModeDescription = t("chat:input.voice.modeDescription");
    if (isListening) return voiceModeDescription;
    const modifier = platform === "darwin" ? "Right ⌥" : "Right Ctrl";
    return t("chat:input.voice.holdHint", { voiceModeDescription, modifier });
  };

  return (
    <ControlButton
      look="square"
      label={t("chat:input.voice.ariaLabel")}
      tooltip={tooltip()}
      forceTooltip={Boolean(feedback)}
      isDisabled={!vantreApiKey.trim() || isProcessing || !hasProject}
      className={isListening ? styles.listening : ""}
      data-voice-button=""
      onClick={() => dictationController.toggle({ chatSessionId: chatId, vantreApiKey })}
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
