// @vitest-environment happy-dom
import { beforeEach, describe, expect, it } from "vitest";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { promptInputStore } from "../../chat";
import { useGlobalStore } from "../../core";
import { buildAgenticSystemPrompt } from "./buildAgenticSystemPrompt";
import { buildProjectInstructionsSection } from "./projectInstructions";
import { buildProjectShelf } from "./projectShelf";

const host = createFakeTransport({
  "docs:get-index-sync": {
    dirPath: "/docs",
    content: "| Page |\n| Graphs <!-- requires:enableDAGOrchestration --> |",
  },
  "commands:get-dir-sync": "/commands",
  "skill:get-user-dir-sync": "/skills",
});
beforeEach(() => {
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  host.answer("studio:list-context", () => ({ documents: [], fromChats: [], madeHere: [] }));
  host.answer("studio:read-instructions", () => "Be brief.");
  host.answer("skill:get-all", () => []);
  host.answer("profile:getFactsByKey", () => [{ value: "a\tb" }, { value: "  Ada   L " }]);
});

const projectPath = "/work/app";
const SWITCHED = {
  github: "GitHub issue gate",
  workflow: "/issue_plan` on the new issue",
  commit: "Commit as you go",
};

describe("the system prompt", () => {
  it.each([
    [{ autoCommitEnabled: true }, ["github", "workflow", "commit"]],
    [{}, ["github", "workflow"]],
    [{ enableGitHubIssueCreation: false }, []],
  ])("holds what the settings %j switch on, and no gap", async (settings, sections) => {
    const prompt = await buildAgenticSystemPrompt({ projectPath, settings });
    const present = Object.entries(SWITCHED).flatMap(([name, text]) => (prompt.includes(text) ? name : []));
    expect(present).toEqual(sections);
    expect(prompt).not.toMatch(/\{\{|undefined/);
    expect(prompt.includes("Planning without GitHub issues")).toBe(sections.length === 0);
    expect(prompt).toContain('"/commands"');
  });

  it("lists the skills of the chat's own project, whichever the window shows", async () => {
    const skill = { name: "own", description: "Own", filePath: "/work/app/SKILL.md", enabled: true };
    host.answer("skill:get-all", (project: string) => (project === projectPath ? [skill] : []));
    expect(await buildAgenticSystemPrompt({ projectPath })).toContain("<name>own</name>");
  });

  it("takes the project's words as they are, and ends with the turn's own", async () => {
    const additionalContext = {
      agentRole: "discovery",
      projectDescription: "Costs $& and $1",
      systemPreamble: " Only today. {{OS}} ",
    };
    const prompt = await buildAgenticSystemPrompt({ additionalContext });
    expect(prompt).toContain("Costs $& and $1");
    expect(prompt).toContain("<WORKING_DIRECTORY>Unknown<");
    expect(prompt.endsWith("\n\nOnly today. {{OS}}")).toBe(true);
  });

  it("is the studio's where the chat is in the studio", async () => {
    useGlobalStore.setState({ workspaceMode: "studio" });
    promptInputStore.getState().setInput("chat", { studioMode: "coworker" });
    const prompt = await buildAgenticSystemPrompt({ sessionId: "chat", projectPath });
    expect(prompt).toMatch(/^You are Ada L, the user's coworker/);
    expect(prompt).toContain("Be brief.");
    expect(await buildAgenticSystemPrompt({ sessionId: "other", projectPath })).toContain(
      "expert coding agent",
    );
    useGlobalStore.setState({ workspaceMode: "code" });
  });
});

it("cuts long instructions and leaves blank ones out", async () => {
  host.answer("studio:read-instructions", () => `${"x".repeat(8001)}`);
  expect(await buildProjectInstructionsSection(projectPath)).toMatch(/x{8000}\n\n\[truncated/);
  host.answer("studio:read-instructions", () => " \n");
  expect(await buildProjectInstructionsSection(projectPath)).toBe("");
});

it("lists the project's shelf, or says how to look", async () => {
  const updatedAt = "2026-03-04T23:59:00Z";
  host.answer("studio:list-context", () => ({
    documents: [{ name: "a.md", path: "/work/app/a.md", updatedAt }],
    fromChats: [{ name: "b.pdf", path: "/work/app/.vantre/b.pdf", updatedAt: "never" }],
    madeHere: [],
    totals: { documents: 31, fromChats: 1, madeHere: 0 },
  }));
  const shelf = await buildProjectShelf(`${projectPath}/`);
  expect(shelf).toContain("Documents in the workspace folder (1 of 31, newest first):\n- a.md, 2026-03-04\n");
  expect(shelf).toContain("(1):\n- b.pdf (.vantre/b.pdf)\n");
  expect(shelf).toContain("(0):\n- (none)");
  host.answer("studio:list-context", () => Promise.reject(new Error("gone")));
  expect(await buildProjectShelf(projectPath)).toContain("could not be listed");
});
