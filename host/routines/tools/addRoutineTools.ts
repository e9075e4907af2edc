import { Denied, type Tool } from "../../agent/tools/tool";
import { isInMode, onFirstUse, type ToolTable } from "../../agent/tools/toolTable";
import type { Routines } from "../openRoutines";
import { lacked } from "../run/outcome";

/**
 * A routine is a task that an agent does at set times. No user is there then, so the model can't use these tools during
 * a run.
 */
const NOT_IN_RUNS = new Set([
  "StartNewChat",
  "OpenBrowserTab",
  "CreateRoutine",
  "UpdateRoutine",
  "DeleteRoutine",
  "RunRoutine",
]);

export function addRoutineTools(table: ToolTable, routines: Routines): void {
  table.addSource(onFirstUse(async () => (await import("./routineTools")).routineToolSource(routines)));
  table.addRule((tools, { chatId, agent, mode }) => {
    const owner = agent?.parentChatId ?? chatId;
    const run = routines.findActiveRun(({ chat_session_id }) => chat_session_id === owner);
    if (!run) return tools;
    const failFor: FailFor = (what) => {
      const outcome = lacked(what, mode());
      run.end(outcome);
      throw new Denied(outcome.note ?? "", true);
    };
    const given = tools.map((tool) => {
      // The model isn't told of this tool. If the model calls it anyway, `chatWork.ts` ends the run and tells the user
      // the question.
      if (tool.name === "AskUserQuestion") return { ...tool, isUnlisted: true };
      return NOT_IN_RUNS.has(tool.name) || !isInMode(mode(), tool) ? heldBack(tool, failFor) : tool;
    });
    return agent ? given : [...given, failRun(failFor)];
  });
}

/** Ends the run as failed, and names what it lacked. */
type FailFor = (what: string) => never;

/** Returns the replacement for a tool that the run may not use. If the model calls the tool anyway, the run fails. */
const heldBack = ({ name }: Tool, failFor: FailFor): Tool => ({
  name,
  description: "",
  parameters: { type: "object", properties: {} },
  judgesArguments: true,
  isUnlisted: true,
  inReadOnlyChats: true,
  prepare: ({ command, file_path: path }, { paths }) => {
    const told = name.replace(/^mcp__(.+?)__/, "$1: ");
    return failFor(String(command ?? (path ? `${told} ${paths.label(paths.resolve(String(path)))}` : told)));
  },
});

/** Lets the model report that it can't do the task, since a run that ends with an answer counts as done. */
const failRun = (failFor: FailFor): Tool => ({
  name: "FailRun",
  description:
    "Ends this unattended run as failed, and tells the user what it lacked. Call it in place of an answer as soon as the task needs something that you don't have or may not do here: a command, another permission mode, a tool of an MCP server, an answer of the user. A run that ends with a text counts as a success, even when the text says otherwise.",
  parameters: {
    type: "object",
    properties: {
      lacks: {
        type: "string",
        description: "What is missing, in a few words: the command, the tool, the file or the question",
      },
    },
    required: ["lacks"],
  },
  inReadOnlyChats: true,
  prepare: ({ lacks }) => failFor(lacks),
});
