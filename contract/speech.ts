/** The speech services, and speech playback. */

/** All audio between window and host is base64 text of mono 16-bit little-endian PCM at this rate. */
export const SPEECH_SAMPLE_RATE = 24_000;

export const OPENAI_PROVIDER_ID = "2";
/** In place of a provider's id: the voice of the operating system. */
export const SYSTEM_VOICE = "system";

export type SpeechUse = "listen" | "speak";

export const DEFAULT_SPEECH_MODELS: Record<SpeechUse, string> = { listen: "whisper-1", speak: "tts-1" };

/** A provider, which brings its address and key, or an address. Without either, the host chooses. */
export interface SpeechChoice {
  providerId?: string;
  address?: string;
  model?: string;
  voice?: string;
}

/** Stored under the settings key "speechConfig". */
export type SpeechConfig = Partial<Record<SpeechUse, SpeechChoice>>;

/** What a window may know of a service: no key. */
export interface SpeechServiceInfo {
  name: string;
  /** no server, but the system's own voice, which the window names in its language */
  isSystemVoice?: boolean;
  /** whether what it gets stays on this machine */
  isLocal: boolean;
  /** the vault's name for the key of an address; it names the server, so no other one gets that key */
  keyName?: string;
  hasKey: boolean;
}

export interface SpeechStatus {
  canListen: boolean;
  canSpeak: boolean;
  listen: SpeechServiceInfo | null;
  speak: SpeechServiceInfo | null;
  config: SpeechConfig;
}

export interface SpeakRequest {
  text: string;
  voice?: string;
  instructions?: string;
  speed?: number;
}

export interface SpeechRequests {
  "speech:status"(): SpeechStatus;
  /** sends the recogniser a short tone, to see whether it answers */
  "speech:test-listening"(): { ok: boolean; error?: string };
  /** answered before the first event of its id; one that was replaced or cancelled has no audio */
  "tts:speak"(speech: SpeakRequest): { ok: boolean; eventId?: string; error?: string };
  "tts:cancel"(): void;
}

export interface SpeechEvents {
  "speech:status-changed"(status: SpeechStatus): void;
  "tts:session-ready"(payload: { outputSampleRateHz?: number }): void;
  "tts:audio-chunk"(chunk: { audio: string; eventId: string }): void;
  "tts:audio-done"(payload: { eventId: string }): void;
  "tts:error"(payload: { message: string }): void;
}
