/*
 * Scripts the model's side of a plan: one helper makes the call that creates it, and
 * `playChildren` answers the requests of its children. A child's role is told by the tools it is
 * offered, and its task by its first message. Discovery writes a test script and reports it, and
 * the later roles write the file that the script looks for.
 */
import type { Part, ScriptedProvider, SeenRequest } from "./provider";

type Role = "discovery" | "implementation" | "revision";

export interface ChildTurn {
  role: Role;
  taskId: string;
  /** what the orchestrator said last */
  text: string;
  request: SeenRequest;
}

const ROLES: Record<string, Role> = {
  ReportDiscovery: "discovery",
  ReportBlocked: "implementation",
  SubmitRevisionVerdict: "revision",
};

export const write = (file_path: string, content: string): Part => ({
  call: "Write",
  input: { file_path, content, what: "A file", why: "The task" },
});

/** A task is done when the project has a file of its name. */
export const testScriptOf = (taskId: string): string => `echo ===VANTRE_TEST_RESULTS===
if [ -f ${taskId}.txt ]; then n=1; echo "PASS: ${taskId} is there"; else n=0; echo "FAIL: ${taskId} is there | no such file"; fi
echo ===END_TEST_RESULTS===
echo "tests passed $n out of 1"
`;

/**
 * `{ a: [], b: ["a"] }` makes two tasks, of which b waits for a.
 */
export const createPlan = (dependencies: Record<string, string[]>): Part => ({
  call: "CreatePlan",
  input: {
    summary: "Write one file for each task.",
    tasks: Object.entries(dependencies).map(([id, after]) => ({
      id,
      title: `Build ${id}`,
      description: `Write ${id}.txt.`,
      dependencies: after,
    })),
  },
});

/**
 * Plays the children of plans: each does its part in one round, unless `special` answers for it. The list holds
 * the turns that they were given.
 */
export function playChildren(
  provider: ScriptedProvider,
  special: (turn: ChildTurn) => Part[] | undefined = () => undefined,
): ChildTurn[] {
  const turns: ChildTurn[] = [];
  // Tools that belong to no role drop out, so a request without a telling tool gives undefined and
  // is left to other answers.
  const roleOf = ({ tools }: SeenRequest) => tools.flatMap((name) => ROLES[name] ?? []).at(0);
  provider.whenever(
    (request) => roleOf(request) !== undefined,
    (request) => {
      const last = request.messages.at(-1);
      // Results without text mean that the child's calls have just run, so its round ends here and
      // isn't listed as a turn. New words from the orchestrator start another turn.
      if (!last?.text && last?.results.length) return ["Done."];
      const first = request.messages[0].text;
      const taskId = first.match(/## Task ID: (\S+)/)?.[1] ?? "";
      const turn = { role: roleOf(request) as Role, taskId, text: last?.text ?? "", request };
      turns.push(turn);
      // The turn is listed before `special` sees it, so the list also holds those that it answers.
      const own = special(turn);
      if (own) return own;
      if (turn.role !== "discovery") return [write(`${taskId}.txt`, "done")];
      const testDir = first.match(/testDir: "(.+)"/)?.[1];
      // The folder is joined as it stands, so the prompt has to give it with a slash at its end.
      const testScript = `${testDir}run-tests.sh`;
      return [
        write(testScript, testScriptOf(taskId)),
        {
          call: "ReportDiscovery",
          input: { taskId, description: `Write ${taskId}.txt.`, testDir, testScript },
        },
      ];
    },
  );
  return turns;
}
