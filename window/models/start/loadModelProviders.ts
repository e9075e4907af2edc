/*
 * Runs three startup steps side by side: it merges the host's stored providers into the global
 * store, stores and checks API keys found in environment variables, and looks for local model
 * servers. Each step logs its own failure, so one that fails doesn't stop the others. When all
 * have settled, the model refresh starts, and from then on the local search is repeated whenever
 * the window gets the focus.
 */
import type { ModelProvider } from "../../../contract";
import { getErrorMessage, LogCategory, logger, useGlobalStore } from "../../core";
import { fileSystemService } from "../../files";
import { cleanKey } from "../../kit";
import { startBootModelRefresh } from "../discovery/refreshStaleProviders";
import { validateApiKey } from "../keys/typedKeys";
import { lookForLocalServers } from "./lookForLocalServers";

const KEY_VARIABLES = { OpenAI: "OPENAI_API_KEY", Anthropic: "ANTHROPIC_API_KEY", Google: "GOOGLE_API_KEY" };

/**
 * Completes the providers when a window starts: adds those from other windows, keys from the environment, and a model
 * server on this machine.
 */
export async function loadModelProviders(): Promise<void> {
  await Promise.all([addStoredProviders(), takeEnvironmentKeys(), lookForLocalServers()].map(logFailure));
  startBootModelRefresh();
  window.addEventListener("focus", () => void logFailure(lookForLocalServers()));
}

async function addStoredProviders(): Promise<void> {
  const stored = await window.hostAPI.getProviders();
  // The store is read after the host has answered, because setProviders gets the whole list and an
  // older copy would drop providers added meanwhile.
  const { providers, setProviders } = useGlobalStore.getState();
  const unknown = stored.filter(({ id }) => !providers.some((provider) => provider.id === id));
  if (unknown.length > 0) setProviders([...providers, ...unknown]);
}

/** Stores keys from the environment like typed ones. */
async function takeEnvironmentKeys(): Promise<void> {
  await Promise.all(
    Object.entries(KEY_VARIABLES).map(async ([name, variable]) => {
      const key = cleanKey((await fileSystemService.getEnvVar(variable)) ?? "");
      const { providers, updateProviderApiKey } = useGlobalStore.getState();
      const provider = providers.find((each: ModelProvider) => each.isPredefined && each.name === name);
      // A key that is already there wins over the environment. One made of spaces counts as
      // missing.
      if (!key || !provider || provider.apiKey.trim()) return;
      updateProviderApiKey(provider.id, key);
      await validateApiKey(provider.id);
    }),
  );
}

const logFailure = (step: Promise<void>): Promise<void> =>
  step.catch((error) =>
    logger.warn(LogCategory.RENDERER, "[CONTEXTS] [LOAD-PROVIDERS] {}", getErrorMessage(error)),
  );
