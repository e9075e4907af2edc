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

/** Turns speech into text and back, with the services that the settings name at the time of each call. */
export interface Speech {
  status(): SpeechStatus;
  onChange(listener: (status: SpeechStatus) => void): void;
  /** Returns what was said. Silence isn't sent, since speech recognition invents words for it. */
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
/** Notes for sounds that aren't words, such as "[BLANK_AUDIO]", "[ Music ]" or "(wind blowing)". */
const MARKS = /\[\s*[\p{L}_ ]+\]|^\s*\([^)]*\)\s*$/gu;
/** Settings that decide on the service. The preferences hold the language, which the system's voice may lack. */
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

  /** Returns undefined for the voice of the operating system. */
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
      // The voice in the settings comes first. "jess" is Vantre's default, which no server knows.
      const voice = server?.voice || (wanted && wanted !== "jess" ? wanted : "alloy");
      const wav = server
        ? askForAudio(server, { text, voice, ...manner }, signal)
        : systemVoice(text, settings.preferences().language, signal);
      const { pcm, rate } = readWav(await wav);
      return resample(pcm, rate, SPEECH_SAMPLE_RATE);
    },
  };
}
