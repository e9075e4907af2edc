// Runs once before the tests. Without an installed browser they use the one inside @sparticuz/chromium,
// and so do the hosts that they start.
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findBrowser } from "../../host/chromium/findBrowser";

// The browser's own libraries and fonts are named here, so that no other program of a test gets them.
const LAUNCHER = `#!/bin/sh
here=\${0%/*}
export LD_LIBRARY_PATH="$here/al2023/lib" FONTCONFIG_FILE="$here/fonts.conf"
exec "$here/chromium" --no-sandbox "$@"
`;

const fontsIn = (folder: string) => `<fontconfig>
  <dir prefix="relative">fonts</dir>
  <dir>/usr/share/fonts</dir>
  <cachedir>${folder}/font-cache</cachedir>
</fontconfig>
`;

export default async function provideBrowser() {
  if (findBrowser() || process.platform !== "linux" || process.arch !== "x64") return;
  const folder = await mkdtemp(join(tmpdir(), "vantre-chromium-"));
  await unpack(folder);
  await writeFile(join(folder, "fonts.conf"), fontsIn(folder));
  process.env.VANTRE_BROWSER = join(folder, "browser");
  await writeFile(process.env.VANTRE_BROWSER, LAUNCHER, { mode: 0o700 });
  return () => rm(folder, { recursive: true, force: true });
}

async function unpack(folder: string): Promise<void> {
  const { default: packed } = await import("@sparticuz/chromium");
  const { env } = process;
  // The package unpacks into the temporary folder, where it would take whatever somebody else has left,
  // and adds the NSS libraries only on the platform that it was made for.
  const shared = tmpdir();
  Object.assign(env, { TMPDIR: folder, AWS_EXECUTION_ENV: "nodejs20.x" });
  try {
    await packed.executablePath();
  } finally {
    env.TMPDIR = shared;
    delete env.AWS_EXECUTION_ENV;
  }
}
