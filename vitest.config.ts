import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";
import { windowTexts } from "./scripts/windowTexts.ts";

export default defineConfig({
  plugins: [react(), windowTexts],
  test: {
    globalSetup: ["tests/support/fallbackBrowser.ts"],
    setupFiles: ["tests/support/patience.ts", "tests/support/checkProviders.ts"],
    expect: { poll: { timeout: 15_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: "unit",
          include: ["{contract,host,window}/**/*.test.{ts,tsx}"],
          environment: "node",
          testTimeout: 30_000,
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
          // Each of these runs a host, a browser and a model provider.
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
