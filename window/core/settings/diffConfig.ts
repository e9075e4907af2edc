import { useEffect } from "react";
import { create } from "zustand";
import { isRecord } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import { getStoreApi } from "./host";

/** How all diff views in the window show changes. */
export interface DiffConfig {
  enableWrap: boolean;
  diffType: "unified" | "split";
}

const useHeld = create<{ config?: DiffConfig }>()(() => ({}));
let loading: Promise<void> | undefined;

/** Loads the configuration from the host, once for each window. */
function load(): Promise<void> {
  loading ??= readStored().then((config) => useHeld.setState({ config }));
  return loading;
}

async function readStored(): Promise<DiffConfig> {
  const value = await getStoreApi()
    ?.get("diffConfig")
    .catch((error) => logger.warn(LogCategory.STORE_SYNC, "Failed to load diffConfig: {}", String(error)));
  const stored = isRecord(value) ? value : {};
  return {
    enableWrap: stored.enableWrap === true,
    diffType: stored.diffType === "split" ? "split" : "unified",
  };
}

/** The configuration, or undefined until it's loaded. */
export function useDiffConfig(): DiffConfig | undefined {
  useEffect(() => void load(), []);
  return useHeld(({ config }) => config);
}

/** Updates all views at once, and stores the configuration. */
export async function saveDiffConfig(patch: Partial<DiffConfig>): Promise<void> {
  await load();
  const config = { ...(useHeld.getState().config as DiffConfig), ...patch };
  useHeld.setState({ config });
  await getStoreApi()
    ?.set("diffConfig", config)
    .catch((error) => logger.warn(LogCategory.STORE_SYNC, "Failed to save diffConfig: {}", String(error)));
}
