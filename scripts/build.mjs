// Builds the host and the window, so that a start only starts.
import { build } from "esbuild";
import { build as buildWindow } from "vite";

/** What somebody waits for is built in: finding and reading its many files takes longer than running them. */
const OF_THE_START = /^(ws|msgpackr|yaml)$/;
const OF_A_MODEL_CALL = /^(@ai-sdk|zod|eventsource-parser)(\/|$)/;

const otherPackagesStayOutside = (builtIn) => ({
  name: "other packages stay outside",
  setup: (build) =>
    build.onResolve({ filter: /^[^./]/ }, ({ path, kind }) =>
      kind === "entry-point" || builtIn.test(path) ? undefined : { path, external: true },
    ),
});

const buildForNode = (entryPoints, builtIn = OF_THE_START) =>
  build({
    entryPoints,
    outdir: "dist",
    // Beside the programs that run in threads, so that shared code finds them.
    chunkNames: "host/[name]-[hash]",
    bundle: true,
    splitting: true,
    platform: "node",
    format: "esm",
    target: "node20",
    plugins: [otherPackagesStayOutside(builtIn)],
    // For the built-in libraries that ask for Node's modules in the older way.
    banner: {
      js: 'import { createRequire as requireFrom } from "node:module"; const require = requireFrom(import.meta.url);',
    },
    sourcemap: true,
    logLevel: "warning",
  });

// Each by itself: what programs share is cut into small files, and every file costs a start some time.
await Promise.all([
  buildForNode({ "host/main": "host/main.ts" }),
  buildForNode({
    "host/taskWorker": "host/threads/taskWorker.ts",
    "host/searchHistoryCommand": "host/agent/history/searchHistoryCommand.ts",
    "host/keyHelper": "host/voice/systemWide/keyHelper.ts",
    "host/packCommand": "host/apps/package/packCommand.ts",
    "host/projectWorker": "host/threads/projectWorker.ts",
    "host/tokenWorker": "host/threads/tokenWorker.ts",
    "host/mcpWorker": "host/threads/mcpWorker.ts",
  }),
  buildForNode({ "host/modelWorker": "host/threads/modelWorker.ts" }, OF_A_MODEL_CALL),
  buildForNode({ "bench/main": "bench/main.ts" }),
  buildWindow({ logLevel: "warn" }),
]);
