import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

export default defineConfig({
  root: "window",
  // The page lives under an address that changes with every start, so it names its files relatively.
  base: "./",
  plugins: [react()],
  // Style sheets of different rooms share file names; the hash keeps their classes apart.
  css: { modules: { generateScopedName: "[name]__[local]_[hash:base64:4]" } },
  worker: { format: "es" },
  build: {
    outDir: "../dist/window",
    emptyOutDir: true,
    target: "chrome120",
    chunkSizeWarningLimit: 5000,
    rolldownOptions: { input: ["window/index.html", "window/migration.html"] },
  },
});
