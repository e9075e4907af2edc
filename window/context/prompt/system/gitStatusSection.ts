/*
 * Writes the part of a prompt that tells the agent whether the project is under git. A project
 * with a .git folder gets a short list of tools and its remote, plus a request to commit along the
 * way if auto-commit is on. Without one, the agent gets a warning and numbered setup steps that
 * depend on which tools are installed. Both branches return lines, which are joined only at the
 * end.
 */
import type { ProjectGitStatus } from "../../../../contract";

/** Describes the project's git status for the agent. Returns "" without a project. */
export function buildGitStatusSection(
  status: ProjectGitStatus | null | undefined,
  projectName: string,
  autoCommitEnabled: boolean,
): string {
  if (!status) return "";
  const lines = status.hasGitFolder
    ? describeRepository(status, autoCommitEnabled)
    : describeSetUp(status, projectName);
  return lines.join("\n");
}

/**
 * The default covers a flag that is undefined; null isn't replaced by it but still reads as "NOT
 * installed".
 */
const installed = (tool: string, isInstalled = false, version?: string | null): string =>
  `${tool}: ${isInstalled ? `installed (v${version})` : "NOT installed"}`;

/**
 * The GitHub and GitLab tools are named only when they are installed, while git itself is listed
 * either way.
 */
function describeRepository(status: ProjectGitStatus, autoCommitEnabled: boolean): string[] {
  const { remoteOrigin } = status;
  return [
    "✓ Project is under version control",
    installed("Git CLI", status.gitCliInstalled, status.gitCliVersion),
    ...(status.ghCliInstalled ? [installed("GitHub CLI", true, status.ghCliVersion)] : []),
    ...(status.glabCliInstalled ? [installed("GitLab CLI", true, status.glabCliVersion)] : []),
    remoteOrigin ? `Remote: origin → ${remoteOrigin}` : "Remote: not configured",
    ...(autoCommitEnabled
      ? [
          "Commit your work as you go: one commit per logical unit of work with a descriptive message, not a single commit at the end. Committing your own work needs no permission.",
        ]
      : []),
  ];
}

/**
 * Makes a name that can stand unquoted in a shell command. Each character other than an ASCII
 * letter, digit, underscore or hyphen becomes a hyphen, without merging neighbours: "a (b)" gives
 * "a--b". A name with no usable characters would end up empty, so "my-project" takes its place.
 */
const repositorySlug = (projectName: string): string =>
  projectName.replace(/[^\w-]/g, "-").replace(/^-+|-+$/g, "") || "my-project";

function describeSetUp(status: ProjectGitStatus, projectName: string): string[] {
  const { gitCliInstalled, ghCliInstalled, glabCliInstalled } = status;
  const slug = repositorySlug(projectName);
  // GitHub wins when both tools are installed.
  const remote = ghCliInstalled
    ? `Create GitHub repo: \`gh repo create ${slug} --private --source=. --push\``
    : glabCliInstalled
      ? `Create GitLab repo: \`glab repo create ${slug} --private\``
      : "Create remote repo using GitHub/GitLab CLI after installing";
  // Install steps appear only for what is missing, and either hosting tool is enough. The numbers
  // are added later from the final positions, so they stay consecutive: three steps with git and
  // one hosting tool present, five with nothing installed.
  const steps = [
    ...(gitCliInstalled
      ? []
      : [
          "Install git: `brew install git` (macOS), `apt install git` (Linux), or `winget install Git.Git` (Windows)",
        ]),
    ...(ghCliInstalled || glabCliInstalled
      ? []
      : [
          "Install GitHub CLI: `brew install gh` (macOS), `apt install gh` (Linux), or `winget install GitHub.cli` (Windows)",
        ]),
    "Initialize git: `git init`",
    'Create initial commit: `git add . && git commit -m "Initial commit"`',
    remote,
  ];
  return [
    "⚠\uFE0F PROJECT NOT UNDER VERSION CONTROL",
    "",
    "This project does NOT have git initialized (.git folder missing).",
    installed("Git CLI", gitCliInstalled, status.gitCliVersion),
    installed("GitHub CLI", ghCliInstalled, status.ghCliVersion),
    ...(glabCliInstalled ? [installed("GitLab CLI", true, status.glabCliVersion)] : []),
    "",
    "RECOMMENDATION: Set up version control before starting work on this project.",
    "This is best practice - code should be tracked and backed up to a remote.",
    "",
    "Suggested steps (explain to the user what you're doing and why):",
    ...steps.map((step, index) => `${index + 1}. ${step}`),
    "",
    "The user will see Bash permission prompts and can deny if they don't want this.",
    "Explain that version control protects against data loss from laptop theft, crashes, etc.",
    "",
    "After git is set up (or if the user declines), proceed with whatever task the user requested.",
  ];
}
