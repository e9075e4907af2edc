import { isRecord } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import { getStoreApi } from "./host";

/** How every diff view of the window shows changes. */
export interface DiffConfig {
  enableWrap: boolean;
  diffType: "unified" | "split";
}

const DEFAULTS: DiffConfig = { enableWrap: false, diffType: "unified" };

let held: DiffConfig | undefined;
let loading: Promise<DiffConfig> | undefined;
const subscribers = new Set<(config: DiffConfig) => void>();

/** The configuration once it was loaded, for a view's first render. */
export const getLoadedDiffConfig = (): DiffConfig | undefined => held;

/** Read from the host once for each window. */
export async function loadDiffConfig(): Promise<DiffConfig> {
  if (held) return held;
  loading ??= readStored();
  const loaded = await loading;
  held ??= loaded;
  return held;
}

async function readStored(): Promise<DiffConfig> {
  try {
    const value = await getStoreApi()?.get("diffConfig");
    const stored = isRecord(value) ? value : {};
    return {
      enableWrap: (stored.enableWrap ?? DEFAULTS.enableWrap) as boolean,
      diffType: stored.diffType === "split" ? "split" : "unified",
    };
  } catch (error) {
    logger.warn(LogCategory.STORE_SYNC, "Failed to load diffConfig: {}", String(error));
    return DEFAULTS;
  }
}

/** The window's views follow at once; gives whether it was stored too. */
export async function saveDiffConfig(patch: Partial<DiffConfig>): Promise<boolean> {
  const config = { ...(await loadDiffConfig()), ...patch };
  held = config;
  for (const subscriber of [...subscribers]) subscriber(config);
  const store = getStoreApi();
  if (!store) return false;
  try {
    await store.set("diffConfig", config);
    return true;
  } catch (error) {
    logger.warn(LogCategory.STORE_SYNC, "Failed to save diffConfig: {}", String(error));
    return false;
  }
}

export function subscribeToDiffConfig(listener: (config: DiffConfig) => void): () => void {
  subscribers.add(listener);
  return () => void subscribers.delete(listener);
}

/** The fields of the patch that differ from what is there. */
export const pickChangedFields = <Fields extends object>(
  current: Fields,
  patch: Partial<Fields>,
): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(patch).filter(([name, value]) => value !== current[name as keyof Fields]),
  ) as Partial<Fields>;
