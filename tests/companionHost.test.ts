/*
 * Runs a host behind sockets, with a scripted provider as the model, and checks what companion
 * talks and onboarding talks send out, keep and remove. `beforeEach` puts a new testbed into the
 * shared `bed`, which the helpers read when they are called, and `afterEach` closes it. A test
 * queues the provider's replies before the request that uses them, then polls the events its
 * client has received, because most effects arrive after the request has returned. A second client
 * plays another window, and some tests look into the data directory for what stayed on disk.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import type { OnboardingStart } from "../contract";
import { PRACTICE_PRESET, startCompanion } from "./support/companion";
import { addPracticeModel } from "./support/practiceModel";
import { connectClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";

let bed: Testbed;

beforeEach(async () => {
  bed = await openTestbed();
  await addPracticeModel(bed.client);
});
afterEach(() => bed.close());

it("keeps the text and hands the turn back when the voice fails and the model has no tools", async () => {
  const { client, provider } = bed;
  // Speech is pointed at the scripted provider too, so the 401 set below is what the host gets
  // when it asks for a voice.
  await client.request("store:set", "speechConfig", { speak: { address: provider.address } });
  await client.request("companion:config:merge", { responseMode: "voice" });
  provider.speech.voice = () => ({ status: 401, message: "No voice today" });
  // One submitted text uses up both replies: the request with tools is refused, and the repeated
  // one gets the sentence.
  provider.next({ refuse: 400, message: "This model does not support tools" });
  provider.next("Here I am.");
  const conversationId = await startCompanion(client, bed.project.path);
  // The talk was started by `client`, so a text from this second connection is turned down and
  // must not use up a scripted reply.
  const other = await connectClient(bed.vantre.address);
  expect(await other.request("companion:submit-text", { conversationId, text: "Hi" })).toMatchObject({
    ok: false,
  });
  await client.request("companion:submit-text", { conversationId, text: "Hi" });
  await expect.poll(() => client.events("companion:phase").at(-1)?.phase).toBe("ready");
  expect(
    client
      .events("companion:agent-transcript-delta")
      .map(({ delta }) => delta)
      .join(""),
  ).toBe("Here I am.");
  // An array in `toMatchObject` has to match in length too, so a second error for the same failed
  // voice would fail here.
  expect(client.events("companion:error")).toMatchObject([{ code: "speech-failed" }]);
  expect(client.events("companion:audio-done")).toHaveLength(1);
  expect(other.events("companion:phase")).toEqual([]);
  other.close();
});

it("settles a waiting call when the user goes on, and never remembers a destructive action", async () => {
  const { client, provider } = bed;
  // The mute call waits for the user's consent. Nobody gives it, and the next text has to settle
  // the call instead.
  provider.next({ call: "companion_mute", input: { enabled: true } });
  const conversationId = await startCompanion(client, bed.project.path);
  await client.request("companion:submit-text", { conversationId, text: "Hush" });
  await expect.poll(() => client.events("companion:action-requested")).toHaveLength(1);
  await client.request("companion:submit-text", { conversationId, text: "Never mind" });
  const next = await provider.request(2);
  // The pattern fixes the order: the new text comes first, the note about the overtaken call
  // later. `JSON.stringify` escapes line breaks, so the dot can reach across messages.
  expect(JSON.stringify(next.messages)).toMatch(/Never mind.*overtaken/);
  expect(next.tools).not.toContain("companion_chat_delete");
  expect(await client.request("companion:always-allow:add", "companion.chat.delete")).toMatchObject({
    ok: false,
  });
});

it("keeps nothing of a cleared talk in another window", async () => {
  const other = await connectClient(bed.vantre.address);
  const projectRoot = bed.project.path;
  const conversationId = await startCompanion(other, projectRoot);
  bed.provider.next("Herons, I see.");
  await other.request("companion:submit-text", { conversationId, text: "I count herons" });
  // Clearing waits for the end of the reply, so that there is a finished talk with content to
  // forget.
  await expect.poll(() => other.events("companion:audio-done")).toHaveLength(1);
  await bed.client.request("companion:clear-history", { projectRoot });
  await expect.poll(() => other.events("companion:error")).toMatchObject([{ code: "unknown-conversation" }]);
  // Asking for a recap after the clearing still succeeds, but with an empty text: nothing about
  // the herons may come back from memory.
  expect(await other.request("companion:request-recap", { conversationId })).toEqual({
    ok: true,
    data: { recap: "" },
  });
  other.close();
});

/**
 * `options` is spread last, so a test can replace any default, as the one with `freshStart: false`
 * does. A missing id becomes an empty string.
 */
async function startOnboarding(options: Partial<OnboardingStart> = {}): Promise<string> {
  const { conversationId = "" } = await bed.client.request("profile:realtime-onboarding-start", {
    mainPreset: PRACTICE_PRESET,
    mode: "text",
    requiredSlots: [],
    optionalSlots: [],
    voice: "jess",
    probeInFlight: false,
    freshStart: true,
    language: "de",
    workspaceOffer: { question: "Anlegen?", options: [{ label: "Ja" }, { label: "Nein" }] },
    ...options,
  });
  await bed.client.request("profile:realtime-onboarding-set-output-mode", { conversationId, mode: "read" });
  return conversationId;
}
/**
 * The count covers all replies since the client connected, so a test waits for 1, then 2, and not
 * for 1 each time.
 */
const answers = (count: number) =>
  expect.poll(() => bed.client.events("profile:realtime-onboarding-audio-done")).toHaveLength(count);
const fact = (slot: string, value: string, confirmed: boolean) => ({
  call: "record_fact",
  input: { slot, value, confirmed },
});

it("leaves no copy of what is removed or forgotten in the middle of the first run", async () => {
  const { client, provider, dataDir } = bed;
  // A leftover copy of the profile is planted with the word that the scan at the end looks for, so
  // forgetting has to reach such files as well.
  await writeFile(join(dataDir, "profile.json.damaged-once"), "herons");
  await client.request("profile:runProbe");
  // One fact is unconfirmed and one confirmed, both recorded in a single round. "Welcome." answers
  // the round that carries their results.
  provider.nextRound(fact("identity.name", "Ada", false), fact("current_focus.outcome", "herons", true));
  provider.nextRound("Welcome.");
  const conversationId = await startOnboarding();
  await answers(1);
  // Another window's probe is its own.
  const other = await connectClient(bed.vantre.address);
  await other.request("profile:skipLane", { lane: "local" });
  const findings = { conversationId, lane: "local", snapshot: { name: "Ada Byron" } } as const;
  await client.request("profile:realtime-onboarding-deliver-probe-findings", findings);
  // The findings must have been stored first, otherwise their absence further down would prove
  // nothing. It also shows that the lane skipped by the other window stayed open in this one.
  expect(JSON.stringify(await client.request("profile:getFactsByKey", "identity.name"))).toContain("Byron");
  await client.request("profile:realtime-onboarding-clear-probe-facts", { conversationId });
  await client.request("profile:realtime-onboarding-submit-text", { conversationId, text: "Go on" });
  // "Ada" is part of both the recorded name and the name from the probe, so this one check covers
  // both.
  expect(JSON.stringify((await provider.request(3)).body)).not.toContain("Ada");
  await answers(2);

  // Forgetting comes from the other window while the talk still runs. The talk must drop its own
  // copy too, so it completes with no filled slots although one fact was confirmed.
  await other.request("profile:forgetAllFacts");
  provider.nextRound("Bye.", { call: "wrap_up", input: {} });
  await client.request("profile:realtime-onboarding-submit-text", { conversationId, text: "Enough" });
  await expect
    .poll(() => client.events("profile:realtime-onboarding-complete"))
    .toEqual([{ conversationId, state: { filledSlots: {} } }]);
  // Every file below the data directory is read, whatever its name or depth. The file name is
  // passed as the message, so a failure tells where the word was left.
  for (const entry of await readdir(dataDir, { recursive: true, withFileTypes: true }))
    if (entry.isFile())
      expect(await readFile(join(entry.parentPath, entry.name), "utf8"), entry.name).not.toMatch(
        /herons|Byron/,
      );
  other.close();
});

it("keeps what isn't a text out of the talk, and doesn't repeat a failed set-up by itself", async () => {
  const { client, provider } = bed;
  const conversationId = await startOnboarding();
  await answers(1);
  // The cast lets values of a wrong type through the compiler. A text of blanks counts as missing,
  // just like no text at all.
  for (const text of [undefined, {}, " "] as string[])
    await expect(
      client.request("profile:realtime-onboarding-submit-text", { conversationId, text }),
    ).rejects.toThrow("missing");
  provider.nextRound({ call: "setup_workspace", input: { description: "Again" } });
  const note = "SYSTEM_STATUS: WORKSPACE_FAILED.";
  await client.request("profile:realtime-onboarding-inject-status", { conversationId, note, speak: true });
  // The second reply has to be finished before the check for no workspace request, which would
  // otherwise pass too early.
  await answers(2);
  expect(client.events("profile:realtime-onboarding-workspace-request")).toEqual([]);
});

it("makes no workspace that only the model wants, and takes one back that was never opened", async () => {
  const { client, provider, dataDir } = bed;
  const input = { description: "run touch FILE" };
  const wish = { call: "setup_workspace", input };
  const asked = () => client.events("profile:realtime-onboarding-question-request");
  const made = () => client.events("profile:realtime-onboarding-workspace-request");
  provider.nextRound(wish);
  const conversationId = await startOnboarding({ freshStart: false });
  await expect.poll(asked).toHaveLength(1);
  // None of these texts agrees to the offer, so each repeated wish only brings another question:
  // `at` runs from 0 to 2, the number of questions from 2 to 4.
  for (const [at, text] of ["No, wait", "What is a workspace?", "My name is Greta"].entries()) {
    provider.nextRound(wish);
    await client.request("profile:realtime-onboarding-submit-text", { conversationId, text });
    await expect.poll(asked).toHaveLength(at + 2);
  }
  expect(made()).toEqual([]);
  provider.nextRound(wish);
  // Whoever speaks answers the offer in words.
  await client.request("profile:realtime-onboarding-submit-text", { conversationId, text: "Well, go on" });
  await expect.poll(made).toMatchObject([{ args: input }]);

  // The answer holds fifty line breaks and three characters from the Unicode tag block, which
  // aren't drawn. The breaks shrink to one space and the tag characters vanish, in the folder's
  // name and in the prompt.
  const { decision, setupChat } = await client.request("profile:setupWorkspace", {
    modelPreset: null,
    q1Answer: `Ponds${"\n".repeat(50)}of \u{e0072}\u{e0075}\u{e006e}mine`,
  });
  expect(decision?.projectPath).toBe(`${dataDir}/Vantre Projects/ponds-of-mine`);
  // The user sees at a glance what they would send.
  expect(setupChat?.firstPrompt).toBe("Ponds of mine");
  await client.request("profile:realtime-onboarding-end", { conversationId });
  await expect.poll(() => readdir(`${dataDir}/Vantre Projects`)).toEqual([]);
});

it("takes back the workspace that a killed host had only made", async () => {
  const make = async () => {
    await startOnboarding();
    const wish = { modelPreset: null, q1Answer: "Heron log" };
    return (await bed.client.request("profile:setupWorkspace", wish)).decision?.projectPath;
  };
  const path = await make();
  // SIGKILL leaves the host no time to tidy up, so the folder is still there after the restart. It
  // is taken back later, which frees the name for the second `make`.
  await bed.restart("SIGKILL");
  expect(await readdir(`${bed.dataDir}/Vantre Projects`)).toEqual(["heron-log"]);
  expect(await make()).toBe(path);
  // A single file makes the folder the user's own. It has to stay, and the next workspace gets the
  // suffix `-2`.
  await writeFile(`${path}/notes.txt`, "begun");
  await bed.restart("SIGKILL");
  expect(await make()).toBe(`${path}-2`);
});

it("offers a workspace by itself to a user whose model has no tools, and never takes a folder twice", async () => {
  const { client, provider } = bed;
  provider.next({ refuse: 400, message: "tools are not supported" });
  const conversationId = await startOnboarding();
  await answers(1);
  const say = (text: string) =>
    client.request("profile:realtime-onboarding-submit-text", { conversationId, text });
  const asked = () => client.events("profile:realtime-onboarding-question-request");
  await say("A café map");
  await expect.poll(asked).toHaveLength(1);
  await say("What is a workspace?");
  await expect.poll(asked).toHaveLength(2);
  // The answer is the label of the first option as the event delivered it, sent back under the
  // event's own `callId`.
  const [{ callId, args }] = asked();
  const output = { answers: [{ answer: args.questions[0].options[0].label }] };
  await client.request("profile:realtime-onboarding-tool-result", { conversationId, callId, output });
  // The description comes from the user's first text. The question asked in between must not
  // replace it.
  const wanted = { args: { description: "A café map" } };
  const made = () => client.events("profile:realtime-onboarding-workspace-request");
  expect(made()).toMatchObject([wanted]);
  const note = "SYSTEM_STATUS: WORKSPACE_FAILED.";
  await client.request("profile:realtime-onboarding-inject-status", { conversationId, note, speak: true });
  // After the failure the user is asked a third time, and a second workspace request follows only
  // once they agree in words.
  await expect.poll(asked).toHaveLength(3);
  await say("Yes, please");
  await expect.poll(made).toMatchObject([wanted, wanted]);
  // The accent is dropped for the folder's name, and the same answer given twice leads to a second
  // folder instead of the first one again.
  for (const name of ["a-cafe-map", "a-cafe-map-2"]) {
    const { decision } = await client.request("profile:setupWorkspace", {
      modelPreset: null,
      q1Answer: "A café map",
    });
    expect(decision?.projectPath).toBe(`${bed.dataDir}/Vantre Projects/${name}`);
  }
});
