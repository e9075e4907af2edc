/*
 * Runs the host on an X desktop, presses real keys with xdotool and checks what arrives in another
 * program, on the clipboard and in the history. What the microphone hears comes from a spoken
 * sentence, and what is recognised comes from the testbed's provider. The tests share one desktop
 * and one host, so typed text, history and settings carry over from one test to the next. Each
 * test therefore waits until dictation is ready before it relies on the shortcut or a helper.
 */
import { execFileSync } from "node:child_process";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type Desktop, openDesktop } from "./support/desktop";
import { browserWithMicrophone, say } from "./support/microphone";
import { processesWith } from "./support/processes";
import { needsProgram } from "./support/programs";
import { openTestbed, type Testbed } from "./support/testbed";
import { makeFolder } from "./support/vantre";

const hasPrograms = ["Xvfb", "xterm", "xdotool", "xclip", "flite"].every((name) =>
  needsProgram(name, name.toLowerCase()),
);
const PATIENT = { timeout: 60_000 };

let folder: Awaited<ReturnType<typeof makeFolder>>;
let desktop: Desktop;
let bed: Testbed;

// Both settings are stored before the restart, so the host comes up with the provider's address
// and with dictation enabled.
beforeAll(async () => {
  if (!hasPrograms) return;
  folder = await makeFolder();
  desktop = await openDesktop(folder.path);
  const VANTRE_BROWSER = await browserWithMicrophone(
    folder.path,
    await say(folder.path, "show me the list of files"),
  );
  bed = await openTestbed({ env: () => ({ ...desktop.variables, VANTRE_BROWSER }) });
  await bed.client.request("store:set", "speechConfig", { listen: { address: bed.provider.address } });
  await bed.client.request("store:set", "voiceConfig", { globalDictation: { enabled: true } });
  await bed.restart();
});
// With a program lacking, beforeAll has returned early and these are all undefined, hence the
// question marks. The folder goes last, since the desktop and the browser were set up in it.
afterAll(async () => {
  desktop?.close();
  await bed?.client.request("global-dictation:disable");
  await bed?.close();
  await folder?.remove();
});

const keys = (...args: string[]) => desktop.run("xdotool", ...args);
const state = () => bed.client.request("global-dictation:get-state");
const history = () => bed.client.request("dictation:history-list");
const ready = () => expect.poll(state, PATIENT).toMatchObject({ isReady: true });
/** the host's children whose command line holds the text */
const children = (text: string) =>
  processesWith(text).flatMap(({ pid, parent }) => (parent === bed.vantre.process.pid ? [pid] : []));

it("types into another program what is said while the shortcut is held, and gives the clipboard back", async () => {
  await ready();
  // xclip stays in the background to serve the selection. Its output is ignored because
  // execFileSync would otherwise wait for a pipe that xclip keeps open.
  execFileSync("xclip", ["-selection", "clipboard"], {
    env: desktop.env,
    input: "earlier",
    stdio: ["pipe", "ignore", "ignore"],
  });
  bed.provider.speech.recognise = () => "";
  // The line break and the escape character must each arrive as a space, since either could act as
  // a key in the program that receives the text.
  bed.provider.speech.hear("Grüße,\n日本語\u001b!");
  await keys("keydown", "Control_L", "keydown", "Super_L");
  // A partial result proves that speech has come in before the key is let go.
  await expect.poll(() => bed.client.events("global-dictation:partial").length, PATIENT).toBeGreaterThan(0);
  // Letting go of one key of the two ends the hold, but the text has to wait for the other.
  await keys("keyup", "Super_L");
  await expect.poll(history, PATIENT).toMatchObject([{ status: "done" }]);
  // Pasted now, it would be Ctrl+Shift+Insert.
  expect(await desktop.typed()).toBe("");
  await keys("keyup", "Control_L");
  await expect.poll(desktop.typed, PATIENT).toBe("Grüße, 日本語 !");
  await expect.poll(() => desktop.run("xclip", "-selection", "clipboard", "-o"), PATIENT).toBe("earlier");
});

it("gives back a picture that was on the clipboard", async () => {
  const picture = ["-selection", "clipboard", "-target", "image/png"];
  execFileSync("xclip", picture, { env: desktop.env, input: "pixels", stdio: ["pipe", "ignore", "ignore"] });
  // xclip fails while nothing is offered, and the empty string lets the poll go on.
  const offer = () =>
    desktop.run("xclip", "-selection", "clipboard", "-target", "TARGETS", "-o").catch(() => "");
  await expect.poll(offer).toContain("image/png");
  await ready();
  await bed.client.request("global-dictation:inject", "Beside a picture.");
  await expect.poll(desktop.typed, PATIENT).toContain("Beside a picture.");
  await expect.poll(offer).toContain("image/png");
  expect(await desktop.run("xclip", ...picture, "-o")).toBe("pixels");
});

it("records a new shortcut, and drops a hold that another key joins", async () => {
  await ready();
  // Not awaited yet, so that the next request finds this recording still open.
  const recorded = bed.client.request("global-dictation:record-shortcut");
  expect(await bed.client.request("global-dictation:record-shortcut")).toMatchObject({
    errorCode: "RECORDER_BUSY",
  });
  await keys("key", "shift+F9");
  expect(await recorded).toEqual({ success: true, shortcut: "Shift+F9" });

  await bed.client.request("global-dictation:enable", "Alt");
  // With the history emptied, the expected list of one entry can only match the new hold.
  await bed.client.request("dictation:history-delete");
  await keys("keydown", "Alt_L");
  await expect.poll(history, PATIENT).toMatchObject([{ status: "recording" }]);
  // Alt+Left is a shortcut of its own, so the recording must vanish and not end as done.
  await keys("key", "Left", "keyup", "Alt_L");
  await expect.poll(history, PATIENT).toEqual([]);
});

it("starts its helpers again when they die, gives up at the third time, and leaves none when it's off", async () => {
  // Waits for exactly one such child, kills it and returns once its pid is gone. It doesn't wait
  // for a successor, so it can also be used for the last death, after which none comes.
  const kill = async (text: string) => {
    await ready();
    // The host may not have noticed the last death yet.
    await expect.poll(() => children(text), PATIENT).toHaveLength(1);
    const [pid] = children(text);
    process.kill(pid, "SIGKILL");
    await expect.poll(() => children(text), PATIENT).not.toContain(pid);
  };
  await kill("dictation-browser");
  await expect.poll(() => children("dictation-browser"), PATIENT).toHaveLength(1);
  for (let death = 0; death < 3; death++) await kill("keyHelper");
  await expect
    .poll(() => bed.client.events("global-dictation:hook-status-changed").at(-1))
    .toEqual({ errorCode: "KEY_HELPER_STOPPED" });

  await bed.client.request("global-dictation:disable");
  // Turning dictation off and on again gets it ready even after the host had given up.
  await bed.client.request("global-dictation:enable", "F9");
  await ready();
  await bed.client.request("global-dictation:disable");
  await expect.poll(() => [...children("keyHelper"), ...children("dictation-browser")], PATIENT).toEqual([]);
});
