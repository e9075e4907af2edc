/*
 * Plays one long day in the program against a scripted provider, a source of skills and a real git
 * repository, then quits, starts again on the same data and checks that tabs, routine and chat are
 * back. The steps share the variables below and build on each other: the agent calls the skill and
 * the server that were added in the settings, its edit is what gets committed, and its web server
 * has to be running when the program ends. start replaces vantre and page, and the helpers read
 * both at the time of the call, so they work after the second start too.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { REFERENCE_SERVER } from "./support/mcp/referenceServer";
import { processes } from "./support/processes";
import { needsProgram } from "./support/programs";
import { type ScriptedProvider, startProvider } from "./support/provider";
import { GIT_ENV, shellIn } from "./support/repository";
import { skillText, startSkillSources, writeFiles } from "./support/skillSources";
import { scriptSteps } from "./support/toolSteps";
import {
  launchBrowser,
  makeFolder,
  type RunningVantre,
  startVantre,
  typeIntoNewField,
} from "./support/vantre";

/**
 * Port 0 lets the system choose a free port, which goes into .port only once the server listens.
 * index.html is read anew for each request, so the agent's edit shows without a restart of the
 * server.
 */
const SERVER = `const server = require("http").createServer((request, response) =>
  response.end(require("fs").readFileSync("index.html")));
server.listen(0, "127.0.0.1", () => require("fs").writeFileSync(".port", String(server.address().port)));
`;

const hasGit = needsProgram("git");
let browser: Browser;
/** keeps what pages store, as the program's own browser does */
let context: BrowserContext;
let folder: Awaited<ReturnType<typeof makeFolder>>;
let sources: Awaited<ReturnType<typeof startSkillSources>>;
let provider: ScriptedProvider;
let vantre: RunningVantre;
let page: Page;
/**
 * folder is read at the call, so this can stand here before beforeAll has made the folder.
 */
const at = (...names: string[]) => join(folder.path, ...names);
const sh = (script: string) => shellIn(at("shop"))(script);

beforeAll(async () => {
  if (!hasGit) return;
  [browser, folder, provider, sources] = await Promise.all([
    launchBrowser(),
    makeFolder(),
    startProvider(),
    startSkillSources(["signs"]),
  ]);
  context = await browser.newContext({ reducedMotion: "reduce", viewport: { width: 1440, height: 900 } });
  await sources.commit({ "skills/signs/SKILL.md": skillText("signs", "Keep signs short.") });
  // The ignored names keep the server's port file and .vantre out of git, so the later diff can
  // count index.html as the one changed file.
  await writeFiles(at("shop"), {
    "index.html": "<!doctype html><title>Shop</title>\n<h1>Closed</h1>\n",
    "serve.cjs": SERVER,
    ".gitignore": ".port\n.vantre\n",
  });
  sh("git init -qb main; save Begin");
  await mkdir(at("data"));
  await writeFile(at("data", "settings.json"), JSON.stringify({ onboardingDone: false }));
});
// The optional calls cover a beforeAll that stopped early. The four values of its Promise.all are
// assigned together, so if one fails, none is set. The folder goes after the host has ended,
// because the host's data lies in it.
afterAll(async () => {
  await browser?.close();
  await vantre?.stop("SIGKILL");
  await Promise.all([provider?.stop(), sources?.stop(), folder?.remove()]);
});

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const rail = (id: string) => page.getByTestId(`side-panel-button-${id}`);
/**
 * Hidden elements can hold the same text, so they are filtered out, and first() spares a failure
 * when several visible ones match.
 */
const shown = (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor();
const tab = (name: string | RegExp) => page.locator(".chat-header-tab", { hasText: name });
/**
 * The value has to come from a function, since expect.poll calls it again until the assertion
 * holds or 30 seconds have passed.
 */
const soon = <Value>(read: () => Value) => expect.poll(read, { timeout: 30_000 });

async function start(): Promise<void> {
  vantre = await startVantre(at("data"), [], { ...GIT_ENV, ...sources.env, SHELL: "/bin/bash" });
  page = await context.newPage();
  await page.goto(vantre.address);
}

async function openSettings(name: string): Promise<void> {
  await rail("settings").click();
  await page.getByTestId(`settings-tab-${name}`).click();
}

/**
 * The wait keeps the next click from meeting settings that are still closing.
 */
async function closeSettings(): Promise<void> {
  await page.keyboard.press("Escape");
  await page.getByTestId("settings-tab-general").waitFor({ state: "hidden" });
}

/**
 * insertText puts the whole text in without key presses, so the Enter after it is the one key that
 * can send it.
 */
async function send(text: string): Promise<void> {
  await page.getByTestId("chat-input").filter({ visible: true }).click();
  await page.keyboard.insertText(text);
  await page.keyboard.press("Enter");
}

/**
 * The terminal's rows also show the typed line, so printed should be something that the line
 * itself doesn't contain. With echo behind-$((1+1)), only the shell's answer reads behind-2.
 */
async function runInTerminal(line: string, printed: string): Promise<void> {
  await page.locator(".xterm").click();
  await page.keyboard.type(`${line}\n`);
  await soon(() => page.locator("[data-active] .xterm-rows").innerText()).toContain(printed);
}

/** Ends the host while all kinds of its processes run: none of them may outlive it. */
async function expectNothingLeft(end: () => Promise<unknown>): Promise<void> {
  // The list is taken before the end, since the link from a child to its parent is lost once the
  // parent is gone.
  const all = processes();
  const ours = all.filter(({ pid }) => pid === vantre.process.pid);
  // ours grows while the loop walks it, and for...of also reaches what is pushed meanwhile. So the
  // walk goes from the host to its children and on to theirs, such as a shell and then the sleep
  // that it runs.
  for (const { pid } of ours) ours.push(...all.filter(({ parent }) => parent === pid));
  for (const part of ["serve.cjs", REFERENCE_SERVER, "sleep 4242", "--headless"])
    expect(ours.map(({ command }) => command).join("\n")).toContain(part);
  await end();
  // A process from the earlier list counts by its pid, and one that was started later counts if
  // its command names the test's folder.
  await soon(() =>
    processes()
      .filter(({ pid, command }) => ours.some((own) => own.pid === pid) || command.includes(folder.path))
      .map(({ command }) => command),
  ).toEqual([]);
}

async function arriveWithoutAnything(): Promise<void> {
  await start();
  await button("Set up a model").click();
  await button("Add Provider").click();
  await typeIntoNewField(page, `${provider.address}/v1`);
  await button("Show 2 Available Models").waitFor();
  await closeSettings();
  await button("Skip — open a project").click();
  // The field gets a path of its own first. Filling it before that could let this path replace the
  // shop's.
  await page.locator('input[value^="/"]').waitFor();
  await page.getByLabel("Folder", { exact: true }).fill(at("shop"));
  await button("Open this folder").click();
}

async function addSkillAndServer(): Promise<void> {
  await openSettings("skills");
  await button("Browse Marketplace").first().click();
  await shown("Keep signs short.");
  await page.keyboard.press("Control+Enter");
  await shown("Available in user scope.");
  await page.keyboard.press("Escape");

  await page.getByTestId("settings-tab-mcp_servers").click();
  await button("Add Server").click();
  const dialog = page.getByRole("dialog", { name: "Add MCP Server" });
  await dialog.getByLabel("Server Name").fill("ref");
  // This is the Node that runs the test, so the server needs no other program to be installed.
  await dialog.getByLabel("Command").fill(process.execPath);
  await dialog.getByLabel("Arguments").fill(`${REFERENCE_SERVER} stdio`);
  await page.keyboard.press("Enter");
  // The agent calls this server's echo tool next, so the connection has to stand before the
  // settings close.
  await page.getByRole("group", { name: "ref" }).getByText("ready").waitFor();
  await closeSettings();
}

/** The agent starts the project's server and reads the page. */
const serveAndLook = (): Parameters<typeof scriptSteps>[1] => [
  // An earlier server's port must be gone before the third step looks for one.
  ["Bash", { command: "rm -f .port", description: "Forget the last port" }],
  ["Bash", { command: "node serve.cjs", description: "Serve the shop", background: true }],
  ["Bash", { command: "until [ -s .port ]; do sleep 0.1; done; cat .port", description: "Await its port" }],
  ["OpenBrowserTab", (results) => ({ url: `http://127.0.0.1:${results.at(-1)?.match(/\d{4,5}/)}/` })],
  ["BrowserSnapshot"],
];

async function haveTheAgentWork(): Promise<void> {
  const change = { old_string: "Closed", new_string: "Open today", what: "Open the shop", why: "It's day" };
  const { prompt, end } = scriptSteps(provider, [
    ["invoke_skill", { name: "signs" }],
    ["mcp__ref__echo", { message: "morning" }],
    ["Read", { file_path: "index.html" }],
    ["Edit", { file_path: "index.html", ...change }],
    ...serveAndLook(),
  ]);
  await send(prompt);
  await shown(`Finished ${prompt}`);
  const { results } = await end;
  expect(results[0]).toContain("Keep signs short.");
  expect(results[1]).toContain("Echo: morning");
  expect(results.at(-1)).toContain("Open today");
  // The page came beside the chat, and the user can still type on.
  await page.locator("[data-testid=chat-input]:focus").waitFor();
  await shown("Shop");
}

async function reviewAndCommit(): Promise<void> {
  await button(/^Review/).click();
  await button(/^Accept all/i)
    .first()
    .click();
  await rail("terminal").click();
  await runInTerminal("git diff --shortstat", "1 file changed");
  // The sleep stays behind in the terminal on purpose: expectNothingLeft looks for it before the
  // program ends.
  await runInTerminal("sleep 4242 & echo behind-$((1+1))", "behind-2");

  await rail("sourceControl").click();
  await page.getByRole("region", { name: "Source Control" }).getByRole("textbox").fill("Open the shop");
  await page.getByTestId("scm-primary-action").click();
  await shown(/^Committed \w+: Open the shop/);
  // git show reads the file from the commit and not from the folder. The s flag lets .* run over
  // the line breaks between the subject and the changed heading.
  expect(sh("git log -1 --format=%s; git show HEAD:index.html")).toMatch(/^Open the shop\n.*Open today/s);
}

async function runARoutine(): Promise<void> {
  await rail("routines").click();
  await button(/^Morning brief/).click();
  await page.getByRole("radio", { name: "Custom" }).click();
  // This is due at midnight on 29 February, so the run seen below is the one that the button
  // starts.
  await page.getByPlaceholder("Cron expression").fill("0 0 29 2 *");
  await button("Create routine").click();
  provider.nextRound("All is calm.");
  await button("Run now").click();
  await page.getByRole("region", { name: "Final output" }).getByText("All is calm.").waitFor();
}

async function visitTheStudio(): Promise<void> {
  await rail("vantre").click();
  await page.getByRole("menuitemradio", { name: "Vantre Studio" }).click();
  await button("New project").first().click();
  await page.getByPlaceholder("Name your project").fill("Opening party");
  await button("Create project").click();
  provider.nextRound("Invite the street.");
  await page.getByRole("textbox", { name: "Start something in Opening party" }).fill("Whom do I invite?");
  await page.keyboard.press("Enter");
  await shown("Invite the street.");
  // The rest of the day needs the code workspace back, and the tab of the agent's task shows that
  // it is there.
  await page.getByTestId("studio-mode-switch").click();
  await page.getByTestId("studio-menu-item-workspace-mode-code").click();
  await tab(/^Task/).waitFor();
}

it("carries a whole day's work, finds it again, and leaves no process behind", {
  timeout: 400_000,
}, async () => {
  await arriveWithoutAnything();
  await addSkillAndServer();
  await haveTheAgentWork();
  await reviewAndCommit();
  await runARoutine();
  await visitTheStudio();

  // Labels are German from here on, also after the second start, where "Ausdocken" is found only
  // if the choice was kept. The helpers go by test ids where they can, so they still work.
  await openSettings("general");
  await page.getByRole("combobox", { name: "Language" }).selectOption("de");
  await shown("Allgemein");
  await closeSettings();
  const tabs = () => page.locator(".chat-header-tab").allInnerTexts();
  const tabsAtQuit = await tabs();

  await expectNothingLeft(async () => {
    await rail("vantre").click();
    await page.getByRole("menuitem", { name: "Vantre beenden" }).click();
    // The server that the agent has started still runs.
    await button("Trotzdem beenden").click();
    expect(await vantre.ended).toBe(0);
  });
  await page.close();

  await start();
  await soon(tabs).toEqual(tabsAtQuit);
  await rail("routines").click();
  await shown("Morning brief");
  await tab(/^Task/).click();
  await shown(/^Finished Task/);
  await button("Ausdocken").waitFor();

  // expectNothingLeft demands all four kinds of processes again, so this round calls the reference
  // server, serves the shop and opens the page once more, and the terminal gets a new sleep.
  const { prompt, end } = scriptSteps(provider, [
    ["mcp__ref__echo", { message: "again" }],
    ...serveAndLook(),
  ]);
  await send(prompt);
  expect((await end).results.at(-1)).toContain("Open today");
  await shown(`Finished ${prompt}`);
  await runInTerminal("sleep 4242 & echo behind-$((1+1))", "behind-2");
  // A program can't handle SIGKILL, so the host has no chance to end its processes itself, unlike
  // in the orderly end above.
  await expectNothingLeft(() => vantre.stop("SIGKILL"));
});
