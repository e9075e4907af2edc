import {
  hostText,
  SPEECH_SAMPLE_RATE,
  type SpeakRequest,
  type SpeechStatus,
  type SpeechUse,
  VoiceErrorCode,
} from "../../../contract";
import type { Checked, LocalServers } from "../../models/localServers";
import type { Settings } from "../../settings/openSettings";
import type { Vault } from "../../settings/openVault";
import { askForAudio, askForText, SpeechError } from "./audioServer";
import { type AudioServer, chooseService, speechConfig } from "./chooseService";
import { type Pcm, resample, spokenPart } from "./pcm";
import { systemVoice } from "./systemVoice";
import { readWav, writeWav } from "./wav";

/**
 * Turns speech into text, and text into speech. Each call uses the services that are chosen in the settings at that
 * moment.
 */
export interface Speech {
  status(): SpeechStatus;
  onChange(listener: (status: SpeechStatus) => void): void;
  /**
   * Returns the words in a recording. Silence at its beginning and end is cut off first, since speech recognition
   * invents words for silence.
   */
  transcribe(pcm: Pcm, signal: AbortSignal): Promise<string>;
  synthesise(
    text: string,
    voice: string | undefined,
    signal: AbortSignal,
    manner?: Pick<SpeakRequest, "instructions" | "speed">,
  ): Promise<Pcm>;
}

/** The sample rate that all speech recognisers accept. */
const RECOGNITION_RATE = 16_000;
/**
 * Speech recognition also describes sounds that aren't words, such as "[BLANK_AUDIO]", "[ Music ]" or "(wind blowing)".
 * These descriptions are removed.
 */
const MARKS = /\[\s*[\p{L}_ ]+\]|^\s*\([^)]*\)\s*$/gu;
/**
 * If one of these settings changes, another service may be used. The `preferences` contain the language, for which the
 * operating system may have no voice.
 */
const SERVICE_SETTINGS = ["speechConfig", "customProviders", "selectedModelPreset", "preferences"];

export const noSpeechService = () => new SpeechError(hostText("noSpeechService"), VoiceErrorCode.INVALID_KEY);

export function createSpeech(settings: Settings, vault: Vault, localServers: LocalServers): Speech {
  // Remembers which user account of this machine runs the chosen local server. `check` below refuses a server that
  // another account has started in its place, since that account could hear the user.
  settings.onChange(({ key }) => {
    if (key !== "speechConfig") return;
    for (const use of ["listen", "speak"] as const)
      localServers.connect(chooseService(use, settings, vault)?.server?.base).catch(console.error);
  });

  /** Returns the server that does this work, or undefined if the operating system's own voice speaks. */
  async function serverFor(use: SpeechUse): Promise<Checked<AudioServer> | undefined> {
    const service = chooseService(use, settings, vault);
    if (!service) throw noSpeechService();
    const { server } = service;
    if (!server) return undefined;
    return localServers.check(server, server.base).catch(({ message }) => {
      throw new SpeechError(message, VoiceErrorCode.GATEWAY_REJECTED);
    });
  }

  function status(): SpeechStatus {
    const listen = chooseService("listen", settings, vault)?.info ?? null;
    const speak = chooseService("speak", settings, vault)?.info ?? null;
    return {
      canListen: listen !== null,
      canSpeak: speak !== null,
      listen,
      speak,
      config: speechConfig(settings),
    };
  }

  return {
    status,
    onChange(listener) {
      settings.onChange(({ key }) => SERVICE_SETTINGS.includes(key) && listener(status()));
      vault.onChange(() => listener(status()));
    },
    async transcribe(pcm, signal) {
      const spoken = spokenPart(pcm);
      if (!spoken) return "";
      const server = await serverFor("listen");
      if (!server) throw noSpeechService();
      const wav = writeWav(await resample(spoken, SPEECH_SAMPLE_RATE, RECOGNITION_RATE), RECOGNITION_RATE);
      return (await askForText(server, wav, signal)).replace(MARKS, " ").replace(/\s+/g, " ").trim();
    },
    async synthesise(text, wanted, signal, manner) {
      const server = await serverFor("speak");
      // A voice that the user has chosen for the server is used first. "jess" is Vantre's own default voice. No server
      // knows it, so "alloy" is used instead.
      const voice = server?.voice || (wanted && wanted !== "jess" ? wanted : "alloy");
      const wav = server
        ? askForAudio(server, { text, voice, ...manner }, signal)
        : systemVoice(text, settings.preferences().language, signal);
      const { pcm, rate } = readWav(await wav);
      return resample(pcm, rate, SPEECH_SAMPLE_RATE);
    },
  };
}
