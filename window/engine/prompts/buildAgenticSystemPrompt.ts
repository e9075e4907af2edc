/*
 * Assembles the system prompt in three steps: it cuts the template's sections to fit the settings
 * and the agent's role, fills the placeholders, and appends the turn's own preamble. The git
 * status serves two of these steps, deciding on the GitHub sections and describing the repository.
 * It comes from the window's project store, which may show another project than the chat's, so a
 * missing status is an ordinary case.
 */
import type { ProjectGitStatus } from "../../../contract";
import { isSameProjectPath } from "../../chat";
import {
  buildDocsIndexSection,
  buildGitStatusSection,
  projectFolderName,
  projectSkillsDir,
} from "../../context";
import { getProjectStoreState, LogCategory, logger } from "../../core";
import { buildAvailableSkillsSection, skillsOf } from "../../extensions";
import { loadCompanionName } from "./companionName";
import { buildProjectInstructionsSection } from "./projectInstructions";
import { buildProjectShelf } from "./projectShelf";
import type { PromptContext } from "./promptContext";
import { isStudioPromptKey, systemPromptKeyFor } from "./systemPromptKeyFor";
import { loadSystemPromptTemplate, type PromptKey } from "./systemPromptTable";

const REMINDERS_NOTE =
  "Messages wrapped in \"<system-reminder>\" tags carry system-generated notices: about finished background tasks, the project's memory, the chat's permission mode, and changes that the user took back. Take them in as context before you answer the user's message.";

/**
 * A longer prompt is only logged; it is neither cut nor refused.
 */
const LONGEST_USUAL_PROMPT = 50_000;

/** Builds a turn's system prompt from the agent's template, the settings and the project. */
export async function buildAgenticSystemPrompt(context: PromptContext): Promise<string> {
  const key = systemPromptKeyFor(context);
  const template = `${await cutToSettings(key, context)}\n\n${REMINDERS_NOTE}`;
  const preamble = context.additionalContext?.systemPreamble?.trim();
  const prompt = await fill(template, key, context);
  // The preamble is added after the filling, so a "{{OS}}" in it stays as it was written.
  const whole = preamble ? `${prompt}\n\n${preamble}` : prompt;
  if (whole.length > LONGEST_USUAL_PROMPT)
    logger.warn(LogCategory.CHAT, "[CodingAgent] The system prompt has {} characters.", whole.length);
  return whole;
}

/** The agents of a task graph don't commit: their work is committed for them when the task's tests pass. */
const commitsItsWork = ({ settings, additionalContext }: PromptContext): boolean =>
  settings?.autoCommitEnabled === true && additionalContext?.agentRole === undefined;

async function cutToSettings(key: PromptKey, context: PromptContext): Promise<string> {
  const { settings = {}, additionalContext } = context;
  const { enableGitHubIssueCreation = true } = settings;
  let template = await loadSystemPromptTemplate(key);
  if (!commitsItsWork(context)) template = withoutSection(template, "COMMIT_DISCIPLINE");
  // Agents of a task graph already have a plan, so they get no instructions for making one.
  const plans = additionalContext?.agentRole === undefined;
  // The cheap conditions come first, so the git status isn't read for agents with a role or when
  // issue creation is off.
  if (plans && enableGitHubIssueCreation && (await isOnGitHub(context))) return template;
  // Reached when any of the three conditions fails. The instructions for local plans are added
  // only if the setting is off: with the setting on and no GitHub remote, the prompt gets neither
  // kind.
  template = withoutSection(withoutSection(template, "GITHUB_WORKFLOW"), "GITHUB_ISSUE_GATE");
  return key === "coding_agent" && plans && !enableGitHubIssueCreation
    ? `${template}\n\n${await loadSystemPromptTemplate("local_plan_instructions")}`
    : template;
}

/** Whether the project's remote is on GitHub, including a company's own server such as github.example.com. */
const isOnGitHub = async (context: PromptContext): Promise<boolean> =>
  /^(\w+:\/\/)?([^@/]*@)?[\w.-]*\bgithub\b/i.test((await gitStatusOf(context))?.remoteOrigin ?? "");

/**
 * The match is lazy, so it ends at the nearest end marker and keeps the text between two sections
 * of the same name. The markers go with the section.
 */
const withoutSection = (template: string, name: string): string =>
  template.replace(new RegExp(`<!-- ${name}_START -->[\\s\\S]*?<!-- ${name}_END -->`, "g"), "");

/** Replaces the placeholders in this order, since a value may contain later placeholders. */
async function fill(template: string, key: PromptKey, context: PromptContext): Promise<string> {
  const { projectPath, settings = {}, additionalContext = {} } = context;
  const { platform, pathSep, userSkillsDir, commandsDir, vantreDocsDir, vantreDocsIndexContent } =
    window.hostAPI;
  // The values are functions, so that files, skills and git are read only for placeholders that
  // occur in the prompt.
  const values: [placeholder: string, value: () => string | Promise<string>][] = [
    ["COMPANION_NAME", loadCompanionName],
    ["PROJECT_SHELF", () => buildProjectShelf(projectPath, context.sessionId)],
    ["PROJECT_INSTRUCTIONS", () => buildProjectInstructionsSection(projectPath)],
    ["OS", () => platform],
    ["terminal_type", () => (platform === "win32" ? "windows" : "unix")],
    ["WORKING_DIRECTORY", () => projectPath || "Unknown"],
    ["PROJECT_DESCRIPTION", () => additionalContext.projectDescription || "User project"],
    ["PROJECT_GIT_STATUS", () => describeGit(context)],
    ["AVAILABLE_SKILLS", async () => buildAvailableSkillsSection(await skillsOf(projectPath))],
    ["USER_SKILLS_DIR", () => userSkillsDir || "(unavailable)"],
    ["PROJECT_SKILLS_DIR", () => projectSkillsDir(projectPath, pathSep)],
    ["COMMANDS_DIR", () => commandsDir || "(unavailable)"],
    [
      "VANTRE_SELF_KNOWLEDGE",
      () =>
        buildDocsIndexSection({
          docsDirPath: vantreDocsDir,
          docsIndexContent: vantreDocsIndexContent,
          featureFlags: isStudioPromptKey(key) ? { ...settings, enableDAGOrchestration: false } : settings,
        }),
    ],
  ];
  let prompt = template;
  for (const [placeholder, read] of values) {
    const marker = `{{${placeholder}}}`;
    // Checked against the prompt filled so far, so a placeholder that came in with an earlier
    // value is found as well.
    if (!prompt.includes(marker)) continue;
    const value = await read();
    // A function as the replacement keeps the value literal. As a plain string, a "$&" in a
    // project's description would be replaced by the marker.
    prompt = prompt.replaceAll(marker, () => value);
  }
  return prompt;
}

/**
 * Passes on the same answer about committing that keeps or removes the template's section on
 * commits, so the two agree.
 */
const describeGit = async (context: PromptContext): Promise<string> =>
  buildGitStatusSection(
    await gitStatusOf(context),
    projectFolderName(context.projectPath),
    commitsItsWork(context),
  );

/** The project's git status. The window stores it only for the project that it shows. */
async function gitStatusOf({ projectPath }: PromptContext): Promise<ProjectGitStatus | null | undefined> {
  // Reads the store again at each call, since the user may switch projects during a wait. The
  // status of another project must not get into this prompt.
  const shown = () => {
    const project = getProjectStoreState();
    return isSameProjectPath(project?.currentProjectPath, projectPath) ? project : null;
  };
  const known = shown()?.gitStatus;
  // The repository may have been created after the stored status was read.
  if (!known || (!known.hasGitFolder && (await hasRepository(projectPath)))) await shown()?.fetchGitStatus();
  // Gives undefined if the window shows another project, which then counts as not being on GitHub.
  return shown()?.gitStatus;
}

/**
 * A failed check counts as no repository, so the stored status is used.
 */
const hasRepository = (projectPath: string | undefined): Promise<boolean> =>
  window.hostAPI.directoryExists(`${projectPath}/.git`).catch(() => false);
