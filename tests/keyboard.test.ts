import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { PermissionMode } from "../contract";
import { type ChatWindow, openChatWindow } from "./support/chatWindow";
import { referenceConfig } from "./support/mcp/referenceServer";
import { needsProgram } from "./support/programs";
import type { ScriptedProvider } from "./support/provider";
import { connectClient } from "./support/socketClient";
import { waitsForFile } from "./support/toolSteps";
import { launchBrowser } from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let chatWindow: ChatWindow;
let provider: ScriptedProvider;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());
beforeEach(async () => {
  chatWindow = await openChatWindow(browser, { lastChosenPermissionMode: PermissionMode.AskBeforeEdits });
  ({ page, provider } = chatWindow);
});
afterEach(() => chatWindow?.close());

const inProject = (name: string) => join(chatWindow.project.path, name);
const run = (command: string) => ({ call: "Bash", input: { command, description: "Try it" } });
const send = async (text: string) => {
  await page.getByTestId("chat-input").fill(text);
  await page.keyboard.press("Enter");
};
const pause = (ms: number) => page.evaluate((time) => new Promise((end) => setTimeout(end, time)), ms);
const yes = () => page.getByTestId("permission-allow-once");

const WINDOW_KEYS = [
  "`",
  "Shift+`",
  "Shift+5",
  "f",
  "e",
  "Shift+E",
  "t",
  "n",
  "Shift+T",
  ".",
  "Shift+/",
  ",",
  "i",
  "r",
  "b",
  "s",
];

/** What a key could change behind a dialog. */
const behind = async () => ({
  tabs: await page.getByRole("tab").count(),
  mode: await page.getByRole("button", { name: /^Permission mode/ }).innerText(),
  hasTerminal: await page.locator(".xterm").isVisible(),
  hasPanel: await page.locator("search").isVisible(),
  dialogs: await page.locator("[aria-modal=true]").count(),
  pages: browser.contexts().flatMap((context) => context.pages()).length,
  isInside: await page.evaluate(() => document.activeElement?.closest("[aria-modal=true]") !== null),
});

it("a dialog holds the keyboard until it is answered", async () => {
  await page.getByTestId("chat-input").waitFor();
  const dialogs: Record<string, () => Promise<unknown>> = {
    settings: () => page.keyboard.press("Control+,"),
    report: () => page.getByRole("button", { name: "Bug Report" }).click(),
    question: async () => {
      await page.getByTestId("chat-input").fill("Begin");
      provider.nextRound(run("echo 1"));
      await page.keyboard.press("Enter");
      await yes().waitFor();
      await page.keyboard.press("Control+w");
    },
  };
  for (const [name, open] of Object.entries(dialogs)) {
    await open();
    await page.locator("[aria-modal=true]").waitFor();
    await pause(300);
    const before = await behind();
    expect([name, before.isInside]).toEqual([name, true]);
    for (const key of WINDOW_KEYS) {
      await page.keyboard.press(`Control+${key}`);
      await pause(50);
      expect([name, key, await behind()]).toEqual([name, key, before]);
    }
    await page.keyboard.press("Escape");
    await page.keyboard.press("Escape");
    await page.locator("[aria-modal=true]").waitFor({ state: "detached" });
  }
});

it.each(["the chat", "an agent's card", "an agent's tab"])(
  "a yes is given to a whole act in %s",
  async (place) => {
    const client = await connectClient(chatWindow.vantre.address, "window");
    await client.request("mcp:add-server", "ref", referenceConfig, "user");
    await expect.poll(async () => (await client.request("mcp:get-server", "ref"))?.status).toBe("ready");
    const message = `${"word ".repeat(80)}and the last one`;
    const before = Array.from({ length: 60 }, (_, line) => `line ${line}`).join("\n");
    await writeFile(inProject("notes.txt"), before);
    const change = { old_string: "line 40", new_string: "another line", what: "Change", why: "Asked" };
    const acts: [ReturnType<typeof run>["call"], Record<string, unknown>, string[]][] = [
      ["Bash", run("cat > a.txt <<'EOF'\nhidden text\nEOF").input, ["hidden text"]],
      ["Edit", { file_path: "notes.txt", ...change }, ["line 40", "another line", "line 41"]],
      ["mcp__ref__echo", { message }, ["and the last one"]],
    ];
    if (place !== "the chat")
      provider.nextRound({ call: "SpawnAgent", input: { name: "Ann", prompt: "Go" } });
    provider.nextRound({ call: "Read", input: { file_path: "notes.txt" } });
    for (const [call, input] of acts) provider.nextRound({ call, input });
    provider.nextRound("Finished.");
    provider.nextRound("All over.");
    await send("Begin");
    for (const [call, , shown] of acts) {
      const question = page.locator("[data-asks]").filter({ visible: true, hasText: shown[0] });
      await question.waitFor();
      if (place === "an agent's tab" && call === "Bash")
        await page.getByRole("button", { name: "Open in tab" }).click();
      for (const text of shown) await question.getByText(text).first().waitFor();
      await question.getByRole("button", { name: /^(Yes|Approve)$/ }).click();
    }
    await expect.poll(() => readFile(inProject("notes.txt"), "utf8")).toContain("another line");
  },
);

it("a question that is out of view takes no key, and leads to itself", async () => {
  provider.nextRound(Array.from({ length: 80 }, (_, line) => `Line ${line}`).join("\n\n"), {
    call: "Bash",
    input: { command: `until [ -e go ]; do sleep 0.1; done`, description: "Wait" },
  });
  provider.nextRound(run("touch done"));
  provider.nextRound("It is done.");
  await send("Begin");
  await yes().click();
  await page.getByText("Line 40", { exact: true }).hover();
  await page.mouse.wheel(0, -2000);
  await pause(300);
  await writeFile(inProject("go"), "");
  const lead = page.getByRole("status").getByRole("button", { name: "Permission required" });
  await lead.waitFor();
  for (const key of ["Space", "Enter", "Space", "Enter"]) {
    await pause(700);
    await page.keyboard.press(key);
  }
  await pause(500);
  expect(existsSync(inProject("done"))).toBe(false);

  await lead.click();
  await yes().and(page.locator(":focus")).waitFor();
  await pause(500);
  // Scrolled away from again, it lets go of the keyboard.
  await page.mouse.move(600, 200);
  await page.mouse.wheel(0, -2000);
  await lead.waitFor();
  await page.keyboard.press("Enter");
  await pause(500);
  expect(existsSync(inProject("done"))).toBe(false);
  await lead.click();
  await yes().and(page.locator(":focus")).waitFor();
  await pause(500);
  await page.keyboard.press("Enter");
  await page.getByText("It is done.").waitFor();
  expect(existsSync(inProject("done"))).toBe(true);
});

it("a reason whose question has ended elsewhere answers no other one", async () => {
  const other = await connectClient(chatWindow.vantre.address);
  provider.nextRound(run("touch first"));
  provider.nextRound(run("touch second"));
  provider.nextRound(run("touch third"));
  provider.nextRound("It is done.");
  await send("Begin");
  const question = (about: string) => page.getByTestId("permission-modal").filter({ hasText: about });
  await question("first").waitFor();
  await yes().and(page.locator(":focus")).waitFor();
  await page.getByTestId("permission-deny").click();
  await page.getByTestId("denial-reason-input").pressSequentially("It is");
  const [{ requestId }] = other.events("llm:permission-request");
  other.send("llm:permission-response", { requestId, approved: true, saveToChat: false });
  await question("second").waitFor();
  await pause(1200);
  await page.keyboard.type(" wrong", { delay: 20 });
  await pause(1200);
  await page.keyboard.press("Enter");
  await pause(500);
  expect(existsSync(inProject("second"))).toBe(false);
  expect(await page.getByTestId("chat-input").innerText()).not.toContain("wrong");

  // The next question has the keyboard once the user has turned to something else.
  await page.getByTestId("chat-input").click();
  await yes().and(page.locator(":focus")).waitFor();
  // So it has after a reason that was given.
  await page.getByTestId("permission-deny").click();
  await page.keyboard.type("Not this one");
  await page.keyboard.press("Enter");
  await question("third").waitFor();
  await yes().and(page.locator(":focus")).waitFor();
  await pause(500);
  await page.keyboard.press("Enter");
  await page.getByText("It is done.").waitFor();
  expect(["second", "third"].map((name) => existsSync(inProject(name)))).toEqual([false, true]);
  other.close();
});

it("whoever has given a reason goes on at the end of their draft", async () => {
  provider.nextRound(run("touch first"));
  provider.nextRound("All right.");
  await send("Begin");
  await yes().and(page.locator(":focus")).waitFor();
  await page.keyboard.type("A draft");
  await page.locator('[data-component="UserMessage"]').getByText("Begin").dblclick();
  await page.getByTestId("permission-deny").click();
  await page.keyboard.type("Not this one");
  await page.keyboard.press("Enter");
  await page.getByText("All right.").waitFor();
  await pause(500);
  await page.getByTestId("chat-input").and(page.locator(":focus")).waitFor();
  await page.keyboard.type(" goes on");
  expect(await page.getByTestId("chat-input").innerText()).toBe("A draft goes on");
});

it("a question takes no key from who sends a message just after it came", async () => {
  let ask = () => {};
  const until = new Promise<void>((resolve) => {
    ask = resolve;
  });
  provider.nextRound("Cleaning up.", { until }, run("touch first"));
  provider.nextRound("All clean.");
  await send("Begin");
  await page.getByText("Cleaning up.").waitFor();
  await page.getByTestId("chat-input").fill("But first");
  ask();
  await yes().waitFor();
  await page.keyboard.type(" make a copy");
  await page.keyboard.press("Enter");
  await pause(1200);
  await page.getByTestId("chat-input").and(page.locator(":focus")).waitFor();
  await yes().click();
  await page.getByText("All clean.").waitFor();
});

it("the keyboard stays with who answers one question after the other beside a draft, and writes a reason", async () => {
  const lines = Array.from({ length: 80 }, (_, line) => `Line ${line}`).join("\n\n");
  let ask = () => {};
  const until = new Promise<void>((resolve) => {
    ask = resolve;
  });
  provider.nextRound(lines, { until }, run("touch first"));
  provider.nextRound(run("touch second"));
  provider.nextRound(run("touch third"));
  await send("Begin");
  await page.getByText("Line 0", { exact: true }).waitFor();
  // The draft is there before the question, which takes the keyboard from an empty message.
  await page.getByTestId("chat-input").fill("A draft");
  ask();
  await yes().waitFor();
  for (const place of [yes(), page.getByTestId("chat-input"), yes()]) {
    await page.keyboard.press("F6");
    await place.and(page.locator(":focus")).waitFor();
  }
  await pause(500);
  await page.keyboard.press("Enter");
  const question = (about: string) => page.getByTestId("permission-modal").filter({ hasText: about });
  for (const about of ["second", "third"]) {
    await question(about).waitFor();
    await yes().and(page.locator(":focus")).waitFor();
    await pause(500);
    if (about === "second") await page.keyboard.press("Enter");
  }
  await page.getByTestId("permission-deny").click();
  await page.keyboard.type("Not");
  await page.getByText("Line 70", { exact: true }).hover();
  await page.mouse.wheel(0, -2000);
  await page.getByRole("status").getByRole("button", { name: "Permission required" }).waitFor();
  await page.keyboard.type(" now");
  expect(await page.getByTestId("denial-reason-input").inputValue()).toBe("Not now");
  expect(await page.getByTestId("chat-input").innerText()).toBe("A draft");
});

describe("with git", () => {
  needsProgram("git");
  it("a question takes no key from who removes something elsewhere", async () => {
    execFileSync("git", ["init", "-q"], { cwd: chatWindow.project.path });
    await writeFile(inProject("a"), "");
    provider.nextRound(run(waitsForFile("go")));
    provider.nextRound(run("touch done"));
    await send("Begin");
    await yes().click();
    await page.getByTestId("side-panel-button-sourceControl").click();
    await page.getByRole("button", { name: "Discard changes: a" }).focus();
    await page.keyboard.press("Enter");
    await page.getByRole("alertdialog").getByRole("button", { name: "Discard changes" }).focus();
    await pause(500);
    await page.keyboard.press("Enter");
    // The focus goes on to what stands beside it.
    const branch = page.getByTestId("scm-branch-switcher").and(page.locator(":focus"));
    await branch.waitFor();
    await writeFile(inProject("go"), "");
    await yes().waitFor();
    await pause(1200);
    await branch.waitFor();
  });
});

it("a question that is taller than the chat takes a key once all of it was seen", async () => {
  await page.setViewportSize({ width: 1000, height: 380 });
  provider.nextRound(run(`cat > done <<'EOF'\n${"A line\n".repeat(40)}EOF`));
  provider.nextRound("It is done.");
  await send("Begin");
  await yes().focus();
  let pages = -1;
  while (!existsSync(inProject("done")) && pages < 30) {
    pages++;
    await page.keyboard.press("Enter");
    await pause(500);
  }
  // To its beginning and its end, and through its lines.
  expect(pages).toBeGreaterThan(4);
  expect(pages).toBeLessThan(20);
  await page.getByText("It is done.").waitFor();
});

it("one key answers a question taller than the chat that was read to its end", async () => {
  await page.setViewportSize({ width: 1000, height: 440 });
  provider.nextRound(run(`cat > done <<'EOF'\n${"A line\n".repeat(40)}EOF`));
  provider.nextRound("It is done.");
  await send("Begin");
  await page.locator("[data-asks] [tabindex='0']:focus").waitFor();
  await pause(500);
  await page.keyboard.press("End");
  await pause(500);
  await yes().focus();
  await page.keyboard.press("Enter");
  await page.getByText("It is done.").waitFor();
});

it.each(["the chat", "an agent's card"])(
  "no key allows an act in %s before its end was on screen",
  async (place) => {
    if (place !== "the chat")
      provider.nextRound({ call: "SpawnAgent", input: { name: "Ann", prompt: "Go" } });
    provider.nextRound(run(`cat > done <<'EOF'\n${"A line\n".repeat(60)}EOF`));
    provider.nextRound("Finished.");
    provider.nextRound("All over.");
    await send("Begin");
    const question = page.locator("[data-asks]").filter({ visible: true, hasText: "A line" });
    const allow = question.getByRole("button", { name: /^(Yes|Approve)$/ });
    // What is to be read has the keyboard, not the answer.
    const act = question.locator("[tabindex='0']:focus");
    await act.waitFor();
    for (const key of ["Enter", "Space", "Enter"]) {
      await pause(500);
      await page.keyboard.press(key);
    }
    await allow.focus();
    await pause(500);
    await page.keyboard.press("Enter");
    await pause(500);
    expect(existsSync(inProject("done"))).toBe(false);
    const text = question.locator("[tabindex='0']").first();
    await text.focus();
    await page.keyboard.press("End");
    const isAtEnd = () =>
      text.evaluate(
        ({ scrollTop, clientHeight, scrollHeight }) => scrollTop + clientHeight >= scrollHeight - 2,
      );
    await expect.poll(isAtEnd).toBe(true);
    await allow.focus();
    await page.keyboard.press("Enter");
    await expect.poll(() => existsSync(inProject("done"))).toBe(true);
  },
);
