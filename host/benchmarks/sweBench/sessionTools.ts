import type { PermissionInfo } from "../../../contract";
import { type Tool, ToolError } from "../../agent/tools/tool";
import { staysInside } from "../../disk/followLinks";
import { shellQuote } from "../../system/quote";
import { tryDocker } from "../docker";
import { cutOutput } from "../runProgram";
import { execIn, giveBackScript, wakeSandbox } from "./checkout";

const KEPT = ["Read", "ReadRange", "Edit", "Write", "NotebookEdit", "Glob", "Grep", "TodoWrite", "EndTurn"];
const PATH_ARGUMENTS = ["file_path", "notebook_path", "path"];
const OUTSIDE = "Only files of the repository can be used here.";
const DEFAULT_SECONDS = 300;

function refuseOutside(info: PermissionInfo | undefined): void {
  if (!info || info.type === "read_only" || (info.type === "file_editing" && !info.isExternal)) return;
  throw new ToolError(OUTSIDE);
}

/**
 * In a benchmark, an agent works in a copy of a repository (`workDir`). This lets a tool read and change everything
 * there without asking the user, and refuses all other places.
 */
const confined = (tool: Tool, workDir: string): Tool => ({
  ...tool,
  async prepare(given, context) {
    const input = { ...given };
    for (const name of PATH_ARGUMENTS.filter((one) => typeof input[one] === "string")) {
      // The agent's commands run in a container, where `workDir` is called /app. The agent may have copied such a path
      // from their output.
      if (!input[name].startsWith(workDir)) input[name] = input[name].replace(/^\/app(?=\/|$)/, ".");
      if (!(await staysInside(context.paths.resolve(input[name]), workDir))) throw new ToolError(OUTSIDE);
    }
    const askFirst = async (info: PermissionInfo) => refuseOutside(info);
    const { consent, ...call } = await tool.prepare(input, { ...context, askFirst });
    refuseOutside(consent);
    return call;
  },
});

const containerBash = (container: string, exports: string[]): Tool => ({
  name: "Bash",
  description: `Runs a shell command in the repository's container, where the project folder is /app and its dependencies are installed. Each call starts there anew. There is no network. A command is stopped after ${DEFAULT_SECONDS} s, unless it is given a longer timeout.`,
  parameters: {
    type: "object",
    properties: {
      command: { type: "string" },
      description: { type: "string", description: "What it does, in 5 to 10 words" },
      timeout: { type: "integer", description: "Seconds, at most 3600" },
    },
    required: ["command"],
  },
  prepare: ({ command, timeout = DEFAULT_SECONDS }, { signal, showOutput }) => ({
    async run() {
      const seconds = Math.min(Math.max(1, timeout), 3600);
      // The program `timeout` ends the command when its time is up. Ending Docker's client would leave the command
      // running in the container. Files that the command has written belong to root. `giveBackScript` gives them to the
      // user, so that the agent's other tools can change them.
      const script = `${exports.join("\n")}\ntimeout -k 5 ${seconds} bash -c ${shellQuote(command)}\ncode=$?\n${giveBackScript()}\nexit $code`;
      const call = { signal, onOutput: (text: string) => showOutput(text), timeoutMs: (seconds + 60) * 1000 };
      await wakeSandbox(container);
      const { output, exitCode } = await tryDocker(execIn(container, script), call);
      const stdout = cutOutput(output, 30_000);
      if (exitCode === 0) return { raw: { stdout, stderr: "" }, forModel: stdout || "(no output)" };
      throw new ToolError(
        `${exitCode === 124 ? `Stopped after ${seconds} s` : `Exit code ${exitCode}`}\n${stdout}`,
      );
    },
  }),
});

export const sessionTools = (
  tools: Tool[],
  workDir: string,
  container: string,
  exports: string[],
): Tool[] => [
  ...tools.filter(({ name }) => KEPT.includes(name)).map((tool) => confined(tool, workDir)),
  containerBash(container, exports),
];
