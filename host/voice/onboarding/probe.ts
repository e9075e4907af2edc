import { lstat, readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, join } from "node:path";
import type { ProbeLane, ProbeProgress, ProbeSnapshot, ProbeStageKey, ProbeStatus } from "../../../contract";
import { searchWeb } from "../../agent/tools/searchWeb";
import { runGit } from "../../system/git/runGit";
import { readManifests, stackOf } from "../profile/readManifests";

const USUAL_FOLDERS = ["projects", "code", "src", "dev", "repos"];
const SCAN_MS = 5000;

const gitName = () =>
  runGit("unasked", homedir(), ["config", "--global", "user.name"]).then(
    (name) => name.trim() || undefined,
    () => undefined,
  );

/** The folders in a folder. Links are left out, since they could lead anywhere. */
const foldersIn = async (folder: string) =>
  (await readdir(folder, { withFileTypes: true }).catch(() => []))
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith("."))
    .map(({ name }) => join(folder, name));

async function scan(stop: AbortSignal): Promise<ProbeSnapshot> {
  const until = Date.now() + SCAN_MS;
  const goesOn = () => !stop.aborted && Date.now() < until;
  const found: { folder: string; changed: number }[] = [];
  async function look(parent: string, levels: number): Promise<void> {
    for (const folder of await foldersIn(parent)) {
      if (!goesOn()) return;
      const git = await lstat(join(folder, ".git")).catch(() => undefined);
      if (git) found.push({ folder, changed: git.mtimeMs });
      else if (levels > 1) await look(folder, levels - 1);
    }
  }
  for (const folder of await foldersIn(homedir()))
    if (USUAL_FOLDERS.includes(basename(folder).toLowerCase())) await look(folder, 2);
  const newest = found.sort((a, b) => b.changed - a.changed).slice(0, 5);
  const manifests = goesOn() ? await Promise.all(newest.map(({ folder }) => readManifests(folder))) : [];
  return {
    projectCount: found.length,
    topProjects: newest.map(({ folder }) => basename(folder)),
    stack: [...new Set(manifests.flatMap(stackOf))],
  };
}

async function search(name: string, key: string, signal: AbortSignal): Promise<ProbeSnapshot> {
  const results = await searchWeb(`"${name}"`, 5, key, signal);
  return { topicCount: results.length, topics: results.map(({ title }) => title.slice(0, 120)) };
}

/**
 * While a model welcomes a new user, this research finds out who they are and what they work on, if they allow it. It
 * has two "lanes" at the same time: one looks at this computer, the other searches the web. Vantre's window decides
 * which of the results are stored.
 */
export function startProbe(
  isAllowed: boolean,
  searchKey: string | undefined,
  tell: (step: ProbeProgress) => void,
) {
  const stops = { web: new AbortController(), local: new AbortController() };
  const began = Date.now();
  const report = (lane: ProbeLane, stageKey: ProbeStageKey, status: ProbeStatus, snapshot?: ProbeSnapshot) =>
    tell({ stage: "lane_stage", lane, stageKey, status, elapsedMs: Date.now() - began, snapshot });

  async function runLane(
    lane: ProbeLane,
    key: ProbeStageKey,
    work?: (stop: AbortSignal) => Promise<ProbeSnapshot>,
  ) {
    const { signal } = stops[lane];
    let snapshot: ProbeSnapshot | undefined;
    if (work && !signal.aborted) {
      report(lane, key, "running");
      snapshot = await work(signal).catch(() => undefined);
    }
    const status = !work || signal.aborted ? "skipped" : snapshot ? "done" : "failed";
    report(lane, key, status, status === "done" ? snapshot : undefined);
    tell({ stage: "lane_ready", lane, reason: status });
  }

  async function run(): Promise<void> {
    tell({ stage: "starting" });
    // This step would read the public profile of the user's account, but Vantre has no accounts.
    report("web", "scrape", "skipped");
    const name = isAllowed ? await gitName() : undefined;
    await Promise.all([
      runLane("local", "scan", isAllowed ? async (stop) => ({ name, ...(await scan(stop)) }) : undefined),
      runLane("web", "search", name && searchKey ? (stop) => search(name, searchKey, stop) : undefined),
    ]);
    tell({ stage: "complete" });
  }
  void run();

  return {
    skip: (lane: ProbeLane) => stops[lane].abort(),
    isSkipped: (lane: ProbeLane) => stops[lane].signal.aborted,
  };
}
