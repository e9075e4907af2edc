/**
 * Work that would hold the host's loop, by name. Its code loads in the thread that first does it. A task
 * that takes longer than its limit is ended together with its thread. Tasks that name the same `loads`
 * take turns in one thread: loading that once more would take longer than they do, and much memory.
 *
 * What is `apart` reads pictures and documents, which can come from anywhere, with libraries that end their whole
 * process over some of them. So it gets a process of its own, with a limit for its memory. What is quick doesn't wait
 * there for what is slow.
 */
export const tasks = {
  countTokens: {
    load: () => import("../files/tokens/countTokens").then((code) => code.countTokens),
    loads: "tokenizer",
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
    apart: "by size",
  },
  countFileTokens: {
    load: () => import("../files/tokens/countFileTokens").then((code) => code.countFileTokens),
    loads: "tokenizer",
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
    load: () => import("../../contract/withOthersChanges").then((code) => code.withOthersChanges),
    limitMs: 10_000,
  },
  renderPdfPages: {
    load: () => import("../files/extract/renderPdfPages").then((code) => code.renderPdfPages),
    limitMs: 120_000,
    apart: "slow",
  },
  preparePicture: {
    load: () => import("../files/media/preparePicture").then((code) => code.preparePicture),
    limitMs: 60_000,
    apart: "quick",
  },
  countChangedLines: {
    load: () => import("../fileChanges/countChangedLines").then((code) => code.countChangedLines),
    limitMs: 10_000,
  },
  findSources: {
    load: () => import("../codeMap/sources/findSources").then((code) => code.findSources),
    limitMs: 120_000,
  },
  readSources: {
    load: () => import("../codeMap/sources/readSources").then((code) => code.readSources),
    limitMs: 120_000,
  },
  linkSources: {
    load: () => import("../codeMap/graph/linkSources").then((code) => code.linkSources),
    limitMs: 300_000,
  },
  makeMap: {
    load: () => import("../codeMap/graph/makeMap").then((code) => code.makeMap),
    limitMs: 120_000,
  },
  readMap: {
    load: () => import("../codeMap/graph/makeMap").then((code) => code.readMap),
    limitMs: 60_000,
  },
  describeCalls: {
    load: () => import("../codeMap/graph/definitions").then((code) => code.describeCalls),
    limitMs: 15_000,
  },
  findDefinitions: {
    load: () => import("../codeMap/graph/definitions").then((code) => code.findDefinitions),
    limitMs: 15_000,
  },
};

type Table = typeof tasks;
export type TaskName = keyof Table;
export type Task<Name extends TaskName> = Awaited<ReturnType<Table[Name]["load"]>>;
