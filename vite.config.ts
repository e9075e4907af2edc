import { readdirSync, readFileSync } from "node:fs";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { windowTexts } from "./scripts/windowTexts.ts";

/**
 * A room's `index.ts` only hands names on, so each of them is loaded with whoever uses it, not at every start.
 * The rooms named here also set up styles or stores as they load.
 */
const PLAIN_DOOR = /[\\/]window[\\/](?!(?:core|kit|files|chat)[\\/])\w+[\\/]index\.ts$/;
/** The kit hands it on, but only views of Markdown need the parser that it brings. */
const MARKDOWN_PLUGIN = /[\\/]kit[\\/]readGfm\.ts$/;

/**
 * What a start loads, in files that the browser reads side by side. None uses a later one, so the window's code runs
 * in the order of its imports, with the bridge first.
 */
const START_FILES = {
  libraries: /[\\/]node_modules[\\/](?!@?lexical)/,
  editor: /[\\/]node_modules[\\/]/,
  ground: /[\\/]window[\\/](bridge|i18n|core|kit|files)[\\/]/,
  chats: /[\\/]window[\\/](chat|context|edits)[\\/]/,
  turns: /[\\/]window[\\/](engine|transcript|composer)[\\/]/,
  window: /./,
};

/** What the page itself tells when no script of the window could be loaded, in every language. */
const stoppedTexts: Plugin = {
  name: "stopped-texts",
  transformIndexHtml: (page) =>
    page.replace("<!--stopped-->", () =>
      readdirSync("window/i18n", { withFileTypes: true })
        .filter((entry) => entry.isDirectory())
        .map(({ name }) => {
          const { connection } = JSON.parse(readFileSync(`window/i18n/${name}/common.json`, "utf8"));
          return `<p lang="${name}" role="alert">${connection.lost}</p>`;
        })
        .join(""),
    ),
};

export default defineConfig({
  root: "window",
  // The page lives under an address that changes with every start, so it names its files relatively.
  base: "./",
  plugins: [react(), stoppedTexts, windowTexts],
  // Style sheets of different rooms share file names; the hash keeps their classes apart.
  css: { modules: { generateScopedName: "[name]__[local]_[hash:base64:4]" } },
  // The usual build tries to compile readers from text, which the page's content policy refuses aloud.
  resolve: { alias: { msgpackr: "msgpackr/index-no-eval" } },
  worker: { format: "es" },
  build: {
    outDir: "../dist/window",
    emptyOutDir: true,
    target: "chrome120",
    chunkSizeWarningLimit: 5000,
    rolldownOptions: {
      output: {
        codeSplitting: {
          groups: Object.entries(START_FILES).map(([name, test]) => ({ name, test, tags: ["$initial"] })),
        },
      },
      treeshake: {
        moduleSideEffects: [PLAIN_DOOR, MARKDOWN_PLUGIN].map((test) => ({ test, sideEffects: false })),
      },
    },
  },
});
