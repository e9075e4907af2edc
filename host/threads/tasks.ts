/**
 * Work that would hold the host's loop, by name. Its code loads in the thread that first does it. A task
 * that takes longer than its limit is ended together with its thread.
 */
export const tasks = {
  countTokens: {
    load: () => import("../files/tokens/countTokens").then((code) => code.countTokens),
    limitMs: 60_000,
  },
  htmlToMarkdown: {
    load: () => import("../agent/tools/htmlToMarkdown").then((code) => code.htmlToMarkdown),
    limitMs: 20_000,
  },
  highlightLines: {
    load: () => import("../files/highlight/highlightLines").then((code) => code.highlightLines),
    limitMs: 10_000,
  },
  readDocument: {
    load: () => import("../files/extract/readDocument").then((code) => code.readDocument),
    limitMs: 120_000,
  },
  countFileTokens: {
    load: () => import("../files/tokens/countFileTokens").then((code) => code.countFileTokens),
    limitMs: 10_000,
  },
  readSkills: {
    load: () => import("../skills/readSkills").then((code) => code.readSkills),
    limitMs: 30_000,
  },
  readTree: {
    load: () => import("../files/project/readTree").then((code) => code.readTree),
    limitMs: 90_000,
  },
  withOthersChanges: {
    load: () => import("../fileChanges/withOthersChanges").then((code) => code.withOthersChanges),
    limitMs: 10_000,
  },
  renderPdfPages: {
    load: () => import("../files/extract/renderPdfPages").then((code) => code.renderPdfPages),
    limitMs: 120_000,
  },
  toPng: {
    load: () => import("../files/media/toPng").then((code) => code.toPng),
    limitMs: 30_000,
  },
  countChangedLines: {
    load: () => import("../fileChanges/countChangedLines").then((code) => code.countChangedLines),
    limitMs: 10_000,
  },
};

type Table = typeof tasks;
export type TaskName = keyof Table;
export type Task<Name extends TaskName> = Awaited<ReturnType<Table[Name]["load"]>>;
