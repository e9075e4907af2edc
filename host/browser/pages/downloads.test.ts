import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import type { Session } from "../../chromium/protocol";
import { saveDownloads } from "./downloads";

it.runIf(process.platform === "linux").each([
  ["", "Downloads"],
  ['XDG_DESKTOP_DIR="$HOME/Bureau"\nXDG_DOWNLOAD_DIR="$HOME/Téléchargements"\n', "Téléchargements"],
])("saves into the user's folder for downloads, whatever its name (%j)", async (settings, folder) => {
  const home = await mkdtemp(join(tmpdir(), "downloads-"));
  onTestFinished(() => rm(home, { recursive: true, maxRetries: 10 }));
  vi.stubEnv("HOME", home);
  // Keeps the developer's own setting from leading the lookup away from the temporary home.
  vi.stubEnv("XDG_CONFIG_HOME", "");
  onTestFinished(() => void vi.unstubAllEnvs());
  await mkdir(join(home, ".config"));
  await writeFile(join(home, ".config", "user-dirs.dirs"), settings);

  const listeners = new Map<string, (event: object) => void>();
  const browser = {
    on: (event: string, listener: (event: object) => void) => void listeners.set(event, listener),
    send: async () => {},
  };
  const transfers = join(home, "transfers");
  // `resolve` serves as the function called at the download's end, so `ended` yields the reported
  // name and path.
  const ended = new Promise((resolve) =>
    saveDownloads(
      browser as unknown as Session,
      transfers,
      () => true,
      () => resolve,
    ).then(async () => {
      // This must wait for `saveDownloads`, which empties `transfers` first. The file is named
      // after the guid, since that is where the copy is read from.
      await writeFile(join(transfers, "guid"), "");
      const download = { guid: "guid", frameId: "", suggestedFilename: "a.pdf" };
      listeners.get("Browser.downloadWillBegin")?.(download);
      listeners.get("Browser.downloadProgress")?.({ guid: "guid", state: "completed" });
    }),
  );
  expect(await ended).toEqual({ name: "a.pdf", path: join(home, folder, "a.pdf") });
});
