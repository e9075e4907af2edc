/*
 * Answers the pages' requests about routines by calling `Routines` and shaping the results for the
 * contract. No state is kept here: lists, counts and digests are worked out from the stored
 * histories at each call. These must be ordered newest first, since `latestRuns` cuts them from
 * the front and `lastEnds` takes the first match. Where a request is wrapped in `orError`, a
 * failure reaches the page as an ordinary answer.
 */
import { localTimeZone, type OrError, type RoutineRun, runsAgain } from "../../contract";
import type { MessageHandlers, RequestHandlers } from "../channels";
import type { FileChanges } from "../fileChanges/fileChanges";
import { unrevertedRows } from "../fileChanges/reviewedChat";
import type { WindowProjects } from "../windows/windowProjects";
import type { Routines } from "./openRoutines";
import { listBranches } from "./place/listBranches";
import { nextTimes } from "./schedule/nextTimes";

const LATEST_OF_ALL = 50;
const LONGEST_PREVIEW = 10;

interface RoutineServices {
  routines: Routines;
  projects: WindowProjects;
  fileChanges: FileChanges;
}

/**
 * Turns a thrown error into an `{ error }` answer, so that the page gets the message instead of a
 * failed request.
 */
async function orError<Answer>(work: () => Answer | Promise<Answer>): Promise<OrError<Answer>> {
  try {
    // Without this `await`, a rejected promise would leave the function before `catch` could
    // handle it.
    return await work();
  } catch (error) {
    return { error: (error as Error).message };
  }
}

export function routinesChannels({ routines, projects, fileChanges }: RoutineServices) {
  const histories = () => routines.all().map(({ routine }) => routines.runsOf(routine.id));
  const activeRun = (runId: string) => routines.findActiveRun(({ id }) => id === runId);
  const ok = () => ({ ok: true }) as const;

  function latestRuns() {
    // One more than the limit is taken from each history, so that a running run at the front
    // doesn't push out the 50th ended one.
    const runs = histories().flatMap((history) => history.slice(0, LATEST_OF_ALL + 1));
    runs.sort((a, b) => b.started_at - a.started_at);
    let ended = 0;
    // Running runs pass without being counted. With 2 running and 60 ended runs the result has 52
    // entries, as `ended` lets only 0 to 49 through.
    return runs.filter(({ status }) => status === "running" || ended++ < LATEST_OF_ALL);
  }

  function countRunsSince(time: number): number {
    // A run that hasn't ended has null here, which becomes 0 and so isn't later than a positive
    // `time`.
    const isLater = ({ finished_at }: { finished_at: number | null }) => (finished_at ?? 0) > time;
    return histories().reduce((sum, history) => sum + history.filter(isLater).length, 0);
  }

  /** When each routine's last run ended that `isMeant` accepts. */
  function lastEnds(isMeant: (run: RoutineRun) => boolean): Record<string, number> {
    // `find` stops at the newest ended run that fits. A routine without one gives an empty array,
    // which `flatMap` drops, so it gets no key in the result.
    const last = histories().flatMap(
      (history) => history.find((run) => run.finished_at && isMeant(run)) ?? [],
    );
    return Object.fromEntries(last.map(({ routine_id, finished_at }) => [routine_id, finished_at ?? 0]));
  }

  async function changedFiles(runId: string): Promise<string[]> {
    const run = histories()
      .flat()
      .find(({ id }) => id === runId);
    if (!run) throw new Error(`There is no run with the id "${runId}".`);
    if (!run.chat_session_id) return [];
    return fileChanges.review(run.chat_session_id, async (chat) =>
      unrevertedRows(chat).map(({ filePath }) => filePath),
    );
  }

  const requests = {
    "routines:list": async () => ({ routines: (await routines.list()).map(({ routine }) => routine) }),
    "routines:get": (_caller, id) =>
      orError(() => {
        // The stored entry also holds `failedTries` and `projectId`, which the answer leaves out.
        const { routine, triggers } = routines.get(id);
        return { routine, triggers };
      }),
    "routines:listTriggers": (_caller, id) => orError(() => ({ triggers: routines.get(id).triggers })),
    "routines:create": (_caller, input) => orError(() => routines.create(input)),
    "routines:update": (_caller, id, input) => orError(() => routines.update(id, input)),
    "routines:delete": (_caller, id) => orError(() => routines.remove(id).then(ok)),
    "routines:setEnabled": (_caller, id, enabled) => orError(() => routines.setEnabled(id, enabled).then(ok)),
    "routines:runNow": ({ windowId }, id) =>
      orError(() => routines.runNow(id, projects.of(windowId)?.folder ?? null)),
    "routines:stopRun": async (_caller, runId) => {
      const run = activeRun(runId);
      await run?.stop();
      // The status is read after `stop` has finished. If no active run has the id, or the run
      // ended in another way, the answer is false.
      return { stopped: run?.record.status === "stopped" };
    },
    "routines:listRuns": (_caller, id) => {
      // The ids are collected once for the whole list. A run counts as the last if its routine
      // isn't among them.
      const scheduled = routines.all().flatMap((stored) => (runsAgain(stored) ? stored.routine.id : []));
      const isLast = ({ routine_id }: RoutineRun) => !scheduled.includes(routine_id ?? "");
      const runs = (id ? routines.runsOf(id) : latestRuns()).map(routines.inPlace);
      return { runs: runs.map((run) => ({ ...run, isLast: isLast(run) })) };
    },
    "routines:countRunsSince": (_caller, time) => ({ count: countRunsSince(time) }),
    "routines:runDigest": () => ({
      digest: lastEnds(() => true),
      lastFailed: lastEnds(({ status }) => status === "failed"),
    }),
    "routines:getRunArtifacts": (_caller, runId) =>
      orError(async () => ({ files: await changedFiles(runId) })),
    "routines:previewRuns": (_caller, schedule) =>
      nextTimes(schedule, Date.now(), Math.min(schedule.count, LONGEST_PREVIEW)),
    "routines:validateCron": (_caller, cron) =>
      nextTimes({ kind: "custom", cron, runAt: null, tz: localTimeZone() }, Date.now(), 1).length > 0,
    "routines:listBranches": (_caller, project) => orError(() => listBranches(project)),
    "routines:reportRun": (caller, report) => activeRun(report.runId)?.report(caller, report),
  } satisfies Partial<RequestHandlers>;
  const messages = {
    "routines:executorReady": (caller) => routines.markPageReady(caller),
  } satisfies Partial<MessageHandlers>;
  return { requests, messages };
}
