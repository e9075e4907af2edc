// Builds the host and the window, so that a start only starts.
import { createHash } from "node:crypto";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { build } from "rolldown";
import { build as buildWindow } from "vite";

/** What somebody waits for is built in: finding and reading its many files takes longer than running them. */
const OF_THE_START = /^(ws|msgpackr|yaml)$/;
const OF_A_MODEL_CALL = /^(@ai-sdk|zod|eventsource-parser)(\/|$)/;

const buildForNode = (input, builtIn = OF_THE_START) =>
  build({
    input,
    platform: "node",
    external: (name, importer, isResolved) =>
      importer && !isResolved && !name.startsWith(".") && !builtIn.test(name),
    // Lets a program's first file hold all that its start needs, also what later parts share with it.
    preserveEntrySignatures: false,
    transform: { target: "node20" },
    output: {
      dir: "dist",
      // Beside the programs that run in threads, so that shared code finds them.
      chunkFileNames: "host/[name]-[hash].js",
      comments: false,
      sourcemap: true,
    },
  });

/**
 * Writes into the window's pages which content each script must have. A window loads most of them later, and if its
 * host has ended by then, whoever took the port would otherwise hand it scripts of their own.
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
    // A browser asks for the scripts that the page names before it has read the map, and for those again that had
    // no pin of their own.
    const pinned = page
      .replace(/(?:src|href)="([^"]+\.js)"/g, (place, path) => `${place} integrity="${integrity[path]}"`)
      .replace("<script", `<script type="importmap">${imports}</script>\n    <script`);
    await writeFile(`dist/window/${name}`, pinned);
  }
}

// Each by itself: what programs share is cut into small files, and every file costs a start some time.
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
    // By itself, since what two pages share would be cut into many small files.
    .then(() =>
      buildWindow({
        logLevel: "warn",
        build: { emptyOutDir: false, rolldownOptions: { input: "window/migration.html" } },
      }),
    )
    .then(pinScripts),
]);
