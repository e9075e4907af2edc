/*
 * Drives MCP servers, skills and hooks through a browser page against a running host, with
 * scripted answers in the model's place. Tests set something up in the settings or on the disk,
 * put a message into the composer with `type` and pass it on with `send`, which returns the user's
 * message as the provider received it. What reached the model and what lies on the disk is then
 * checked. The tests share one page and one testbed and run in order, so what one leaves behind is
 * there for the next.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { PermissionMode } from "../contract";
import { REFERENCE_SERVER } from "./support/mcp/referenceServer";
import { addPracticeModel } from "./support/practiceModel";
import { needsProgram } from "./support/programs";
import { skillText, startSkillSources, writeFiles } from "./support/skillSources";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

const hasGit = needsProgram("git");
let browser: Awaited<ReturnType<typeof launchBrowser>>;
let sources: Awaited<ReturnType<typeof startSkillSources>>;
let testbed: Testbed;
let page: Page;

beforeAll(async () => {
  // Without git nothing is started, which is why afterAll closes each part only if it's there.
  if (!hasGit) return;
  // The sources have to run before the testbed is opened, since the environment passed to it is
  // taken from them.
  [browser, sources] = await Promise.all([launchBrowser(), startSkillSources(["tables", "slides"])]);
  testbed = await openTestbed({ opensProject: true, env: () => sources.env });
  await addPracticeModel(testbed.client);
  await testbed.client.request("store:set", "preferences", {
    lastChosenPermissionMode: PermissionMode.EditFreely,
  });
  testbed.client.close();
  page = await openWindow(browser, testbed.vantre.address);
  await editor().waitFor();
});
afterAll(async () => {
  await browser?.close();
  await Promise.all([testbed?.close(), sources?.stop()]);
});

const editor = () => page.getByTestId("chat-input").filter({ visible: true });
/**
 * Exact, because a name otherwise matches as part of a longer one: `Install` would also find
 * `Install from source`, and `Add` would find `Add Server`.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const shown = (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor();
const inProject = (path: string) => join(testbed.project.path, path);
const openSettings = (tab: string) =>
  page.evaluate((tab) => window.dispatchEvent(new CustomEvent("open-settings", { detail: { tab } })), tab);
const closeSettings = () => page.evaluate(() => window.dispatchEvent(new CustomEvent("close-settings")));
/**
 * Skips requests that offer no tools, so a side request without them can't be taken for the chat's
 * latest round.
 */
const lastRound = () => testbed.provider.requests.findLast(({ tools }) => tools.length > 0);

let replies = 0;
/** Sends what is in the composer, and answers the user's message as the model read it. */
async function send(meanwhile?: () => Promise<unknown>): Promise<string | undefined> {
  // The number makes each reply's text new, so `shown` can't be satisfied by an earlier answer on
  // the page. The full stop counts too: `Reply number 1.` isn't part of `Reply number 10.`
  const reply = `Reply number ${++replies}.`;
  testbed.provider.nextRound(reply);
  await page.keyboard.press("Enter");
  // Runs while the answer is under way, for a click without which the reply wouldn't come, such as
  // allowing a tool.
  await meanwhile?.();
  await shown(reply);
  // The reply can be on the page before the round has ended, so the next message has to wait until
  // the stop button is gone.
  await page.getByTestId("stop-button").waitFor({ state: "detached" });
  return lastRound()?.messages.findLast(({ role, text }) => role === "user" && text)?.text;
}

async function type(text: string) {
  await editor().click();
  await page.keyboard.type(text);
}

it("adds a server in the dialog, whose tool, resource and prompt then serve in a chat", async () => {
  await openSettings("mcp_servers");
  await button("Add Server").click();
  const dialog = page.getByRole("dialog", { name: "Add MCP Server" });
  await dialog.getByLabel("Server Name").fill("ref");
  await dialog.getByLabel("Command").fill(process.execPath);
  await dialog.getByLabel("Arguments").fill(`${REFERENCE_SERVER} stdio`);
  await button("+ Add Variable").click();
  await dialog.getByLabel("Environment variable key 1").fill("API_KEY");
  await dialog.getByLabel("Environment variable value 1").fill("typed-secret");
  await page.keyboard.press("Enter");
  await page.getByRole("group", { name: "ref" }).getByText("ready").waitFor();
  expect(await readFile(inProject(".mcp.json"), "utf8")).not.toContain("typed-secret");
  await page.getByRole("switch", { name: "Resource @ Mentions" }).click();
  await page.getByRole("switch", { name: "Prompts as Slash Commands" }).click();
  await closeSettings();

  // Two answers are queued for one message: this tool call first, then the reply that `send` adds.
  // The call waits for permission, which is given in `meanwhile`, and that lasting permission is
  // what the switch further down revokes.
  testbed.provider.nextRound({ call: "mcp__ref__echo", input: { message: "hi" } });
  await type("Echo it");
  await send(() => page.getByRole("button", { name: /always allow/i }).click());
  expect(lastRound()?.messages.at(-1)?.results).toMatchObject([{ text: "Echo: hi" }]);

  // The server is slower than the user, who sends before the resource has been read.
  await page.evaluate(() => {
    const { mcpAPI } = window as unknown as { mcpAPI: { readResource(...args: string[]): Promise<unknown> } };
    const { readResource } = mcpAPI;
    // Holds each read back until a key is let go. Picking the option with the mouse lets no key
    // go, so the next keyup is that of the Enter in `send`, and the message is sent before the
    // resource is there. The wrapper stays until the page is loaded anew.
    mcpAPI.readResource = async (...args) => {
      await new Promise((resolve) => window.addEventListener("keyup", resolve, { once: true }));
      return readResource(...args);
    };
  });
  await type("@architecture");
  await page.getByRole("option", { name: /architecture\.md/ }).click();
  expect(await send()).toMatch(/\[MCP Resource Context\][\s\S]*Architecture/);
  await type("/ref/args-prompt Oslo");
  expect(await send()).toContain("weather in Oslo");

  await openSettings("mcp_servers");
  await page.getByRole("switch", { name: "Revoke auto-approve for mcp__ref__echo" }).click();
  await shown("All tools enabled");

  const pasted = { one: { url: "http://127.0.0.1:9" }, two: { url: "http://127.0.0.1:9" } };
  await button("Add Server").click();
  // The command field takes a whole JSON configuration as well. Its two servers are gone through
  // one by one, so the first Enter leads to the dialog's second step and the next one finishes.
  await dialog.getByLabel("Command").fill(JSON.stringify({ mcpServers: pasted }));
  await page.keyboard.press("Enter");
  await page.getByRole("dialog", { name: "Add MCP Server (2/2)" }).waitFor();
  await page.keyboard.press("Enter");
  for (const name of Object.keys(pasted)) await page.getByRole("group", { name }).waitFor();
  // After the next start, a notice about them would lie over the settings.
  await page.evaluate(async () => {
    for (const { name, scope } of Object.values(await window.mcpAPI.getServers()))
      if (["one", "two"].includes(name)) await window.mcpAPI.removeServer(name, scope as "local");
  });
  await closeSettings();
});

it("installs a skill from the marketplace, uses, updates, removes and restores it", async () => {
  await sources.commit({ "skills/tables/SKILL.md": skillText("tables", "Count the rows.") });
  await openSettings("skills");
  await button("Browse Marketplace").first().click();
  await shown("Count the rows.");
  await page.keyboard.press("Control+Shift+Enter");
  await shown("Available in project scope.");
  await closeSettings();

  await type("Please /tables now");
  expect(await send()).toContain("Count the rows.");
  expect(lastRound()?.system).toContain("<name>tables</name>");

  // The newest commit is looked up once an hour, and anew after a start.
  await sources.commit({ "skills/tables/SKILL.md": skillText("tables", "Count the columns.") });
  // A killed host loses what it remembered of the earlier lookup, so the second commit can be
  // found without waiting out the hour. The page is then loaded again from the testbed's address,
  // read anew after the restart.
  await testbed.restart("SIGKILL");
  testbed.client.close();
  await page.goto(testbed.vantre.address);
  await editor().waitFor();
  await openSettings("skills");
  await button("Browse Marketplace").first().click();
  await shown("Update → new");
  await page.keyboard.press("Escape");
  await button("Update all (1)").click();
  const row = page.getByRole("button", { name: "Toggle details for tables" });
  await row.click();
  await shown("Count the columns.");

  await button("Uninstall tables").click();
  await shown("Uninstalled tables");
  expect(existsSync(inProject(".vantre/skills/tables"))).toBe(false);
  await button("Undo").click();
  await row.waitFor();
  await closeSettings();
});

it("asks before a folder's skill replaces another, and hands a broken skill to a new chat", async () => {
  // The notes skill is there before another of the same name, with other text, is installed, which
  // brings up the question about replacing it. `odd` has no head and is the one that fails to
  // load.
  await writeFiles(testbed.dataDir, {
    "skills/notes/SKILL.md": skillText("notes"),
    "skills/odd/SKILL.md": "No head",
  });
  await writeFiles(sources.home, {
    "download/SKILL.md": skillText("notes", "Downloaded."),
    "typed/SKILL.md": skillText("typed"),
  });
  await openSettings("skills");
  await button("Install from source").click();
  await page.getByRole("tab", { name: "Folder" }).click();
  await button("Choose folder…").click();
  await page.locator('input[value^="/"]').waitFor();
  await page
    .getByRole("textbox", { name: "Folder" })
    .or(page.getByRole("combobox", { name: "Folder" }))
    .fill(join(sources.home, "download"));
  await button("Open this folder").click();
  await button("Install").click();
  await shown(/^A different notes from local folder \(.*notes\) is already installed at user scope/);
  await button("Replace").click();
  await shown(/^Installed to: .*notes$/);
  await page.getByRole("tab", { name: "URL" }).click();
  await page.getByRole("textbox", { name: "Source" }).fill(join(sources.home, "typed"));
  await vi.waitFor(async () => expect(await button("Install").isEnabled()).toBe(true));
  await page.keyboard.press("Enter");
  await shown(/^Installed to: .*typed$/);
  await page
    .getByRole("dialog", { name: "Install from source" })
    .getByRole("button", { name: "Close" })
    .click();

  await button("Fix with AI").click();
  await vi.waitFor(async () => expect(await editor().innerText()).toContain("failed to load"));
});

it("makes and tries a hook, which takes a prompt for nothing but text", async () => {
  await openSettings("hooks");
  await button("+ Add Hook").click();
  await button("Build from scratch →").click();
  await page.getByRole("tab", { name: "Run a command" }).click();
  await page.getByRole("textbox", { name: "Run a command" }).fill("echo Heard");
  await button("{{prompt}}").click();
  await button("Test").click();
  await shown("Heard Please run the tests.");
  await button("Add").click();
  await shown("When you submit a prompt → run a command");
  await closeSettings();

  await editor().click();
  // The test before this one ends with unsent text in the composer, so whatever is there is
  // selected and typed over.
  await page.keyboard.press("ControlOrMeta+a");
  // Put into the shell command as it stands, this prompt would run `touch ran` and leave a file.
  // It has to come out of echo letter for letter.
  await page.keyboard.type("$(touch ran)");
  expect(await send()).toContain("<system-reminder>\nHeard $(touch ran)\n");
  expect(existsSync(inProject("ran"))).toBe(false);
});

it("takes the picked one of a command and a skill with one name, else the skill, and server names with blanks", async () => {
  const desk = { command: process.execPath, args: [REFERENCE_SERVER, "stdio"] };
  await writeFiles(testbed.project.path, {
    ".claude/skills/review/SKILL.md": skillText("review", "Look closely at $ARGUMENTS."),
    ".mcp.json": JSON.stringify({ mcpServers: { "Weather Desk": desk } }),
  });
  // The files are written past the host, straight to the disk, so the test polls until both the
  // skill and the server are known.
  await vi.waitFor(async () => {
    const names = await page.evaluate(async () =>
      [
        ...(await window.hostAPI.skills.getAll()),
        ...Object.values((await window.mcpAPI.getServers()) ?? {}),
      ].map(({ name }) => name),
    );
    expect(names).toEqual(expect.arrayContaining(["review", "Weather Desk"]));
  });
  // Sent as typed with its argument, the name goes to the skill, and `$ARGUMENTS` becomes `issue
  // 12`. Below, the first Enter picks the entry offered for /review and the one in `send` sends
  // it, which gives the command.
  await type("/review issue 12");
  const bySkill = await send();
  expect(bySkill).toContain("Look closely at issue 12.");
  expect(bySkill).not.toContain("ACTIVE COMMAND");

  await type("/review");
  await page.keyboard.press("Enter");
  const byCommand = await send();
  expect(byCommand).toContain("ACTIVE COMMAND: /review");
  expect(byCommand).not.toContain("Look closely");

  await page.evaluate(() => window.mcpAPI.enableServer("Weather Desk"));
  await vi.waitFor(async () =>
    expect(await page.evaluate(() => window.mcpAPI.getAllPrompts())).not.toEqual([]),
  );
  // The server's name has a blank, so it can't be taken to end at the first one. The quotes keep
  // New York together as one argument.
  await type('/Weather Desk/args-prompt "New York"');
  expect(await send()).toContain("weather in New York");
});

it("brings the skill that a new chat's first prompt names, and the one of an edited message", async () => {
  await writeFiles(testbed.project.path, {
    ".claude/skills/fix/SKILL.md": skillText("fix", "Mend $ARGUMENTS."),
  });
  await vi.waitFor(async () =>
    expect(await page.evaluate(() => window.hostAPI.skills.getAll())).toContainEqual(
      expect.objectContaining({ name: "fix" }),
    ),
  );
  // Gives what `send` would return, as these two messages don't go through it.
  const asked = () => lastRound()?.messages.findLast(({ role, text }) => role === "user" && text)?.text;
  // Queued before the event, since autoSend starts the round without a further key.
  testbed.provider.nextRound("Mended the door.");
  await page.evaluate(() =>
    window.dispatchEvent(
      new CustomEvent("chat:start-new", {
        detail: { title: "Mend", prompt: "/fix the door", autoSend: true },
      }),
    ),
  );
  await shown("Mended the door.");
  expect(asked()).toContain("Mend the door.");
  // A message can't be changed while it's being answered.
  await page.getByTestId("stop-button").waitFor({ state: "detached" });

  testbed.provider.nextRound("Mended the roof.");
  await page.getByRole("button", { name: "Edit message" }).click();
  await page.getByRole("textbox", { name: "Edit message text" }).fill("/fix the roof");
  await page.keyboard.press("ControlOrMeta+Enter");
  await shown("Mended the roof.");
  expect(asked()).toContain("Mend the roof.");
  // The edited text has to replace the first prompt, so nothing of the door may be left in the
  // latest user message.
  expect(asked()).not.toContain("door");
});
