/*
 * Checks the way from a raw tool payload to what its row in the chat shows: the summary line, the
 * state, and the facts read from arguments and result. The facts helper runs a payload through
 * both steps, view model and facts, while summaries, endings and parsers are also called directly.
 * The expected texts are the English ones, and the task summaries rely on the store being filled
 * before the cases run.
 */
import { beforeAll, expect, it } from "vitest";
import {
  type BackgroundTask,
  CHANGED_MEANWHILE,
  type PermissionRequest,
  type ToolPayload,
} from "../../../contract";
import { useTaskRegistryStore } from "../../notices";
import { parseBatchReadOutput } from "./results/batchRead";
import { stripLineNumberPrefixes } from "./results/outputText";
import { extractSkillBody } from "./results/skillBody";
import { summarizeToolCall } from "./summarizeToolCall";
import { describeEnding, readToolCallFacts } from "./toolCallFacts";
import { toToolViewModel, toToolViewModelWithPermission } from "./toolViewModel";

beforeAll(() => {
  // The summary reads only the task's name, so the cast can leave out the other fields. "agent-2"
  // is missing from the map on purpose: its row shows the fallback to the id.
  const task = { id: "agent-1", name: "Look around" } as BackgroundTask;
  useTaskRegistryStore.setState({ _tasksById: new Map([[task.id, task]]) });
});

// Some rows depend on the order of the cases. Bash prefers its description to its command, and the
// timeout of WaitForTask doesn't appear because the task id is handled before the general
// arguments. To-do items that aren't objects still count towards the total, hence "0/2".
it.each([
  ["Bash", { command: "ls", description: "List" }, "List"],
  ["Read", { files: ["a", "b", "c"] }, "3 files"],
  ["Read", { files: [] }, "0 files"],
  ["Edit", { file_path: '"a.ts"' }, "a.ts"],
  ["Read", { path: '["x.ts"]' }, "x.ts"],
  ["commit", { message: "Fix" }, '"Fix"'],
  ["push", {}, "to remote"],
  ["mcp__x__run", { command: "c".repeat(75) }, `${"c".repeat(60)}...`],
  ["Think", {}, "Think"],
  ["CreatePlan", { summary: "A handout", tasks: [{ id: "a" }] }, "A handout"],
  ["BrowserSetViewport", { width: 800, height: 600 }, "800 · 600"],
  ["UpdateTask", { patch: { title: "Login" } }, "UpdateTask"],
  ["__proto__", { path: "a" }, "a"],
  ["WaitForTask", { task_id: "agent-1", timeout: 60 }, "Look around"],
  ["WaitForTask", { task_id: "agent-2" }, "agent-2"],
  [
    "TodoWrite",
    {
      todos: [
        { content: "Read", status: "completed" },
        { content: "Write", status: "in_progress" },
      ],
    },
    "1/2 · Write",
  ],
  ["TodoWrite", { todos: ["Read", "Write"] }, "0/2"],
  ["Grep", { pattern: ["a", "b"] }, "2 items"],
])("summarizes %s with %j", (name, input, summary) => expect(summarizeToolCall(name, input)).toBe(summary));

// A null output counts as output, because only undefined means that there is none, so the call is
// done even on a "call" event. An empty error doesn't count as an error, but one nested in the
// result does.
it.each([
  [{ name: "Read", permissionRequired: true }, "call", "pending_permission"],
  [{ name: "Read" }, "start", "queued"],
  [{ name: "Read" }, "call", "executing"],
  [{ name: "Read", output: null }, "call", "done"],
  [{ name: "Read", output: "x", error: "" }, "result", "done"],
  [{ name: "Read", result: { error: "No" } }, "result", "error"],
] as const)("tells the state of %j after a %s", (payload, eventType, state) => {
  expect(toToolViewModel(payload as ToolPayload, eventType, "t").state).toBe(state);
});

it("follows a permission from the request to its end", () => {
  const payload: ToolPayload = { name: "Bash", args: { command: "ls" }, permissionRequired: true };
  const request = { requestId: "r", chatId: "c", permissionInfo: { type: "bash", fullCommand: "ls" } };
  // Two facts span the stages: whether the request is still open, and whether the user has
  // answered it.
  const stateWith = (isOpen: boolean, isAnswered: boolean) =>
    toToolViewModelWithPermission(payload, "call", "t", {
      permissionRequests: new Map(isOpen ? [["t", request as PermissionRequest]] : []),
      respondedPermissions: new Set(isAnswered ? ["t"] : []),
      createToolPermissionHandler: () => () => {},
    });
  expect(stateWith(true, false)).toMatchObject({
    state: "pending_permission",
    permissionRequestId: "r",
    onPermissionResponse: expect.any(Function),
  });
  expect(stateWith(false, true).state).toBe("executing");
  // With no request in the context, the active flag is an explicit false, which means abandoned.
  // In the table above the flag is missing altogether, and the same kind of call stays pending.
  expect(stateWith(false, false).state).toBe("permission_abandoned");
});

/**
 * With the default event, a payload without an error counts as done even if it has no output.
 */
const facts = (payload: ToolPayload, eventType: "call" | "result" = "result") =>
  readToolCallFacts(toToolViewModel(payload, eventType, "t"));

it("shows questions and answers as words", () => {
  const questions = [{ question: "Which colour?", options: [{ label: "Blue" }] }];
  const output = { answers: [{ question: "Which colour?", answer: "Blue" }] };
  expect(facts({ name: "AskUserQuestion", args: { questions }, output })).toMatchObject({
    summary: "Which colour?",
    content: "Which colour?\nBlue",
    size: "Blue",
  });
  // This has to equal IN_MESSAGE to be replaced by the translated phrase. Otherwise both copies
  // would stay, the joined text would exceed 40 characters, and the size would become a line
  // count.
  const inMessage = "See the user's message that follows.";
  const answers = ["Yes", "Yes", inMessage, inMessage].map((answer) => ({ question: "?", answer }));
  const { size } = facts({ name: "AskUserQuestion", args: { questions }, output: { answers } });
  // The repeated "Yes" stays, since two questions can have the same answer. Only the note about
  // the message is reduced to one.
  expect(size?.split(", ")).toEqual(["Yes", "Yes", expect.stringMatching(/message/i)]);
});

it("names what a call does on a web page, also when the user said no", () => {
  const call: ToolPayload = {
    name: "BrowserAct",
    args: { action: "click", ref: "e5" },
    permissionInfo: {
      type: "browser_script",
      scriptDescription: "Act on a.example",
      scriptPreview: '"Order"',
    },
  };
  // The words between "Done: " and the final full stop become the summary.
  expect(facts({ ...call, output: 'Done: click button "Order".' }).summary).toBe('click button "Order"');
  // A failed call has no such result, so the preview from the permission request is used.
  expect(facts({ ...call, error: "The user denied this call." }).summary).toBe('"Order"');
});

it("takes the whole path of a call on a file, with its blanks", () => {
  const paths = (name: string, args: Record<string, unknown>) =>
    facts({ name, args }).summaryPaths.map(({ path }) => path);
  expect(paths("Read", { file_path: "notes/Opening hours.md" })).toEqual(["notes/Opening hours.md"]);
  const page = ".vantre/artifacts/Letter to the parents about the museum – winter.html";
  // A url without "://" in which a path is found counts as a file and is taken whole, blanks
  // included.
  expect(paths("OpenBrowserTab", { url: page })).toEqual([page]);
  expect(paths("OpenBrowserTab", { url: "http://localhost:4100/my page.html" })).toEqual([]);
  // CreatePlan is among the spoken summaries, so the file name in its text isn't picked out.
  expect(paths("CreatePlan", { summary: "A handout in index.html for the parents" })).toEqual([]);
});

it("shows what a call gave, or why it gave nothing", () => {
  const shell = { name: "Bash", args: { command: "ls" } };
  // The empty stderr is dropped before joining; otherwise the content would end with a line break.
  expect(facts({ ...shell, output: { stdout: "a\nb", stderr: "", outputFile: "/o" } })).toMatchObject({
    content: "a\nb",
    size: "2 lines",
    command: "ls",
  });
  // The kept beginning has 2 lines, but the size gives the 28802 of the whole. Because outputFile
  // is set, the content is shown instead of the object as JSON.
  const long = { content: '[\n {"id": 1', outputFile: "/o", outputLineCount: 28802 };
  expect(facts({ name: "mcp__clinic__rows", output: long })).toMatchObject({
    content: long.content,
    size: "28802 lines",
  });
  expect(facts({ ...shell, liveOutput: "a" }, "call")).toMatchObject({ content: "a", isLive: true });
  expect(facts({ ...shell, error: "tool_cancelled_by_user" }).content).toMatch(/^Cancelled/);
  // What follows the denial is kept only if it starts with a colon. Here it is an instruction for
  // the model and is dropped.
  expect(describeEnding("The user denied this call. Go on without it.")).toBe("You said no.");
  expect(describeEnding("The user denied this call: Not now")).toBe("You said no: Not now");
  expect(describeEnding(`List.txt${CHANGED_MEANWHILE}`)).toBe("List.txt has changed meanwhile.");
  expect(facts({ ...shell, error: "Error: no" }).content).toBe("Error: no");
  // The prefix is added only where it is missing, so both errors read the same.
  expect(facts({ ...shell, error: "no" }).content).toBe("Error: no");
  expect(facts({ name: "CaptureScreenshot", error: "SCREEN_RECORDING_DENIED: Allow it" })).toMatchObject({
    content: "",
    denial: { text: "Allow it", opener: "openScreenRecordingSettings" },
  });
  const read = (args: object) =>
    facts({ name: "Read", args: { file_path: "a.ts", ...args }, output: " 10\tx\n 11\ty\n" });
  // The range comes from the arguments, 10 + 5 - 1 = 14, although the output has only two lines.
  // The file's start line comes from the number in front of its first line.
  expect(read({ offset: 10, limit: 5 })).toMatchObject({
    size: "lines 10 - 14",
    file: { content: "x\ny", startLineNumber: 10, extension: ".ts" },
  });
  // Here the end is 10 + 1 - 1 = 10, which isn't beyond the start, so a single line is named.
  expect(read({ offset: 10, limit: 1 }).size).toBe("lines 10");
});

it("shows the pictures in a server's answer", () => {
  // Only names made of "picture-", eight hexadecimal digits and an extension are taken out, so the
  // second line stays in the text.
  const output = "The page:\n[Picture: /home/me/p/.vantre/picture-1a16ba39.png]\n[Picture: /etc/x.png]";
  expect(facts({ name: "mcp__browser__take", output })).toMatchObject({
    content: "The page:\n[Picture: /etc/x.png]",
    pictures: [{ source: "/home/me/p/.vantre/picture-1a16ba39.png", fileName: "picture-1a16ba39.png" }],
  });
});

it("reads the results of several files and of skills", () => {
  // The second result has no success flag, which counts as failed.
  const results = { "a.ts": { success: true, output: "1\tx" }, "b.ts": { error: "file_not_found: b" } };
  expect(parseBatchReadOutput(JSON.stringify({ _batch: true, results }))).toMatchObject([
    { filePath: "a.ts", success: true, content: "x", extension: ".ts" },
    { filePath: "b.ts", success: false, error: "file_not_found: b" },
  ]);
  // Without any file, the output isn't treated as a batch.
  expect(parseBatchReadOutput('{"_batch":true,"results":{}}')).toBeUndefined();
  // One line without a number among the first ten is enough to leave the whole text as it is.
  expect(stripLineNumberPrefixes("1\ta\nb").content).toBe("1\ta\nb");
  expect(
    extractSkillBody(
      '<skill_content name="x">\nACTIVE: this skill is loaded. Use it.\n\n# Title\nText\n\nIMPORTANT: The skill is now loaded\nx</skill_content>',
    ),
  ).toBe("# Title\nText");
});
