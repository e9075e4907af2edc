/**
 * Speech in the window. The host holds the speech services and their keys. The window only knows what they can do
 * (`useSpeechStatus`).
 *
 * - `capture/` opens the microphone, and divides its sound into chunks on the audio thread.
 * - `playback/` speaks a text.
 * - `dictation/` gives the microphone to one owner at a time: a chat, or the hidden page for system-wide dictation. For
 *   that page, the host keeps the audio and types the text. Listening ends when the key is released, but the speech
 *   session stays open until the last text has arrived.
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
