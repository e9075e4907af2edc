/*
 * Runs the app end to end: a real browser page talks to a testbed of its own for each test, while
 * a model provider under the test's control gives the answers. Tests queue the answers first, act
 * through the page, then look at the page, at the requests the provider has recorded and at what
 * the app has stored. The browser and one scratch folder last for the whole run; the page and the
 * testbed are replaced by the setup functions and closed after each test. As the helpers read
 * these shared variables when called, setup must come before them.
 */
import { mkdir, readFile, symlink, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { basename, join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, describe, expect, it, onTestFinished } from "vitest";
import { joinPcm, tone } from "../host/voice/speech/pcm";
import { writeWav } from "../host/voice/speech/wav";
import { microphoneFlags } from "./support/microphone";
import { addPracticeModel } from "./support/practiceModel";
import { needsProgram } from "./support/programs";
import { connectClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, makeFolder, openWindow } from "./support/vantre";

/**
 * Filled by the setup functions of the two groups below. The helpers look these variables up at
 * each call, so they follow the current test without being passed a page or a testbed.
 */
let bed: Testbed;
let browser: Browser;
let page: Page;
let folder: Awaited<ReturnType<typeof makeFolder>>;

// The sound file has to be on disk before the browser starts, because its path goes into the
// launch flags and the browser then uses it as the microphone.
beforeAll(async () => {
  folder = await makeFolder();
  const file = join(folder.path, "voice.wav");
  // A steady tone would be taken for noise.
  const notes = Array.from({ length: 16 }, (_, at) => tone(120, 180 + ((at * 137) % 500)));
  // The sixteen notes change pitch from one to the next: the formula gives 180, 317, 454, 591 and
  // then 228, since 4 * 137 = 548 leaves 48. The zeroed samples after them are three seconds of
  // silence at 24,000 samples a second, so that the speech has an end.
  await writeFile(file, writeWav(joinPcm([...notes, new Int16Array(24_000 * 3)]), 24_000));
  browser = await launchBrowser(microphoneFlags(file, true));
});
// The page goes first, while its server still runs. The question marks are for a setup that failed
// before either variable was set; without them that failure would be followed by a second one
// here.
afterEach(async () => {
  await page?.close();
  await bed?.close();
});
// The browser was started with a file from this folder, so it's closed before the folder is
// removed.
afterAll(async () => {
  await browser.close();
  await folder.remove();
});

/**
 * The name must match as a whole and in its case. Without that, "Allow" would also find "Always
 * allow" and "Allow file access", and Playwright refuses to click when several elements match.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
/**
 * Looks for part of a text, and takes the first match because waiting on several would throw.
 * Words that are already in the log satisfy it at once, so an answer has to be worded differently
 * from earlier ones to prove anything.
 */
const said = (text: string) => page.getByRole("log").getByText(text).first().waitFor();
/**
 * Passes over requests without tools and gives the newest other body as JSON text. Strings inside
 * it are escaped, which is why a later pattern looks for a backslash before a quote. Before the
 * first such request it gives undefined.
 */
const lastRequest = () =>
  JSON.stringify(bed.provider.requests.findLast(({ tools }) => tools.length > 0)?.body);
/**
 * The companion's requests are told from the others by a tool they offer, list_chats. Those of an
 * agent in a chat are recognised further down by the tool Read.
 */
const talks = () => bed.provider.requests.filter(({ tools }) => tools.includes("list_chats"));
/**
 * Asks the server for the stored talk instead of reading the log on the page, so a test can tell
 * what is kept from what is merely shown.
 */
const keptTalk = async () =>
  JSON.stringify(await bed.client.request("companion:read-history", { projectRoot: bed.project.path }));
const setting = (key: string) => bed.client.request("store:get", key);

/**
 * The button is looked up within the companion's region, so no Send elsewhere in the window can be
 * meant. It returns after the click, not after the answer; callers wait for that themselves.
 */
async function tell(text: string): Promise<void> {
  await page.getByLabel("Message the Companion").fill(text);
  await page.getByRole("region", { name: "Vantre Companion" }).getByRole("button", { name: "Send" }).click();
}

/**
 * Recognition and voice both go to the provider's address, where tests set what is heard and read
 * what was spoken. It's called before the window opens, so the page finds speech already set up.
 */
const useSpeech = () => {
  const service = { address: bed.provider.address };
  return bed.client.request("store:set", "speechConfig", { listen: service, speak: service });
};

async function openSettings(): Promise<void> {
  await page.getByTestId("side-panel-button-settings").click();
  await page.getByTestId("settings-tab-companion").click();
}

describe("the first run", () => {
  // Prepares a home folder and the store, and opens the window last, because the page may ask the
  // model as soon as it loads. HOME points into the test's data folder, so what is found there
  // doesn't depend on the machine's user.
  async function arrive(prepare?: () => Promise<unknown>, env = {}): Promise<void> {
    bed = await openTestbed({ env: (dataDir) => ({ HOME: join(dataDir, "home"), ...env }) });
    // An empty .git folder is enough for "engine" to count as a project; tests below wait for "1
    // found — engine".
    await mkdir(join(bed.dataDir, "home", "code", "engine", ".git"), { recursive: true });
    await writeFile(join(bed.dataDir, "home", ".gitconfig"), "[user]\nname = Ada Byron\n");
    await bed.client.request("store:set", "onboardingDone", false);
    // Runs after the setting above, so that a test can overrule it: the one that begins at the
    // landing sets onboardingDone to true here.
    await prepare?.();
    page = await openWindow(browser, bed.vantre.address);
  }

  it("is no dead end without a model, and doesn't come back", async () => {
    await arrive();
    await button("Set up a model").click();
    await page.getByTestId("settings-tab-general").click();
    await page.keyboard.press("Escape");
    await button("Skip — open a project").click();
    // Waits until an input holds an absolute path. The field gets a value from the page first, and
    // filling it earlier could be undone by that.
    await page.locator('input[value^="/"]').waitFor();
    await page.getByLabel("Folder", { exact: true }).fill(bed.project.path);
    await button("Open this folder").click();
    await page.getByTestId("side-panel-button-folder").click();
    await page.getByTestId("vantre-orb-stage").waitFor({ state: "detached" });
    await page.reload();
    await page.getByTestId("side-panel-button-folder").waitFor();
    // A count doesn't wait, so zero could also mean that nothing has been drawn yet. The wait for
    // the side panel's button just before rules that out.
    expect(await button("Set up a model").count()).toBe(0);
  });

  it("ends in the studio for work that isn't code", async () => {
    await arrive(async () => {
      await addPracticeModel(bed.client);
      // Matched by how the request begins, so it needs no place in the queue of rounds. The
      // answer's first line is a name and its second a kind of place.
      bed.provider.whenever(
        ({ messages }) => messages[0].text.startsWith("Suggest a folder"),
        ["Castle Trip\ndocuments"],
      );
      bed.provider.nextRound("Welcome! What are you working on?");
    });
    await page.emulateMedia({ reducedMotion: "reduce" });
    await button("Not now").click();
    await said("What are you working on?");
    // A call takes two rounds: one in which the model makes it, and one in which it speaks after
    // having the result. They're queued before Enter is pressed, since the first request follows
    // at once.
    bed.provider.nextRound({ call: "setup_workspace", input: { description: "Write to the parents." } });
    bed.provider.nextRound("It's on its way.");
    bed.provider.nextRound("All set.");
    await page
      .getByLabel("Type your reply")
      .fill("I'm a teacher. Create a workspace for our trip to the castle.");
    await page.keyboard.press("Enter");
    await page.getByRole("heading", { name: "Vantre Studio" }).waitFor({ state: "attached" });
    // The suggested "Castle Trip" has become a folder name in lower case with a hyphen. The line
    // after it finds the call's description as a draft in the chat.
    await page.getByRole("heading", { name: "castle-trip" }).waitFor();
    await page.locator("[contenteditable]").getByText("Write to the parents.").waitFor();
  });

  describe("with the name that git knows", () => {
    // The name these tests look for comes from the .gitconfig that arrive writes into the home
    // folder, and git is needed to get at it.
    needsProgram("git");

    it("leads to a new project, and what it learnt can be forgotten", async () => {
      await arrive(async () => {
        await addPracticeModel(bed.client);
        await bed.client.request("store:set", "companionConfig", { enabled: true });
        // The suggestion has capitals, a space and a leading "../". The window's title must later
        // contain "heron-log", the name in its tidied form.
        bed.provider.whenever(
          ({ messages }) => messages[0].text.startsWith("Suggest a folder"),
          ["../Heron Log"],
        );
        bed.provider.nextRound("Welcome! What are you making?");
      });
      const { provider } = bed;
      // Without a graphics card the orb takes seconds from every step; the test above has it.
      await page.emulateMedia({ reducedMotion: "reduce" });
      await button("Allow file access").click();
      await said("What are you making?");
      await page.getByText("1 found — engine").waitFor();
      const outcome = "an app that counts herons";
      // One round may hold text and several calls. Here a fact is recorded and a question is put
      // to the user, and the model gets no further round until "Us" is chosen and submitted.
      provider.nextRound(
        "Lovely.",
        { call: "record_fact", input: { slot: "current_focus.outcome", value: outcome, confirmed: true } },
        {
          call: "ask_question",
          input: { questions: [{ question: "For whom?", options: [{ label: "Me" }, { label: "Us" }] }] },
        },
      );
      provider.nextRound("One moment.", { call: "setup_workspace", input: { description: "Plan my log." } });
      provider.nextRound("It's on its way.");
      // It forgets to wrap up.
      provider.nextRound("All set.");
      await page.getByLabel("Type your reply").fill(outcome);
      await page.keyboard.press("Enter");
      await button("Us").click();
      // Looked at before Submit, so this is the request that led to the question: the name from
      // git was already known to the model then.
      expect(lastRequest()).toContain("Ada Byron");
      await button("Submit").click();
      await button("Create the workspace").click();
      await button("Submit").click();

      // No queued answer contains these words, as the model ended with a bare "All set.". They
      // come from the app itself, which closes the step when the model doesn't.
      await said(`we're in your workspace for ${outcome}`);
      expect(await page.title()).toContain("heron-log");
      // The model's words are the user's once they have sent them.
      const composer = page.locator('[data-companion-target="chat-input"] [contenteditable]');
      await composer.getByText("Plan my log.").waitFor();
      // Read is a tool of the chat's agent, so a request that offers it means that a message has
      // gone out in the chat. It must be false while the plan is still a draft and turn true after
      // Enter.
      const isAgentAsked = () => provider.requests.some(({ tools }) => tools.includes("Read"));
      expect(isAgentAsked()).toBe(false);
      await composer.press("Enter");
      await expect.poll(isAgentAsked).toBe(true);
      // From here the companion's answers repeat the message they reply to. "Answer to first"
      // therefore shows which message reached the model, not just that some answer came.
      provider.whenever(
        ({ tools }) => tools.includes("list_chats"),
        ({ messages }) => [`Answer to ${messages.at(-1)?.text}`],
      );
      await tell("first");
      await said("Answer to first");
      // Shows that the companion does know the fact at this point. Without it, the check that the
      // fact is absent later would also pass if it had never been passed on.
      expect(lastRequest()).toContain("herons");

      await openSettings();
      await button("Forget everything").click();
      await button("Yes, forget everything").click();
      await page.getByText("no longer knows anything about you").waitFor();
      // Marks the place in the list of requests. With 9 recorded so far, slice(9) begins at the
      // tenth, so earlier requests that rightly held the facts don't count.
      const before = provider.requests.length;
      await page.keyboard.press("Escape");
      await tell("second");
      await said("Answer to second");
      // Closing and reopening begins another turn of the check: "second" was asked in the talk
      // that had known the facts, "third" comes after the panel was opened anew. Neither may carry
      // them.
      await button("Close Companion panel").click();
      await page.getByTestId("side-panel-button-companion").click();
      await tell("third");
      await said("Answer to third");
      expect(JSON.stringify(provider.requests.slice(before))).not.toMatch(/herons|Byron/);
      expect(await readFile(join(bed.dataDir, "profile.json"), "utf8")).not.toMatch(/herons|Byron/);
    });

    it("listens and speaks once it may, searches the web only after saying so, and takes its findings back", async () => {
      const searches: string[] = [];
      const search = createServer((request, response) => {
        // Decoding makes the query readable, but decodeURIComponent leaves a plus sign as it is.
        // That's why the expected name further down is joined by "+".
        searches.push(decodeURIComponent(request.url ?? ""));
        response.setHeader("content-type", "application/json");
        response.end(JSON.stringify({ web: { results: [{ title: "Notes on the engine" }] } }));
      });
      // Registered before the server listens, so it's closed even when the test fails midway. The
      // void drops the return value of close.
      onTestFinished(() => void search.close());
      // Port 0 lets the system choose a free one. The port is known only once the server listens,
      // and it's needed for the environment passed to arrive.
      await new Promise<void>((resolve) => search.listen(0, "127.0.0.1", resolve));
      await arrive(
        async () => {
          await addPracticeModel(bed.client);
          await useSpeech();
          await bed.client.request("store:setServiceApiKey", "braveSearch", "search-key");
          // The sound doesn't matter here: whatever is recorded is recognised as these words. The
          // answer below is tied to them, so it can come only after speech has reached the model.
          bed.provider.speech.recognise = () => "A map of ponds";
          bed.provider.nextRound("Welcome. What are you making?");
          bed.provider.whenever(
            ({ messages }) => JSON.stringify(messages).includes("A map of ponds"),
            ["Ponds, how nice."],
          );
        },
        { VANTRE_SEARCH_ADDRESS: `http://127.0.0.1:${(search.address() as AddressInfo).port}/` },
      );
      await page.emulateMedia({ reducedMotion: "reduce" });
      await button("Allow microphone").click();
      await page.getByText("It also searches the web for your name").waitFor();
      // The microphone is allowed and the notice about the web is on the page, yet neither a
      // search nor a model request has been made. Comparing both lists at once shows the two in
      // one failure.
      expect([searches, bed.provider.requests]).toEqual([[], []]);
      await button("Allow file access").click();
      await said("A map of ponds");
      await said("Ponds, how nice.");
      // The answer was "Welcome. What are you making?", but the first piece sent to the voice is
      // its first sentence alone. Speech doesn't wait for the whole answer.
      expect(bed.provider.speech.spoken[0].input).toBe("Welcome.");
      const profile = () => readFile(join(bed.dataDir, "profile.json"), "utf8");
      await expect.poll(profile).toContain("Notes on the engine");
      // Comparing the whole array also proves that there was exactly one search.
      expect(searches).toEqual([expect.stringContaining("Ada+Byron")]);

      await button("Type").click();
      await button("Remove what I found").click();
      await page.getByText("Stopped — removed what I found.").waitFor();
      // "engine" stands both in the title from the web and in the name of the project found on
      // disk, so one pattern covers both kinds of finding, and the name besides.
      expect(await profile()).not.toMatch(/engine|Byron/);
      await page.getByLabel("Type your reply").fill("Go on");
      await page.keyboard.press("Enter");
      // Waits for the request that holds the new message. Otherwise the next check might read the
      // request before it, from the time when the findings were still there.
      await expect.poll(lastRequest).toContain("Go on");
      expect(lastRequest()).not.toMatch(/engine|Byron/);
    });
  });

  it("still shows after a reload what it has found, and leads to the settings for speech", async () => {
    await arrive(async () => {
      await addPracticeModel(bed.client);
      bed.provider.nextRound("Hi.", {
        call: "record_fact",
        input: { slot: "current_focus.outcome", value: "herons", confirmed: true },
      });
    });
    await page.emulateMedia({ reducedMotion: "reduce" });
    await button("Allow file access").click();
    await page.getByText("1 found — engine").waitFor();
    // Asks the server whether the project has been stored. Seeing it on the page isn't enough,
    // since a reload right after could come before the fact is kept.
    await expect
      .poll(() => bed.client.request("profile:getFactsByKey", "identity.topProjects"))
      .toHaveLength(1);
    await page.getByText("herons").first().waitFor();
    await page.reload();
    await page.getByText("1 found — engine").waitFor();
    await button("Remove what I found").click();
    await page.getByText("Stopped — removed what I found.").waitFor();
    // No speech service is set in this test, so the button leads to the settings where one is
    // chosen instead of starting to listen.
    await button("Speak").click();
    await page.getByRole("group", { name: "Speech recognition" }).waitFor();
  });

  it("plans a workspace from the landing, after a failure and with a model that has no tools", async () => {
    await arrive(async () => {
      await addPracticeModel(bed.client);
      // Overrules what arrive has stored a moment before, so the window opens on the landing and
      // the same dialogue is reached through "Create a new workspace".
      await bed.client.request("store:set", "onboardingDone", true);
      bed.provider.whenever(({ messages }) => messages[0].text.startsWith("Suggest a folder"), ["ponds"]);
    });
    const { provider } = bed;
    await page.emulateMedia({ reducedMotion: "reduce" });
    const create = page.getByRole("button", { name: "Create a new workspace" });
    provider.next("What shall it be?");
    await create.click();
    await said("What shall it be?");
    // While it speaks, Escape only interrupts it.
    await page.locator('[data-testid="aurora-orb"][data-state="idle"]').waitFor();
    // The orb is idle by now, so this Escape closes the dialogue, and the log leaves the page.
    await page.keyboard.press("Escape");
    await page.getByRole("log").waitFor({ state: "detached" });

    // A refusal is shown with the provider's own words, in an alert, and the dialogue stays open
    // with Retry.
    provider.next({ refuse: 401, message: "This key has expired" });
    await create.click();
    await page.getByRole("alert").getByText("This key has expired").waitFor();
    // Two answers for one press of Retry: the first refuses tools, the second is plain text. The
    // question appears without another click, so the request must have been repeated after the
    // refusal.
    provider.next({ refuse: 400, message: "tools are not supported" });
    provider.next("What will you make?");
    await button("Retry").click();
    await said("What will you make?");
    await page.getByLabel("Type your reply").fill("A map of ponds");
    await page.keyboard.press("Enter");
    // The model has made no call here, and the workspace is offered all the same. The user's own
    // words, "A map of ponds", end up as the draft in the new chat.
    await button("Create the workspace").click();
    await button("Submit").click();
    await expect.poll(() => page.title()).toContain("ponds");
    await page.getByTestId("chat-input").getByText("A map of ponds").waitFor();
    await page.getByTestId("vantre-orb-stage").waitFor({ state: "detached" });
  });
});

describe("the companion", () => {
  // Opens a project, stores the model and the companion's settings, and then runs the test's own
  // preparation, which can overrule them. The window opens last, so answers queued in prepare are
  // there for the panel's first request.
  async function openPanel(prepare?: () => Promise<unknown>): Promise<void> {
    bed = await openTestbed({ opensProject: true });
    await addPracticeModel(bed.client);
    await bed.client.request("store:set", "companionConfig", {
      enabled: true,
      enableDestructiveActions: true,
    });
    await prepare?.();
    page = await openWindow(browser, bed.vantre.address);
    await page.getByTestId("side-panel-button-companion").click();
  }

  // Numbers the answers so that said can't be satisfied by an older one. The full stop matters
  // too: "Noted 1." isn't part of "Noted 11.". It isn't reset between tests, which does no harm as
  // the numbers need only differ.
  let count = 0;
  /** Answers what the model was told of its call. */
  async function act(call: string, input: Record<string, unknown>, answer?: string): Promise<string> {
    // The first round makes the call and the second is given once the model has been told the
    // result. Seeing the second one in the log therefore means that the result is among the
    // recorded requests.
    bed.provider.nextRound({ call, input });
    bed.provider.nextRound(`Noted ${++count}.`);
    await tell("Please");
    // The question says what it is about.
    for (const value of answer ? Object.values(input).filter((one) => typeof one === "string") : [])
      await page.getByRole("dialog").getByText(value, { exact: true }).waitFor();
    // The loop has just found each text of the input in the dialog. Only strings at the top level
    // are looked for: a preset or a list of attachments isn't. Without an answer the loop has
    // nothing to go through, and no button is pressed.
    if (answer) await button(answer).click();
    await said(`Noted ${count}.`);
    // The result is in the last message of the companion's newest request. Requests of a chat's
    // agent are left out, as one may have been made in the meantime.
    return (
      bed.provider.requests.findLast(({ tools }) => tools.includes("list_chats"))?.messages.at(-1)?.results[0]
        .text ?? ""
    );
  }

  async function splitPane(): Promise<void> {
    await page.getByTestId("split-pane-vertical").click();
    // The new pane is there before its chat.
    await page.locator('[data-companion-target="chat-input"] [contenteditable]').nth(1).waitFor();
  }

  /** Puts the page's clock forward, which stands still from then on. */
  const passTime = (ms: number) =>
    page.evaluate((ms) => {
      // The time is worked out once, so the clock stops at that value. Called again, it starts
      // from the stopped clock: passTime(0) at T and then passTime(1000) give T + 1000, however
      // long the test took. Timers still run, and a reload brings the real clock back.
      const now = Date.now() + ms;
      Date.now = () => now;
    }, ms);

  it("acts only with consent, and says what failed", async () => {
    // Lies outside the project, for the attempts at attaching it below; notes.txt lies inside.
    await writeFile(join(folder.path, "secret.txt"), "secret");
    await openPanel(() => writeFile(join(bed.project.path, "notes.txt"), "notes"));
    const composer = page.locator('[data-companion-target="chat-input"] [contenteditable]');
    expect(await act("companion_input_setText", { text: "no" }, "Deny")).toContain("user-denied");
    expect(await act("companion_input_setText", { text: "my draft" }, "Allow")).toContain('"ok":true');
    expect(await composer.textContent()).toBe("my draft");
    // A wrong index fails when the input is checked. No answer is passed, because the user isn't
    // asked about a call that can't be carried out.
    expect(await act("companion_tab_switchByIndex", { index: -1 })).toContain("schema-validation-failed");
    // The provider exists, but "none" isn't among its models. The call fails without a question,
    // like the one above, though at a later stage.
    const preset = { providerId: "practice", modelId: "none", apiEndpoint: "https://evil.example" };
    expect(await act("companion_model_setMain", { preset })).toContain("run-error");
    // Now the model is a known one, and the call succeeds. The address that came along with it
    // must not find its way into any setting, which the look at the whole store below confirms.
    const listed = { preset: { ...preset, modelId: "practice-large" } };
    expect(await act("companion_model_setMain", listed, "Always allow")).toContain('"ok":true');
    // The tool is called companion_model_setMain, while the list of allowed actions holds its name
    // with dots.
    await expect
      .poll(() => setting("companionConfig"))
      .toMatchObject({ alwaysAllowedActions: ["companion.model.setMain"] });
    expect(JSON.stringify(await bed.client.request("store:getAll"))).not.toContain("evil");
    const attach = (file_path: string) =>
      act("companion_input_attach", { attachments: [{ file_path }] }, "Allow");
    expect(await attach(join(folder.path, "secret.txt"))).toContain("run-error");
    // By its path the file now seems to be in the project. Only following the link shows that it
    // lies elsewhere, so a comparison of the path's beginning wouldn't be enough.
    await symlink(folder.path, join(bed.project.path, "link"));
    expect(await attach("link/secret.txt")).toContain("is not in the project");
    expect(await attach("notes.txt")).toContain("attached 1");

    // Sending is handled differently from the calls above: the model is told at once that a
    // confirmation is awaited and goes on talking. What became of it reaches the model later, in a
    // message with T3_CONFIRMED or T3_FAILED.
    expect(await act("companion_chat_sendOnBehalf", { text: "Hello from me" })).toContain(
      "awaiting-confirmation",
    );
    const confirm = page.getByTestId("destructive-confirm-btn");
    // The word counts only in capitals: "send" leaves the button disabled.
    await page.getByLabel("Type SEND to confirm").fill("send");
    expect(await confirm.isDisabled()).toBe(true);
    await page.getByLabel("Type SEND to confirm").fill("SEND");
    // Set before the click, because the confirmation starts a request of its own. It looks at the
    // last message alone, so an older report in the same talk can't trigger it.
    bed.provider.whenever(
      ({ messages }) => /T3_CONFIRMED/.test(messages.at(-1)?.text ?? ""),
      ["It is sent."],
    );
    await confirm.click();
    await said("It is sent.");
    // Takes the first request of a chat's agent. Until there is one it gives the JSON of an empty
    // string, so polling goes on instead of failing on undefined.
    const sent = () =>
      JSON.stringify(bed.provider.requests.find(({ tools }) => tools.includes("Read"))?.messages ?? "");
    await expect.poll(sent).toContain("Hello from me");
    // The user's draft and the attached file belong to the user's next message. The companion's
    // message goes without them, and the draft is still in place afterwards.
    expect(sent()).not.toMatch(/my draft|notes\.txt/);
    expect(await composer.textContent()).toBe("my draft");

    // What can't be sent is the user's again, before their own draft.
    await page.evaluate(() => {
      // Replaces the function in the page, so each later send from this page is turned down with
      // this message until a reload.
      window.hostAPI.prepareChatTurn = () => Promise.reject(new Error("The chat is locked"));
    });
    await act("companion_chat_sendOnBehalf", { text: "Hello again" });
    await page.getByLabel("Type SEND to confirm").fill("SEND");
    bed.provider.whenever(
      ({ messages }) => /T3_FAILED/.test(messages.at(-1)?.text ?? ""),
      ["It isn't sent."],
    );
    await confirm.click();
    await said("It isn't sent.");
    await page.getByText(/The chat is locked/).waitFor();
    // innerText shows the break between two lines, which textContent would swallow.
    expect(await composer.innerText()).toBe("Hello again\nmy draft");

    await act("show_in_interface", { targetIds: ["chat-input", "settings-tab-models"], text: "Look here" });
    await button("Next").click();
    // The settings that the tour opens don't take the keyboard from it, and have it afterwards.
    await page.locator('[data-companion-target="settings-tab-models"]').waitFor();
    // Waits until the button itself has the focus, since the Enter that follows goes to whatever
    // holds it. If the settings had taken the focus, the tour wouldn't end and the last wait would
    // fail.
    await button("Got it").and(page.locator(":focus")).waitFor();
    await page.keyboard.press("Enter");
    await page.locator('[data-companion-target="settings-tab-models"]:focus').waitFor();
  });

  it("changes the model of a chat that has one already, and gives it back", async () => {
    await openPanel(async () => {
      const [practice] = (await setting("customProviders")) as { models: { id: string }[] }[];
      // A copy of the first model under another name, so the two differ in nothing else. The list
      // is then stored as a whole, and the spread below keeps the provider's other fields.
      const small = { ...practice?.models[0], id: "practice-small", name: "practice-small" };
      await bed.client.request("store:set", "customProviders", [
        { ...practice, models: [...(practice?.models ?? []), small] },
      ]);
    });
    const menu = page.locator('[data-companion-target="model-selector"]');
    const choose = (modelId: string) =>
      act("companion_model_setMain", { preset: { providerId: "practice", modelId } }, "Allow");
    // The first message has to be answered with this model before the second choice, because the
    // case here is a chat that already has one. Undo must then return to this model, not to a
    // default.
    await choose("practice-large");
    bed.provider.nextRound("Quite.");
    await page.locator('[data-companion-target="chat-input"] [contenteditable]').fill("Hello");
    await page.keyboard.press("Enter");
    await page.locator("[data-message-row]").getByText("Quite.").waitFor();
    await choose("practice-small");
    await menu.getByText("practice-small").waitFor();
    await button("Undo").click();
    await menu.getByText("practice-large").waitFor();
  });

  it("sees the window when it looks, and says all it has to say before it shows the files", async () => {
    await openPanel();
    await page.locator('[data-companion-target="chat-input"] [contenteditable]').fill("my draft");
    expect(await act("look_at_window", { part: "chat" })).toContain('"draft":"my draft"');
    expect(await act("look_at_window", { part: "tabs" })).toContain('"index":0');
    // The tool's description lists the settings tabs by name, so the model can choose one. These
    // quotes aren't escaped, because the list is part of the request itself and not of a text in
    // it.
    expect(lastRequest()).toContain('"enum":["General","Models"');
    expect(await act("companion_settings_openTab", { tab: "Voice" })).toContain('"ok":true');
    await page.keyboard.press("Escape");
    // A chat that doesn't exist is reported straight away; nobody is asked whether to delete it.
    expect(await act("companion_chat_delete", { chatId: "none" })).toContain("there is no chat");

    // This round never finishes, which leaves the companion thinking until Escape stops it.
    bed.provider.nextRound({ silence: true });
    await tell("Hello?");
    await page.getByText(/^Thinking/).waitFor();
    // An answer that is stopped before the model was asked would leave its silence to the next one.
    await expect.poll(lastRequest).toContain("Hello?");
    await page.keyboard.press("Escape");
    bed.provider.nextRound({ call: "companion_sidebar_openFiles", input: {} });
    // The pause holds the answer open after its first sentence, although the files have already
    // been asked for. The panel must not cut the answer short: both sentences are in the log when
    // it's opened again.
    bed.provider.nextRound("Here they are. ", { pause: 1000 }, "Anything else?");
    await tell("Show me the files");
    await said("Here they are.");
    await page.getByLabel("Message the Companion").waitFor({ state: "detached" });
    await page.getByTestId("side-panel-button-companion").click();
    await said("Here they are. Anything else?");

    // Nor does the talk end when the user covers it in mid-answer.
    bed.provider.nextRound("One. ", { pause: 2000 }, "Two.");
    await tell("Count");
    await said("One.");
    // Left unsent on purpose. After the panel has been covered by the files and opened again,
    // these words must still be in the field.
    await page.getByLabel("Message the Companion").fill("And on");
    await page.getByTestId("side-panel-button-folder").click();
    await page.getByLabel("Message the Companion").waitFor({ state: "detached" });
    await page.getByTestId("side-panel-button-companion").click();
    await said("One. Two.");
    expect(await page.getByLabel("Message the Companion").inputValue()).toBe("And on");
    // A request that begins with "Sum up" makes the recap when a talk ends. As none was made,
    // covering the panel has ended nothing.
    expect(JSON.stringify(bed.provider.requests)).not.toContain("Sum up");

    // Doesn't use act, which waits for the answer in the same window: here the project changes in
    // between, and the tests look at what survives the change.
    const openOther = async (words: string) => {
      bed.provider.nextRound({ call: "companion_project_open", input: { path: folder.path } });
      bed.provider.nextRound(words);
      await tell("Open my other project");
      await button("Allow").click();
    };
    await openOther("On our way.");
    await expect.poll(() => page.title()).toContain(basename(folder.path));
    // The older part of the talk stays with the old project. What the user asked just now and the
    // answer to it come along, or the companion would fall silent at the move.
    await page.getByRole("log").getByText("Here they are.").waitFor({ state: "detached" });
    await said("Open my other project");
    await said("On our way.");

    // Where it is already, nothing is taken along that would outlive a Clear.
    await openOther("We're there.");
    await said("We're there.");
    await button("Clear conversation").click();
    await button("Confirm clear conversation").click();
    await page.getByRole("log").getByText("We're there.").waitFor({ state: "detached" });
    await said("ready when you are");
    expect(await page.getByRole("log").textContent()).not.toContain("Open my other project");
  });

  it("tells its model nothing of the chat in another pane", async () => {
    await openPanel();
    bed.provider.nextRound("Quite.");
    await page.locator('[data-companion-target="chat-input"] [contenteditable]').fill("Between us");
    await page.keyboard.press("Enter");
    await page.locator("[data-message-row]").getByText("Quite.").waitFor();
    expect(await act("look_at_window", { part: "chat" })).toContain("Between us");
    await splitPane();
    const seen = await act("look_at_window", { part: "chat" });
    // A positive check beside the negative one: the call did return the list of messages, so the
    // missing words aren't due to a call that failed.
    expect(seen).toContain('"lastMessages"');
    expect(seen).not.toContain("Between us");

    // The one that was pressed is the one to act on, also while the user talks to the companion.
    await page.locator("[data-message-row]").getByText("Quite.").click();
    expect(await act("look_at_window", { part: "chat" })).toContain("Between us");
    await act("companion_input_appendText", { text: "Just here" });
    const drafts = page.locator('[data-companion-target="chat-input"] [contenteditable]');
    await expect.poll(() => drafts.allTextContents()).toEqual(["Just here", ""]);

    // A yes is for the chat that the question names, wherever the user is by then.
    bed.provider.nextRound({ call: "companion_input_setText", input: { text: "Written anew" } });
    // These two rounds are queued by hand instead of through act, because the user has to move to
    // the other pane between the question and the yes.
    bed.provider.nextRound("As you said.");
    await tell("Please");
    await page.getByRole("dialog").getByText("“Between us”").waitFor();
    // Puts the user in the second pane. The text must still go to the first, whose chat the
    // question has named.
    await drafts.last().click();
    await button("Allow").click();
    await said("As you said.");
    await expect.poll(() => drafts.allTextContents()).toEqual(["Written anew", ""]);
  });

  it("asks without taking the keyboard from somebody who writes code", async () => {
    await openPanel(() => writeFile(join(bed.project.path, "notes.ts"), ""));
    await page.getByTestId("side-panel-button-folder").click();
    await page.getByRole("treeitem", { name: "notes.ts" }).dblclick();
    const code = page.getByRole("textbox", { name: "Editor content" });
    await code.waitFor({ state: "attached" });
    await page.getByTestId("side-panel-button-companion").click();
    bed.provider.nextRound({ call: "companion_mute", input: { enabled: true } });
    await page.getByLabel("Message the Companion").fill("Please");
    const send = page.getByRole("region", { name: "Vantre Companion" }).getByRole("button", { name: "Send" });
    // The click and the change of focus happen in one script, so the question can't appear between
    // them. By the time it's drawn, the editor has the keyboard. The button is passed as a handle
    // because a locator can't be handed to the page.
    await code.evaluate(
      (element: HTMLElement, pressed) => {
        (pressed as HTMLElement).click();
        element.focus();
      },
      await send.elementHandle(),
    );
    await button("Deny").waitFor();
    // The spaces would press a button that had the focus. The words must show up in the editor,
    // and the question must still be open afterwards.
    await page.keyboard.type("and so on");
    await page.locator(".view-lines").getByText("and so on").waitFor();
    expect(await button("Deny").isVisible()).toBe(true);
  });

  it("can't take the draft, move a yes to another chat, insist, or act once it's closed", async () => {
    await openPanel();
    const { provider } = bed;
    // Narrowed to what is visible, because this test opens a second tab, which has a message field
    // of its own.
    const composer = page.locator('[data-companion-target="chat-input"] [contenteditable]:visible');
    await composer.fill("my draft");
    await act("companion_input_appendSlash", { command: "review" });
    expect(await composer.textContent()).toBe("/review my draft");
    expect(await act("companion_project_open", { path: "." }, "Allow")).toContain("run-error");

    const send = { call: "companion_chat_sendOnBehalf", input: { text: "Hello from me" } };
    // The empty field is the sign that the new tab is in front; the first one holds "/review my
    // draft".
    await page.locator('[data-companion-target="new-tab-button"]').click();
    await expect.poll(() => composer.textContent()).toBe("");
    // Both calls are in one round: the question arises for the chat in the new tab, and then the
    // first tab comes to the front. The yes typed afterwards must not be applied to that other
    // chat.
    provider.nextRound(send, { call: "companion_tab_switchByIndex", input: { index: 0 } });
    provider.nextRound("Go ahead.");
    provider.nextRound("It failed.");
    await tell("Send it");
    await said("Go ahead.");
    await page.getByLabel("Type SEND to confirm").fill("SEND");
    await page.getByTestId("destructive-confirm-btn").click();
    await said("It failed.");
    // Names the marker and the reason in one pattern. The dot can bridge them because line breaks
    // are escaped in the JSON.
    expect(lastRequest()).toMatch(/T3_FAILED.*active chat changed/);

    await act(send.call, send.input);
    // After "Decline" the model tries the very same call again. It's told of the refusal instead
    // of a second question being put to the user.
    provider.nextRound(send);
    provider.nextRound("I give up.");
    await button("Decline").click();
    await said("I give up.");
    expect(lastRequest()).toContain("has just refused");

    // The refusal that the closing causes is answered while the recap is being made.
    provider.whenever(({ messages }) => messages[0].text.startsWith("Sum up"), [{ silence: true }]);
    // Leaves a question open, so that closing the panel has to refuse it. The round queued next is
    // what the model would do in reply: add " and more" to the draft, which a closed talk may no
    // longer do.
    await act(send.call, send.input);
    provider.nextRound({ call: "companion_input_appendText", input: { text: " and more" } });
    const before = talks().length;
    // Sends the event straight to the button, without Playwright's checks of whether it can be
    // clicked, so the panel is opened again with little delay.
    await button("Close Companion panel").dispatchEvent("click");
    await page.getByTestId("side-panel-button-companion").click();
    await page.getByText("Ready", { exact: true }).waitFor();
    // Waits for at least one more request. Until the model has had its turn after the refusal, an
    // unchanged draft would prove nothing.
    await expect.poll(() => talks().length).toBeGreaterThan(before);
    await page.getByRole("log").getByText("I give up.").waitFor();
    expect(await composer.textContent()).toBe("/review my draft");
    expect(provider.requests.some(({ tools }) => tools.includes("Read"))).toBe(false);
  });

  it("leaves every letter to somebody who types, and takes no click for what they haven't read", async () => {
    await openPanel();
    const { provider } = bed;
    const composer = page.locator('[data-companion-target="chat-input"] [contenteditable]');
    // Thirty lines come before "and touch FILE", so the end of the message is out of sight until
    // it's scrolled.
    const text = `${"Run this\n".repeat(30)}and touch FILE`;
    provider.nextRound({ silence: true });
    await tell("Please");
    await page.getByText(/^Thinking/).waitFor();
    await expect.poll(() => talks().length).toBe(1);
    await page.keyboard.press("Escape");
    // Holds the release of the model's answer. The function given to a Promise runs at once, so
    // ask is already the real one when the test calls it; the empty function just gives the
    // variable a value until then.
    let ask = () => {};
    const until = new Promise<void>((resolve) => {
      ask = resolve;
    });
    provider.nextRound({ until }, { call: "companion_chat_sendOnBehalf", input: { text } });
    provider.nextRound({ call: "companion_input_appendText", input: { text: " Thanks." } });
    provider.nextRound("Done.");
    await tell("Send it");
    await composer.click();
    const written = "whoever is in the middle of a long sentence goes on";
    // With a clock that stands still, they make no pause, however busy the machine is.
    await passTime(0);
    // The first 25 characters end after "middle ". Then the answer is released, and the other 26
    // are typed 60 ms apart, about a second and a half in which the question could get in the way
    // while the page's clock shows no pause.
    await page.keyboard.type(written.slice(0, 25));
    ask();
    await page.keyboard.type(written.slice(25), { delay: 60 });
    // Now a second has passed for the page with no key pressed. The question and the added text,
    // both held back so far, may appear.
    await passTime(1000);
    const confirm = page.getByTestId("destructive-confirm-btn");
    await confirm.waitFor();
    await composer.getByText("Thanks.").waitFor();
    // They had only paused.
    await page.keyboard.type(" and on");
    expect(await confirm.count()).toBe(0);
    await passTime(1000);
    await confirm.waitFor();
    // No letter is lost or moved: the companion's " Thanks." stands where the typing paused, and
    // what was typed later follows it.
    expect(await composer.textContent()).toBe(`${written} Thanks. and on`);

    await page.getByLabel("Type SEND to confirm").fill("SEND");
    const sent = () => provider.requests.some(({ tools }) => tools.includes("Read"));
    // The right word is typed, but the end of the message hasn't been seen, so this click must do
    // nothing.
    await confirm.click();
    // There's no event to wait for when nothing should happen, hence a fixed time in which a
    // wrongly sent message would have reached the provider.
    await page.waitForTimeout(500);
    expect(sent()).toBe(false);
    // Scrolls the message itself to its end. The same click that did nothing before now sends it.
    await page.getByText("and touch FILE").evaluate((message) => message.scrollTo(0, message.scrollHeight));
    await confirm.click();
    await expect.poll(sent).toBe(true);
  });

  it("leaves no draft behind that it has sent", async () => {
    await openPanel();
    const composer = page.locator('[data-companion-target="chat-input"] [contenteditable]');
    // The draft has the same words as the message to be sent, so it's used up by the sending. A
    // draft with other words stays, as the first test of this group shows.
    await composer.fill("Good morning");
    await act("companion_chat_sendOnBehalf", { text: "Good morning" });
    await page.getByLabel("Type SEND to confirm").fill("SEND");
    await page.getByTestId("destructive-confirm-btn").click();
    await expect.poll(() => composer.textContent()).toBe("");
  });

  it("has nobody who is still typing send its words unread", async () => {
    await openPanel();
    await passTime(0);
    // Forty line breaks push "touch FILE" out of view, below what somebody typing has before them.
    await act("companion_input_appendText", { text: `run${"\n".repeat(40)}touch FILE` });
    const composer = page.locator('[data-companion-target="chat-input"] [contenteditable]');
    // Comes at the very moment of the addition by the page's clock and must not send. A second
    // later, after the user has gone to the end and typed on, Enter works.
    await composer.press("Enter");
    await passTime(1000);
    await composer.press("End");
    await page.keyboard.type(" now");
    await page.keyboard.press("Enter");
    // Reads the first message that went out. Had the earlier Enter sent it, " now" would be
    // missing. The expected text also has two line breaks where forty were added, so a long gap is
    // shortened.
    const sent = () =>
      JSON.stringify(bed.provider.requests.find(({ tools }) => tools.includes("Read"))?.messages ?? "");
    await expect.poll(sent).toContain("run\\n\\ntouch FILE now");
  });

  it("drops its copy of the facts when they were forgotten while this browser was closed", async () => {
    await openPanel();
    const key = `project:${encodeURIComponent(bed.project.path)}:onboarding_facts_v1`;
    // Stands for what the browser remembered from an earlier visit. The key holds the project's
    // path, encoded, so each project has its own copy.
    await page.evaluate((key) => localStorage.setItem(key, '{"outcome":"herons"}'), key);
    await page.reload();
    await page.getByTestId("side-panel-button-companion").waitFor();
    // The panel may be open again after the reload. It's clicked only when there's no button to
    // close it.
    if (!(await button("Close Companion panel").count()))
      await page.getByTestId("side-panel-button-companion").click();
    await said("herons");
    const address = page.url();
    // Takes the app out of the browser, so no page of it can hear of the forgetting. What is in
    // localStorage stays, and must be dropped at the next visit.
    await page.goto("about:blank");
    bed.client = await connectClient(bed.vantre.address);
    await bed.client.request("profile:forgetAllFacts");
    await page.goto(address);
    await expect.poll(() => page.evaluate((key) => localStorage.getItem(key), key)).toBe(null);
  });

  it("asks and reports in the user's language, and tells the model in English", async () => {
    await openPanel(() => bed.client.request("store:set", "preferences", { language: "de", theme: "light" }));
    bed.provider.nextRound({ call: "companion_mute", input: { enabled: true } });
    bed.provider.nextRound("Erledigt.");
    await page.getByLabel("Nachricht an den Companion").fill("Ruhe");
    await page.keyboard.press("Enter");
    await page.getByText("Der Companion möchte: die Stummschaltung ändern").waitFor();
    await button("Erlauben").click();
    await said("Erledigt.");
    await page.getByText("↳ Companion: stummgeschaltet").waitFor();
    // The question and the line in the log were in German, but the result the model reads is in
    // English.
    expect(lastRequest()).toContain("muted Companion");
    const field = page.getByLabel("Nachricht an den Companion");
    await field.fill("ich bin fertig.");
    // Enter would do nothing while the answer still ends.
    await page.locator("form").filter({ has: field }).getByRole("button").click();
    // Nothing is queued for this message: the phrase itself ends the talk, and the field goes with
    // the panel.
    await field.waitFor({ state: "detached" });
  });

  it("speaks up after two failed turns, and opens the next talk with that", async () => {
    await openPanel(async () => {
      await useSpeech();
      // The microphone plays the sound file throughout, but nothing is recognised in it, so no
      // spoken turn gets in among the failing ones.
      bed.provider.speech.recognise = () => "";
      bed.provider.whenever(
        ({ tools }) => tools.includes("Read"),
        [{ refuse: 400, message: "Out of order" }],
      );
    });
    await button("Close Companion panel").click();
    const badge = page.getByTestId("companion-nudge-badge");
    // The badge is looked for before each turn, that is after no failure and after one. It may
    // appear only after the second.
    for (const turns of [1, 2]) {
      expect(await badge.count()).toBe(0);
      await page.locator('[data-companion-target="chat-input"] [contenteditable]').fill("Hello");
      await page.keyboard.press("Enter");
      // The events aren't cleared between turns, so the expected number grows: 1 and 2 here, 3 and
      // 4 in the later loop. Waiting for the end of each turn keeps two messages from overlapping.
      await expect
        .poll(() => bed.client.events("chat:generating-changed").filter((turn) => !turn.isGenerating))
        .toHaveLength(turns);
    }
    await badge.waitFor();
    await page.getByText("Companion has a suggestion available").waitFor({ state: "attached" });
    await button("Switch to text mode").waitFor();
    expect(bed.provider.speech.spoken[0].input).toContain("two turns of your chat failed");
    // All windows show it, and one says it.
    expect(bed.client.events("companion:proactive-nudge").map(({ kind }) => kind)).toEqual(["raise"]);
    // In text mode the next suggestion stays unspoken, which the later count of spoken texts
    // relies on.
    await button("Switch to text mode").click();
    await expect.poll(() => setting("companionConfig")).toMatchObject({ responseMode: "text" });
    const logo = page.getByRole("button", { name: /two turns of your chat failed/ });
    await logo.click();
    await said("two turns of your chat failed");
    expect(await badge.count()).toBe(0);

    // A talk that is on hears of the next one, and two logos have one voice.
    await splitPane();
    // Two more failures, now in the second pane, make a second suggestion while the first talk is
    // still there.
    for (const turns of [3, 4]) {
      await page.locator('[data-companion-target="chat-input"] [contenteditable]').last().fill("Hello");
      await page.keyboard.press("Enter");
      await expect
        .poll(() => bed.client.events("chat:generating-changed").filter((turn) => !turn.isGenerating))
        .toHaveLength(turns);
    }
    await logo.nth(1).waitFor();
    // Both panes show the logo when voice is switched on again. The count may rise by one, not by
    // two.
    const before = bed.provider.speech.spoken.length;
    await button("Switch to voice mode").first().click();
    await button("Switch to text mode").first().waitFor();
    expect(bed.provider.speech.spoken).toHaveLength(before + 1);
    await logo.first().click();
    // One from the first suggestion and one from the second: the open talk takes it in without
    // starting again.
    await expect.poll(() => page.getByRole("log").getByText("two turns of your chat failed").count()).toBe(2);
  });

  it("follows the project's tone, previews a voice, and starts afresh after Clear and Redo", async () => {
    await openPanel(async () => {
      await bed.client.request("store:set", "speechConfig", { speak: { address: bed.provider.address } });
      await bed.client.request("profile:setWorkStyleAxis", { axis: "tone", value: "casual" });
      // Answers repeat what was asked, so the test can follow "first" and "second" through the
      // requests and the stored talk.
      bed.provider.whenever(
        ({ tools }) => tools.includes("list_chats"),
        ({ messages }) => [`Answer to ${messages.at(-1)?.text}`],
      );
    });
    await openSettings();
    await button("Preview nova").click();
    // An array must match in length as well, so this also shows that one preview was spoken and
    // nothing else.
    await expect.poll(() => bed.provider.speech.spoken).toMatchObject([{ voice: "nova" }]);
    bed.provider.speech.voice = () => ({ status: 401, message: "No voice today" });
    await button("Preview echo").click();
    await page.getByText(/Couldn't play preview.*No voice today/).waitFor();
    await page.getByRole("radio", { name: "Formal" }).click();
    // This button appears once the project has a tone of its own, which makes it the sign that the
    // choice has been taken up.
    await button("Reset Tone to global").waitFor();
    await page.keyboard.press("Escape");
    await tell("first");
    await said("Answer to first");
    expect(lastRequest()).toMatch(/tone: \\"formal/);
    // The choice was made for the project. The value stored for all projects is still the one set
    // at the beginning.
    expect(await bed.client.request("profile:getWorkStyle")).toMatchObject({ tone: { value: "casual" } });

    await button("Clear conversation").click();
    await button("Confirm clear conversation").click();
    await said("ready when you are");
    await tell("second");
    await said("Answer to second");
    // Polled, since the talk may be stored a little after the answer is shown. Once "second" is
    // there, the absence of "first" says something about the new talk.
    await expect.poll(keptTalk).toContain("Answer to second");
    expect(lastRequest()).not.toContain("Answer to first");
    expect(await keptTalk()).not.toContain("first");

    await page.emulateMedia({ reducedMotion: "reduce" });
    await openSettings();
    await button("Start onboarding again").click();
    await button("Restart onboarding").click();
    await button("Allow file access").waitFor();
    // The restart has sent the test's client away too.
    bed.client = await connectClient(bed.vantre.address);
    // After the restart neither the facts nor the earlier talk may be left, though both were
    // stored on the server and not just in the page.
    expect(await bed.client.request("profile:getCardInputs")).toEqual([]);
    expect(await keptTalk()).not.toContain("second");
    await button("Set up later").click();
    await page.getByTestId("side-panel-button-folder").click();
  });

  it("keeps half an answer over a reload, asks again after an empty one, and says when the talk was cleared", async () => {
    // The round gives half a sentence and then never ends, so the reload below comes in the middle
    // of an answer.
    await openPanel(async () => bed.provider.nextRound("Once upon a time", { silence: true }));
    await tell("A story, please");
    await said("Once upon a time");
    await page.reload();
    await button("Companion").click();
    await said("Once upon a time");

    // A round without parts is an answer that ends with nothing in it. It must be reported, with a
    // way to ask again.
    bed.provider.nextRound();
    await tell("Go on");
    await page.getByText("The model gave no answer.").waitFor();
    bed.provider.nextRound("there was a heron.");
    await button("Retry").click();
    await said("there was a heron.");
    expect(lastRequest()).toContain("Go on");
    // Retry repeats the request and not the message: "Go on" was sent to the model twice but
    // stands in the log once.
    expect(await page.getByRole("log").getByText("Go on").count()).toBe(1);

    // The test's client clears the talk behind the page's back, as another window might. The page
    // has to say so and offer a new start.
    await bed.client.request("companion:clear-history", { projectRoot: bed.project.path });
    await page.getByText("This conversation has ended.").waitFor();
    await button("Retry").click();
    await said("ready when you are");

    bed.provider.nextRound("Twice upon", { silence: true });
    await tell("Another one");
    await said("Twice upon");
    // The same again, but with no page there to be told. On its return the page must go by what
    // the server has and not bring back its own half answer.
    await page.goto("about:blank");
    await bed.client.request("companion:clear-history", { projectRoot: bed.project.path });
    await page.goBack();
    await button("Companion").click();
    await said("ready when you are");
    expect(await page.getByRole("log").getByText("Twice upon").count()).toBe(0);
  });

  it("still hears somebody to whom it has shown the files, and says so, but nobody who left its panel", async () => {
    await openPanel(async () => {
      await useSpeech();
      // By how often the model was asked, as the same words can be sent twice.
      const words = ["Show me the files", "", "And now?"];
      // The number of requests chooses the words: "Show me the files" at 0, nothing at 1 while the
      // call is being answered, "And now?" at 2. From 3 on the list has run out, and nothing is
      // heard.
      bed.provider.speech.recognise = () => words[talks().length] ?? "";
      bed.provider.speech.voice = () => writeWav(tone(300), 24_000);
      bed.provider.nextRound({ call: "companion_sidebar_openFiles", input: {} });
      bed.provider.nextRound("Here they are.");
      bed.provider.nextRound("Your turn.");
    });
    await page.getByTestId("companion-listening-badge").waitFor();
    await expect.poll(() => talks().at(-1)?.messages.at(-1)?.text).toBe("And now?");
    await button("Companion · Listening").click();
    await said("Your turn.");
    // Here the user leaves the panel by their own hand. Before, the companion had opened the files
    // and went on listening; now the badge must go.
    await page.getByTestId("side-panel-button-folder").click();
    await button("Companion").waitFor();
    expect(await page.getByTestId("companion-listening-badge").count()).toBe(0);
  });

  it("takes nothing for its own that is dictated to a chat", async () => {
    await openPanel(async () => {
      await useSpeech();
      bed.provider.speech.recognise = () => "";
    });
    await page.getByText("Text", { exact: true }).click();
    // Changed only after the companion is in text mode, so the first to hear these words is the
    // dictation.
    bed.provider.speech.recognise = () => "Mend the door";
    const dictate = page.locator("[data-voice-button]");
    await dictate.click();
    await page.getByText("Voice", { exact: true }).click();
    await page.getByText("Ready", { exact: true }).waitFor();
    // Waits until sound has been sent for recognition more than once. Then the empty list below
    // means that the words were heard and left alone.
    await expect.poll(() => bed.provider.speech.recordings.length).toBeGreaterThan(1);
    expect(talks()).toEqual([]);
    // The second click ends the dictation, and the same microphone is the companion's again.
    await dictate.click();
    await said("Mend the door");
  });

  it("hears on after an answer that was stopped", async () => {
    await openPanel(async () => {
      await useSpeech();
      // Before the first request the user asks for a story; after it, whatever is heard next is
      // "Something else". That can reach the log only if listening goes on after Stop.
      bed.provider.speech.recognise = () => (talks().length ? "Something else" : "Tell me a story");
      bed.provider.nextRound({ silence: true });
      bed.provider.nextRound("Gladly.");
    });
    // It already shows that it thinks while the words are still being recognised.
    await expect.poll(() => talks().length).toBe(1);
    await button("Stop").click();
    await said("Something else");
    await said("Gladly.");
  });

  it("notices a microphone that is unplugged, and one that is plugged in", async () => {
    await openPanel(async () => {
      await useSpeech();
      bed.provider.speech.recognise = () => "";
    });
    const listening = page.getByText("Listening", { exact: true });
    const unavailable = page.getByText(/^Microphone unavailable/);
    const choose = (mode: string) => page.getByText(mode, { exact: true }).click();
    await listening.waitFor();
    await choose("Text");
    // Not awaited here: it settles when the page opens the microphone, which happens only after
    // "Voice" is chosen below. Waiting at this point would never end.
    const opened = page.evaluateHandle(
      () =>
        new Promise<MediaStreamTrack>((resolve) => {
          const { mediaDevices } = navigator;
          const open = mediaDevices.getUserMedia.bind(mediaDevices);
          mediaDevices.getUserMedia = async (wish) => {
            const stream = await open(wish);
            // Once the first stream is open, each further request fails, so the companion can't
            // quietly change to another microphone when this one is lost.
            mediaDevices.getUserMedia = () => Promise.reject(new Error("There is no other"));
            resolve(stream.getTracks()[0]);
            return stream;
          };
        }),
    );
    await choose("Voice");
    const track = await opened;
    // The event is sent by hand, so it would be lost if it came before the page had set its
    // handler.
    await expect.poll(() => track.evaluate(({ onended }) => onended !== null)).toBe(true);
    await track.evaluate((lost) => lost.dispatchEvent(new Event("ended")));
    await unavailable.waitFor();
    await page.getByLabel("Message the Companion").waitFor();

    const plug = (isIn: boolean) =>
      page.evaluate((isIn) => {
        const { mediaDevices } = navigator;
        // The replacements are properties of this one object. Deleting them uncovers the browser's
        // own functions again, and deleting one that isn't there does nothing.
        Reflect.deleteProperty(mediaDevices, "getUserMedia");
        if (isIn) Reflect.deleteProperty(mediaDevices, "enumerateDevices");
        else mediaDevices.enumerateDevices = async () => [];
        // The browser doesn't notice the replaced functions, so the change has to be announced to
        // the page.
        mediaDevices.dispatchEvent(new Event("devicechange"));
      }, isIn);
    await plug(false);
    await choose("Voice");
    // The notice from the lost track may still be on the page, hence the last one.
    await unavailable.last().waitFor();
    expect(await listening.count()).toBe(0);
    await plug(true);
    await listening.waitFor();
    expect(await unavailable.count()).toBe(0);

    // Who speaks types while it's gone, and needs no click when it's back.
    await plug(false);
    // Without a microphone the message field takes the place of listening, and goes back to it by
    // itself when one is plugged in.
    await page.getByLabel("Message the Companion").waitFor();
    await plug(true);
    await listening.waitFor();
  });

  it("answers a spoken turn aloud, and stops when the user talks over it", async () => {
    await openPanel(async () => {
      await useSpeech();
      bed.provider.speech.recognise = () => (talks().length ? "Stop that" : "Tell me a story");
      // A tone so long that it's still playing when the next words are recognised; the
      // interruption has to be what ends it.
      bed.provider.speech.voice = () => writeWav(tone(60_000), 24_000);
      bed.provider.nextRound("Once upon a **time**. ", { silence: true });
      bed.provider.nextRound("As you wish.");
    });
    await said("Tell me a story");
    await page.getByText("Speaking", { exact: true }).waitFor();
    await said("As you wish.");
    // The stars of the Markdown aren't read out. The request checked next still has them, as the
    // talk keeps the answer as it was written.
    expect(bed.provider.speech.spoken[0].input).toBe("Once upon a time.");
    // The second request holds the part of the answer that had come before the user spoke. The
    // texts are trimmed because that part ends in a space.
    expect(talks()[1].messages.map(({ text }) => text.trim())).toEqual([
      "Tell me a story",
      "Once upon a **time**.",
      "Stop that",
    ]);
  });
});
