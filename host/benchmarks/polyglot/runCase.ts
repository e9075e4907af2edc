/*
 * Takes one case through a whole try: its files and chat are prepared, the model is prompted, its
 * code is tested, and the output of failed tests goes back as the next prompt until the tests pass
 * or the attempts run out. The steps share one chat id and the case object, whose status, metrics
 * and error counts are changed as the work proceeds. Prompts reach the model through a window, and
 * the code then waits in `caseChats.ask` for an answer. Errors that aren't a result leave
 * `runCase` after its cleanup, so the caller can queue the case again.
 */
import { randomUUID } from "node:crypto";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import {
  caseChatTitle,
  experimentFolder,
  PROMPT_FAILED,
  sumReplies,
  WINDOW_TOO_SMALL,
} from "../../../contract";
import type { BenchmarkNeeds } from "../needs";
import { cutOutput } from "../runProgram";
import { type CaseChats, NoWindow } from "./caseChats";
import { copySolution, type Exercise, readExercise, readSolution } from "./exercises";
import { type Case, type Run, type RunStore, toCaseRow, toRunRow } from "./runStore";
import { runTests, TEST_SECONDS } from "./runTests";

export interface CaseNeeds extends BenchmarkNeeds {
  store: RunStore;
  caseChats: CaseChats;
  scratchRoot: string;
}

/**
 * The run's own copies of the exercises. `copyExercises` fills this folder, and each try reads
 * from it.
 */
export const exercisesOf = (run: Run, language: string): string =>
  join(run.config.runDir, "exercises", language);

const firstPrompt = ({ task, solution }: Exercise) =>
  `${task.trim()}\n\nSolve this by editing the attached ${solution.join(", ")}, and no other file. Tests will call the code, so keep the names of files, functions and classes, and their signatures. Use the standard library alone.`;

const followupPrompt = ({ solution }: Exercise, output: string) =>
  `The tests didn't pass:\n\n\`\`\`\n${cutOutput(output.trim(), 8000)}\n\`\`\`\n\nThe tests are right and can't be changed. Fix the code in ${solution.join(", ")}.`;

/**
 * Lets the model solve an exercise, and stores the result. It's also a result if the model fails. Any other failure is
 * thrown.
 */
export async function runCase(needs: CaseNeeds, run: Run, one: Case, signal: AbortSignal): Promise<void> {
  const { store, caseChats, chats, known, windows, turns } = needs;
  const { project, config } = run;
  const { runUid, maxAttempts } = config;
  const { language, slug, id: caseId } = one;
  // Only one of Vantre's windows gets the prompts. If several did, each would send them to the model.
  const [page] = caseChats.pagesOf(project);
  // The window may have been closed since the caller's check. This error makes the caller pause
  // the run.
  if (!page) throw new NoWindow();
  const chatId = randomUUID();
  const chat = { projectPath: project, chatId };
  const experiment = join(config.runDir, experimentFolder(language, slug));
  // The model edits its copies of the exercise's files in this folder.
  const codes = join(experiment, "codes");
  const ask = (silence: Error, send: () => void) =>
    caseChats.ask({ page, project, chatId, signal }, silence, send);
  // Counts in memory only. The next change of the case stores it, so a count must come before
  // `finish`.
  const count = (kind: string) => {
    one.errors[kind] = (one.errors[kind] ?? 0) + 1;
  };
  // Sums up the whole chat, so follow-up prompts are included. Earlier tries had other chats and
  // don't count.
  const spent = async () => {
    const { totalCost, totalTimeSec } = sumReplies(
      (await chats.history(known.get(run.projectId), chatId)).messages,
    );
    return { totalPromptCost: totalCost, totalLlmTimeSec: totalTimeSec };
  };
  // Metrics given here win over the stored ones. Once `isDone` is set, late reports from a window
  // are ignored.
  const finish = async (status: string, metrics: Case["metrics"] = {}) =>
    store.changeCase(run, one, {
      status,
      isDone: true,
      metrics: { ...one.metrics, ...(await spent()), ...metrics },
    });

  async function prepare(): Promise<Exercise> {
    // The chat id must be listed before anything is sent, since answers are passed to the last id
    // in `chatIds`.
    await store.changeCase(run, one, { status: "preparing", chatIds: [...one.chatIds, chatId] });
    const exercise = await readExercise(join(exercisesOf(run, language), slug));
    // An earlier try may have left edited files here. The model has to begin with the original
    // ones.
    await rm(experiment, { recursive: true, force: true });
    await mkdir(join(experiment, "log"), { recursive: true });
    await copySolution(exercise, exercise.folder, codes);
    const title = caseChatTitle(toRunRow(run), toCaseRow(one));
    await chats.create(known.get(run.projectId), { id: chatId, title, sessionType: "benchmark" });
    await ask(new NoWindow(), () =>
      windows.send(page, "automation:add-context-files", {
        ...chat,
        artifact: { models: { large: config.largeModels, small: config.smallModels } },
        context: { contextFilePaths: exercise.solution.map((file) => join(codes, file)) },
      }),
    );
    return exercise;
  }

  function send(attempt: number, promptText: string): void {
    const request = { ...chat, runUid, caseId };
    const artifact = { language, problemSlug: slug, runUid };
    if (attempt > 1) windows.send(page, "automation:send-followup-prompt", { ...request, promptText });
    else
      windows.send(page, "automation:run-artifact-chat", { ...request, artifact, context: { promptText } });
  }

  async function solve(exercise: Exercise): Promise<void> {
    let prompt = firstPrompt(exercise);
    for (let attempt = 1; ; attempt++) {
      // If the answer leaves the files as they were, that is counted as "merge", but the tests run
      // all the same.
      const before = await readSolution(exercise, codes);
      await store.patchCase(run, one, { status: "prompting", metrics: { outerAttempt: attempt } });
      await ask(new Error("The chat ended without an answer."), () => send(attempt, prompt));
      if (before === (await readSolution(exercise, codes))) count("merge");
      if (!config.buildAndTest) return finish("chat_completed");
      await store.patchCase(run, one, { status: "chat_completed" });
      await store.patchCase(run, one, { status: "testing" });
      // Cases are tested side by side, so each needs a container name of its own: "poly" and case
      // 12 give "poly-12".
      const container = `${config.docker.containerName}-${caseId}`;
      const { failure, output } = await runTests({
        ...{ exercise, language, codes, container, signal },
        scratchRoot: needs.scratchRoot,
      });
      await writeFile(join(experiment, "log", `test_output_${attempt}.log`), output);
      // Set only after a test has run. `judgeRefusal` takes it as the sign that the model accepted
      // a prompt in this try.
      one.metrics.maxAttempts = maxAttempts;
      if (!failure) return finish("passed", { passedAttempt: attempt });
      count(failure);
      // With `maxAttempts` 3, failures 1 and 2 lead to another prompt, and failure 3 ends the
      // case.
      if (attempt >= maxAttempts)
        return finish(
          "failed",
          failure === "timeout" ? { error: `Test timeout after ${TEST_SECONDS} s` } : {},
        );
      prompt = followupPrompt(exercise, output);
    }
  }

  /**
   * Called when the model refused a prompt. If the prompt was too long, but the model has accepted other prompts, only
   * this case counts as failed. Otherwise, the error is thrown again.
   */
  async function judgeRefusal(refusal: Error): Promise<void> {
    // All errors of `prepare` and `solve` arrive here, also a closed window or a cancelled run.
    // Those lack the message's prefix and are thrown again.
    const hasTested = one.metrics.maxAttempts !== undefined;
    const takesOthers = hasTested || run.cases.some(({ isDone }) => isDone);
    if (!takesOthers || !refusal.message.startsWith(PROMPT_FAILED + WINDOW_TOO_SMALL)) throw refusal;
    count("prompt");
    await finish("failed", hasTested ? {} : { error: refusal.message });
  }

  const release = caseChats.guard(chatId, config.largeModels);
  try {
    await prepare().then(solve).catch(judgeRefusal);
  } finally {
    // Without its window, the tab can't be closed now. The chat is remembered until a window of
    // the project listens.
    if (windows.has(page.pageId)) windows.send(page, "benchmark:close-tab", { ...chat, forceClose: false });
    else store.interruptedChats.push(chat);
    // A try that was broken off can leave the model working. It must end before the next try
    // empties the same folder.
    if (turns.running(chatId)) await turns.stop(chatId, { keepBackgroundTasks: false });
    release();
  }
}
