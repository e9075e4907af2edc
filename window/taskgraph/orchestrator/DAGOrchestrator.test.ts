// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type {
  AssistantMessageData,
  ChatMessage,
  DagTask,
  DagTestResult,
  ModelPreset,
  RevisionVerdict,
} from "../../../contract";
import { parseEscalationBrief } from "../../transcript/userMessage/escalationBrief";
import { dagActions, sessionOf } from "../store/dagStore";
import { tasksNeedingInput } from "../store/session";
import { DAGOrchestrator } from "./DAGOrchestrator";
import { NO_TOOL_CALL_REPROMPT } from "./prompts/implementationTexts";
import type { Surroundings } from "./surroundings";

/**
 * One message that the orchestrator has sent to a chat. The agent counts as working until the test
 * calls `end`, which resolves the promise that `send` returned.
 */
interface Turn {
  chatId: string;
  text: string;
  path: string;
  end(): void;
}

/**
 * Each preset carries the same key, so that a test can search a task's data for the word and prove
 * that no key got into it.
 */
const model = (model_id: string) =>
  ({ model_id, model: model_id, name: model_id, apiKey: "secret" }) as ModelPreset;

let orchestrator: DAGOrchestrator;
let turns: Turn[];
let messages: Map<string, ChatMessage[]>;
/**
 * The outcomes of the coming test runs, taken from the front. Once the list is empty, a run gives
 * 0 of 1, so tests fail unless a test says otherwise.
 */
let results: [passed: number, total: number, error?: string][];
/**
 * The tasks reported to the host as finished, in order. A report without `doneIn` is noted as "a,
 * undone", which tells a skipped task without work from one whose work counts.
 */
let told: string[];
/**
 * Numbers the chats across all tasks, so titles are unique and show the order of opening: the
 * sixth chat is "Discovery: f [5]".
 */
let opened: number;
/** the tests' files that somebody has touched since they failed */
let changed: string[];
/**
 * The models to try, in order. A null entry means the plan's own model, which the fakes below call
 * "own".
 */
let ladder: (ModelPreset | null)[];
/**
 * The chats whose agent waits for an answer. The set isn't renewed before each test, so a test
 * that fills it has to empty it again.
 */
const asking = new Set<string>();

/**
 * Stands in for the window's chats. The functions read the variables above at each call, so a test
 * can replace `ladder` or `messages` while the orchestrator runs.
 */
const chats: Surroundings = {
  openChat: async (title) => {
    const chatId = `${title} [${opened++}]`;
    messages.set(chatId, []);
    return chatId;
  },
  reopenChat: async () => {},
  // Stays pending until the test ends the turn, which lets a test look at the state while an agent
  // is still at work.
  send: (chatId, text, _role, path) => new Promise<void>((end) => turns.push({ chatId, text, path, end })),
  isGenerating: () => false,
  isAsking: (chatId) => asking.has(chatId),
  onTurnEnd: () => () => {},
  messagesOf: (chatId) => messages.get(chatId) ?? [],
  modelOf: () => model("own"),
  setModel: async () => {},
  planModel: async () => model("own"),
  ladder: () => ladder,
};

beforeEach(() => {
  vi.useFakeTimers();
  // The values follow the order of the names on the left. The ladder starts with one rung, so a
  // single failed attempt exhausts it.
  [turns, messages, opened, results, told, ladder, changed] = [[], new Map(), 0, [], [], [null], []];
  // Plays the host. Channels without an answer of their own give undefined, and
  // `dag:complete-task` is only noted.
  const invoke = async (
    channel: string,
    { taskId, doneIn }: { taskId: string; doneIn?: string },
  ): Promise<DagTestResult | string[] | undefined> => {
    if (channel === "dag:complete-task") told.push(doneIn ? taskId : `${taskId}, undone`);
    if (channel === "tdd:changed-tests") return changed;
    if (channel !== "tdd:run-tests") return undefined;
    const [passed, total, error] = results.shift() ?? [0, 1];
    const allPassed = passed === total;
    // The exit code is 0 even when tests fail, so the counts have to decide. For `[0, 0, error]`,
    // `allPassed` is true as well, and only the error shows that nothing ran. The NUL in the
    // output is a character that XML can't hold.
    return { passed, total, allPassed, exitCode: 0, rawOutput: "out\u0000put", testFiles: {}, error };
  };
  Object.assign(window, { hostAPI: { ipc: { invoke } } });
});
afterEach(() => {
  // Comes before the return to real timers, so that the orchestrator is shut down under the same
  // clock it was started with.
  orchestrator.dispose();
  vi.useRealTimers();
});

/**
 * Moves the fake clock and lets pending promises run in between. With 0 ms it only lets the work
 * that is already due finish.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const taskOf = (id: string) => sessionOf("plan")?.tasks.get(id) as DagTask;
const last = () => turns.at(-1) as Turn;

/**
 * Starts an orchestrator on whatever plan the store holds. After `dispose`, this acts as a restart
 * of the window, because the tasks survive in the store and the orchestrator's own memory doesn't.
 */
async function resume(): Promise<void> {
  orchestrator = new DAGOrchestrator({ sessionId: "plan", chats, runDirFor: () => "/p/tests/dag-runs/run" });
  await settle();
}

/**
 * Builds a plan from a map of task ids to the ids they depend on. Tasks without dependencies are
 * ready and start at once; the others are blocked.
 */
function start(dependencies: Record<string, string[]>, worktreePath?: string): Promise<void> {
  const tasks = Object.entries(dependencies).map(
    ([id, after]): DagTask => ({
      id,
      title: id,
      description: `Do ${id}`,
      dependencies: after,
      status: after.length ? "blocked" : "ready",
    }),
  );
  dagActions.setPlan("plan", tasks, { isExecuting: true, projectPath: "/p", worktreePath });
  return resume();
}

/**
 * The least content that counts as having used a tool. Without it, the orchestrator asks the agent
 * whether it has done anything.
 */
const ACTED = [{ type: "tool_event", content: {} }] as AssistantMessageData["responseContent"];

/** Ends a turn with a reply that has used a tool and cost a dollar. */
async function reply(data: Partial<AssistantMessageData> = {}, turn = last()): Promise<void> {
  // `data` is spread last, so a test can replace the tool use or the cost.
  const messageData = { responseContent: ACTED, cost: { amount: 1 }, ...data };
  // The message has to be in the chat before the turn ends, because the orchestrator looks there
  // for the outcome. In a deleted chat it is dropped.
  messages.get(turn.chatId)?.push({ id: crypto.randomUUID(), isUser: false, messageData } as ChatMessage);
  turn.end();
  await settle();
}

/**
 * Reports the tests and then ends the turn, in this order, since the report says where the tests
 * are that have to fail next. With the default result they do, and implementation begins.
 */
async function discover(taskId = "a"): Promise<void> {
  await orchestrator.onTaskUpdated(taskId, { testsReady: true, testDir: "/t", testScript: "/t/run.sh" });
  await reply();
}

/** From the first attempt of a ladder of one to the revision agent's turn. */
async function failToRevision(): Promise<void> {
  // The first reply ends the implementation, the second the self-review. Each is followed by a
  // test run, so a test that sets results needs two for this step.
  await reply();
  await reply();
  expect(last().chatId).toMatch(/^Revision/);
}

/**
 * Submits a verdict on task a without ending the revision agent's turn, so the orchestrator has to
 * act on it while that turn is still open.
 */
const judge = (verdict: object) =>
  orchestrator.applyRevisionVerdict({ taskId: "a", reason: "Why", ...verdict } as RevisionVerdict);

it("works on five tasks at most, in the plan's own working copy", async () => {
  await start({ a: [], b: [], c: [], d: [], e: [], f: [], g: [] }, "/copy");
  // Tasks a to e take the five places. When e fails, its place goes to f, while g keeps waiting.
  expect(turns.map(({ path }) => path)).toEqual(Array(5).fill("/copy"));
  await reply({ errorMessage: "The model is gone" });
  expect(taskOf("e")).toMatchObject({
    phase: "human_review",
    failReason: expect.stringContaining("The model is gone"),
  });
  expect(turns.slice(5).map(({ chatId }) => chatId)).toEqual(["Discovery: f [5]"]);
});

it("sends tests that pass too early back twice, then has the task judged", async () => {
  // One result for the first report and one for each of the two corrections. The revision agent
  // then ends its turn without a verdict, which leaves the task to the user.
  results = [
    [1, 2],
    [1, 2],
    [1, 2],
  ];
  await start({ a: [] });
  await discover();
  await reply();
  expect(last().text).toContain("attempt 2/2");
  await reply();
  expect(last().text).toContain("1/2 tests still pass");
  await reply();
  expect(taskOf("a")).toMatchObject({
    phase: "human_review",
    failReason: expect.stringContaining("without submitting a verdict"),
  });
  expect(told).toEqual([]);
});

it.each([
  ["All done.", true],
  ["Run this:\n```bash\nnpm test\n```", false],
])("asks an agent that said %j whether it has done anything: %j", async (content, isAsked) => {
  await start({ a: [] });
  await discover();
  const before = last().chatId;
  await reply({ responseContent: [{ type: "raw_text", content }] });
  // Both parts must hold: the question goes to the same chat, and it has exactly this text. A
  // reply with a shell block must not lead to it.
  expect(last().chatId === before && last().text === NO_TOOL_CALL_REPROMPT).toBe(isAsked);
});

it("handles each turn's end once, credits each attempt, and keeps keys out of it", async () => {
  ladder = [model("small"), null, model("large")];
  await start({ a: [] });
  await discover();
  // This reply changes nothing, so the same attempt is asked to go on. Its two turns make up the
  // cost of 2 for "small".
  await reply({ responseContent: [] });
  expect(last().text).toContain("without making any file edits");
  await reply();
  // The tick looks at a turn whose end has already been handled. A second handling would add a
  // third attempt here.
  await orchestrator.reconcileTick();
  await settle();
  expect(taskOf("a").implAttemptDetails).toHaveLength(2);
  await reply();
  results = [[1, 1]];
  await reply();
  expect(
    taskOf("a").implAttemptDetails?.map(({ modelTier, cost, status }) => [modelTier, cost, status]),
  ).toEqual([
    ["small", 2, "failed"],
    ["own", 1, "failed"],
    ["large", 1, "completed"],
  ]);
  expect(told).toEqual(["a"]);
  expect(JSON.stringify(taskOf("a"))).not.toContain("secret");
});

it("begins anew after a self-review that changed the tests and after two verdicts, then asks the user", async () => {
  await start({ a: [], b: ["a"] });
  await discover();
  await reply();
  // The self-review's run finds 3 tests where there was 1, so the tests have changed and a new
  // attempt begins without using up a refinement round. The other two results are for the next
  // attempt and its self-review.
  results = [
    [0, 3],
    [0, 3],
    [0, 3],
  ];
  await reply();
  expect([last().chatId, taskOf("a").refinementRounds]).toEqual(["Impl: a (#1) [2]", 0]);
  await failToRevision();
  const oldChat = last();
  await judge({ type: "retry", hints: "Look <left> & right" });
  const current = last();
  expect(current.text).toContain("## Revision Hints");
  // The revision agent's turn ends only after its verdict has started a new attempt. This late end
  // must not move the task on again.
  await reply({}, oldChat);
  expect(last()).toBe(current);
  await failToRevision();
  await judge({ type: "fix_tests" });
  await reply();
  expect(taskOf("a")).toMatchObject({ phase: "human_review", earlierAttemptsCost: 3 });

  const [{ xml }] = orchestrator.collectEscalationBriefSnapshots();
  // The brief is read out of surrounding text and must equal the one it was made from. With a
  // closing tag gone, the parser gives null instead of half a brief.
  expect(parseEscalationBrief(`See:\n${xml}`)).toEqual(orchestrator.buildEscalationBrief("a"));
  expect(parseEscalationBrief(xml)?.planContext.dependents).toEqual([{ id: "b", title: "b" }]);
  expect(parseEscalationBrief(xml.replace("</issue>", ""))).toBeNull();
});

it("says how many tests fail where the judge has said nothing", async () => {
  // Discovery, the attempt and the self-review take one result each. The last is 1 of 3, hence "2
  // of 3 tests fail" when the judge ends without a verdict.
  results = [
    [0, 3],
    [1, 3],
    [1, 3],
  ];
  await start({ a: [] });
  await discover();
  await failToRevision();
  await reply();
  expect(taskOf("a")).toMatchObject({ phase: "human_review", failReason: "2 of 3 tests fail" });
});

it("waits out the provider's limit once, then leaves it to the user", async () => {
  const limited = { errorMessage: "429 Too Many Requests" };
  await start({ a: [] });
  await reply(limited);
  // Nothing has been sent after 31 seconds, and the second turn is there after 32. After the
  // second refusal, even ten minutes bring no third turn.
  await settle(31_000);
  expect(turns).toHaveLength(1);
  await settle(1000);
  await reply(limited);
  await settle(600_000);
  expect(turns).toHaveLength(2);
  expect(taskOf("a").pauseInfo?.message).toContain("retry or skip");
  await orchestrator.applyPausedAction("a", { type: "skip" });
  expect([taskOf("a").phase, told]).toEqual(["skipped", ["a, undone"]]);
});

it.each(["connect ECONNREFUSED 127.0.0.1:443", "500 Server Error"])(
  "goes on by itself with the same attempt after %j",
  async (errorMessage) => {
    // The reply is empty because the connection broke, so it mustn't be taken for an agent that
    // did nothing.
    const cutOff = { errorMessage, responseContent: [] };
    await start({ a: [] });
    await discover();
    const { chatId } = last();
    // Discovery and the first try are turns 1 and 2, so the two automatic repeats are 3 and 4.
    // During each wait the task is still listed for the user, who needn't act.
    for (const count of [3, 4]) {
      await reply(cutOff);
      expect(tasksNeedingInput(sessionOf("plan"))).toHaveLength(1);
      await settle(300_000);
      expect(turns).toHaveLength(count);
    }
    results = [[1, 1]];
    await reply();
    expect([last().chatId, taskOf("a").phase, told]).toEqual([chatId, "completed", ["a"]]);
  },
);

it.each<[decision: string, decide: () => Promise<void>, next: RegExp]>([
  ["retry", () => orchestrator.applyPausedAction("a", { type: "retry" }), /^Impl: a/],
  [
    "an answer",
    () => orchestrator.applyHumanAction("a", { type: "edit", newDescription: "From 500" }),
    /^Discovery: a/,
  ],
  [
    "a task before it",
    () =>
      orchestrator.applyHumanAction("a", {
        type: "add_prerequisite",
        newTask: { title: "First", description: "First" },
      }),
    /^Discovery: First/,
  ],
])("pauses once for a critical finding, until the user decides: %s", async (_decision, decide, next) => {
  await start({ a: [] });
  // The finding arrives during discovery, but the task pauses only once its tests have failed,
  // just before implementation would start.
  orchestrator.onFindingReported("a", { severity: "critical", type: "needs_prerequisite", detail: "From?" });
  await discover();
  expect(taskOf("a")).toMatchObject({ phase: "paused", pauseInfo: { message: "From?" } });
  const [{ xml }] = orchestrator.collectEscalationBriefSnapshots();
  expect(parseEscalationBrief(xml)?.issue.reason).toMatch(/From\?$/);
  // The plan's agent can't take the warning for the user.
  await orchestrator.applyHumanAction("a", { type: "retry" });
  expect(taskOf("a").phase).toBe("paused");
  await decide();
  expect(last().chatId).toMatch(next);
  expect(orchestrator.collectEscalationBriefSnapshots()).toEqual([]);
  // An edit sends the task back to discovery. Its second pass goes straight on to implementation,
  // as the user has already dealt with the finding.
  if (last().chatId.startsWith("Discovery: a")) await discover();
  expect(taskOf("a")).toMatchObject({
    phase: next.source.includes("First") ? "pending" : "implementing",
    pauseInfo: undefined,
  });
});

it("measures growth by the whole plan, and starts a new task behind a skipped one", async () => {
  // The first task depends on one that isn't in the plan, so it can't start by itself before it's
  // marked as skipped.
  await start({ skipped: ["x"], a: [], b: ["a"] });
  dagActions.patchTask("plan", "skipped", { status: "skipped" });
  await reply();
  const subtasks = (count: number) => Array(count).fill({ title: "Part", description: "Part" });
  await orchestrator.applyHumanAction("a", { type: "split", subtasks: subtasks(6) });
  // The 7 are b and the six parts: the skipped task isn't live, and a gives way to its parts.
  expect(taskOf("a").failReason).toBe(
    "DAG growth cap exceeded: adding 6 tasks would bring live count to 7 (cap: 6)",
  );
  await judge({
    type: "add_prerequisite",
    newTask: { title: "First", description: "First", deps: ["skipped"] },
  });
  expect(taskOf("a")).toMatchObject({ phase: "pending", status: "blocked" });
  expect(turns.slice(1).map(({ chatId }) => chatId)).toEqual(["Discovery: First [1]"]);
});

it("resumes with the user's edit, releases what was skipped meanwhile, and lets a review wait", async () => {
  await start({ edited: [], skipped: [], waiting: [] });
  // Goes through a copy, since replies can add turns to the list. None of the agents has reported
  // tests, so all three tasks end up waiting for the user.
  for (const turn of [...turns]) await reply({}, turn);
  await orchestrator.applyHumanAction("edited", { type: "edit", newDescription: "Other words" });
  orchestrator.dispose();
  // With no orchestrator running, the decision is only stored. The next one has to carry it out
  // and tell the host.
  dagActions.dispatchHumanAction("plan", "skipped", { type: "skip" });
  turns = [];
  await resume();
  expect(turns.map(({ text }) => text)).toEqual([expect.stringContaining("## Description\nOther words")]);
  expect([told, taskOf("waiting").phase]).toEqual([["skipped, undone"], "human_review"]);
});

it("applies a decision about a task of a stopped plan before that task goes on, in the plan's order", async () => {
  await start({ a: [], b: ["a"] });
  // First b is resumed for a decision, then a. The named task must not start before its decision
  // is there, or its agent would work from the old description.
  for (const taskId of ["b", "a"]) {
    orchestrator.dispose();
    dagActions.stopDAG("plan");
    turns = [];
    dagActions.resumePlan("plan", taskId);
    await resume();
    expect(turns.map(({ chatId }) => chatId)).not.toContainEqual(expect.stringContaining(`: ${taskId}`));
    await orchestrator.applyHumanAction(taskId, {
      type: "edit",
      newDescription: `Other words for ${taskId}`,
    });
  }
  // Only a may start, although b was edited first, because b depends on it. The edit of b has to
  // last until b becomes ready.
  expect(turns.map(({ text }) => text)).toEqual([expect.stringContaining("Other words for a")]);
  dagActions.patchTasks("plan", [["b", { status: "ready" }]]);
  await orchestrator.onTasksReady();
  expect(last().text).toContain("Other words for b");
});

/**
 * Ways in which a turn can end that need the user, each with the reason to be shown. The deleted
 * chat is removed when the function is called, before `reply` would add its message.
 */
const ENDS: Record<string, [end: (chatId: string) => Partial<AssistantMessageData>, reason: RegExp]> = {
  "a stop in its chat": [() => ({ stopReason: "user_stop" }), /stopped in its chat/],
  "a refused key": [() => ({ responseContent: [], errorMessage: "401 Unauthorized" }), /key|sign/i],
  "a deleted chat": [(chatId) => ({ deleted: messages.delete(chatId) }) as object, /chat was deleted/],
};
/**
 * Brings task a into each phase and leaves its agent's turn open. In the second case the tests
 * pass too early, so the task is still in discovery although it has reported.
 */
const PHASES: Record<string, () => Promise<unknown>> = {
  discovery_in_progress: async () => {},
  "discovery_in_progress, after its report": async () => {
    results = [[1, 1]];
    await discover();
  },
  implementing: () => discover(),
  discovery_self_review: () => discover().then(() => reply()),
  revision_in_progress: () => discover().then(failToRevision),
};

it.each(Object.keys(PHASES).flatMap((phase) => Object.keys(ENDS).map((end) => [phase, end])))(
  "pauses a task in %s after %s, through a restart, until the user has it go on",
  async (phase, end) => {
    const [endTurn, reason] = ENDS[end];
    await start({ a: [] });
    await PHASES[phase]();
    // The name of a case may say more than the phase, so it only has to contain it.
    expect(phase).toContain(taskOf("a").phase);
    const { chatId } = last();
    const count = turns.length;
    await reply(endTurn(chatId));
    await orchestrator.reconcileTick();
    // Runs before and after the restart. The unchanged count shows that neither the tick nor the
    // new orchestrator sends anything on its own.
    const waits = () => {
      expect(tasksNeedingInput(sessionOf("plan")).map(({ id }) => id)).toEqual(["a"]);
      expect(taskOf("a")).toMatchObject({ phase: "paused", failReason: expect.stringMatching(reason) });
      expect(turns).toHaveLength(count);
    };
    waits();
    orchestrator.dispose();
    await resume();
    waits();
    await orchestrator.applyPausedAction("a", { type: "retry" });
    expect(turns).toHaveLength(count + 1);
    const isSameChat = last().chatId === chatId;
    // The agent goes on in its chat where that still exists. A revision is judged in a new chat.
    expect(isSameChat).toBe(end !== "a deleted chat" && phase !== "revision_in_progress");
    // A new chat knows nothing of the task and needs its description; the old one has it already.
    expect(last().text.includes("Do a")).toBe(!isSameChat);
  },
);

it("shows a task whose agent waits for a permission, until it has it", async () => {
  await start({ a: [] });
  const waiting = () => {
    // Questions are noted on the tasks only by this call, so it's needed after each change to
    // `asking`.
    orchestrator.noteQuestions();
    return tasksNeedingInput(sessionOf("plan")).map(({ asksInChat }) => asksInChat);
  };
  asking.add(last().chatId);
  expect(waiting()).toEqual([last().chatId]);
  asking.clear();
  expect(waiting()).toEqual([]);
});

it("takes a task up again when the user goes on with its stopped agent", async () => {
  await start({ a: [] });
  await discover();
  const turn = last();
  await reply({ stopReason: "user_stop" });
  results = [[1, 1]];
  // The turn's promise is already resolved, so ending it again has no effect. Only the new message
  // in the chat shows that the agent went on, and the tick has to find it.
  await reply({}, turn);
  await orchestrator.reconcileTick();
  await settle();
  expect(told).toEqual(["a"]);
});

it.each<[string, tests: [number, number][], verdict: object, works: boolean]>([
  ["that still can't fail", Array(4).fill([1, 1]), { type: "fix_tests" }, false],
  ["that still can't fail, whatever the verdict", Array(4).fill([1, 1]), { type: "retry" }, false],
  ["that fail now", [...Array(3).fill([1, 1]), [0, 1]], { type: "fix_tests" }, true],
])("begins no work after a revision with tests %s", async (_what, tests, verdict, works) => {
  // Three runs lead through discovery and its two corrections to the revision agent, and the
  // fourth checks the tests after the verdict. If they still pass, they prove nothing, and no
  // attempt may start.
  results = tests;
  await start({ a: [] });
  await discover();
  await reply();
  await reply();
  expect(last().chatId).toMatch(/^Revision/);
  await judge(verdict);
  expect(last().chatId).toMatch(works ? /^Impl/ : /^Revision/);
  if (works) return;
  expect(taskOf("a")).toMatchObject({
    phase: "human_review",
    failReason: expect.stringContaining("1/1 tests pass"),
  });
  // Even the user's retry leads to new tests, not to an implementation against tests that can't
  // fail.
  await orchestrator.applyHumanAction("a", { type: "retry" });
  expect(last().chatId).toMatch(/^Discovery/);
});

it("asks when a revision has left fewer tests, and takes them once the user has seen them", async () => {
  await start({ a: [] });
  results = [[0, 3]];
  await discover();
  results = [
    [0, 3],
    [0, 3],
  ];
  await failToRevision();
  // Naming a changed file makes the orchestrator run the tests again after the verdict. One test
  // fails as required, but two of the three have gone, so the user has to agree.
  changed = ["run.sh"];
  results = [[0, 1]];
  await judge({ type: "fix_tests" });
  expect(taskOf("a")).toMatchObject({
    phase: "human_review",
    failReason: expect.stringContaining("of 3 only 1"),
  });
  // The files are as the user has seen them, so the retry accepts the smaller set and goes on to
  // implementation.
  changed = [];
  await orchestrator.applyHumanAction("a", { type: "retry" });
  expect(last().chatId).toMatch(/^Impl/);
});

it("asks when a self-review has left fewer tests, also once an agent has judged what it left", async () => {
  const losesTests = async (afterReview: [number, number]) => {
    await start({ a: [] });
    results = [[0, 3]];
    await discover();
    // The attempt passes 1 of 3, and the self-review leaves a single test.
    results = [[1, 3], afterReview];
    await reply();
    await reply();
  };
  const asks = () =>
    expect(taskOf("a")).toMatchObject({
      phase: "human_review",
      failReason: expect.stringContaining("of 3 only 1"),
    });
  await losesTests([0, 1]);
  asks();
  orchestrator.dispose();
  // Now the one remaining test passes. That doesn't complete the task, and the later verdict is
  // still measured by the original three tests.
  await losesTests([1, 1]);
  changed = ["run.sh"];
  results = [[0, 1]];
  await judge({ type: "fix_tests" });
  asks();
});

it("has tests written anew where they can't be run any more", async () => {
  await start({ a: [] });
  await discover();
  await failToRevision();
  changed = ["run.sh"];
  // No test ran, so there's neither a pass nor a failure to go by. A retry then starts at
  // discovery.
  results = [[0, 0, "There is no test script."]];
  await judge({ type: "retry" });
  expect(taskOf("a").phase).toBe("human_review");
  await orchestrator.applyHumanAction("a", { type: "retry" });
  expect(last().chatId).toMatch(/^Discovery/);
});

it("has tests that were changed after their failure fail again, unless work has begun on them", async () => {
  await start({ a: [] });
  orchestrator.onFindingReported("a", { severity: "critical", type: "scope_mismatch", detail: "Other" });
  await discover();
  changed = ["run.sh"];
  // No agent has implemented anything yet, so the one test that passes shows that the changed
  // tests don't all need the work.
  results = [[1, 2]];
  await orchestrator.applyPausedAction("a", { type: "retry" });
  expect(taskOf("a").phase).toBe("human_review");
  orchestrator.dispose();
  changed = [];

  await start({ a: [] });
  await discover();
  await failToRevision();
  changed = ["run.sh"];
  // The same result is accepted here, because an earlier attempt may be why one test passes.
  results = [[1, 2]];
  await judge({ type: "fix_tests" });
  expect(last().chatId).toMatch(/^Impl/);
  await failToRevision();
  // With 2 of 2 passing, another attempt would have nothing to fix. The task isn't completed by
  // itself either: the host hears of it only when the user skips it, and then as done.
  results = [[2, 2]];
  await judge({ type: "retry" });
  expect(taskOf("a").phase).toBe("human_review");
  expect(told).toEqual([]);
  await orchestrator.applyHumanAction("a", { type: "skip" });
  expect(told).toEqual(["a"]);
});

it("keeps what the first agent has built if the user skips the task because it's done", async () => {
  await start({ built: [], stubbed: [] });
  for (const taskId of ["built", "stubbed"]) {
    const turn = turns.find(({ chatId }) => chatId.includes(taskId)) as Turn;
    results = [[2, 2]];
    await orchestrator.onTaskUpdated(taskId, { testsReady: true, testDir: "/t", testScript: "/t/run.sh" });
    await reply({}, turn);
  }
  // Both agents are asked to make their tests fail, and this one is stopped while it does so.
  await reply({ stopReason: "user_stop" });
  await orchestrator.applyPausedAction("stubbed", { type: "skip" });
  // These are for the two corrections of "built" and the check after its verdict. Its tests pass
  // each time, so a skip counts as done, while "stubbed" was stopped before its tests were run
  // again.
  results = Array(3).fill([2, 2]);
  const again = turns.findLast(({ chatId }) => chatId.includes("built")) as Turn;
  await reply({}, again);
  await reply();
  await orchestrator.applyRevisionVerdict({ taskId: "built", reason: "Why", type: "retry" });
  expect(taskOf("built").failReason).toContain("skip the task if it's done");
  await orchestrator.applyHumanAction("built", { type: "skip" });
  expect(told).toEqual(["stubbed, undone", "built"]);
});
