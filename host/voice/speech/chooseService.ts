import {
  DEFAULT_SPEECH_MODELS,
  isLocalEndpoint,
  type ModelProvider,
  modelInfoUrlCandidates,
  OPENAI_PROVIDER_ID,
  type SpeechConfig,
  type SpeechServiceInfo,
  type SpeechUse,
  SYSTEM_VOICE,
} from "../../../contract";
import { customProviders } from "../../models/hostModels";
import type { Settings } from "../../settings/openSettings";
import type { Vault } from "../../settings/openVault";
import { hasSystemVoice } from "./systemVoice";

export interface AudioServer {
  /** the server's address, to which "/audio/…" is added */
  base: string;
  key: string;
  model: string;
  voice?: string;
}

/** A service that understands or produces speech. Without a `server`, it's the voice of the operating system. */
export interface SpeechService {
  info: SpeechServiceInfo;
  server?: AudioServer;
}

const OPENAI = { id: OPENAI_PROVIDER_ID, name: "OpenAI", apiEndpoint: "https://api.openai.com/v1" };
/** the id of the built-in provider for models that run on this machine */
const LOCAL_PROVIDER_ID = "4";

export const speechConfig = (settings: Settings): SpeechConfig =>
  (settings.get("speechConfig") as SpeechConfig | null | undefined) ?? {};

/**
 * Returns the speech service that the user has chosen. If they haven't chosen any, that's OpenAI or the system's voice.
 * Returns null if the service can't be used.
 */
export function chooseService(use: SpeechUse, settings: Settings, vault: Vault): SpeechService | null {
  const { providerId, address, model, voice } = speechConfig(settings)[use] ?? {};
  const served = (base: string, name: string, key = "", keyName?: string): SpeechService => ({
    info: { name, isLocal: isLocalEndpoint(base), hasKey: key !== "", keyName },
    server: { base, key, model: model || DEFAULT_SPEECH_MODELS[use], voice },
  });
  const systemVoice = () =>
    use === "speak" && hasSystemVoice(settings.preferences().language)
      ? { info: { name: "System voice", isSystemVoice: true, isLocal: true, hasKey: false } }
      : null;

  function ofProvider(id: string): SpeechService | null {
    const provider = [OPENAI, ...customProviders(settings)].find((known) => known.id === id);
    const key = vault.failure ? undefined : vault.providerKey(id);
    const base = baseOf(provider?.apiEndpoint);
    if (!provider || !base || (provider === OPENAI && !key)) return null;
    return served(base, `${provider.name} (${new URL(base).host})`, key);
  }

  if (providerId) return providerId === SYSTEM_VOICE ? systemVoice() : ofProvider(providerId);
  if (typeof address !== "string")
    return (worksLocally(settings) ? null : ofProvider(OPENAI_PROVIDER_ID)) ?? systemVoice();
  const base = baseOf(address);
  if (!base) return null;
  const { origin, host } = new URL(base);
  const keyName = `speech ${origin}`;
  return served(base, host, vault.failure ? undefined : vault.serviceKey(keyName), keyName);
}

function baseOf(address = ""): string | undefined {
  const [base] = modelInfoUrlCandidates(address.replace(/\/audio\/(transcriptions|speech)\/?\s*$/, ""));
  return URL.canParse(base) ? base : undefined;
}

/**
 * Whether the user works with a local model. If so, their voice isn't sent to OpenAI unless they choose OpenAI for
 * speech.
 */
function worksLocally(settings: Settings): boolean {
  const id = (settings.get("selectedModelPreset") as { providerId?: string } | null)?.providerId;
  const isLocal = ({ isLocal, apiEndpoint, models = [] }: ModelProvider) =>
    isLocal || [apiEndpoint, ...models.map((model) => model.apiEndpoint)].some(isLocalEndpoint);
  return id === LOCAL_PROVIDER_ID || customProviders(settings).some((own) => own.id === id && isLocal(own));
}
