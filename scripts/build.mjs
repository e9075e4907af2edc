// Builds the host and the window ahead of time, so that a start doesn't have to.
import { createHash } from "node:crypto";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { build } from "rolldown";
import { build as buildWindow } from "vite";

/**
 * These packages are bundled, since a user waits for them. Finding and reading their many files takes longer than
 * running them.
 */
const OF_THE_START = /^(ws|msgpackr|yaml)$/;
const OF_A_MODEL_CALL = /^(@ai-sdk|zod|eventsource-parser)(\/|$)/;

const buildForNode = (input, builtIn = OF_THE_START) =>
  build({
    input,
    platform: "node",
    external: (name, importer, isResolved) =>
      importer && !isResolved && !name.startsWith(".") && !builtIn.test(name),
    // Lets a program's first file hold all that its start needs, even code that later parts share.
    preserveEntrySignatures: false,
    transform: { target: "node20" },
    output: {
      dir: "dist",
      // Shared code looks for the programs that run in threads in its own folder.
      chunkFileNames: "host/[name]-[hash].js",
      comments: false,
      sourcemap: true,
    },
  });

/**
 * Writes a checksum for each script into the window's pages. A window loads most scripts later. If its host has ended
 * by then, another program on the same port could otherwise send scripts of its own.
 */
async function pinScripts() {
  const scripts = (await readdir("dist/window/assets")).filter((name) => name.endsWith(".js"));
  const pins = scripts.map(async (name) => {
    const hash = createHash("sha256").update(await readFile(`dist/window/assets/${name}`));
    return [`./assets/${name}`, `sha256-${hash.digest("base64")}`];
  });
  const integrity = Object.fromEntries(await Promise.all(pins));
  const imports = JSON.stringify({ integrity });
  for (const name of ["index.html", "migration.html"]) {
    const page = await readFile(`dist/window/${name}`, "utf8");
    // A browser requests the scripts that the page names before it has read the import map. If these had no checksum of
    // their own, it would request them again.
    const pinned = page
      .replace(/(?:src|href)="([^"]+\.js)"/g, (place, path) => `${place} integrity="${integrity[path]}"`)
      .replace("<script", `<script type="importmap">${imports}</script>\n    <script`);
    await writeFile(`dist/window/${name}`, pinned);
  }
}

// Each program is built separately. Otherwise their shared code would be split into small files, and each file slows
// the start.
await Promise.all([
  buildForNode({ "host/main": "host/main.ts" }),
  buildForNode({
    "host/taskWorker": "host/taskWorker.ts",
    "host/searchHistoryCommand": "host/agent/history/searchHistoryCommand.ts",
    "host/keyHelper": "host/voice/systemWide/keyHelper.ts",
    "host/packCommand": "host/apps/package/packCommand.ts",
    "host/projectWorker": "host/files/project/projectWorker.ts",
    "host/tokenWorker": "host/files/tokens/tokenWorker.ts",
    "host/mcpWorker": "host/mcp/mcpWorker.ts",
  }),
  buildForNode({ "host/modelWorker": "host/models/modelWorker.ts" }, OF_A_MODEL_CALL),
  buildForNode({ "bench/main": "bench/main.ts" }),
  buildWindow({ logLevel: "warn" })
    // Built separately, since the code that two pages share would be split into many small files.
    .then(() =>
      buildWindow({
        logLevel: "warn",
        build: { emptyOutDir: false, rolldownOptions: { input: "window/migration.html" } },
      }),
    )
    .then(pinScripts),
]);
