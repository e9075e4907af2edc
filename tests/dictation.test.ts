/*
 * Tests voice input and output, first as bare requests of a realtime session, then in a browser
 * whose microphone plays spoken words. The testbed's provider acts as the speech service: hear
 * queues answers for the next recordings, recognise and voice are replaced for other behaviour,
 * and recordings keeps what arrived. Each test gets its own bed and has to point Vantre at a
 * service itself, while the browser with its microphone is started once for all window tests.
 */
import { writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished } from "vitest";
import { bytesOfPcm, joinPcm, type Pcm, tone } from "../host/voice/speech/pcm";
import { microphoneFlags, recognise, say } from "./support/microphone";
import { addPracticeModel } from "./support/practiceModel";
import { needsProgram } from "./support/programs";
import { connectClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, makeFolder, openWindow } from "./support/vantre";

let bed: Testbed;

beforeEach(async () => {
  bed = await openTestbed({
    opensProject: true,
    // Overrides the variables of the desktop session. The message about a missing display, checked
    // on Linux in a later test, depends on them.
    env: () => ({ DISPLAY: "", WAYLAND_DISPLAY: "", XDG_SESSION_TYPE: "" }),
  });
});
afterEach(() => bed?.close());

const chooseService = () =>
  bed.client.request("store:set", "speechConfig", { listen: { address: bed.provider.address } });

describe("a session", () => {
  // The zero samples after the tone are a pause, which ends a phrase. Such a phrase is transcribed
  // while the stream goes on, whereas a tone without a pause waits for the commit.
  const phrase = joinPcm([tone(2000), new Int16Array(24_000)]);
  const stream = (pcm: Pcm) =>
    bed.client.request("realtime-stream-audio", "s", bytesOfPcm(pcm).toString("base64"));

  it("tells all its text so far to its own page, and the final only after the commit", async () => {
    const { client, provider } = bed;
    expect(await client.request("realtime-start-session", "s")).toMatchObject({
      errorCode: "VOICE_INVALID_KEY",
    });
    await chooseService();
    // A second connection uses the same session name, s, so the host has to tell the two sessions
    // apart by more than their name.
    const other = await connectClient(bed.vantre.address);
    for (const page of [client, other]) await page.request("realtime-start-session", "s");
    // The second phrase meets the failure and is tried again, so it takes two answers. The first
    // phrase, the second with its retry, and the rest sent at the commit make the four recordings
    // counted at the end.
    provider.speech.hear("One.", { status: 500, message: "Busy" }, "Two.", "Three.");
    await stream(joinPcm([phrase, phrase]));
    await expect
      .poll(() => client.events("realtime-transcription-delta").map(({ delta }) => delta))
      .toEqual(["One.", "One. Two."]);
    expect(client.events("realtime-transcription")).toEqual([]);
    await stream(tone(500));
    expect(await client.request("realtime-commit-audio", "s")).toEqual({ pending: true });
    // This page has streamed nothing, so there is nothing to wait for, and its final text comes
    // out empty.
    expect(await other.request("realtime-commit-audio", "s")).toEqual({ pending: false });
    await expect
      .poll(() => client.events("realtime-transcription"))
      .toMatchObject([{ transcript: "One. Two. Three." }]);
    await expect.poll(() => other.events("realtime-transcription")).toMatchObject([{ transcript: "" }]);
    expect(provider.speech.recordings).toHaveLength(4);
  });

  it("fails once, and at once, when its server dies in mid-sentence", async () => {
    const { client, provider } = bed;
    await chooseService();
    await client.request("realtime-start-session", "s");
    provider.speech.recognise = () => ({ breaksOff: true });
    // Both phrases break off, yet one error is expected. The commit and the end that follow must
    // add neither a second error nor a final text.
    await stream(joinPcm([phrase, phrase]));
    await expect
      .poll(() => client.events("realtime-error"))
      .toMatchObject([{ errorCode: "VOICE_GATEWAY_REJECTED" }]);
    await client.request("realtime-commit-audio", "s");
    await client.request("realtime-end-session", "s");
    expect([client.events("realtime-error").length, client.events("realtime-transcription")]).toEqual([
      1,
      [],
    ]);
  });
});

describe("in a window", () => {
  const hasVoice = needsProgram("flite");
  let folder: Awaited<ReturnType<typeof makeFolder>>;
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    // Leaves browser and folder unset, which the optional calls in the teardown allow for.
    if (!hasVoice) return;
    folder = await makeFolder();
    const words = await say(folder.path, "please open the settings and show me the list of files");
    // Over and over: a busy machine tears holes into what the browser plays.
    browser = await launchBrowser(microphoneFlags(words, true));
  });
  afterAll(() => Promise.all([browser?.close(), folder?.remove()]));
  afterEach(() => page?.close());

  // Functions rather than fixed locators, because open assigns a new page in each test. The filter
  // passes over an editor that is in the page but hidden.
  const editor = () => page.getByTestId("chat-input").filter({ visible: true });
  const microphone = () => page.getByRole("button", { name: "Voice input" });
  // Leaves the focus in the editor, as the tests type through page.keyboard, which writes to
  // whatever has it.
  async function open() {
    await addPracticeModel(bed.client);
    page = await openWindow(browser, bed.vantre.address);
    await editor().click();
  }

  describe("with a real recogniser", () => {
    needsProgram("pocketsphinx_continuous", "pocketsphinx");

    it("takes down what is said while the key is held, behind a mention, and keeps it as a draft", async () => {
      await writeFile(join(bed.project.path, "notes.md"), "");
      await chooseService();
      bed.provider.speech.recognise = (recording) => recognise(folder.path, recording);
      await open();
      await page.keyboard.type("@notes");
      await page.getByRole("option", { name: /notes\.md/ }).click();
      const pills = () => editor().locator("[data-lexical-decorator]").count();
      await expect.poll(pills).toBe(1);

      await page.keyboard.down("ControlRight");
      // The key is still down here: words have to appear during the hold. One of the three spoken
      // words is enough, since a real recogniser can mishear, and the s flag lets the dot cross
      // line breaks.
      await expect
        .poll(() => editor().innerText(), { timeout: 60_000 })
        .toMatch(/notes\.md\s.*(settings|list|files)/s);
      expect(await editor().getAttribute("contenteditable")).toBe("false");
      await page.keyboard.up("ControlRight");
      await expect.poll(() => editor().getAttribute("contenteditable"), { timeout: 60_000 }).toBe("true");
      await page.keyboard.type(" thanks");
      const written = await editor().innerText();
      // Exactly one space may stand between the last dictated word and what is typed after it.
      expect(written).toMatch(/\w thanks$/);

      await page.reload();
      await expect.poll(() => editor().innerText()).toBe(written);
      expect(await pills()).toBe(1);
    });
  });

  it("leaves the shortcuts of the right Ctrl key alone, and stops listening when the chat is closed", async () => {
    await chooseService();
    await open();
    // Waits until the held key has locked the editor, so each shortcut is pressed when the hold
    // has already taken effect.
    const withRightCtrl = async (key: string) => {
      await page.keyboard.down("ControlRight");
      await expect.poll(() => editor().getAttribute("contenteditable")).toBe("false");
      await page.keyboard.press(key);
      await page.keyboard.up("ControlRight");
    };
    // A busy machine must not turn a quick shortcut into a long hold.
    await page.evaluate(() => Object.defineProperty(KeyboardEvent.prototype, "timeStamp", { value: 0 }));
    await page.keyboard.type("one two three");
    // From the end of "one two three", the caret goes before "three", the selection takes "two"
    // with its space, x cuts it and leaves "one three", Home goes to the start, and v pastes to
    // give "two one three".
    for (const key of ["ArrowLeft", "Shift+ArrowLeft", "x", "Home", "v"]) await withRightCtrl(key);
    await expect.poll(() => editor().innerText()).toBe("two one three");

    await page.evaluate(() => {
      // Bound to its owner, as the browser refuses the call without it. The wrapper keeps the
      // stream in window.heard, whose active flag turns false once all its tracks have ended.
      const start = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
      navigator.mediaDevices.getUserMedia = async (wish) =>
        Object.assign(window, { heard: await start(wish) }).heard;
    });
    const isOpen = () => page.evaluate(() => (window as { heard?: MediaStream }).heard?.active);
    await microphone().click();
    await expect.poll(isOpen).toBe(true);
    await page.getByRole("button", { name: "Close", exact: true }).click();
    await expect.poll(isOpen).toBe(false);
  });

  it("gives the message back from a service that doesn't answer", async () => {
    const asked: unknown[] = [];
    const silent = createServer((request) => void asked.push(request.url));
    // Closing a server doesn't end a request that is still waiting, and these are never answered,
    // so their connections are cut as well.
    onTestFinished(() => void silent.closeAllConnections());
    onTestFinished(() => void silent.close());
    await new Promise<void>((resolve) => silent.listen(0, "127.0.0.1", resolve));
    const address = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`;
    await bed.client.request("store:set", "speechConfig", { listen: { address } });
    await open();
    await page.keyboard.type("So");
    const isWritable = () => editor().getAttribute("contenteditable");
    // Two ways out of the wait: Escape, and another click on the microphone. In each round the
    // first click starts the recording and the second ends it, but the editor stays locked until
    // stop gives up on the answer.
    for (const stop of [() => page.keyboard.press("Escape"), () => microphone().click()]) {
      // The list grows over both rounds, so each round compares with its own starting count.
      const before = asked.length;
      await microphone().click();
      await expect.poll(() => asked.length, { timeout: 60_000 }).toBeGreaterThan(before);
      await microphone().click();
      await microphone().and(page.locator('[aria-pressed="false"]')).waitFor();
      expect(await isWritable()).toBe("false");
      await stop();
      await expect.poll(isWritable).toBe("true");
    }
    await editor().click();
    await page.keyboard.press("End");
    await page.keyboard.type(" it goes on");
    expect(await editor().innerText()).toBe("So it goes on");
  });

  it("sends a message with the words that are still being transcribed", async () => {
    await chooseService();
    const { speech } = bed.provider;
    let answer = () => {};
    // A promise runs its function at once, so answer is already the real one when it is called
    // below. Until then, the recording stays unanswered.
    speech.hear(new Promise((resolve) => (answer = () => resolve("Hello there."))));
    await open();
    await page.keyboard.type("Now:");
    await page.keyboard.down("ControlRight");
    await expect.poll(() => speech.recordings.length, { timeout: 60_000 }).toBe(1);
    await page.keyboard.up("ControlRight");
    // Enter comes before the answer, so the message has to wait for the words instead of leaving
    // with "Now:" alone.
    await page.keyboard.press("Enter");
    answer();
    await expect
      .poll(() => bed.provider.requests.at(-1)?.messages.at(-1)?.text)
      .toMatch(/Now: Hello there\./);
  });

  it("leads from the microphone button to a working service, and says what is missing on the way", async () => {
    await open();
    await microphone().click();
    const listen = page.getByRole("group", { name: "Speech recognition" });
    await listen.getByRole("combobox").selectOption({ label: "Another server…" });
    await listen.getByLabel("Address").fill("https://ears.example");
    await listen.getByLabel("Address").press("Enter");
    await listen.getByText("What you say is sent to ears.example.").waitFor();
    // No key has been entered yet, so this first try fails on the key, and the second one, after
    // the key is filled in, succeeds.
    await listen.getByRole("button", { name: "Test" }).click();
    await listen.getByText("Incorrect API key").waitFor();
    await listen.getByLabel("API key (optional)").fill("ears-key");
    await listen.getByRole("button", { name: "Test" }).click();
    await listen.getByText("The service answers.").waitFor();

    await page.getByRole("switch", { name: "Enable global dictation" }).click();
    if (process.platform === "linux") await page.getByRole("alert").getByText("without a display").waitFor();

    await page.keyboard.press("Escape");
    bed.provider.speech.recognise = () => ({ status: 503, message: "Down" });
    await microphone().click();
    await page.getByText("Voice service unavailable. Please try again.").waitFor();
    expect(await editor().getAttribute("contenteditable")).toBe("true");
  });

  it("says a text aloud, in place of the one before, and tells only a failure as one", async () => {
    await bed.client.request("store:set", "speechConfig", { speak: { address: bed.provider.address } });
    await open();
    type Debug = {
      __ttsDebug: { speak(text: string): Promise<boolean>; getState(): { currentLevel: number } };
    };
    const speak = (text: string) =>
      page.evaluate((text) => (window as unknown as Debug).__ttsDebug.speak(text), text);
    const level = () => page.evaluate(() => (window as unknown as Debug).__ttsDebug.getState().currentLevel);
    // Not awaited yet, since the next text is to replace it while it plays.
    const long = speak("x".repeat(4000));
    await expect.poll(level).toBeGreaterThan(0.2);
    // Being replaced by the next text counts as success, so both are true. Only the failing
    // service below gives false.
    expect([await speak("Short."), await long]).toEqual([true, true]);
    await expect.poll(level).toBe(0);
    bed.provider.speech.voice = () => ({ status: 500, message: "Hoarse" });
    expect(await speak("More.")).toBe(false);
  });

  it("lists dictations, retries a failed one, and copies and deletes a selection", async () => {
    const { client, provider } = bed;
    await chooseService();
    // Only one refusal is queued, and the older segment, sent first, is to meet it. The other gets
    // "Hello there.", which nobody queued here.
    provider.speech.hear({ status: 401, message: "No" });
    const ids = [1, 2].map(() => `seg_${crypto.randomUUID()}`);
    // Index 0 starts at the beginning of 1970, index 1 one minute later. The order matters below:
    // the list shows the newest first, so the failed dictation is the last row, while the copied
    // text starts with the oldest.
    for (const [index, segmentId] of ids.entries()) {
      client.send("dictation:segment-begin", {
        segmentId,
        startedAt: new Date(index * 60_000).toISOString(),
      });
      client.send("dictation:segment-chunk", {
        segmentId,
        base64Pcm: bytesOfPcm(tone(500)).toString("base64"),
      });
      client.send("dictation:segment-end", { segmentId, durationMs: 1500, peak: 8000 });
    }
    await open();
    await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
    await page.evaluate(() =>
      window.dispatchEvent(new CustomEvent("open-settings", { detail: { tab: "voice" } })),
    );
    const history = page.locator("#setting-dictation-history");
    await history.getByText("Hello there.").waitFor();
    provider.speech.hear("Oldest first.");
    await history.getByRole("button", { name: "Retry" }).click();
    await history.getByRole("listitem").last().getByText("Oldest first.").waitFor();

    await history.getByLabel("Select all dictations").check();
    await history.getByRole("button", { name: "Copy selected (2)" }).click();
    await expect
      .poll(() => page.evaluate(() => navigator.clipboard.readText()))
      .toBe("Oldest first. Hello there.");
    // The first row is the newest, ids[1]. Once unticked, it is the one that survives the
    // deletion.
    await history.getByLabel("Select dictation").first().uncheck();
    await history.getByRole("button", { name: "Delete selected (1)" }).click();
    await page.getByRole("button", { name: "Yes, delete" }).click();
    await history.getByText("Deleted 1 dictation.").waitFor();
    expect(await client.request("dictation:history-list")).toMatchObject([{ id: ids[1] }]);
  });
});
