/**
 * Benchmarks measure how well models write code. `polyglot/` gives exercises to chats without tools, and `sweBench/`
 * gives tasks to agents in containers. If the provider, Docker or the machine fails, that never counts against the
 * model.
 */

import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import {
  BENCHMARKS_FOLDER,
  type BenchmarkMessages,
  type BenchmarkRequests,
  EXERCISES_FOLDER,
} from "../../contract";
import type { Family } from "../channels";
import { openPath } from "../system/fileManager";
import { createTellUser } from "../windows/tellUser";
import { checkDocker } from "./docker";
import type { BenchmarkNeeds } from "./needs";
import { openPolyglot } from "./polyglot/openPolyglot";
import { toCaseRow, toRunRow } from "./polyglot/runStore";
import { createShellCommands } from "./shellCommands";
import { createCatalogue } from "./sweBench/catalogue";
import { hasImage, pullImage } from "./sweBench/checkout";
import { createHarnesses } from "./sweBench/harness";
import { createSessions } from "./sweBench/sessions";
import { openWorkspaces } from "./sweBench/workspaces";

type BenchmarkFamily = Family<keyof BenchmarkRequests, keyof BenchmarkMessages>;

/**
 * Opens the stores and services of both kinds of benchmark and returns the handlers for their
 * channels. Call it only once while the program runs, since it empties the scratch folder, which
 * running benchmarks use. `benchmarksChannels` ensures that by keeping the promise of the first
 * call.
 */
export async function openBenchmarks(needs: BenchmarkNeeds): Promise<BenchmarkFamily> {
  const { windows, projects, picker, ending } = needs;
  const root = join(needs.dataDir, "benchmarks");
  // Everything in here is lost at the next opening. What has to last belongs beside it under
  // `root`, like `instances` and `test-scripts`.
  const scratchRoot = join(root, "scratch");
  // If Vantre was killed during a benchmark, its temporary files are still there.
  await rm(scratchRoot, { recursive: true, force: true, maxRetries: 3 });
  // The folder is emptied and made again before `openPolyglot` and `createSessions` get its path.
  // If the deletion came later, it could take away files that they had just written.
  await mkdir(scratchRoot, { recursive: true });
  // Neither of the two needs the other, so they open side by side. If one of them fails, the whole
  // opening fails and there are no handlers.
  const [polyglot, workspaces] = await Promise.all([
    openPolyglot({ ...needs, scratchRoot }),
    openWorkspaces(root, createTellUser(windows)),
  ]);
  // The handlers use the very store that `polyglot` works with, so both see the same runs. They
  // turn a `uid` into a run with `store.get`, and turn runs and cases into rows for the page with
  // `toRunRow` and `toCaseRow`.
  const { store } = polyglot;
  const commands = createShellCommands(windows);
  const catalogue = createCatalogue(join(root, "instances"));
  // Sessions get their folders through `workspaces.make`, so the workspaces have to be open by
  // now.
  const sessions = createSessions({
    ...needs,
    scratchRoot,
    harnessOf: createHarnesses(join(root, "test-scripts")),
    makeFolder: workspaces.make,
  });
  // `close` is taken out of its object here and handed over alone, so these three functions can't
  // rely on `this`.
  for (const { close } of [polyglot, commands, sessions]) ending.before(close);

  // Each handler gets the calling page as its first argument. That also holds for functions that
  // are entered directly, such as `catalogue.list`, so they must expect the page or ignore it, as
  // `checkDocker` does. A new channel also has to be added to `REQUESTS` or `MESSAGES` in
  // `channels.ts`, because only the names listed there are passed on.
  return {
    requests: {
      "benchmark:createRun": async (_page, config) => toRunRow(await store.create(config)),
      "benchmark:updateRunStatus": (_page, uid, status, details) =>
        polyglot.setStatus(store.get(uid), status, details?.startedAt),
      "benchmark:appendCase": async (_page, uid, { language, problem_slug }) =>
        toCaseRow(await store.addCase(store.get(uid), language, problem_slug)),
      "benchmark:updateCase": (_page, caseId, patch) => polyglot.updateCase(caseId, patch),
      "benchmark:writeArtifact": (_page, uid, path, content) =>
        polyglot.writeArtifact(store.get(uid), path, content),
      "benchmark:getRuns": async (page) => (await polyglot.runsFor(page)).map(toRunRow),
      "benchmark:getRun": (_page, uid) => ({
        run: toRunRow(store.get(uid)),
        cases: store.get(uid).cases.map(toCaseRow),
      }),
      "benchmark:pauseRun": (_page, uid) => polyglot.pause(store.get(uid)),
      "benchmark:resumeRun": (_page, uid) => polyglot.start(store.get(uid)),
      "benchmark:stopRun": (_page, uid) => polyglot.stop(store.get(uid)),
      "benchmark:deleteRun": (_page, uid) => polyglot.remove(store.get(uid)),
      "benchmark:listArtifacts": (_page, uid) => store.get(uid).cases.map(toCaseRow),
      "benchmark:runArtifact": (_page, uid, language, slug) =>
        polyglot.runAgain(store.get(uid), language, slug),

      "swe-bench:get-instances": catalogue.list,
      "swe-bench:get-instance": async (_page, id) => (await catalogue.get(id)).listed,
      "swe-bench:get-repositories": () => catalogue.values(({ repo }) => repo),
      "swe-bench:get-languages": () => catalogue.values(({ language }) => language),
      "swe-bench:get-issue-specificities": () => catalogue.values((one) => one.issue_specificities),
      "swe-bench:get-issue-categories": () => catalogue.values((one) => one.issue_categories),
      "swe-bench:refresh-instances": catalogue.refresh,
      "swe-bench:check-docker": checkDocker,
      "swe-bench:check-image": async (_page, id) => hasImage(await catalogue.get(id)),
      "swe-bench:pull-image": async (_page, id) => pullImage(await catalogue.get(id), {}),
      "swe-bench:start-session": async (_page, { instance_id }, options) => {
        // The window is opened by the session's id, so the preparation has to finish first. A page
        // can also request the two steps separately, with `swe-bench:prepare-session` and
        // `swe-bench:open-session-window`.
        const prepared = await sessions.prepare(await catalogue.get(instance_id), options);
        await sessions.openWindow(prepared.sessionId);
        return prepared;
      },
      "swe-bench:prepare-session": async (_page, { instance_id }, options) =>
        sessions.prepare(await catalogue.get(instance_id), options),
      "swe-bench:open-session-window": (_page, id) => sessions.openWindow(id),
      "swe-bench:end-session": (_page, id) => sessions.end(id),
      "swe-bench:get-sessions": sessions.list,
      "swe-bench:get-session": (_page, id) =>
        sessions.list().find(({ sessionId }) => sessionId === id) ?? null,
      "swe-bench:get-patch": (_page, id) => sessions.patchOf(id),
      "swe-bench:generate-patch-info": async (_page, id) => ({ patch: await sessions.patchOf(id) }),
      "swe-bench:get-archived-patches": workspaces.patches,
      "swe-bench:get-workspace-config": () => ({ baseDir: workspaces.baseDir() }),
      "swe-bench:get-workspace-stats": workspaces.stats,
      "swe-bench:select-workspace-directory": (page) => picker.pick(page),
      "swe-bench:open-workspace-in-finder": async () => {
        // The folder may not exist yet, and there would be nothing to open. With `recursive`, an
        // existing folder is no error.
        await mkdir(workspaces.baseDir(), { recursive: true });
        await openPath(workspaces.baseDir());
      },
      "swe-bench:change-workspace-directory": (_page, folder, options) => {
        // The folders of the sessions come from these workspaces, so the directory may change only
        // while no session is busy. Otherwise its files could be moved away during the work.
        if (sessions.isBusy()) throw new Error("End the sessions first.");
        // Only an explicit `true` asks for the move of existing workspaces. Missing options count
        // as `false`.
        return workspaces.change(folder, options?.migrateExisting === true);
      },
      "swe-bench:update-retention-policy": () => {
        // The request fails visibly, so that no page takes a retention policy for accepted.
        throw new Error("Workspaces are kept until you delete them.");
      },

      "bgcmd:runOnce": (_page, command, options) => commands.runOnce(command, options),
      "bgcmd:runStreaming": (page, command, options) => commands.runStreaming(page, command, options?.cwd),
      "bgcmd:kill": (_page, id) => commands.kill(id),
      "builder:getStatus": checkDocker,
      "builder:getBenchmarkDir": ({ windowId }) => {
        // A window may show no project. The result is then no path at all, instead of one built
        // from a missing folder.
        const project = projects.of(windowId);
        return project && join(project.folder, BENCHMARKS_FOLDER, EXERCISES_FOLDER);
      },
      "builder:isDockerAvailable": async () => (await checkDocker()).available,
      "builder:isDockerRunning": async () => (await checkDocker()).running,
      "builder:getEmbeddedAssets": () => [],
    },
    messages: {
      "automation:context-files-ready": (_page, { chatId }) => polyglot.chatIsReady(chatId),
      "automation:artifact-finished": (_page, { caseId }) => polyglot.promptIsDone(caseId),
      "automation:followup-finished": (_page, { caseId }) => polyglot.promptIsDone(caseId),
      "swe-bench:listening": (page) => {
        // The message doesn't say which kind of benchmark the page belongs to, so both are told.
        // Each therefore has to cope with pages that it isn't waiting for.
        polyglot.pageListens(page);
        sessions.pageListens(page);
      },
      "swe-bench:workflow-completed": (page) => sessions.report(page),
      "swe-bench:workflow-failed": (page, { error }) => sessions.report(page, error || "Unknown error"),
    },
  };
}
