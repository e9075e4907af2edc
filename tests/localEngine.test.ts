/*
 * Exercises the local model feature from download to engine shutdown, partly through the window
 * and partly by requests to the host. The main group runs against a fake hub, whose queued mishaps
 * spoil downloads, and a fake engine installed in the testbed's data directory. Its tests share
 * one hub and one testbed, so the cleanup after each test has to leave no download, engine or
 * model behind. Two tests at the end open a testbed of their own: one where the engine is missing,
 * one with a real engine.
 */
import { randomBytes } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, rm, stat, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, describe, expect, it } from "vitest";
import { fakeEngineAt, type Hub, installFakeEngine, putModel, startHub, tinyModel } from "./support/engine";
import { cachedShareOfFirstRequest } from "./support/engine/firstRequest";
import type { SeenRequest } from "./support/provider";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

/**
 * 4 + 8,388,608 bytes make 8,388,612, so half a download is 4,194,306. Random content makes a
 * misplaced or repeated piece show up in the comparison with the finished file.
 */
const CONTENT = Buffer.concat([Buffer.from("GGUF"), randomBytes(8 * 1024 * 1024)]);
const MODEL = "qwen3-4b";

let hub: Hub;
let bed: Testbed;
/**
 * Reads `bed` at each call, so the helpers follow whichever testbed a test has opened. Without
 * names it gives the directory that holds the models.
 */
const at = (...names: string[]) => join(bed.dataDir, "local-models", ...names);
const file = () => at(MODEL, "Qwen3-4B-Q4_K_M.gguf");
const install = (id = MODEL) => bed.client.request("local-llm:install", id);
const engine = () => bed.client.request("local-llm:get-engine-state");
/**
 * Asks for the address anew each time, because a restarted engine can listen on another port.
 */
const enginePid = async () => (await fakeEngineAt((await engine()).baseUrl)).pid;
/**
 * Reads the state letter from Linux's /proc: running, sleeping or in uninterruptible wait count as
 * alive. A zombie (Z) doesn't, nor does a process whose entry is gone, which reads as an empty
 * text.
 */
const isAlive = async (pid: number) =>
  / [RSD] /.test(await readFile(`/proc/${pid}/stat`, "utf8").catch(() => ""));

async function crashAndRecover(): Promise<void> {
  // Counted before the kill, so that the slice below holds just the states this crash brought
  // about. If 5 events were heard earlier, the comparison begins at the sixth.
  const heard = bed.client.events("local-llm:engine-state").length;
  process.kill(await enginePid(), "SIGKILL");
  const statuses = () => bed.client.events("local-llm:engine-state").map(({ status }) => status);
  // The exact list also fails on a state too many, such as a second restart.
  await expect.poll(() => statuses().slice(heard)).toEqual(["restarting", "ready"]);
}

describe("with a stand-in for the engine", () => {
  beforeAll(async () => {
    hub = await startHub(CONTENT);
    const env = () => ({ HF_ENDPOINT: hub.address, VANTRE_LLAMA_SERVER: "" });
    bed = await openTestbed({ opensProject: true, env });
    await installFakeEngine(bed.dataDir, bed.provider.address);
  });
  afterEach(async () => {
    // Cancelling and stopping come before the removal; otherwise a running download or engine
    // could still be using the files.
    await bed.client.request("local-llm:cancel");
    await bed.client.request("local-llm:stop-engine");
    await rm(at(), { recursive: true, force: true });
    // Fresh arrays, since tests compare `starts` from its first entry and a leftover mishap would
    // spoil the next test's download.
    Object.assign(hub, { starts: [], mishaps: [] });
  });
  afterAll(() => Promise.all([bed.close(), hub.stop()]));

  it("installs over a cut connection, warms, chats, recovers from a crash and uninstalls, in the window", async () => {
    const browser = await launchBrowser();
    try {
      let page = await openWindow(browser, bed.vantre.address);
      const panel = () => page.getByRole("region", { name: "Local model" });
      const openPanel = () =>
        page.evaluate('dispatchEvent(new CustomEvent("open-settings", { detail: { tab: "models" } }))');
      await page.getByText("No AI models are available").waitFor();
      await openPanel();
      // Every start is followed by a warming, which mustn't take the answer of a chat.
      const isWarming = ({ body }: SeenRequest) => (body.max_tokens ?? body.max_completion_tokens) === 1;
      bed.provider.whenever(isWarming, ["Warm"]);
      hub.mishaps.push("cut");
      await panel().getByRole("button", { name: "Install best model for this system" }).click();
      await panel().getByText("The download broke off").waitFor();
      await panel().getByRole("button", { name: "Resume" }).click();
      await panel().getByText("warmed on this machine").waitFor();
      // The second request began past byte zero, so Resume went on from what the cut had left.
      expect(hub.starts[1]).toBeGreaterThan(0);

      await page.keyboard.press("Escape");
      const { displayName = "" } = await engine();
      await page.getByRole("button", { name: new RegExp(`Main model: .*${displayName}`) }).waitFor();
      /** The window learns a moment after the host that the engine runs. Until then, no message can be sent. */
      const hearsOfEngine = () =>
        page.getByText(/engine is stopped|Starting .*engine/).waitFor({ state: "hidden" });
      // The answer is queued before Enter is pressed, so that it's there when the request arrives.
      // Each call needs a text of its own: one already on the page would end the wait at once.
      const say = async (answer: string) => {
        await hearsOfEngine();
        bed.provider.nextRound(answer);
        await page.getByRole("textbox", { name: "Message" }).fill("Say something");
        await page.keyboard.press("Enter");
        await page.getByText(answer).waitFor();
      };
      await say("From this computer.");
      // Other requests may carry no tools; of those that do, the last two are the warming and the
      // chat message.
      const [warming, real] = bed.provider.requests.filter(({ tools }) => tools.length > 0).slice(-2);
      const beginningOf = ({ body }: SeenRequest) => [
        body.model,
        body.tools,
        (body.messages as unknown[])[0],
      ];
      expect([warming, real].map(isWarming)).toEqual([true, false]);
      // A prompt cache helps only as far as two prompts begin alike. The warming must therefore
      // send the same model, tools and first message as the chat.
      expect(beginningOf(warming)).toEqual(beginningOf(real));

      await crashAndRecover();
      await say("Back again.");

      await page.close();
      // After the kill, the new host leaves the engine stopped until the user starts it, which the
      // next steps go through.
      await bed.restart("SIGKILL");
      page = await openWindow(browser, bed.vantre.address);
      const picker = page.getByRole("button", { name: "Main model" });
      await picker.click();
      await page.getByText("Engine stopped — start it to use this model").waitFor();
      await picker.click();
      await page.getByRole("button", { name: "Start engine" }).click();
      await expect.poll(engine).toMatchObject({ status: "ready" });
      await hearsOfEngine();
      // The engine has another port than when the message was sent.
      bed.provider.nextRound("On another day.");
      const sent = page.locator('[data-component="UserMessage"]').last();
      await sent.hover();
      await sent.getByRole("button", { name: "Resend message" }).click();
      await page.getByText("On another day.").waitFor();

      // Taken while the engine still answers; after the uninstall there is no one left to ask for
      // it.
      const pid = await enginePid();
      await openPanel();
      await panel().getByRole("listitem").getByRole("button", { name: "Uninstall" }).click();
      await panel().getByRole("button", { name: "Confirm uninstall" }).click();
      await panel().getByText("No models are installed").waitFor();
      // The model's directory is gone and so is the process that served from it.
      expect([await readdir(at()), await isAlive(pid)]).toEqual([[], false]);

      // Nothing is downloaded again before the user has seen how much it is, and has asked for it.
      const downloads = hub.starts.length;
      expect((await bed.client.request("local-llm:start", MODEL)).phase).toBe("idle");
      const isGone = page.getByText(`${displayName} isn't installed any more.`);
      await page.keyboard.press("Escape");
      await isGone.waitFor();
      await page.reload();
      await isGone.waitFor();
      await page.getByRole("button", { name: "Pick another model" }).click();
      await page.getByText("Not installed any more").waitFor();
      await page.keyboard.press("Escape");
      expect(hub.starts).toHaveLength(downloads);
      await page.getByRole("button", { name: /^Install again \(\d.* GB\)$/ }).click();
      await expect.poll(engine).toMatchObject({ status: "ready" });
      await isGone.waitFor({ state: "hidden" });
      await say("Here again.");
    } finally {
      await browser.close();
    }
  });

  it("asks before another model takes the engine from a working chat, which is told at once", async () => {
    // The files are put in place directly, so `install` has nothing to download and goes on to
    // start the engine.
    await Promise.all([putModel(bed.dataDir, "one", "GGUF"), putModel(bed.dataDir, "two", "GGUF")]);
    // The first window of a host has the project open.
    await bed.restart();
    await install("one");
    const browser = await launchBrowser();
    try {
      const page = await openWindow(browser, bed.vantre.address);
      const pick = async (model: RegExp) => {
        await page.getByRole("button", { name: "Main model" }).click();
        await page.getByRole("option", { name: model }).first().click();
      };
      await pick(/^one/i);
      // The answer begins and then falls silent, which keeps the chat at work while the other
      // model is asked for.
      bed.provider.nextRound("It begins", { silence: true });
      await page.getByRole("textbox", { name: "Message" }).fill("Work for long");
      await page.keyboard.press("Enter");
      await page.getByText("It begins").waitFor();
      // Asked past the window, the host itself refuses. The dialog below is the window's way of
      // letting the user decide.
      await expect(install("two")).rejects.toThrow("These chats work with the local engine");

      const question = page.getByRole("alertdialog", { name: "Break off this work?" });
      await pick(/^two/i);
      await question.getByRole("button", { name: "Let it work" }).click();
      // Declining must leave the engine with its first model.
      expect((await engine()).modelId).toBe("one");
      await pick(/^two/i);
      await question.waitFor();
      const title = await page.getByRole("tab", { selected: true }).first().innerText();
      // The question lists the chat that would be broken off, by the title on its tab, and no
      // other.
      expect(await question.getByRole("listitem").allInnerTexts()).toEqual([title.trim()]);
      await question.getByRole("button", { name: "Break off" }).click();
      // The short limit is the point: the chat has to hear of the switch itself, not find out when
      // a silent request times out.
      await page
        .getByText(/one.* no longer runs: the local engine was started with two/i)
        .waitFor({ timeout: 5000 });
      await expect.poll(engine).toMatchObject({ status: "ready", modelId: "two" });

      // No chat is working now, so the host lets the engine change hands without refusing. The
      // open chat still belongs to "two" and must say so after the reload.
      await install("one");
      await page.reload();
      await page.getByText("two's engine is stopped").waitFor();
    } finally {
      await browser.close();
    }
  });

  it("keeps a cancelled download over a network's sign-in page, and begins anew where the hub knows no ranges", async () => {
    // The mishaps are used up in order, one for each of the three download requests below: the
    // first stalls halfway, the second gets a web page, the third gets the whole file in spite of
    // its offset.
    hub.mishaps.push("stall", "signInPage", "noRanges");
    const first = install();
    // Polled, because the partial file appears only once the download is under way. The stall
    // holds it at 4,194,306 bytes.
    await expect.poll(async () => (await stat(`${file()}.part`)).size).toBe(CONTENT.length / 2);
    await expect
      .poll(() => bed.client.events("local-llm:progress").at(-1))
      .toMatchObject({ receivedBytes: CONTENT.length / 2, bytesPerSecond: 0 });
    // A second model can't be downloaded while the first is still coming in.
    await expect(install("qwen3-8b")).rejects.toThrow("Another model");
    await bed.client.request("local-llm:cancel");
    // Cancelling resolves the pending install with "idle"; it doesn't reject it.
    expect((await first).phase).toBe("idle");
    expect((await bed.client.request("local-llm:get-state")).installed).toEqual([]);

    // The sign-in page must not be written into the partial file, which stays good for another
    // attempt.
    expect(await install()).toMatchObject({ resumable: true, error: expect.stringContaining("web page") });
    expect((await install()).phase).toBe("ready");
    // The third request asks from the middle again, which shows that the sign-in page added
    // nothing to the partial file.
    expect(hub.starts).toEqual([0, CONTENT.length / 2, CONTENT.length / 2]);
    // Had the full answer been appended to the half already there, the file would have 12,582,918
    // bytes instead of 8,388,612.
    expect((await readFile(file())).equals(CONTENT)).toBe(true);
  });

  it("tells a disk that fills midway, and uninstalls what has come", async () => {
    await mkdir(at(MODEL), { recursive: true });
    // Linux fails every write to /dev/full with "no space left", so the download meets a full disk
    // without one having to be filled.
    await symlink("/dev/full", `${file()}.part`);
    expect(await install()).toMatchObject({
      resumable: true,
      error: expect.stringContaining("disk is full"),
    });
    // Uninstalling also works for a model that never finished, and takes its partial file along.
    await bed.client.request("local-llm:uninstall", MODEL);
    expect(await readdir(at())).toEqual([]);
  });

  it.each([
    ["a wrong byte", "checksum", { mishaps: ["wrongByte"] }],
    ["more bytes than were listed", "checksum", { size: 1000 }],
    ["a listing without a checksum", "no checksum", { oid: undefined }],
    ["too small a disk", "free space", { size: 2 ** 50 }],
  ])(
    "keeps and starts nothing after %s",
    async (_what, words, { mishaps = [], ...listed }: Record<string, unknown>) => {
      const { lfs } = hub;
      // Each row overrides part of the listing. An explicit `oid: undefined` replaces the real
      // checksum, and 2 ** 50 bytes, a pebibyte, is more than the disk is expected to have free.
      Object.assign(hub, { mishaps, lfs: { ...lfs, ...listed } });
      const outcome = await install();
      // Put back before the expectations, since a failing one would otherwise leave the altered
      // listing to later tests; the cleanup resets only `starts` and `mishaps`.
      hub.lfs = lfs;
      expect(outcome).toMatchObject({
        phase: "failed",
        resumable: false,
        error: expect.stringContaining(words),
      });
      // A directory that was never made is as good as an empty one.
      expect(await readdir(at(MODEL)).catch(() => [])).toEqual([]);
      expect((await engine()).status).toBe("stopped");
    },
  );

  it("serves the user's own files one at a time, and takes no id for a path", async () => {
    await Promise.all([putModel(bed.dataDir, "one", "GGUF"), putModel(bed.dataDir, "two", "GGUF")]);
    // A hidden file with a model's ending lies beside the real one. Picking it would give the
    // engine a broken model.
    await writeFile(at("one", "._one-Q8_0.gguf"), "broken");
    expect((await install("one")).phase).toBe("ready");
    const { pid, flags } = await fakeEngineAt((await engine()).baseUrl);
    // The engine must listen on the loopback address alone and name localhost as the origin it
    // accepts.
    expect(flags.join(" ")).toMatch(/--host 127\.0\.0\.1 .*--cors-origins localhost/);
    await install("two");
    // Changing models ends the first process, and the empty `starts` shows that nothing was
    // fetched for files already there.
    expect([await isAlive(pid), (await engine()).modelId, hub.starts]).toEqual([false, "two", []]);

    // Joined to the models' directory, such ids would lead elsewhere: "../engine" to its
    // neighbour, "one/../two" to a model under a false name. Uninstalling rejects them, while
    // installing resolves with "failed".
    for (const id of ["../engine", "..", "", "one/../two"]) {
      await expect(bed.client.request("local-llm:uninstall", id)).rejects.toThrow("no installed model");
      expect((await install(id)).phase).toBe("failed");
    }
    // Both models and the engine's directory next to them have survived the attempts.
    expect([await readdir(at()), existsSync(at("..", "engine"))]).toEqual([["one", "two"], true]);
  });

  it("tells a model that doesn't load from one that was stopped while it loaded", async () => {
    await Promise.all([putModel(bed.dataDir, "broken", "broken"), putModel(bed.dataDir, "slow", "slow")]);
    expect((await install("broken")).phase).toBe("failed");
    expect(await engine()).toMatchObject({
      status: "crashed",
      logTail: expect.arrayContaining(["invalid magic characters"]),
    });
    // Not awaited, so that the cancel arrives while the engine is still starting. That counts as
    // "idle" and "stopped", whereas a model that can't load ends as "failed" and "crashed".
    const slow = install("slow");
    await expect.poll(engine).toMatchObject({ status: "starting" });
    await bed.client.request("local-llm:cancel");
    expect([(await slow).phase, (await engine()).status]).toEqual(["idle", "stopped"]);
  });

  it("gives up at the fourth crash", async () => {
    await putModel(bed.dataDir, "own", "GGUF");
    await install("own");
    // Three crashes are each followed by a restart. The fourth, below, must end in "crashed" with
    // the signal named in the error.
    for (let crashes = 0; crashes < 3; crashes++) await crashAndRecover();
    process.kill(await enginePid(), "SIGKILL");
    await expect.poll(engine).toMatchObject({ status: "crashed", error: expect.stringContaining("SIGKILL") });
  });

  it.each(["SIGTERM", "SIGKILL"] as const)(
    "leaves no engine behind when the host ends by %s",
    async (signal) => {
      await putModel(bed.dataDir, "own", "GGUF");
      await install("own");
      // Remembered before the restart, because the new host no longer knows the old engine. With
      // SIGKILL the old host can't stop its child, so the engine has to end some other way.
      const pid = await enginePid();
      await bed.restart(signal);
      await expect.poll(() => isAlive(pid)).toBe(false);
    },
  );
});

it("downloads nothing without an engine, and says where it's expected", async () => {
  // Both addresses lead nowhere. An error that names the engine's path shows that the missing
  // engine was noticed before any download was tried.
  const env = () => ({ VANTRE_LLAMA_SERVER: "/nowhere/llama-server", HF_ENDPOINT: "http://127.0.0.1:1" });
  bed = await openTestbed({ env });
  try {
    expect((await bed.client.request("local-llm:get-state")).engineBinaryAvailable).toBe(false);
    expect((await install()).error).toContain("/nowhere/llama-server");
  } finally {
    await bed.close();
  }
});

// Runs only where the variable names a real engine; elsewhere it's skipped, not failed.
it.skipIf(!process.env.VANTRE_LLAMA_SERVER)(
  "fills the cache of the real engine, which VANTRE_LLAMA_SERVER names",
  async () => {
    bed = await openTestbed();
    try {
      await putModel(bed.dataDir, "tiny", tinyModel());
      const request = { modelId: "tiny", project: bed.project.path, isWarmed: true };
      // More than nine tenths of the first request must come out of the cache that the warming
      // filled.
      expect(await cachedShareOfFirstRequest(bed.client, request)).toBeGreaterThan(0.9);
      const { baseUrl } = await engine();
      const listing = await fetch(`${baseUrl}/models`, { headers: { origin: "https://elsewhere.example" } });
      // The answer to a foreign origin may carry neither a wildcard nor that origin. A missing
      // header reads as an empty text and passes.
      expect(listing.headers.get("access-control-allow-origin") ?? "").not.toMatch(/\*|elsewhere/);
      expect(await listing.json()).toMatchObject({ data: [{ id: at("tiny", "tiny-Q8_0.gguf") }] });
      await bed.client.request("local-llm:stop-engine");
      expect((await engine()).status).toBe("stopped");
    } finally {
      await bed.close();
    }
  },
  300_000,
);
