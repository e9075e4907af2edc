/*
 * Lets an agent create, list, change, delete and start routines. `prepare` reads the arguments and
 * words the question for the user; the work itself waits in `run`. Calls that change or start
 * something are built with `asking`, while listing is marked as only reading. Time passes between
 * question and work, so changing and starting first check with `pin` that the routine is still the
 * one the user was asked about. `refusing` turns failures of `prepare` and of the work in `asking`
 * into text for the model.
 */
import { PermissionMode } from "../../../contract";
import { type PreparedCall, type Tool, ToolError } from "../../agent/tools/tool";
import type { ToolSource } from "../../agent/tools/toolTable";
import type { Routines } from "../openRoutines";
import { checkInput, inputOf } from "../routineInput";
import { describeForConsent, describeForList, describeNextTimes } from "./describeRoutine";
import { blankInput, ROUTINE_ARGUMENTS, withArguments } from "./routineArguments";

const ID = { id: { type: "string", description: "As ListRoutines gives it" } } as const;
/**
 * UpdateRoutine spreads this too and replaces only `properties`, so `id` stays its one required
 * argument.
 */
const BY_ID = { type: "object", properties: ID, required: ["id"] } satisfies Tool["parameters"];

/** Turns a failure into a `ToolError`, so that the model gets its text. */
async function refusing<Result>(work: () => Result | Promise<Result>): Promise<Result> {
  // The `await` matters: if the promise were returned as it is, its rejection would pass by this
  // `catch`.
  try {
    return await work();
  } catch (error) {
    throw new ToolError((error as Error).message);
  }
}

/**
 * `work` is handed over as a function, so nothing is changed until `run` is called. `destructive`
 * is left out of the consent altogether unless it's given.
 */
const asking = (
  subject: string,
  description: string,
  work: () => Promise<string>,
  destructive?: true,
): PreparedCall => ({
  subject,
  consent: { type: "routine", description, ...(destructive && { destructive }) },
  run: async () => ({ raw: await refusing(work) }),
});

function routineTools(routines: Routines): Tool[] {
  // Reads the routine again, so call this only after the change is stored; otherwise the next runs
  // would be those of the old schedule.
  const saved = (id: string) =>
    `The routine is saved with the id ${id}. Next runs: ${describeNextTimes(routines.get(id), 3)}.`;

  /**
   * Remembers the routine (a task that an agent does at set times) about which the user is asked. `checkUnchanged`
   * throws if the routine has changed since.
   */
  function pin(id: string) {
    const stored = routines.get(id);
    // A snapshot as text, since the stored object itself might change. Only what `inputOf` gives
    // is compared, so other changes to the routine don't count.
    const shown = JSON.stringify(inputOf(stored));
    const checkUnchanged = () => {
      if (JSON.stringify(inputOf(routines.get(id))) !== shown)
        throw new Error("The routine was changed meanwhile. Try again.");
    };
    return { stored, checkUnchanged };
  }

  return [
    {
      name: "CreateRoutine",
      description: "Sets up a prompt that runs without the user, on a cron schedule or once at a time.",
      notes: `## Routines

When a routine runs there is nobody to ask and no conversation to look back to. So its prompt holds the goal, the places, and what to do when something is missing. Tell the user in plain words when it will run.`,
      parameters: { type: "object", properties: ROUTINE_ARGUMENTS, required: ["name", "prompt"] },
      // The same `input` is described and later stored, so what is created is what the user was
      // asked about.
      prepare: (given, { project }) => {
        const input = withArguments(blankInput(project.folder), given);
        return asking(input.name, describeForConsent("createRoutine", checkInput(input)), async () =>
          saved((await routines.create(input)).id),
        );
      },
    },
    {
      name: "ListRoutines",
      description: "Lists the routines, with their ids, schedules, next times and last outcomes.",
      parameters: { type: "object", properties: {} },
      readsOnly: true,
      prepare: (_input, { paths, mode }) => ({
        consent: { type: "read_only", toolName: "ListRoutines", description: "your routines" },
        run: async () => {
          // Tells whether a routine's folder lies outside the places known to `paths`. It's
          // skipped in the mode `EverythingYes` and for routines without a project. The mode is
          // read when the tool runs, not when the call is prepared.
          const isElsewhere = async (project: string | null) =>
            mode() !== PermissionMode.EverythingYes &&
            !!project &&
            (await paths.placeOutside(project)) !== null;
          // The folders are checked at the same time, but `Promise.all` keeps the entries in the
          // order of the list.
          const entries = await Promise.all(
            (await routines.list()).map(async (stored) => {
              const { id, target_project } = stored.routine;
              return describeForList(stored, routines.runsOf(id)[0], await isElsewhere(target_project));
            }),
          );
          return { raw: entries.join("\n\n") || "There are no routines." };
        },
      }),
    },
    {
      name: "UpdateRoutine",
      description:
        "Changes, pauses or resumes a routine. What isn't named stays; a schedule replaces all earlier ones.",
      parameters: { ...BY_ID, properties: { ...ID, ...ROUTINE_ARGUMENTS, enabled: { type: "boolean" } } },
      // `id` and `enabled` are taken out because they aren't part of a routine's input; `enabled`
      // is stored by a call of its own.
      prepare: ({ id, enabled, ...given }) => {
        const { stored, checkUnchanged } = pin(id);
        const input = withArguments(inputOf(stored), given);
        // A missing `enabled` must not be taken for `false`, which would ask the user about a
        // pause that nobody wanted.
        const act = enabled === undefined ? "changeRoutine" : enabled ? "resumeRoutine" : "pauseRoutine";
        const description = describeForConsent(act, checkInput(input, stored.triggers));
        return asking(stored.routine.name, description, async () => {
          // This has to come before `update`, which changes the very thing that is compared. There
          // is no `await` between the two, so no other code of this process can slip in.
          checkUnchanged();
          await routines.update(id, input);
          // Comes second, so that a failed update leaves the routine neither paused nor resumed.
          if (enabled !== undefined) await routines.setEnabled(id, enabled);
          return saved(id);
        });
      },
    },
    {
      name: "DeleteRoutine",
      description:
        "Deletes a routine with its runs and their chats, apart from those that the user went on in or has open.",
      parameters: BY_ID,
      prepare: ({ id }) => {
        // Read before the deletion, because the message afterwards still needs the name.
        const { routine, triggers } = routines.get(id);
        const remove = () => routines.remove(id).then(() => `The routine "${routine.name}" is deleted.`);
        return asking(
          routine.name,
          describeForConsent("deleteRoutine", { fields: routine, triggers }),
          remove,
          true,
        );
      },
    },
    {
      name: "RunRoutine",
      description: "Starts a routine now, in a chat of its own. It doesn't wait for the result.",
      parameters: BY_ID,
      prepare: ({ id }, { project }) => {
        const { stored, checkUnchanged } = pin(id);
        return asking(
          stored.routine.name,
          describeForConsent("runRoutine", { fields: stored.routine, triggers: stored.triggers }),
          async () => {
            // Runs after the user's answer, so a prompt that was changed while the question was
            // open isn't started.
            checkUnchanged();
            const result = await routines.runNow(id, project.folder);
            // `runNow` reports a refused start as a value. Without this throw, the model would be
            // told that the run has started.
            if (!result.started) throw new Error(`The run didn't start: ${result.reason}.`);
            return "The run has started.";
          },
        );
      },
    },
  ];
}

export function routineToolSource(routines: Routines): ToolSource {
  const tools = routineTools(routines);
  for (const tool of tools) {
    // Taken out before the replacement below. If the wrapper called `tool.prepare` instead, it
    // would call itself without end.
    const { prepare } = tool;
    tool.prepare = (input, context) => refusing(() => prepare(input, context));
  }
  return () => tools;
}
