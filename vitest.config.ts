import react from "@vitejs/plugin-react";
import { configDefaults, defineConfig } from "vitest/config";
import { windowTexts } from "./scripts/windowTexts.ts";
import { notOnWindows } from "./tests/support/notOnWindows.ts";

const isWindows = process.platform === "win32";

export default defineConfig({
  plugins: [react(), windowTexts],
  test: {
    globalSetup: ["tests/support/fallbackBrowser.ts"],
    setupFiles: [
      "tests/support/patience.ts",
      "tests/support/checkProviders.ts",
      ...(isWindows ? ["tests/support/onWindows.ts"] : []),
    ],
    expect: { poll: { timeout: 15_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: "unit",
          include: ["{contract,host,window}/**/*.test.{ts,tsx}"],
          exclude: [
            ...configDefaults.exclude,
            ...notOnWindows.flatMap(([file, , ...tests]) => (isWindows && !tests.length ? [file] : [])),
          ],
          environment: "node",
          // Wine, under which the tests for Windows run, takes its time.
          testTimeout: isWindows ? 120_000 : 30_000,
        },
      },
      {
        extends: true,
        test: {
          name: "e2e",
          include: ["tests/**/*.test.ts"],
          environment: "node",
          testTimeout: 120_000,
          hookTimeout: 120_000,
          // Each of these runs a host, a browser and a model provider, which takes some two processors.
          maxWorkers: "50%",
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
