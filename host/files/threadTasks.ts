import { tasks } from "../threads/task";

/**
 * Slow work on files, which runs in threads. Tasks with the same `loads` share a thread, since they load the same large
 * data.
 *
 * Tasks with `apart` run in separate processes, since some pictures and documents crash the libraries that read them.
 * The value of `apart` tells which tasks are slow, so that the quick ones needn't wait for them.
 */
export const fileTasks = tasks({
  countTokens: {
    load: async () => (await import("./tokens/countTokens")).countTokens,
    loads: "tokenizer",
    limitMs: 60_000,
  },
  countFileTokens: {
    load: async () => (await import("./tokens/countFileTokens")).countFileTokens,
    loads: "tokenizer",
    limitMs: 10_000,
  },
  highlightLines: {
    load: async () => (await import("./highlight/highlightLines")).highlightLines,
    limitMs: 10_000,
  },
  readTree: {
    load: async () => (await import("./project/readTree")).readTree,
    limitMs: 90_000,
  },
  readDocument: {
    load: async () => (await import("./extract/readDocument")).readDocument,
    limitMs: 120_000,
    apart: "by size",
  },
  renderPdfPages: {
    load: async () => (await import("./extract/renderPdfPages")).renderPdfPages,
    limitMs: 120_000,
    apart: "slow",
  },
  preparePicture: {
    load: async () => (await import("./media/preparePicture")).preparePicture,
    limitMs: 60_000,
    apart: "quick",
  },
});
