import { homedir } from "node:os";
import { hostText } from "../../../contract";
import { followLinks, isInside } from "../../disk/followLinks";
import type { Vault } from "../../settings/openVault";
import type { Manifest } from "../package/manifest";

const PROVIDER_VARIABLE =
  /^(?:OPENAI|ANTHROPIC|GEMINI|GOOGLE_GENERATIVE_AI|OPENROUTER|GROQ|MISTRAL|DEEPSEEK|XAI)_/;

/**
 * Returns the folders that an app may read: those that its manifest declares. Throws if one of them contains API keys
 * or the data of other apps.
 */
export async function readableFolders({ detail }: Manifest, dataDir: string): Promise<string[]> {
  const closed = [await followLinks(dataDir), "/proc"];
  return Promise.all(
    detail.capabilities.read.map(async (declared) => {
      const folder = await followLinks(declared.replace(/^~/, homedir));
      if (
        folder === "/" ||
        closed.some((one) => one === folder || isInside(one, folder) || isInside(folder, one))
      )
        throw new Error(hostText("appMayNotRead", { folder: declared }));
      return folder;
    }),
  );
}

/** Returns the values of the secrets that the manifest declares, but never a model provider's API key. */
export function secretsOf(
  { detail }: Manifest,
  vault: Pick<Vault, "serviceKey" | "providerKeys">,
): Record<string, string> {
  const providerKeys = Object.values(vault.providerKeys());
  return Object.fromEntries(
    detail.capabilities.secrets.flatMap((name) => {
      const value = vault.serviceKey(name) ?? process.env[name];
      return value && !providerKeys.includes(value) && !PROVIDER_VARIABLE.test(name) ? [[name, value]] : [];
    }),
  );
}

export const maskSecrets = (text: string, secrets: string[]): string =>
  secrets.reduce((masked, secret) => masked.replaceAll(secret, "[hidden]"), text);
