import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "../../storage/replaceFile";

const NEVER = 2;

/**
 * Browsers load some pages before the user opens them. `guardDocuments` checks all other requests for pages,
 * but can't check these. So this turns them off in the browser's settings. Call it before the browser starts.
 */
export async function loadNothingAhead(profile: string): Promise<void> {
  const folder = join(profile, "Default");
  const file = join(folder, "Preferences");
  const settings = await readFile(file, "utf8")
    .then(JSON.parse)
    .catch(() => ({}));
  if (settings.net?.network_prediction_options === NEVER) return;
  settings.net = { ...settings.net, network_prediction_options: NEVER };
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await replaceFile(file, JSON.stringify(settings), { mode: 0o600 });
}
