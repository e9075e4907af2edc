/*
 * Gives the agent of a child chat the tools to report on its one task: its tests, a finding about
 * the plan, a corrected text, or that it is blocked. A shared `Reporter` ties them to the child's
 * task and to the plan of the parent chat, where news is sent. Reporting tests is the strictest
 * path: the folder is checked, the script is run, and only then are the plan changed, the page
 * told and the child marked as having reported. An error on the way leaves that mark unset.
 */
import { readdir, realpath, stat } from "node:fs/promises";
import { basename, dirname, join, relative, resolve, sep } from "node:path";
import {
  type DagChild,
  isRecord,
  type PlannedTask,
  TASK_ADDITIONS,
  TEST_RUNS,
  type TestPaths,
  testMark,
} from "../../../contract";
import { isInside } from "../../agent/paths/chatPaths";
import { type Tool, type ToolContext, ToolError } from "../../agent/tools/tool";
import { followLinks } from "../../disk/followLinks";
import { shellQuote } from "../../system/quote";
import type { Graphs } from "../graphs";
import type { Plan } from "../plan";
import type { TestRuns } from "../testRuns/testRuns";
import { requiredText, TEXTS, textsOf } from "./readTasks";

/**
 * What the report tools share: `child` says who reports, and `plan` is the parent chat's plan, not
 * one of the child's own.
 */
export interface Reporter {
  graphs: Graphs;
  plan: Plan;
  child: DagChild;
}

/**
 * News goes out under the parent's id, since the plan belongs to that chat; under the child's own
 * id it would concern a chat without this plan.
 */
export const tellerOf = ({ graphs, child }: Reporter, { page }: ToolContext) =>
  graphs.teller(page, child.parentSessionId);

/**
 * The tasks of a plan are carried out by agents in child chats. Such an agent must report its result with a tool, since
 * the task can't go on without the result. Returns a reminder if it hasn't reported yet.
 */
export const reminderOf = ({ plan, child }: Reporter, toolName: string): string | undefined =>
  plan.reported.has(child.childSessionId)
    ? undefined
    : `You haven't called ${toolName}, and the task can't go on without it. Finish your work and call it now.`;

/**
 * Builds the tools for one child. The constants stand further down, so this must not be called
 * while the module loads.
 */
export const reportTools = (reporter: Reporter, testRuns: TestRuns): Tool[] => [
  reportDiscovery(reporter, testRuns),
  reportFinding(reporter),
  updateTask(reporter),
  reportBlocked(reporter),
];

const reportDiscovery = (reporter: Reporter, testRuns: TestRuns): Tool => ({
  name: "ReportDiscovery",
  description:
    "Reports the task's tests, when they are written and all fail. It runs the script once to check its output.",
  parameters: {
    type: "object",
    properties: {
      taskId: { type: "string" },
      description: {
        type: "string",
        description: "What the implementing agent must know beside the task's own text, which it gets too",
      },
      relevantFiles: TEXTS,
      testDir: { type: "string" },
      testScript: { type: "string" },
    },
    required: ["description", "testDir", "testScript"],
  },
  reminder: reminderOf(reporter, "ReportDiscovery"),
  prepare(input, context) {
    const { plan, child } = reporter;
    // The id comes from the child, not from the `taskId` argument, so an agent can't report for
    // another task by naming it. The other tools here do the same.
    const { taskId } = child;
    const { page, signal } = context;
    const project = context.project.folder;
    const description = requiredText(input.description, "The description");
    // Resolved once, so that the command which the user approves, the check of the place, the run
    // and the plan all use the same paths.
    const paths = {
      testDir: context.paths.resolve(input.testDir),
      testScript: context.paths.resolve(input.testScript),
    };
    return {
      consent: { type: "bash", fullCommand: `bash ${shellQuote(paths.testScript)}` },
      run: async () => {
        // Must come before the run, so that a script outside the task's own folder isn't started.
        await checkPlace(paths, project, reporter);
        const run = { script: paths.testScript, project, pageId: page?.pageId, signal };
        // Running tests can write into their folder, for example caches or snapshots. `write`
        // covers the run as it covers the Bash commands of the agent that writes these tests.
        const { error, total, rawOutput } = await reporter.graphs.keptTests.write(paths.testDir, () =>
          testRuns.run(run),
        );
        // A run that was cut short says nothing about the tests. Without this line, its result
        // would be judged below as if the script were at fault.
        signal.throwIfAborted();
        // A run without tests counts as an error, since it would prove nothing. Whether the tests
        // fail isn't looked at here; the answer leaves that to the system.
        if (error || total === 0)
          throw new ToolError(
            `${error ?? "The test script ran no tests."} Mend it and report again. It printed:\n${rawOutput}`,
          );
        const tell = tellerOf(reporter, context);
        const relevantFiles = textsOf(input.relevantFiles);
        const whole = withAddition(plan, taskId, description);
        // The plan gets the paths before the page hears that the tests are ready, so whoever
        // reacts to that news finds them in the task.
        plan.update(taskId, { description: whole, relevantFiles, ...paths, descriptionReady: true }, tell);
        tell("dag:tests-ready", { taskId, ...paths });
        // Set last: after an error above, `reminderOf` still finds that the report is missing.
        plan.reported.add(child.childSessionId);
        return { raw: "Reported. End your turn now; the system then checks that every test fails." };
      },
    };
  },
});

/**
 * Serves as heading and as seam. `withAddition` keeps what stands before it, so a text with the
 * addition "Use port 1" that gets "Use port 2" ends with the second alone and doesn't grow with
 * each report.
 */
const ADDITION = `\n\n### ${TASK_ADDITIONS.tester}\n\n`;

/** Adds an agent's text below the task's description, in place of an earlier addition. */
const withAddition = ({ tasks }: Plan, taskId: string, addition: string): string =>
  `${tasks.get(taskId)?.description.split(ADDITION)[0]}${ADDITION}${addition}`;

/**
 * Throws unless the tests lie in an existing folder that belongs to this task alone, below the
 * project's folder for test runs.
 */
async function checkPlace(
  { testDir, testScript }: TestPaths,
  project: string,
  { graphs, child }: Reporter,
): Promise<void> {
  const { taskId } = child;
  // Links are resolved here and in the two paths below. Otherwise a link could make a folder seem
  // to lie inside `runs`, or a project reached through a link seem to lie elsewhere.
  const runs = resolve(await realpath(project), TEST_RUNS);
  const [folder, script] = await Promise.all(
    [testDir, testScript].map((path) => realpath(path).catch(() => null)),
  );
  // `folder` is null if the path doesn't exist. The run folder itself is refused too, since every
  // task's tests lie below it.
  if (!folder || folder === runs || !isInside(folder, runs))
    throw new ToolError(`"testDir" must be an existing folder inside ${runs}.`);
  if (!script || script === folder || !isInside(script, folder) || !(await stat(script)).isFile())
    throw new ToolError(`"testScript" must be an existing file inside ${testDir}.`);
  // Two tasks mustn't share a folder, since one task could then pass with the tests of the other.
  const own = `Give the task a folder of its own: ${join(runs, "<run>", taskId)}.`;
  // A folder directly below `runs` passes only if it bears the task's id. For the task "login",
  // `runs/login` passes, `runs/r7` is refused as the folder of a whole plan, and `runs/r7/login`
  // isn't concerned.
  if (dirname(folder) === runs && basename(folder) !== taskId)
    throw new ToolError(`${testDir} is for the tests of a whole plan. ${own}`);
  for (const other of graphs.othersWithTests(child)) {
    const theirs = await followLinks(other.testDir);
    // Checked both ways, since a folder around another task's tests shares them just as one within
    // them does.
    if (isInside(folder, theirs) || isInside(theirs, folder))
      throw new ToolError(`${testDir} is shared with the tests of task "${other.id}". ${own}`);
  }
  // The mark is made from the first folder below `runs` and the task's id: for `runs/r7/login`
  // from "r7" and "login". Tests of the same name in other runs or tasks thus get different file
  // names.
  const mark = testMark(relative(runs, folder).split(sep)[0], taskId);
  // Looks through subfolders too. `conftest.py` is let through because pytest finds it by exactly
  // that name; an `__init__.py` lacks the mark and is listed.
  const unmarked = (await readdir(folder, { recursive: true })).filter(
    (path) => path.endsWith(".py") && !path.endsWith(`${mark}.py`) && basename(path) !== "conftest.py",
  );
  if (unmarked.length > 0)
    throw new ToolError(
      `Python takes files of one name for the same, wherever they lie, and the project's own tests would no longer run. Let the names of these end in "_${mark}.py", and do without any __init__.py: ${unmarked.join(", ")}.`,
    );
}

/**
 * Only passes the finding on to the page; the plan isn't changed here, and the agent is told to go
 * on.
 */
const reportFinding = (reporter: Reporter): Tool => ({
  name: "ReportFinding",
  description:
    "Reports something about the plan itself. A critical finding pauses the task until the user decides.",
  parameters: {
    type: "object",
    properties: {
      taskId: { type: "string" },
      severity: { type: "string", enum: ["critical", "warning", "info"] },
      type: {
        type: "string",
        enum: [
          "needs_prerequisite",
          "should_split",
          "scope_mismatch",
          "dependency_wrong",
          "shared_component",
          "critical_context",
        ],
      },
      detail: { type: "string" },
      suggestion: { type: "string" },
    },
    required: ["severity", "type", "detail"],
  },
  prepare: ({ severity, type, detail, suggestion }, context) => ({
    run: () => {
      const { taskId } = reporter.child;
      tellerOf(reporter, context)("dag:finding-reported", { taskId, severity, type, detail, suggestion });
      return { raw: "Noted. Go on with your task." };
    },
  }),
});

const updateTask = (reporter: Reporter): Tool => ({
  name: "UpdateTask",
  description:
    "Corrects your task's title or relevant files, or adds a description below the text that the user approved.",
  parameters: {
    type: "object",
    properties: {
      taskId: { type: "string" },
      patch: {
        type: "object",
        properties: { title: { type: "string" }, description: { type: "string" }, relevantFiles: TEXTS },
      },
    },
    required: ["patch"],
  },
  prepare({ patch }, context) {
    const change: Partial<PlannedTask> = {};
    // Null counts as not given, but a blank text throws, so a title can't be emptied by accident.
    for (const name of ["title", "description"] as const)
      if (patch[name] != null) change[name] = requiredText(patch[name], `"${name}"`);
    // An empty list is a change as well: it clears the relevant files.
    if (patch.relevantFiles != null) change.relevantFiles = textsOf(patch.relevantFiles);
    if (!Object.keys(change).length)
      throw new ToolError("The patch holds no title, description or relevantFiles.");
    return {
      run: () => {
        const { plan, child } = reporter;
        // Done in `run`, so that it builds on the description as it is then. The approved text
        // stays, and an earlier addition below the heading, also one from ReportDiscovery, is
        // replaced.
        if (change.description) change.description = withAddition(plan, child.taskId, change.description);
        plan.update(child.taskId, change, tellerOf(reporter, context));
        return { raw: `Changed: ${Object.keys(change).join(", ")}.` };
      },
    };
  },
});

/**
 * Unlike the other reports, this ends the agent's run through `endsRun`, since there is nothing
 * left for it to do.
 */
const reportBlocked = (reporter: Reporter): Tool => ({
  name: "ReportBlocked",
  description: "Ends your work on a task that can't be done as it stands; another agent then judges it.",
  parameters: {
    type: "object",
    properties: {
      taskId: { type: "string" },
      reason: { type: "string" },
      evidence: {
        type: "object",
        properties: {
          testFile: { type: "string" },
          testIds: TEXTS,
          excerpt: { type: "string", description: "Quoted from the test" },
        },
      },
      triedApproaches: TEXTS,
      suggestedResolution: { type: "string" },
    },
    required: ["reason"],
  },
  prepare: ({ reason, evidence, triedApproaches, suggestedResolution = "" }, context) => ({
    run: () => {
      // Evidence is optional, and the usual check doesn't look inside it. The report still gets
      // every field: without evidence, `testFile` and `excerpt` are "" and `testIds` is an empty
      // list; a single id "t1" becomes a list of one.
      const { testFile, testIds, excerpt } = isRecord(evidence) ? evidence : ({} as Record<string, unknown>);
      const report = {
        reason,
        evidence: {
          testFile: String(testFile ?? ""),
          testIds: textsOf(testIds),
          excerpt: String(excerpt ?? ""),
        },
        triedApproaches: textsOf(triedApproaches),
        suggestedResolution,
        reportedAt: Date.now(),
        reportedBy: context.chatId,
      };
      tellerOf(reporter, context)("dag:task-blocked", { taskId: reporter.child.taskId, report });
      return { raw: "Reported.", endsRun: true };
    },
  }),
});
