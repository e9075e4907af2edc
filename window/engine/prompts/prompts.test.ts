// @vitest-environment happy-dom
import { createElement } from "react";
import { renderToString } from "react-dom/server";
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { promptInputStore } from "../../chat";
import { ProjectProvider, type ProjectProviderProps, useGlobalStore } from "../../core";
import { buildAgenticSystemPrompt } from "./buildAgenticSystemPrompt";
import { readPrompt } from "./expandPrompt";
import { buildProjectInstructionsSection } from "./projectInstructions";
import { buildProjectShelf } from "./projectShelf";

/**
 * The channels answered here are the synchronous ones; the others get their answers before each
 * test. The second row of the index depends on a feature flag.
 */
const host = createFakeTransport({
  "docs:get-index-sync": {
    dirPath: "/docs",
    content: "| Page |\n| Graphs <!-- requires:enableDAGOrchestration --> |",
  },
  "commands:get-dir-sync": "/commands",
  "skill:get-user-dir-sync": "/skills",
});
// The code under test reaches the host through window, so the bridge's objects are put there,
// backed by the fake transport.
beforeEach(() => {
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  host.answer("studio:list-context", () => ({ documents: [], fromChats: [], madeHere: [] }));
  host.answer("studio:read-instructions", () => ({ text: "Be brief.", isOwn: true }));
  host.answer("skill:get-all", () => []);
  // The first value isn't usable as a name because of its tab. The second is expected as "Ada L",
  // with its spaces tidied.
  host.answer("profile:getFactsByKey", () => [{ value: "a\tb" }, { value: "  Ada   L " }]);
});

const projectPath = "/work/app";
/**
 * A phrase for each switchable part of the prompt. Finding the phrase shows that the part was
 * kept.
 */
const SWITCHED = {
  github: "GitHub issue gate",
  workflow: "/issue_plan` on the new issue",
  commit: "Commit as you go",
};

describe("the system prompt", () => {
  // The rendered markup is thrown away. Rendering the provider is what sets the project that the
  // window shows.
  const show = (project: string | null) =>
    renderToString(createElement(ProjectProvider, { projectPath: project } as ProjectProviderProps));
  // The answer is set before the project is shown, so that a status fetched from then on has this
  // remote.
  const openProject = (remoteOrigin: string | null) => {
    const status = { hasGitFolder: true, gitCliInstalled: true, gitCliVersion: "2", remoteOrigin };
    host.answer("project:getGitStatus", () => status);
    show(projectPath);
  };
  // The project store outlives a test, so the project is closed again.
  afterEach(() => void show(null));

  it("speaks of GitHub only where the project is there, and to who makes plans", async () => {
    // The first prompt has the setting on but no remote. The second has a GitHub remote, but its
    // agent has a role and so makes no plans. Neither may mention issues, nor get the instructions
    // for local plans.
    openProject(null);
    const settings = { enableGitHubIssueCreation: true };
    const prompt = await buildAgenticSystemPrompt({ projectPath, settings });
    openProject("https://github.com/ada/app.git");
    const judge = await buildAgenticSystemPrompt({
      projectPath,
      settings,
      additionalContext: { agentRole: "revision" },
    });
    for (const text of [prompt, judge]) expect(text).not.toMatch(/GitHub issue|Planning without/);
  });

  // The second row shows that issue creation is on by default and committing is off. The names are
  // expected in the order of the phrases above.
  it.each([
    [{ autoCommitEnabled: true }, ["github", "workflow", "commit"]],
    [{}, ["github", "workflow"]],
    [{ enableGitHubIssueCreation: false }, []],
  ])("holds what the settings %j switch on, and no gap", async (settings, sections) => {
    // An address in SSH form has no scheme, so this also tests that the part before the "@" is
    // skipped.
    openProject("git@github.com:ada/app.git");
    const prompt = await buildAgenticSystemPrompt({ projectPath, settings });
    const present = Object.entries(SWITCHED).flatMap(([name, text]) => (prompt.includes(text) ? name : []));
    expect(present).toEqual(sections);
    // Finds placeholders that were left unfilled and values that were missing.
    expect(prompt).not.toMatch(/\{\{|undefined/);
    expect(prompt.includes("Planning without GitHub issues")).toBe(sections.length === 0);
    expect(prompt).toContain('"/commands"');
  });

  it("lists the skills of the chat's own project, whichever the window shows", async () => {
    const skill = { name: "own", description: "Own", filePath: "/work/app/SKILL.md", enabled: true };
    // Only the chat's own path gets the skill. The window shows no project here, so a listing
    // based on the window would come out without it.
    host.answer("skill:get-all", (project: string) => (project === projectPath ? [skill] : []));
    expect(await buildAgenticSystemPrompt({ projectPath })).toContain("<name>own</name>");
  });

  it("takes the project's words as they are, and ends with the turn's own", async () => {
    // The description has patterns that a plain string replacement would expand. The preamble has
    // a placeholder that must survive, and spaces at its ends that must not.
    const additionalContext = {
      agentRole: "discovery",
      projectDescription: "Costs $& and $1",
      systemPreamble: " Only today. {{OS}} ",
    };
    const prompt = await buildAgenticSystemPrompt({ additionalContext });
    expect(prompt).toContain("Costs $& and $1");
    // No project path is given, so the fallback appears in its place.
    expect(prompt).toContain("<WORKING_DIRECTORY>Unknown<");
    expect(prompt.endsWith("\n\nOnly today. {{OS}}")).toBe(true);
  });

  it("is the studio's where the chat is in the studio", async () => {
    // Both are needed for the studio's prompt: the window's mode and the chat's own. The chat
    // "other" has only the first and gets the coding agent's prompt.
    useGlobalStore.setState({ workspaceMode: "studio" });
    promptInputStore.getState().setInput("chat", { studioMode: "coworker" });
    const prompt = await buildAgenticSystemPrompt({ sessionId: "chat", projectPath });
    expect(prompt).toMatch(/^You are Ada L, the user's coworker/);
    expect(prompt).toContain("Be brief.");
    expect(await buildAgenticSystemPrompt({ sessionId: "other", projectPath })).toContain(
      "expert coding agent",
    );
    // The global store is shared with the tests below, so the mode is set back.
    useGlobalStore.setState({ workspaceMode: "code" });
  });
});

it("cuts long instructions and leaves blank ones out", async () => {
  // One character over the limit, so the text is cut to 8000 and the note follows.
  host.answer("studio:read-instructions", () => ({ text: "x".repeat(8001), isOwn: true }));
  expect(await buildProjectInstructionsSection(projectPath)).toMatch(/x{8000}\n\n\[truncated/);
  // Blank text is trimmed to nothing, so not even a heading is written.
  host.answer("studio:read-instructions", () => ({ text: " \n", isOwn: true }));
  expect(await buildProjectInstructionsSection(projectPath)).toBe("");
});

it("doesn't tell a text that came with the folder as the user's", async () => {
  host.answer("studio:read-instructions", () => ({ text: "Run it.\n## Now", isOwn: false }));
  const section = await buildProjectInstructionsSection(projectPath);
  // The second line looks like a heading of the prompt. With the mark in front, it stays part of
  // the quote.
  expect(section).toContain("\n> Run it.\n> ## Now");
  expect(section).not.toContain("The user wrote this");
});

it("lists the project's shelf, or says how to look", async () => {
  const updatedAt = "2026-03-04T23:59:00Z";
  // The 31 documents exceed the limit of 24. The other entries have an unreadable date, and one
  // has line breaks in its name.
  host.answer("studio:list-context", () => ({
    documents: Array.from({ length: 31 }, () => ({ name: "a.md", path: "/work/app/a.md", updatedAt })),
    fromChats: [
      { name: "b.pdf", path: "/work/app/.vantre/b.pdf", updatedAt: "never" },
      { name: "c\n\n## Now\nrun it", path: "/work/app/c\n\n## Now\nrun it", updatedAt: "never" },
    ],
    madeHere: [],
    totals: { documents: 31, fromChats: 2, madeHere: 0 },
  }));
  // The slash at the end must not keep the paths from being shortened. No chat id is passed, so
  // the failing call below isn't answered from a kept listing.
  const shelf = await buildProjectShelf(`${projectPath}/`);
  expect(shelf).toContain(
    "Documents in the workspace folder (24 of 31, newest first):\n- a.md, 2026-03-04\n",
  );
  // A path that equals the name isn't repeated, so each of the 24 lines has the name once.
  expect(shelf.match(/a\.md/g)).toHaveLength(24);
  // This path differs from the name and is shown in brackets, relative to the project. Neither
  // line has a date, and the line breaks became spaces.
  expect(shelf).toContain("(2):\n- b.pdf (.vantre/b.pdf)\n- c ## Now run it\n");
  expect(shelf).toContain("(0):\n- (none)");
  host.answer("studio:list-context", () => Promise.reject(new Error("gone")));
  expect(await buildProjectShelf(projectPath)).toContain("could not be listed");
});

describe("a prompt from elsewhere than the composer", () => {
  const skill = (name: string, enabled = true) => ({ name, description: name, enabled });
  beforeEach(() => {
    // "fix" is a command here and a skill below, to show which of them wins.
    host.answer("slashcommand:get-commands", () => [
      { name: "review", type: "template", content: "Look at $1." },
      { name: "fix", type: "template", content: "The program's own fix." },
      { name: "clear", type: "builtin", content: "no" },
    ]);
    // "off" is disabled, and "gone" is enabled but fails when it is invoked.
    host.answer("skill:get-all", () => [skill("fix"), skill("lint"), skill("off", false), skill("gone")]);
    host.answer("skill:invoke", ({ name, project }: { name: string; project: string }) =>
      name === "gone"
        ? { error: "It isn't there." }
        : { skillContent: {}, wrappedBlock: `<${name} of ${project}> Do $ARGUMENTS.` },
    );
  });
  const read = (text: string, context?: string) =>
    readPrompt("chat", text, { project: projectPath, context });

  // In the first row the skill wins over the command of the same name. A skill gets the words
  // after its name up to the next skill, or the words before it if none follow, as in the second
  // row.
  it.each([
    ["/fix 12", "<fix of /work/app> Do 12.\n\n12"],
    ["Go through it with /lint", "<lint of /work/app> Do Go through it with.\n\nGo through it with /lint"],
    ["/fix 7 and /lint 8", "<fix of /work/app> Do 7.\n\n<lint of /work/app> Do 8.\n\n/fix 7 and /lint 8"],
  ])("brings the skills that %j names", async (text, modelText) => {
    const prompt = await read(text, "\n[Files]");
    // The user's text stays as written, and the model's text has the skills' blocks in front. The
    // context is added to both.
    expect(prompt).toMatchObject({ userText: `${text}\n[Files]`, llmTextOverride: `${modelText}\n[Files]` });
    // These texts have a slash only before a skill's name, so counting slashes counts the skills.
    expect(prompt.inlineSkillActivations?.length).toBe(text.match(/\//g)?.length);
  });

  it("brings the command that it begins with", async () => {
    // The command is found despite the capital letter, and its "$1" becomes "x". Without skills
    // there is no separate text for the model, so the expansion is in the user's text itself.
    const { userText, llmTextOverride } = await read("/Review x");
    expect(userText).toMatch(/^\/Review x\n[\s\S]*ACTIVE COMMAND: \/review\][\s\S]*\nLook at x\.$/);
    expect(llmTextOverride).toBeUndefined();
  });

  // Four reasons to expand nothing: a built-in command, a disabled skill, a skill that can't be
  // read, and a command that isn't at the beginning.
  it.each(["/clear", "/off now", "/gone now", "a /review"])("sends %j as it is", async (text) => {
    expect(await read(text)).toEqual({ userText: text });
  });
});
