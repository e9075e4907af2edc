import { randomBytes } from "node:crypto";
import { mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { StartReads } from "../contract";
import { createHandlers } from "./families";
import { readOptions, USAGE } from "./options";
import { createDispatch } from "./server/dispatch";
import { startWindowServer } from "./server/windowServer";
import { openSettings } from "./settings/openSettings";
import { openVault } from "./settings/openVault";
import { createThreads } from "./threads/threads";
import { Windows } from "./windows/windows";

const BUILT_WINDOW = join(dirname(fileURLToPath(import.meta.url)), "..", "window");

async function main(): Promise<void> {
  const options = readOptions(process.argv.slice(2));
  await mkdir(options.dataDir, { recursive: true, mode: 0o700 });

  const windows = new Windows();
  const settings = await openSettings(join(options.dataDir, "settings.json"), console.error);
  const vault = await openVault(join(options.dataDir, "keys"));
  const startCommand = [process.execPath, process.argv[1], "--data-dir", options.dataDir];
  const { requests, messages } = createHandlers({
    dataDir: options.dataDir,
    windows,
    settings,
    vault,
    startCommand,
    threads: createThreads(),
  });
  const receive = createDispatch(
    requests,
    messages,
    (to, frame) => windows.answer(to, frame),
    (channel, error) => console.error(`${channel}: ${error}`),
  );
  const startReads = (): StartReads => ({
    "store:getInitialState-sync": { providerApiKeys: {}, customProviders: [], apiKeyValidationStatus: {} },
    "providers:get-sync": null,
    "skill:get-user-dir-sync": "",
    "commands:get-dir-sync": "",
    "selfdocs:get-index-sync": { dirPath: "", indexContent: "" },
    "onboarding:should-skip-sync": true,
    "data-profile:get-sync": "default",
  });

  const server = await startWindowServer({
    port: options.port ?? 0,
    secret: randomBytes(24).toString("base64url"),
    root: BUILT_WINDOW,
    windows,
    contentOrigin: "",
    startReads,
    receive,
  });
  console.log(`Ready: ${server.address}`);
}

main().catch((error: Error) => {
  console.error(error.message);
  console.error(USAGE);
  process.exit(1);
});
