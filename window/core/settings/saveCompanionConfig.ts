import type { CompanionConfig } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import { invokeIpc } from "./host";

/** The host merges the changes, since the companion changes its settings there too. */
export async function saveCompanionConfig(patch: Partial<CompanionConfig>): Promise<boolean> {
  try {
    return (await invokeIpc("companion:config:merge", patch))?.ok === true;
  } catch (error) {
    logger.warn(LogCategory.STORE_SYNC, "Failed to save companionConfig: {}", String(error));
    return false;
  }
}
