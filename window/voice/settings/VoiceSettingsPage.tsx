/*
 * Puts the speech services, the dictation settings and the dictation history on one page, in that
 * order and without props.
 */
import { SettingsPage } from "../../kit";
import { DictationHistory } from "./DictationHistory";
import { GlobalDictationSettings } from "./GlobalDictationSettings";
import { SpeechServiceSettings } from "./SpeechServiceSettings";

export const VoiceSettingsPage = () => (
  <SettingsPage>
    <SpeechServiceSettings />
    <GlobalDictationSettings />
    <DictationHistory />
  </SettingsPage>
);
