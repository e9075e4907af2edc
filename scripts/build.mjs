// Builds the host and the window, so that a start only starts.
import { build } from "esbuild";
import { build as buildWindow } from "vite";

await Promise.all([
  build({
    entryPoints: { "host/main": "host/main.ts", "bench/main": "bench/main.ts" },
    outdir: "dist",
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
