/*
 * Decides which hooks answer an event, carries them out and stores the lists of the projects. A
 * run merges global and project hooks, checks the conditions of each, then fills in its text or
 * starts its command, and wraps what comes out as a reminder for the model. A test sends a made-up
 * event through the same matching and acting, but takes the hook as given, even if it is disabled.
 * All calls share the record of project hooks, the shells and the set of faults already reported.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import {
  HOOKS_CONFIG,
  type Hook,
  type HookPayload,
  type HookTestReport,
  hooksIn,
  hooksToStore,
  hostText,
  isHook,
  isRecord,
  LogCategory,
  quoteReminderTags,
} from "../../contract";
import type { AgentHooks } from "../agent/agentHooks";
import { createShells } from "../agent/commands/shells";
import { filesNamedIn } from "../agent/paths/filesNamedIn";
import type { Tool } from "../agent/tools/tool";
import type { Settings } from "../settings/openSettings";
import { createSaver } from "../storage/createSaver";
import type { Project } from "../storage/knownProjects";
import type { Log } from "../storage/log";
import { readRecordFile } from "../storage/readRecordFile";
import { fillPlaceholders } from "./hookValues";
import { matchesHook } from "./matchHook";
import { LONGEST_HOOK_OUTPUT, runHookCommand } from "./runHookCommand";
import { samplePayload } from "./samplePayload";

/**
 * The user's hooks. A hook adds a text for the model when the user sends a message or a tool has run.
 *
 * A project's hooks are stored in the data folder. If they lay in the project's folder, a cloned repository could bring
 * its own hooks.
 */
export interface Hooks extends AgentHooks {
  /** tries a hook on a sample call of one of these tools, or on a sample prompt */
  test(
    hook: Hook,
    project: Project | undefined,
    tools: Pick<Tool, "name" | "parameters">[],
  ): Promise<HookTestReport>;
  /**
   * null means that no list is stored for this project
   */
  ofProject(project: Project): Hook[] | null;
  /**
   * replaces the project's whole list, and rejects if an entry is no hook or the saving fails
   */
  setOfProject(project: Project, hooks: Hook[]): Promise<void>;
  close(): Promise<void>;
}

/** The exit codes of a shell for a command that doesn't exist or is no program. */
const CANT_RUN = [126, 127];

/**
 * The empty array for a text hook disappears in `flatMap`, so only commands remain.
 */
const commandOf = ({ action }: Hook) => (action.type === "command" ? action.command : []);

interface HookNeeds {
  dataDir: string;
  settings: Pick<Settings, "get">;
  log: Pick<Log, "warn">;
  reportDamage(what: string): void;
}

export async function openHooks({ dataDir, settings, log, reportDamage }: HookNeeds): Promise<Hooks> {
  const path = join(dataDir, "project-hooks.json");
  const projects = await readRecordFile(path, reportDamage);
  // The callback reads `projects` when it is called, so the record must be changed before `save`.
  const save = createSaver(path, () => JSON.stringify(projects, null, 2));
  const shells = createShells();

  // Returns the enabled hooks for a project, the global ones first. Settings are read at each
  // call, so changes apply to the next event.
  function inForce(project: Project | undefined): Hook[] {
    const config = settings.get(HOOKS_CONFIG);
    const own = hooksIn(project && projects[project.id]);
    // Unnamed hooks are compared by id only. Otherwise one unnamed project hook would replace all
    // unnamed global ones.
    const isReplaced = (hook: Hook) =>
      own.some(({ id, name }) => id === hook.id || (name && name === hook.name));
    const global = hooksIn(isRecord(config) && config.globalHooks).filter((hook) => !isReplaced(hook));
    // Disabled hooks are dropped only after the replacing, so a disabled project hook can switch
    // off a global one for this project.
    return [...global, ...own].filter(({ enabled }) => enabled);
  }

  async function act({ name, action }: Hook, payload: HookPayload, project?: Project, signal?: AbortSignal) {
    if (action.type === "inject") return { output: fillPlaceholders(action.context, payload) };
    const place = { shells, cwd: project?.folder ?? homedir(), privateDir: dataDir, signal };
    const { stdout, stderr, exitCode, timedOut } = await runHookCommand(action, payload, place);
    if (stderr.trim()) log.warn(LogCategory.HOOKS, 'The hook "{}" reports: {}', name, stderr);
    // `runHookCommand` keeps one character beyond the limit, so a length of 10,001 shows that text
    // is missing.
    const truncated = stdout.length > LONGEST_HOOK_OUTPUT;
    // An empty complaint becomes undefined, so that `run` can fall back to the exit code.
    const complaint = stderr.trim().slice(0, LONGEST_HOOK_OUTPUT) || undefined;
    return { output: stdout.slice(0, LONGEST_HOOK_OUTPUT), truncated, exitCode, timedOut, complaint };
  }

  /** The broken hooks that the user was told of, so that each is reported only once. */
  const toldOf = new Set<string>();
  // Logs the fault each time, but reports it to the user only once per hook.
  function tellOf(hook: Hook, fault: "hookTookTooLong" | "hookDidntRun" | "hookFailed", reason = ""): void {
    // The action is part of the key, so a hook is reported again after its command or text has
    // changed. The fault isn't: a hook reported for its time limit stays quiet if it later fails
    // otherwise.
    const key = JSON.stringify([hook.id, hook.action]);
    const work = hook.action.type === "command" ? hook.action.command : hook.action.context;
    const told = hostText(fault, { name: hook.name || work.slice(0, 60), reason });
    log.warn(LogCategory.HOOKS, "{}", told);
    if (!toldOf.has(key)) reportDamage(told);
    toldOf.add(key);
  }

  return {
    async run(payload, project, signal) {
      const added: string[] = [];
      // The hooks run one after another, which keeps their texts in order. A slow hook delays
      // those after it.
      for (const hook of inForce(project)) {
        if (signal?.aborted) break;
        try {
          if (!matchesHook(hook, payload)) continue;
          const { output, timedOut, exitCode = 0, complaint } = await act(hook, payload, project, signal);
          // These faults don't discard the output: what the command printed before is still added
          // below. Other exit codes aren't reported.
          if (timedOut) tellOf(hook, "hookTookTooLong");
          else if (CANT_RUN.includes(exitCode))
            tellOf(hook, "hookDidntRun", complaint ?? `exit code ${exitCode}`);
          // Tags are quoted before the wrapping, so that a hook's text can't end its own reminder.
          const text = quoteReminderTags(output.trim());
          if (text) added.push(`<system-reminder>\n${text}\n</system-reminder>`);
        } catch (error) {
          // An invalid or too slow pattern ends up here as well, and the loop goes on with the
          // next hook.
          tellOf(hook, "hookFailed", (error as Error).message);
        }
      }
      return added.join("\n");
    },
    async test(hook, project, tools) {
      const { action } = hook;
      const report: HookTestReport = {
        matched: false,
        timedOut: false,
        truncated: false,
        output: "",
        actionType: action.type,
      };
      try {
        const payload = samplePayload(hook, tools);
        // Set before the matching, so that the report still shows the sample if a pattern throws.
        report.payload = payload;
        // This text is only for display. The command that runs gets the values through environment
        // variables.
        if (action.type === "command") report.resolvedCommand = fillPlaceholders(action.command, payload);
        report.matched = matchesHook(hook, payload);
        // A text hook is shown even if the sample doesn't match, since filling in a text changes
        // nothing. A command runs only on a match.
        const acts = report.matched || action.type === "inject";
        return { ...report, ...(acts && (await act(hook, payload, project))) };
      } catch (error) {
        return { ...report, error: (error as Error).message };
      }
    },
    filesThatRun: (project) => filesNamedIn(inForce(project).flatMap(commandOf), project.folder),
    ofProject: (project) => {
      const own = projects[project.id];
      return own ? hooksIn(own) : null;
    },
    async setOfProject(project, hooks) {
      if (!Array.isArray(hooks) || !hooks.every(isHook)) throw new Error("This is no list of hooks.");
      const key = project.id;
      const before = projects[key];
      const stored = hooksToStore(hooks, before);
      projects[key] = stored;
      await save().catch((error) => {
        // The old list returns only if this call's list is still in place. A newer list, set while
        // this one was being saved, stays.
        if (projects[key] === stored) projects[key] = before;
        throw error;
      });
    },
    close: shells.stopAll,
  };
}
