// Builds the host and the window, so that a start only starts.
import { build } from "esbuild";
import { build as buildWindow } from "vite";

await Promise.all([
  build({
    entryPoints: {
      "host/main": "host/main.ts",
      "host/taskWorker": "host/threads/taskWorker.ts",
      "host/searchHistoryCommand": "host/agent/history/searchHistoryCommand.ts",
      "host/keyHelper": "host/voice/systemWide/keyHelper.ts",
      "host/packCommand": "host/apps/package/packCommand.ts",
      "host/projectWorker": "host/threads/projectWorker.ts",
      "host/tokenWorker": "host/threads/tokenWorker.ts",
      "bench/main": "bench/main.ts",
    },
    outdir: "dist",
    // Beside the programs that run in threads, so that shared code finds them.
    chunkNames: "host/[name]-[hash]",
    bundle: true,
    splitting: true,
    platform: "node",
    format: "esm",
    target: "node20",
    packages: "external",
    sourcemap: true,
    logLevel: "warning",
  }),
  buildWindow({ logLevel: "warn" }),
]);
