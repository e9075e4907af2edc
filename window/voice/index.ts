/**
 * Speech in the window. The host holds the services and their keys; a window only knows `useSpeechStatus`.
 *
 * - `capture/` opens the microphone and cuts it into chunks on the audio thread.
 * - `playback/` says a text aloud.
 * - `dictation/` gives the microphone to one owner at a time: a chat, whose text grows while the user speaks,
 *   or the unseen page of system-wide dictation, whose holds the host records and types. A hold ends with its
 *   key, while its session lives on until the last words have come.
 * - `settings/` is the settings page "Voice".
 */
export { type Microphone, openMicrophone } from "./capture/openMicrophone";
export { decodePcm16 } from "./capture/pcm16";
export { dictationController } from "./dictation/DictationOrchestrator";
export { useDictationStore } from "./dictation/dictationStore";
export { GlobalDictationHost } from "./dictation/GlobalDictationHost";
export { MainWindowDictationHotkey } from "./dictation/MainWindowDictationHotkey";
export { followSpeech } from "./followSpeech";
export { createPatience } from "./patience";
export { getSpeechLevel } from "./playback/player";
export { speakText, stopSpeech } from "./playback/speakText";
export { openVoiceSettings, useSpeechStatus } from "./speechStatus";
export * from "./views";
