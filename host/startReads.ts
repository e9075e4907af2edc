import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { ModelProvider, StartReads } from "../contract";
import { DOCS_INDEX } from "./application/docs";
import { HOST_OFFERS } from "./application/offers";
import type { Settings } from "./settings/openSettings";
import type { Vault } from "./settings/openVault";

interface StartServices {
  settings: Settings;
  vault: Vault;
  skillsDir: string;
  commandsDir: string;
  docsDir: string;
  /** whether the program was started with a file or folder to open */
  hasTarget: boolean;
}

/**
 * Returns the data that the code of Vantre's window needs while it loads. The window gets all of it with one request.
 * Each entry has the name of the channel through which the window would otherwise ask for it.
 */
export function readStart({
  settings,
  vault,
  skillsDir,
  commandsDir,
  docsDir,
  hasTarget,
}: StartServices): StartReads {
  const stored = settings.getAll();
  const customProviders = stored.customProviders as ModelProvider[] | undefined;
  return {
    "store:getInitialState-sync": {
      customProviders: [],
      apiKeyValidationStatus: {},
      isDevInstance: false,
      ...stored,
      providerApiKeys: orNothing(() => vault.providerKeys()) ?? {},
    },
    "providers:get-sync": customProviders ?? null,
    "skill:get-user-dir-sync": skillsDir,
    "commands:get-dir-sync": commandsDir,
    "selfdocs:get-index-sync": {
      dirPath: docsDir,
      indexContent: orNothing(() => readFileSync(join(docsDir, DOCS_INDEX), "utf8")) ?? "",
    },
    "onboarding:should-skip-sync":
      hasTarget ||
      stored.onboardingDone === true ||
      (Array.isArray(stored.recentProjects) && stored.recentProjects.length > 0),
    // There are no accounts, so all chats are in one profile.
    "data-profile:get-sync": "default",
    "offers:get-sync": HOST_OFFERS,
  };
}

/** Returns undefined if `read` fails, since a window without this part is better than no window. */
function orNothing<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
