/**
 * Task graphs are plans whose tasks are carried out by child chats.
 *
 * The host keeps the plans in memory, gives the chats their tools, and runs and protects the tests. Vantre's window
 * starts the child chats and saves the plans.
 */

import { basename } from "node:path";
import { hostText, type TaskGraphRequests } from "../../contract";
import type { Agent } from "../agent/openAgent";
import type { ToolSource } from "../agent/tools/toolTable";
import type { Family } from "../channels";
import type { OpenChats } from "../chats/openChats";
import type { FileChanges } from "../fileChanges/fileChanges";
import type { AutoCommits } from "../sourceControl/autoCommit";
import type { KnownProjects } from "../storage/knownProjects";
import type { Ending } from "../windows/ending";
import type { TellUser } from "../windows/tellUser";
import type { Windows } from "../windows/windows";
import { Graphs } from "./graphs";
import { deleteTests } from "./testFolder";
import { createTestRuns } from "./testRuns/testRuns";
import { changedTests } from "./testRuns/watchTests";
import { offerGraphTools } from "./tools/offerGraphTools";
import { leftChanged, sayLeft, UnfinishedWork } from "./unfinishedWork";

/**
 * The tools and the requests get the same `graphs` and `testRuns`, so both work on the same plans
 * and the same running tests. The listeners are registered during this call, so a second call
 * would add them again, for a separate and empty set of plans.
 */
export function taskGraphChannels({
  windows,
  agent,
  chats,
  fileChanges,
  autoCommits,
  known,
  ending,
  tellUser,
}: {
  windows: Pick<Windows, "list" | "onPageGone" | "send">;
  chats: Pick<OpenChats, "plans">;
  agent: Pick<Agent, "tools" | "shells" | "commandChanges">;
  fileChanges: Pick<FileChanges, "share" | "decide" | "review">;
  autoCommits: AutoCommits;
  known: Pick<KnownProjects, "at">;
  ending: Pick<Ending, "before">;
  tellUser: TellUser;
}): Family<keyof TaskGraphRequests> & { tools: ToolSource } {
  // Tells which page runs a plan. `Graphs` treats a plan without an owner as not running.
  const owners = chats.plans;
  const unfinished = new UnfinishedWork(fileChanges);
  const graphs = new Graphs(windows, owners, unfinished, tellUser);
  const testRuns = createTestRuns(agent.shells);
  const { plans } = graphs;
  // The callback reads the plans when it is called. The map is still empty here, so a list made
  // now would miss the files of every later plan.
  autoCommits.leaveOut(() =>
    unfinished.filesOf([...plans.values()].flatMap(({ tasks }) => [...tasks.values()])),
  );
  agent.commandChanges.leaveOut((chatId) => graphs.othersTests(chatId));
  // `Graphs` has its own listener that drops the child chats of the page, so only the test runs
  // and the ownership are handled here. Neither listener takes a plan out of `plans`.
  windows.onPageGone((page) => {
    testRuns.stop((run) => run.pageId === page.pageId);
    owners.releaseAll(page);
  });
  // `tdd:run-tests` reads this after its run has settled, so it must be set before the tests are
  // stopped.
  let isEnding = false;
  ending.before(() => {
    isEnding = true;
  });
  owners.onChange((sessionId, by) => {
    // The page that made the change isn't told of it. If `by` is undefined, no page matches, and
    // all of them are told.
    for (const page of windows.list())
      if (page.pageId !== by?.pageId) windows.send(page, "dag:plan-changed", { sessionId });
  });

  /** The plan goes on even if this fails. Its card names the files that still hold changes, which are returned. */
  async function takeBack(sessionId: string, taskId?: string): Promise<string[]> {
    // An unknown plan gives an empty list. Without a `taskId`, the filter lets every task of the
    // plan through.
    const tasks = [...(plans.get(sessionId)?.tasks.values() ?? [])];
    return unfinished
      .takeBack(tasks.filter(({ id }) => !taskId || id === taskId))
      .then(leftChanged, () => []);
  }

  return {
    tools: offerGraphTools(agent.tools, graphs, testRuns),
    requests: {
      "dag:register-child": async (page, child) => {
        // This throws unless the caller's window runs the plan. It comes first so that a refused
        // chat never gets to share file changes.
        graphs.register(page, child);
        if (child.firstChildId) await fileChanges.share(child.childSessionId, child.firstChildId);
      },
      "dag:unregister-child": (page, { childSessionId }) => {
        // A chat that nobody registered passes this check, but `unregister` then returns nothing
        // and no tests are stopped.
        if (graphs.isOfOtherWindow(page, childSessionId)) return;
        const left = graphs.unregister(childSessionId);
        // `left` is set only when the last chat of a task has gone. While another chat works on
        // the task, its tests go on.
        if (left) testRuns.stop(({ script }) => script === left.testScript);
      },
      "dag:claim-plan": (page, { sessionId }) => owners.claim(page, sessionId),
      "dag:release-plan": async (page, { sessionId, isCancelled }) => {
        // A plan that is released without being cancelled keeps its changes. The release comes
        // last, since the plan counts as running until then and `restore` can't replace its tasks
        // during the wait.
        const left = isCancelled ? await takeBack(sessionId) : [];
        // The plan's card was closed together with its chat.
        const files = left.map((path) => basename(path)).join(", ");
        if (files) tellUser(hostText("planLeft", { files }));
        owners.release(page, sessionId);
      },
      "dag:restore-state": (page, chatId, state) => {
        graphs.restore(chatId, state);
        return owners.isElsewhere(page, chatId);
      },
      "dag:complete-task": async (page, { sessionId, taskId, completedBy, doneIn, projectPath }) => {
        const plan = plans.get(sessionId);
        const task = plan?.tasks.get(taskId);
        if (!task) return;
        // `finish` has to resolve first, because its result is the list of files for the commit.
        // The call below swallows a failure, so the task is completed even if the commit fails.
        const commit = async (chatId: string) => {
          const files = await unfinished.finish(task);
          await autoCommits.commit({ chatId, page, project: known.at(projectPath) }, async () => files);
        };
        // The tasks that depend on this one begin after the commit, so that it holds nothing of theirs.
        if (doneIn) await commit(doneIn).catch(() => {});
        // `doneIn` decides between completing and skipping. Without it, the task's changes are
        // taken back, and `stays` says what couldn't be. If it is empty, the reason reads "Skipped
        // by the user. The plan has built nothing of it."
        const stays = doneIn ? "" : sayLeft(await takeBack(sessionId, taskId));
        const tell = graphs.teller(page, sessionId);
        if (doneIn) plan?.complete(taskId, completedBy, tell);
        else plan?.skip(task, `Skipped by the user.${stays || " The plan has built nothing of it."}`, tell);
      },
      "dag:fail-task": async (page, { sessionId, taskId, reason }) => {
        // The changes are taken back before the status is set, so that the reason can name the
        // files that are left.
        const failReason = reason + sayLeft(await takeBack(sessionId, taskId));
        plans
          .get(sessionId)
          ?.update(taskId, { status: "failed", failReason }, graphs.teller(page, sessionId));
      },
      "dag:add-tasks": (_page, { sessionId, tasks }) => void plans.get(sessionId)?.add(tasks),
      "dag:rewire-dependencies": (page, { sessionId, taskId, newDeps }) =>
        plans.get(sessionId)?.rewire(taskId, newDeps, graphs.teller(page, sessionId)),
      "dag:sync-escalation-briefs": (_page, { sessionId, briefs }) => graphs.setBriefs(sessionId, briefs),
      "dag:human-action": (page, action) => void windows.send(page, "dag:human-action", action),
      "dag:paused-action": (page, action) => void windows.send(page, "dag:paused-action", action),
      "dag:retry-failed": (page, task) => void windows.send(page, "dag:retry-failed", task),
      "tdd:run-tests": async ({ pageId }, script, project, tests) => {
        // This is a function because `judge` may call it up to three times. The `pageId` lets the
        // listener above stop the run when its page goes.
        const run = () => testRuns.run({ script, project, pageId, tests });
        const result = await (tests ? graphs.keptTests.judge(tests.testDir, run) : run());
        // When the host ends, it stops the tests. They would count as failed, so no result is returned.
        return isEnding ? new Promise<never>(() => {}) : result;
      },
      "tdd:changed-tests": async (_page, tests) => {
        // Changes by other tasks' commands are undone first, so that they aren't reported as
        // changes to these tests. This does nothing while something that may change the folder is
        // still running.
        await graphs.keptTests.putBack(tests.testDir);
        return changedTests(tests);
      },
      "tdd:delete-tests": (_page, folder) => deleteTests(folder),
    },
    messages: {},
  };
}
