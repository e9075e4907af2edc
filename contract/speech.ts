/** The speech services, and speech playback. */

/** All audio between window and host is base64 text of mono 16-bit little-endian PCM at this rate. */
export const SPEECH_SAMPLE_RATE = 24_000;

export const OPENAI_PROVIDER_ID = "2";
/** Used in place of a provider's id for the voice of the operating system. */
export const SYSTEM_VOICE = "system";

export type SpeechUse = "listen" | "speak";

export const DEFAULT_SPEECH_MODELS: Record<SpeechUse, string> = { listen: "whisper-1", speak: "tts-1" };

/** The chosen service: a provider, whose address and key are used, or an address. Without either, the host chooses. */
export interface SpeechChoice {
  providerId?: string;
  address?: string;
  model?: string;
  voice?: string;
}

/** Stored under the settings key "speechConfig". */
export type SpeechConfig = Partial<Record<SpeechUse, SpeechChoice>>;

/** What a window knows about a service. The key isn't part of it. */
export interface SpeechServiceInfo {
  name: string;
  /** the service is the system's own voice; the window translates its name */
  isSystemVoice?: boolean;
  /** whether everything that the service gets stays on this machine */
  isLocal: boolean;
  /**
   * only for a service that was chosen by its address: the name of its key in the vault; it contains that address, so
   * that no other server gets the key
   */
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
  /** resolves before the first event with this `eventId`; replaced or cancelled speech has no audio */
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
