/*
 * Works the panels around the chat in one browser page, with real shells and a real git
 * repository, and reads the results from the screen, from git or from the requests that a scripted
 * provider received. The testbed and the page are shared, and state passes from test to test: the
 * Run button of the first reply, open terminals, commits and the chat with automatic commits are
 * used again further on. The tests therefore need their order, and many end by putting the
 * repository or a panel back for the next one.
 */
import { readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { PERMISSION_MODE_LABELS, PermissionMode } from "../contract";
import { addPracticeModel } from "./support/practiceModel";
import { needsProgram } from "./support/programs";
import { GIT_ENV, shellIn } from "./support/repository";
import { connectClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow, typeIntoNewField } from "./support/vantre";

const hasGit = needsProgram("git");

let testbed: Testbed;
let browser: Browser;
let page: Page;
let sh: (script: string) => string;

beforeAll(async () => {
  // The shell is fixed because the tests look for terminal tabs called "bash".
  const env = () => ({ ...GIT_ENV, SHELL: "/bin/bash", LANG: "C.UTF-8" });
  [testbed, browser] = await Promise.all([openTestbed({ opensProject: true, env }), launchBrowser()]);
  sh = shellIn(testbed.project.path);
  if (hasGit) {
    // The remote is a bare repository in the data folder, so pushing and pulling need no network.
    sh(
      `git init -qb main; git init -q --bare -b main ${testbed.dataDir}/remote; git remote add origin ${testbed.dataDir}/remote`,
    );
    // The chats are kept under .vantre, and ignoring it keeps them out of the status and the
    // change counts.
    sh("echo .vantre > .gitignore; echo one > a.txt; save Begin");
  }
  await addPracticeModel(testbed.client);
  page = await openWindow(browser, testbed.vantre.address);
});
afterAll(async () => {
  await browser.close();
  await testbed.close();
});

/**
 * Reads again until the matcher passes or 30 seconds are over, so the read function must bear
 * being called many times.
 */
const soon = <Value>(read: () => Value) => expect.poll(read, { timeout: 30_000 });
const rail = (id: string) => page.getByTestId(`side-panel-button-${id}`);
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * Reads only the active terminal, and only the rows it shows, not what has scrolled away.
 * Non-breaking spaces become plain ones, or expected texts with spaces wouldn't match.
 */
const screen = async () =>
  (await page.locator("[data-active] .xterm-rows").innerText()).replaceAll("\u00a0", " ");
/**
 * Types into whatever has the focus, so a test must first make sure that it is the terminal.
 */
async function enter(line: string): Promise<void> {
  await page.keyboard.type(line);
  await page.keyboard.press("Enter");
}
async function send(text: string): Promise<void> {
  await page.getByRole("textbox", { name: "Message", exact: true }).fill(text);
  await page.keyboard.press("Enter");
}
/**
 * Signal 0 reaches no process and only asks whether it exists; kill throws if it doesn't. NaN
 * throws too and so counts as not running, which is why a caller must first have a real process
 * id.
 */
const isRunning = (pid: number) => {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

describe("the terminal", () => {
  it("opens for a reply's Run button, and hands the output back to the chat", async () => {
    // The sums tell output from input: the typed line shows first-$((1+1)), and only a shell that
    // ran it prints first-2. Later tests rely on the same trick.
    testbed.provider.nextRound("Try:\n\n```bash\necho first-$((1+1))\n\necho second-$((1+2))\n```\n");
    await send("How?");
    await button(">_ Run").click();
    await soon(screen).toMatch(/first-2.*second-3/s);
    await enter("echo third-$((2+2))");
    // Also waits for the prompt after the output, so the command has ended before its output is
    // copied.
    await soon(screen).toMatch(/third-4\s*\n.*[$#]/);
    await button("Copy to Prompt").click();
    await soon(() => page.getByRole("textbox", { name: "Message", exact: true }).innerText()).toContain(
      "echo",
    );
    // Whoever is still writing keeps the keyboard.
    await page.waitForTimeout(700);
    await button(">_ Rerun").click();
    // The pair must stand on the screen twice, once from each run, so the earlier output alone
    // doesn't pass.
    await soon(screen).toMatch(/(first-2.*second-3.*){2}/s);
    // The terminal takes its keys through a textarea that isn't drawn, so this waits for it to be
    // attached, not visible.
    await page.locator("[data-active] textarea:focus").waitFor({ state: "attached" });
  });

  it("runs no pasted line before Enter, and stops a flood", async () => {
    await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
    await page.evaluate(() => navigator.clipboard.writeText("clear; echo p$((1+1))\necho q$((1+1))\n"));
    await page.locator(".xterm").click();
    await page.keyboard.press("Control+v");
    await soon(screen).toContain("echo q$((1+1))");
    // The second pasted line is already on the screen, so a shell that had run the first would
    // have printed p2 by now.
    expect(await screen()).not.toContain("p2");
    await page.keyboard.press("Enter");
    // One Enter runs both lines. The pasted clear wipes the screen first, which is why p2 can be
    // expected at its very start.
    await soon(screen).toMatch(/^p2\s+q2\s+\S+\s*$/);
    await enter("yes flood");
    await soon(screen).toMatch(/^(flood\s+){5}/);
    await page.keyboard.press("Control+c");
    // Appears only if the interrupt got through the flood and the shell takes commands again.
    await enter("echo calm-$((1+1))");
    await soon(screen).toContain("calm-2");
  });

  describe("with a full-screen program", () => {
    needsProgram("vim");
    it("is as it was after a change of tab and a reload, and types nothing by itself", async () => {
      const file = join(testbed.dataDir, "note");
      // The printf asks the terminal to identify itself, and read silently takes the answer up to
      // its closing "c". If a reload replayed the question, a second answer would land in vim as
      // typed text. Vim starts without settings or a swap file.
      await enter(`clear; printf '\\e[c'; read -sdc; vim -u NONE -n ${file}`);
      await soon(screen).toMatch(/~\s+~.*New/s);
      // The first "i" puts vim into insert mode, and only "before" is text. Insert mode must last
      // through the change of tab and the reload, as " after" is typed without another "i".
      await page.keyboard.type("ibefore");
      await page.keyboard.press("Control+Shift+Backquote");
      const tabs = page.getByTestId("terminal-tab-bar").getByRole("button", { name: "bash" });
      await tabs.nth(1).waitFor();
      await tabs.first().click();
      await soon(screen).toMatch(/^before\s+~/);
      await page.reload();
      await soon(screen).toMatch(/^before\s+~/);
      await page.locator(".xterm").click();
      await page.keyboard.type(" after");
      await page.keyboard.press("Escape");
      await enter(":wq");
      // The file doesn't exist until vim has written it, and a failed read counts as empty so that
      // polling goes on. Any stray key sent to vim would show up here.
      await soon(() => readFile(file, "utf8").catch(() => "")).toBe("before after\n");
    });
  });

  it("types no command into a running program, and hands output to a chat behind another tab", async () => {
    await page.locator(".xterm").click();
    // From here cat holds the terminal, and a command typed into it would merely be echoed.
    await enter("clear; echo busy; cat");
    await soon(screen).toMatch(/^busy/);
    await page.getByRole("button", { name: /^>_ Re?run$/i }).click();
    await soon(screen).toMatch(/first-2.*second-3/s);
    await enter("clear && echo fourth-$((1+3))");
    await soon(screen).toMatch(/^fourth-4/);
    // Brings another tab to the front, so the copied text must also make the chat's message field
    // visible again.
    await rail("graph").click();
    await button("Copy to Prompt").click();
    await page.getByRole("textbox", { name: "Message", exact: true }).getByText("fourth-4").waitFor();
    const tabs = page.getByTestId("terminal-tab-bar").getByRole("button", { name: "bash" });
    await tabs.first().click();
    await soon(screen).toMatch(/^busy/);
    // Ends cat, which leaves this shell at a prompt for the tests that follow.
    await page.keyboard.press("Control+c");
    await soon(screen).toMatch(/\^C\s+\S+/);
  });

  // With the open quote, bash waits for the rest of the text. In the second case no shell is left,
  // yet the program switches on bracketed paste as a shell does at its prompt, so that signal
  // alone doesn't prove that a command can be typed.
  it.each([
    ["an open quote", 'echo "open'],
    ["a program that took the shell's place", `exec sh -c 'printf "\\033[?2004h"; echo open; cat'`],
  ])("types no command into %s", async (_what, line) => {
    await page.locator(".xterm").click();
    await enter(`clear; ${line}`);
    await soon(screen).toMatch(/open\s+(> )?\s*$/);
    await page.getByRole("button", { name: /^>_ Re?run$/i }).click();
    await soon(screen).toMatch(/first-2.*second-3/s);
    // The block's output is on a screen without "open", so it ran in another terminal.
    expect(await screen()).not.toContain("open");
  });

  it("brings a shell back to the project's folder, with all that was set in it", async () => {
    await page.locator(".xterm").click();
    // The variable isn't exported, so only this very shell knows it. Seeing it again after the run
    // proves that the shell was moved back and not replaced.
    await enter("clear; kept=yes; cd /");
    await soon(screen).toMatch(/\/[$#]\s*$/);
    await page.getByRole("button", { name: /^>_ Re?run$/i }).click();
    await soon(screen).toMatch(/first-2.*second-3/s);
    await enter("clear; echo $kept in $(basename $PWD)");
    await soon(screen).toContain(`yes in ${basename(testbed.project.path)}`);
  });

  it("leaves no command of a block to the one before it, also in a shell that reads line by line", async () => {
    await button("Shells and splits").click();
    await page.getByRole("menuitem", { name: "sh", exact: true }).click();
    await soon(screen).toMatch(/^[$#]\s*$/);
    // The command is put between double quotes as it stands, so it must not contain any itself.
    const run = (cmd: string) =>
      `dispatchEvent(new CustomEvent("vantre-terminal-execute", { detail: { cmd: "${cmd}" } }));`;
    // Both events are sent without a pause. If the commands simply went in as lines, cat would
    // read the second as its input, and own-2 would never be printed.
    await page.evaluate(run("cat") + run("echo own-$((1+1))"));
    // Where the three prompts stand among the echoed lines depends on how fast the shell reads them.
    await soon(async () => (await screen()).match(/> /g)).toHaveLength(3);
    await page.locator(".xterm").click();
    // Closes the input of cat, after which the shell goes on to the waiting echo.
    await page.keyboard.press("Control+d");
    await soon(screen).toContain("own-2");
  });

  it("splits, stays so over a reload, and gives up on a shell that ends at once", async () => {
    await rail("terminal").click();
    await page.keyboard.press("Control+Shift+Digit5");
    const panes = page.locator("[data-terminal-id]");
    const added = panes.nth(1).and(page.locator("[data-active]"));
    await added.locator("textarea:focus").waitFor({ state: "attached" });
    await page.reload();
    await added.click();
    // The second of two panes is active, so moving right goes round to the first.
    await page.keyboard.press("Alt+ArrowRight");
    await panes.first().locator("textarea:focus").waitFor({ state: "attached" });
    // Each bash started from now on ends at once with code 7, while those already open have read
    // their profile and live on.
    sh(`echo 'echo broken profile; exit 7' > ${testbed.dataDir}/.bashrc`);
    await page.keyboard.press("Control+Shift+Backslash");
    await page.keyboard.press("ArrowDown");
    await panes.nth(1).and(page.locator("[data-active]")).waitFor();
    // The tab bar goes away while one terminal is still left, and the next line clicks into that
    // one.
    while (await page.getByTestId("terminal-tab-bar").count()) await page.keyboard.press("Delete");
    await page.locator(".xterm").click();
    await enter("exit");
    // The exit above ends a healthy shell, so code 7 can only come from the one started in its
    // place.
    await page.getByText("Process exited with code 7").waitFor();
    await page.getByText("broken profile").waitFor();
    // Must go before the next terminal is opened, or that one would end at once as well.
    sh(`rm ${testbed.dataDir}/.bashrc`);
    await button("New Terminal").last().click();
    await soon(screen).toMatch(/[$#]/);
    // This button opens and closes the panel in turn. Here it closes it, so that the same click
    // opens it in the next test.
    await rail("terminal").click();
  });

  it("leaves the keyboard with the chat when it merely appears", async () => {
    const message = page.getByRole("textbox", { name: "Message", exact: true });
    await rail("terminal").click();
    await page.locator(".xterm textarea:focus").waitFor({ state: "attached" });
    // Filling with nothing moves the focus to the message field. After the reload the terminal
    // comes back on its own and must not take it.
    await message.fill("");
    await page.reload();
    await soon(screen).toMatch(/[$#]/);
    await message.and(page.locator(":focus")).waitFor();
    await page.keyboard.type("for the chat");
    expect(await message.innerText()).toBe("for the chat");
    expect(await screen()).not.toContain("for");
    await message.fill("");
    await rail("terminal").click();
  });

  it("belongs to its window alone, and ends with it", async () => {
    // Two connections stand for two windows, and the terminal is created on the first.
    const [owner, other] = [await connectClient(testbed.vantre.address), testbed.client];
    const options = { cwd: testbed.project.path };
    // An unknown shell, a missing folder and an argument that isn't a string are each answered
    // with -1 in place of an id.
    expect(await owner.request("terminal:create", "/no/shell", [], options)).toBe(-1);
    expect(await owner.request("terminal:create", "sh", [], { cwd: "/no/folder" })).toBe(-1);
    expect(await owner.request("terminal:create", "sh", [1] as never, options)).toBe(-1);
    // The shell ignores the hangup signal, so merely closing its terminal wouldn't end it. It
    // prints the first line it reads with its process id, and the second read keeps it alive.
    const id = await owner.request(
      "terminal:create",
      "sh",
      ["-c", "trap '' HUP; read line; echo $line=$$.; read line"],
      options,
    );
    // Had this write got through, the shell would have read "other" first and never printed
    // "owner=".
    other.send("terminal:write", { id, data: "other\r" });
    other.send("terminal:dispose", { id });
    expect(await other.request("terminal:list")).toEqual([]);
    owner.send("terminal:write", { id, data: "owner\r" });
    // Output may come in pieces, so all of them are joined before matching. The full stop after
    // the process id shows that its digits are complete.
    const printed = () =>
      owner
        .events("terminal:data")
        .map(({ data }) => data)
        .join("");
    await soon(printed).toMatch(/owner=\d+\./);
    owner.close();
    await soon(() => isRunning(Number(printed().match(/=(\d+)/)?.[1]))).toBe(false);
  });
});

describe("source control", () => {
  const panel = () => page.getByRole("region", { name: "Source Control" });
  const primary = () => page.getByTestId("scm-primary-action");
  async function rowAction(action: string, path: string): Promise<void> {
    // The row's buttons are reached by pointing at it, and their labels include the path, so a
    // button of another row can't be hit.
    await panel().getByTitle(path, { exact: true }).hover();
    await button(`${action}: ${path}`).click();
  }
  async function choose(action: RegExp): Promise<void> {
    await button("More actions").click();
    await page.getByRole("menuitem", { name: action }).click();
  }

  it("shows a change, discards another, commits with a suggested message and pushes", async () => {
    // To git, the brackets can be a pattern that matches "scratch 1.txt", so discarding has to
    // take the name literally.
    sh("echo two >> a.txt; touch 'scratch [1].txt'");
    await rail("sourceControl").click();
    await panel().getByTitle("a.txt").click();
    await page.getByTestId("source-control-tab").getByText("two").waitFor();
    await soon(() => page.getByTestId("source-control-rail-count").innerText()).toBe("2");
    await rowAction("Discard changes", "scratch [1].txt");
    await page.getByText("1 new file goes to the trash.").waitFor();
    await page.getByRole("alertdialog").getByRole("button", { name: "Discard changes" }).click();
    await page.getByText("Discarded changes in 1 file.").waitFor();
    await soon(() => page.getByTestId("source-control-rail-count").innerText()).toBe("1");
    await rowAction("Stage", "a.txt");
    await page.getByText("Staged changes").waitFor();
    testbed.provider.whenever(
      (request) => JSON.stringify(request).includes("You write git commit"),
      ["Add a line"],
    );
    await button("Write a commit message with AI").click();
    // Sends the page the event for unsaved changes, so the warning can be tested without typing in
    // an editor.
    const setUnsaved = (hasUnsavedChanges: boolean) =>
      page.evaluate((detail) => dispatchEvent(new CustomEvent("monaco-unsaved-changes", { detail })), {
        filePath: join(testbed.project.path, "a.txt"),
        hasUnsavedChanges,
      });
    await setUnsaved(true);
    await page.getByText("Without the unsaved changes in a.txt").waitFor();
    await setUnsaved(false);
    await page.getByText("Without the unsaved changes").waitFor({ state: "detached" });
    await primary().click();
    await page.getByText("No uncommitted changes.").waitFor();
    await choose(/Push/);
    await page.getByText("Pushed main.").waitFor();
    // A clean status prints nothing, so the result is just the subject of the commit that reached
    // the remote.
    expect(sh("git status -s; git log -1 --format=%s origin/main")).toBe("Add a line");
  });

  it("says how many files a commit would leave out, and takes them in", async () => {
    sh("touch new.txt");
    await panel().getByTitle("new.txt").waitFor();
    await panel().getByRole("textbox").fill("Everything");
    await page.getByText("There are only new files, which must be staged first.").waitFor();
    // The message is filled in, so the button is disabled only because nothing but an untracked
    // file has changed.
    expect(await button("Commit all changes").isDisabled()).toBe(true);
    sh("echo three >> a.txt");
    await page.getByText("1 new file will be left out. new.txt").waitFor();
    // With something staged, the commit takes only what is staged, so now a.txt is the file left
    // out instead of new.txt.
    sh("git add new.txt");
    await page.getByText("Unstaged changes in 1 file will be left out. a.txt").waitFor();
    await button("Stage all changes").click();
    await button("Commit").click();
    await page.getByText("No uncommitted changes.").waitFor();
    expect(sh("git show --format= --name-only")).toBe("a.txt\nnew.txt");
    // Drops the local commit, so the next test starts level with the remote.
    sh("git reset -q --hard origin/main");
  });

  it("commits a file that was renamed in the file tree as a whole", async () => {
    const at = (name: string) => join(testbed.project.path, name);
    // The rename goes through the server and stages nothing, so the panel has to join the missing
    // a.txt and the new b.txt into one row.
    await testbed.client.request("renameNode", at("a.txt"), at("b.txt"));
    await panel().getByTitle("a.txt → b.txt").waitFor();
    await panel().getByRole("textbox").fill("Rename");
    await button("Commit all changes").click();
    await page.getByText("No uncommitted changes.").waitFor();
    // R100 is git's mark for a rename with unchanged content: both halves are in the commit.
    expect(sh("git show --format= --name-status")).toBe("R100\ta.txt\tb.txt");
    sh("git reset -q --hard origin/main");
  });

  it("counts the changes after a reload too, without being opened again", async () => {
    sh("echo three >> a.txt");
    await rail("sourceControl").click();
    await page.reload();
    await soon(() => page.getByTestId("source-control-rail-count").innerText()).toBe("1");
    // The panel is closed, so the count came without it.
    expect(await panel().count()).toBe(0);
    await rail("sourceControl").click();
    sh("git reset -q --hard");
  });

  it("notices a commit made elsewhere, and pulls into a conflict", async () => {
    // The clone changes the same line of a.txt and pushes. The project then commits its own
    // version, so the pull must end in a conflict.
    sh(
      `cd ${testbed.dataDir}; git clone -q remote other; cd other; echo theirs > a.txt; save Theirs; git push -q`,
    );
    sh("echo ours > a.txt");
    await panel().getByTitle("a.txt").waitFor();
    sh("save Ours");
    await page.getByText("1 commit to push").waitFor();
    await page.getByText("No uncommitted changes.").waitFor();
    await choose(/Pull/);
    await page.getByText("A merge is in progress.").waitFor();
    await panel().getByTitle("a.txt").click();
    await page.getByTestId("source-control-tab").getByText("=======").waitFor();
    await panel().getByTitle("a.txt").hover();
    await button("Discard changes: a.txt").click();
    // Git can't stash a file with an unresolved conflict, and its own words must reach the panel.
    await button("Stash instead").click();
    await panel().getByText("needs merge").waitFor();
    sh("git merge --abort; git reset -q --hard origin/main");
    await page.getByText("A merge is in progress.").waitFor({ state: "hidden" });
    // The pull had fetched this commit before the merge stopped, so the reset to origin/main
    // leaves it at the top of the history.
    await panel()
      .getByRole("button", { name: /Theirs/ })
      .click();
    await page.getByTestId("source-control-tab").getByText("theirs", { exact: true }).waitFor();
    await rail("sourceControl").click();
  });

  it("ends a turn with a commit of its own files only, and pushes that", async () => {
    await page.evaluate('dispatchEvent(new CustomEvent("open-settings", { detail: { tab: "code" } }))');
    await page.getByTestId("auto-commit-toggle").click();
    await page.getByTestId("auto-push-toggle").click();
    await page.keyboard.press("Escape");
    // One file is staged and one untracked, both the user's own. The commit after the turn must
    // contain neither and leave both as they are.
    sh("echo mine > a.txt; git add a.txt; touch also-mine");
    await page.locator("[data-plus-button=new-chat]").click();
    // Two rounds are queued: the tool call first, then the text that ends the turn.
    testbed.provider.nextRound({
      call: "Write",
      input: { file_path: "agent.txt", content: "x\n", what: "Add", why: "Asked" },
    });
    testbed.provider.nextRound("Written.");
    await send("Write a file");
    await page.getByText("Written.").waitFor();
    await soon(() => sh("git show --format= --name-only origin/main")).toBe("agent.txt");
    expect(sh("git status -s")).toBe("M  a.txt\n?? also-mine");
    // Exactly one chat file bears this mark, and the next test finds the chat by it.
    await soon(() => sh("grep -rl auto-push- .vantre/chats | wc -l").trim()).toBe("1");
  });

  it("runs no hook for a chat that asks before commands, and says why it didn't commit", async () => {
    // The hook leaves a file called "ran", which shows later whether it was run.
    sh("printf '#!/bin/sh\\ntouch ran' > .git/hooks/pre-commit; chmod +x .git/hooks/pre-commit");
    const { client, project, provider } = testbed;
    async function writeIn(mode: PermissionMode, file_path: string): Promise<void> {
      // Takes the file name from the path and drops everything up to its first dash: "x-abc-1"
      // would give "abc-1".
      const chatId = sh("grep -rl auto-push- .vantre/chats | cut -d/ -f3 | cut -d- -f2-");
      expect(await client.request("chat:updatePermissionMode", project.path, chatId, mode)).toBe(true);
      // The mode is changed through another client, so wait until the page shows it before
      // sending.
      await page.getByText(PERMISSION_MODE_LABELS[mode], { exact: true }).first().waitFor();
      provider.nextRound({ call: "Write", input: { file_path, content: "x\n", what: "Add", why: "Asked" } });
      provider.nextRound("Done.");
      await send("Another");
    }
    await writeIn(PermissionMode.EditFreely, "held.txt");
    // grep fails while it finds nothing, and "|| true" turns that into empty output, so polling
    // goes on.
    await soon(() => sh("grep -rl 'would run the hook pre-commit' .vantre/chats || true")).not.toBe("");
    expect(sh("git status -s")).toBe("M  a.txt\n?? also-mine\n?? held.txt");
    await writeIn(PermissionMode.EverythingYes, "free.txt");
    // The file held back in the turn before goes along with this commit, and the user's two files
    // still stay out.
    await soon(() => sh("git show --format= --name-only origin/main")).toBe("free.txt\nheld.txt");
    expect(sh("ls ran")).toBe("ran");
  });
});

it("shows which files go with a message, also after a reload, and sends none that were put back", async () => {
  sh("for n in 1 2 3; do echo walrus $n > walrus$n.txt; done");
  const search = async () => {
    await page.getByRole("textbox", { name: "Search files" }).fill("walrus");
    await page.getByText("Select All Matched Files").click();
  };
  // Returns the body of the first request that this message causes: the count taken before sending
  // is the index of the next request.
  const message = async (text: string) => {
    const before = testbed.provider.requests.length;
    testbed.provider.nextRound("Yes.");
    await send(text);
    await soon(() => testbed.provider.requests.length).toBeGreaterThan(before);
    return JSON.stringify(testbed.provider.requests[before].body);
  };
  const composer = page.locator('[data-component="ChatInput"]');
  await message("Good morning");
  await rail("folder").click();
  await search();
  await composer.getByText("3 files").waitFor();
  await page.reload();
  await composer.getByText(/^\d+ tokens$/).waitFor();
  // "walrus 2" with a space is only in the file's content, as its name is walrus2.txt. The match
  // therefore proves that the content was sent after the reload.
  expect(await message("With them")).toContain("walrus 2");
  await composer.getByText("3 files").waitFor({ state: "detached" });
  const sent = page.locator('[data-component="UserMessage"]').last();
  await sent.getByText("3 files").waitFor();
  await sent.getByText("With them", { exact: true }).waitFor();
  const before = testbed.provider.requests.length;
  testbed.provider.nextRound("Yes.");
  await sent.getByRole("button", { name: "Resend message" }).click();
  // Looks through all requests since the click, so it doesn't matter which of them carries the
  // files.
  const asked = () => JSON.stringify(testbed.provider.requests.slice(before).map(({ body }) => body));
  await soon(asked).toContain("walrus 2");

  await search();
  await composer.getByText("3 files").waitFor();
  await composer.getByRole("button", { name: "Remove" }).click();
  await composer.getByText("3 files").waitFor({ state: "detached" });
  // The whole body is searched, earlier messages included, so files sent before must not come
  // along again either.
  expect(await message("Without them")).not.toContain("walrus 2");
});

it("finds, renames, opens and deletes earlier chats", async () => {
  const { client, project } = testbed;
  for (let number = 1; number <= 70; number++)
    await client.request("chat:create-chat", project.path, `Earlier ${number}`, `earlier-${number}`);
  await page.reload();
  await rail("chatHistory").click();
  const history = page.getByRole("region", { name: "Chat History" });
  const chat = (name: string) => history.getByRole("button", { name, exact: true });
  async function option(name: string, item: string): Promise<void> {
    // The options button is beside the chat's own button, so it is looked for from their common
    // parent.
    await chat(name).locator("..").getByRole("button", { name: "Chat Options" }).click();
    await page.getByRole("menuitem", { name: item }).click();
  }

  await option("Earlier 70", "Delete");
  await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click();
  await chat("Earlier 70").waitFor({ state: "detached" });
  const listed = history.getByRole("button", { name: /^Earlier/ });
  // Each poll scrolls to the last entry and then counts, so a list that grows while scrolling gets
  // to its end. 69 are the 70 chats less the deleted one.
  await soon(async () => {
    await listed.last().scrollIntoViewIfNeeded();
    return listed.count();
  }).toBe(69);

  await history.getByLabel("Search Chats").fill("lier 13");
  await soon(() => listed.count()).toBe(1);
  await option("Earlier 13", "Rename");
  await typeIntoNewField(page, "Not this");
  await page.keyboard.press("Escape");
  // Finds the chat under its old name, which proves that Escape dropped the text typed before.
  await option("Earlier 13", "Rename");
  await typeIntoNewField(page, "Earlier 13, renamed");
  await page.keyboard.press("Enter");
  await chat("Earlier 13, renamed").click();
  await page.getByRole("tab", { name: /Earlier 13, renamed/, selected: true }).waitFor();

  // With the search still filled in, Earlier 68 would be hidden anyway and its disappearance would
  // prove nothing.
  await history.getByLabel("Search Chats").fill("");
  await client.request("chat:delete-chat", project.path, "earlier-68");
  await chat("Earlier 68").waitFor({ state: "detached" });
  // A chat in which nothing was sent goes with its tab.
  await page.keyboard.press("Control+t");
  await page.getByTestId("chat-input").filter({ visible: true }).click();
  // A single letter is enough to put the new chat in the list. Once it is removed, the chat is
  // empty again when its tab closes.
  await page.keyboard.type("x");
  await chat("Chat").waitFor();
  await page.keyboard.press("Backspace");
  await page.keyboard.press("Control+w");
  await chat("Chat").waitFor({ state: "detached" });
});
