/*
 * Checks what the browser tools answer to a model when no window shows the project. A scripted
 * turn plays the steps through the agent, and the tests read the results, the permission questions
 * and the notes that pages leave in site.told. One testbed and one site serve nearly all tests,
 * and the notes aren't cleared between them, so the first test can compare the whole list while
 * later ones look for their own entries. The last test has its own testbed on a virtual screen.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it, onTestFinished } from "vitest";
import { hostText, PermissionMode } from "../contract";
import { runAgent } from "./support/agentRun";
import { type PracticeSite, startPracticeSite } from "./support/practiceSite";
import { needsProgram } from "./support/programs";
import { connectClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";
import { referenceTo, type Step, scriptSteps } from "./support/toolSteps";

let testbed: Testbed;
let site: PracticeSite;

beforeAll(async () => {
  [testbed, site] = await Promise.all([
    openTestbed({ env: () => ({ DISPLAY: "", WAYLAND_DISPLAY: "" }) }),
    startPracticeSite(),
  ]);
  const { client } = testbed;
  // Plays the user who agrees to edits and to acting on the practice site. Questions about another
  // site get no answer, and one test builds on that. The site is looked up when a question comes,
  // so it needn't be ready when the listener is added.
  client.on("llm:permission-request", ({ requestId, permissionInfo: info }) => {
    if (info.type === "file_editing" || (info.type === "browser_script" && info.site === site.address))
      client.send("llm:permission-response", { requestId, approved: true });
  });
});
afterAll(async () => {
  site?.stop();
  // In good order, so that its browser has let go of the data folder.
  await testbed?.vantre.stop();
  await testbed?.close();
});

/** No window shows the project, so the pages have no tabs. */
async function start(
  steps: Step[],
  permissionMode: PermissionMode = PermissionMode.EverythingYes,
  { provider, client, project } = testbed,
) {
  const { prompt, end } = scriptSteps(provider, steps);
  const run = await runAgent(client, prompt, {
    projectDir: project.path,
    chatId: crypto.randomUUID(),
    permissionMode,
  });
  return { run, end };
}
const resultsOf = async (...steps: Step[]) => (await (await start(steps)).end).results;

const open = (path: string): Step => ["OpenBrowserTab", { url: site.address + path }];
const script = (script: string): Step => ["BrowserExecuteScript", { script, description: "Try" }];
/** in the snapshot that was the second step */
const click = (text: string, nth?: number): Step => [
  "BrowserAct",
  ([, read]) => ({ action: "click", ref: referenceTo(read, text, nth) }),
];

it("clicks inside frames, and refuses what is covered or belongs to an earlier page", async () => {
  const results = await resultsOf(
    open("/frames"),
    ["BrowserSnapshot"],
    click("Inside", 0),
    click("Inside", 1),
    click("Hidden"),
    open("/missing"),
    click("Inside"),
  );
  // Both notes in order and nothing else: the two frames are told apart, and the click on the
  // covered "Hidden" didn't go through. This needs the list to hold nothing from other tests.
  await expect.poll(() => site.told).toEqual(["clicked ?near", "clicked ?far"]);
  expect(results[4]).toContain('is covered by <div id="veil"');
  expect(results[5]).toContain("HTTP 404");
  // The reference is from the snapshot of /frames, and the tab has since gone to another page, so
  // it's refused and not matched to something there.
  expect(results[6]).toContain("before a navigation");
});

it("gets past dialogs and through pop-ups", async () => {
  const results = await resultsOf(
    open("/controls"),
    ["BrowserSnapshot"],
    click("Ask"),
    ["BrowserSnapshot"],
    ["BrowserAct", { action: "accept", text: "Ada" }],
    click("Pop-up"),
    ["BrowserAct", { action: "press", key: "Enter" }],
    ["BrowserAct", { action: "scroll", text: "down" }],
    script("scrollY > 0"),
  );
  // Results 2 and 3 are the click that opened the dialog and the snapshot taken while it was open.
  // Both must return and name it, though the page itself is held up.
  for (const result of results.slice(2, 4)) expect(result).toContain('dialog (prompt): "Your name?"');
  expect(results[5]).toContain(`${site.address}/popup`);
  // The key closed the pop-up, so scrolling and the script must be back on the page that opened
  // it.
  expect(results[8]).toMatch(/"Controls".*\ntrue$/);
  expect(site.told).toEqual(expect.arrayContaining(["answer Ada", "from the pop-up"]));
});

// The result indexes below follow the steps: 2 is the booking, 3 the second ✕, 4 to 6 the letter,
// 7 and 8 the closing and typing after it, 9 and 10 the two dates, 11 the slider.
it("clicks whatever reacts to the mouse, and says what that changed", async () => {
  const results = await resultsOf(
    open("/unmarked"),
    ["BrowserSnapshot"],
    click("Book the hall"),
    click("✕", 1),
    click("Letter"),
    ["BrowserAct", { action: "press", key: "End" }],
    ["BrowserAct", { action: "type", text: "Eve" }],
    click("Close"),
    ["BrowserAct", { action: "type", text: "Eve" }],
    ...["31.5.2026", "2026-05-31"].map(
      (text): Step => ["BrowserAct", ([, read]) => ({ action: "type", ref: referenceTo(read, "Day"), text })],
    ),
    ["BrowserAct", ([, read]) => ({ action: "type", ref: referenceTo(read, "Loudness"), text: "80" })],
  );
  expect(results[1]).toMatch(/link "Up" → #top/);
  expect(results[2]).toMatch(/New on the page:\n *"Booked 1"/);
  expect(results[3]).toContain('Gone: LayoutTableRow "Bob" "✕"');
  expect(results[6]).toContain("DearEve");
  expect(results[7]).toContain("Nothing has changed");
  // Closing took the cursor away, so text without a reference has nowhere to go, and the tool must
  // say so and not report a success.
  expect(results[8]).toContain("There is no cursor");
  expect(results[9]).toContain("doesn't take that");
  expect(results[10]).toContain('= "2026-05-31"');
  expect(results[11]).toContain('= "80"');
  expect(site.told).toContain("day 2026-05-31");
});

it("tells what a click brings beside a clock, and why the browser doesn't send a form", async () => {
  const results = await resultsOf(
    open("/clock"),
    ["BrowserSnapshot"],
    script("new Promise((resolve) => setTimeout(resolve, 700))"),
    click("Fetch"),
    click("Send"),
  );
  expect(results[3]).toContain('"Fetched"');
  // The form is held back by the browser's own check of the field. Its message isn't part of the
  // page, so the tool has to pass it on.
  expect(results[4]).toContain('The browser says at "Mail": ');
});

it("drags as a hand does, so that nothing is dropped where the page takes nothing", async () => {
  const drag = (what: string, to: string): Step => [
    "BrowserAct",
    (results) => {
      // Takes the newest result that lists something draggable, since a drag or a new page can
      // make older references useless. If there is none, the empty text leaves referenceTo nothing
      // to find.
      const read = results.findLast((result) => result.includes("(draggable)")) ?? "";
      return { action: "drag", ref: referenceTo(read, what), to: referenceTo(read, to) };
    },
  ];
  const results = await resultsOf(
    open("/board"),
    ["BrowserSnapshot"],
    drag("Tea", "Later"),
    drag("Tea", "Done"),
    open("/seats"),
    ["BrowserSnapshot"],
    drag("Ada", "Window"),
    ["BrowserAct", (results) => ({ action: "click", ref: referenceTo(results[5], "Help") })],
    ["BrowserAct", (results) => ({ action: "click", ref: referenceTo(results[7], "Got it") })],
  );
  expect(results[1]).toContain('"Cake" (draggable)');
  // "Later" takes no drops, so the first drag must leave the page as it was. The second moves the
  // same card to a place that takes it.
  expect(results[2]).toContain("Nothing has changed");
  expect(results[3]).toContain("New on the page");
  // A grip has no listener of its own where a library moves what it belongs to.
  expect(results[5]).toContain('"⠿" (draggable)');
  expect(results[6]).toMatch(/New on the page:\narea "Window".*\nclickable "Ada"/);
  // A dialog covers the page, and gives it back unchanged.
  expect(results[7]).not.toContain("Gone");
  expect(results[8]).toContain("Gone: dialog");
  expect(results[8]).not.toContain("New");
});

it("shows a page on a phone as a phone does", async () => {
  const results = await resultsOf(
    open("/wide"),
    ["BrowserSetViewport", { width: 390, height: 844 }],
    ["BrowserSnapshot"],
    ["BrowserAct", ([, , read]) => ({ action: "click", ref: referenceTo(read, "Far") })],
  );
  // The picture is 390 wide for a page of 980, and 390 / 980 is 0.398, given as 40 %.
  expect(results[1]).toContain("the page is 980 wide, so it's drawn at 40 %");
  await expect.poll(() => site.told).toEqual(expect.arrayContaining(["touched 980", "tapped"]));
});

it("doesn't magnify a page on a phone that gets wider", async () => {
  const meta = '<meta name="viewport" content="width=device-width, initial-scale=1">';
  const results = await resultsOf(
    open("/wide"),
    ["BrowserSetViewport", { width: 390, height: 844 }],
    script(`document.head.insertAdjacentHTML("beforeend", '${meta}'); document.body.style.width = "600px"`),
    ["BrowserSetViewport", { width: 844, height: 390 }],
    script("visualViewport.scale"),
  );
  expect(results[4]).toMatch(/\n1$/);
});

it("answers scripts in JSON, and outlives one that never ends", async () => {
  // The keys are run as scripts in this order, each with a part of its expected answer. The
  // endless loop comes first, so the other four show that the page still works after it. They
  // cover a promise, await with return, elements given as HTML, and an error.
  const cases = {
    "for (;;);": "was ended",
    "Promise.resolve({ a: [1] })": '\n{"a":[1]}',
    "const a = await 2; return a": "\n2",
    "document.querySelectorAll('p')": '["<p>Framed</p>"]',
    "missing()": "missing is not defined",
  };
  const [, ...results] = await resultsOf(open("/inner"), ...Object.keys(cases).map(script));
  expect(results).toEqual(Object.values(cases).map((part) => expect.stringContaining(part)));
});

it("stops at once in a script that waits for ever", async () => {
  const { run } = await start([open("/inner"), script("tell('waiting'); new Promise(() => {})")]);
  // The abort waits for the note from inside the script, so it meets a script that is really
  // running. run.end() then has to settle although the script's promise never does.
  await expect.poll(() => site.told).toContain("waiting");
  await testbed.client.request("llm:abort", run.id);
  await run.end();
});

it("opens the project's files without telling their key, and nothing else of the machine", async () => {
  const { project, client } = testbed;
  // A second connection on the same project. It makes its own web view further down, which the
  // first must not be able to reach.
  const other = await connectClient(testbed.vantre.address);
  onTestFinished(() => other.close());
  await other.request("set-project-dir", project.path);
  await writeFile(
    join(project.path, "index.html"),
    "<title>Own</title><a href='next.html'>Next</a><script>console.error(location.pathname)</script>",
  );
  const plan = join(project.path, ".vantre/artifacts/plans/tea.md");
  await mkdir(join(plan, ".."), { recursive: true });
  await writeFile(plan, "# Tea");
  // Files outside the project, a file that doesn't exist and other schemes must all get the same
  // kind of answer.
  const refused = [
    "/etc/passwd",
    "file:///etc/passwd",
    "../x.html",
    "gone.html",
    "chrome://settings",
    "javascript:1",
  ];
  // The third result, for the plan, is skipped: a plan opens in the editor and not in a browser
  // tab, which the event below shows.
  const [opened, read, , ...others] = await resultsOf(
    ["OpenBrowserTab", { url: "index.html" }],
    ["BrowserSnapshot"],
    ...[plan, ...refused].map((url): Step => ["OpenBrowserTab", { url }]),
  );
  expect(opened).toContain(`Page: vantre-file://local${project.path}/index.html "Own"`);
  // The page logs its own location, so this shows the plain path that the page itself gets to see.
  expect(opened).toContain(`[error] ${project.path}/index.html`);
  expect(read).toContain(`vantre-file://local${project.path}/next.html`);
  expect(client.events("file:open-in-editor")).toMatchObject([
    { filePath: plan, planSeed: { kind: "plan" } },
  ]);
  expect(others).toEqual(refused.map(() => expect.stringContaining("file of this project")));

  await other.request("browser:view:create", "view", "tab");
  expect(await other.request("browser:view:load", "view", "file:///etc/passwd")).toHaveProperty("error");
  expect(await other.request("browser:view:load", "view", "view-source:http://localhost")).toEqual({
    error: "ERR_DISALLOWED_URL_SCHEME",
  });
  // The view was made by the other connection, so for this one it doesn't exist, though the name
  // is the same.
  await expect(client.request("browser:view:evaluate", "view", "1")).rejects.toThrow("no such web view");
});

it("asks once for a site of this machine before it acts with the user's sign-ins, and only looks in a chat that may only read", async () => {
  // The same server under another host name, which counts as a separate site with a question of
  // its own.
  const elsewhere = site.address.replace("localhost", "127.0.0.1");
  const { run } = await start(
    [
      open("/inner?once"),
      ["BrowserSnapshot"],
      click("Inside"),
      open("/inner"),
      script(`location = "${elsewhere}/inner"`),
      ["BrowserAct", { action: "wait", text: "Framed" }],
      ["BrowserAct", { action: "reload" }],
    ],
    PermissionMode.EditFreely,
  );
  await expect
    .poll(() =>
      run.events().flatMap(({ toolCall }) => (toolCall?.permissionRequired ? toolCall.permissionInfo : [])),
    )
    .toMatchObject([{ site: site.address }, { site: elsewhere, scriptPreview: hostText("pageReload") }]);
  expect(site.told).toContain("clicked ?once");
  // The second question stays unanswered, so the turn wouldn't end by itself.
  await testbed.client.request("llm:abort", run.id);

  const { tools } = (await (await start([], PermissionMode.ReadOnly)).end).request;
  expect(tools).toEqual(expect.arrayContaining(["OpenBrowserTab", "BrowserSnapshot", "BrowserScreenshot"]));
  expect(tools.filter((name) => /BrowserAct|Script/.test(name))).toEqual([]);
});

it("asks once for a page that it makes for the user, opens and works", async () => {
  const url = ".vantre/artifacts/list.html";
  const { run, end } = await start(
    [
      ["Write", { file_path: url, content: "<title>List</title>" }],
      ["OpenBrowserTab", { url }],
      script("1 + 1"),
    ],
    PermissionMode.AskBeforeEdits,
  );
  const { results } = await end;
  expect(results[1]).toContain('"List"');
  expect(results[2]).toMatch(/\n2$/);
  // The one question is for writing the file. Opening the page that came of it and running a
  // script there must not ask again.
  expect(run.events().filter(({ toolCall }) => toolCall?.permissionRequired)).toHaveLength(1);
});

it("saves what a page downloads by itself only in a chat that may write anywhere", async () => {
  const { client, project } = testbed;
  const other = await connectClient(testbed.vantre.address);
  onTestFinished(() => other.close());
  await other.request("set-project-dir", project.path);
  // A page of the project that pulls the download in through a frame, so the file comes from a
  // site other than the page's own.
  await writeFile(join(project.path, "drop.html"), `<iframe src="${site.address}/report"></iframe>`);
  const ended = () => client.events("browser:download-ended");
  const cases: [PermissionMode, Step][] = [
    [PermissionMode.EditFreely, open("/report")],
    [PermissionMode.EverythingYes, open("/report")],
    [PermissionMode.EverythingYes, ["OpenBrowserTab", { url: "drop.html" }]],
  ];
  for (const [mode, step] of cases) {
    const before = ended().length;
    await (await start([step], mode)).end;
    // A download may end after its step has, so the count is polled. Waiting for one more than
    // before keeps each case's event in its place in the list.
    await expect.poll(() => ended().length).toBe(before + 1);
  }
  // An event comes for a refused download too, but without a path.
  expect(ended().map(({ path }) => path !== undefined)).toEqual([false, true, true]);
});

describe.runIf(process.platform === "linux")("pictures of the screen", () => {
  needsProgram("Xvfb", "xvfb");
  needsProgram("import", "imagemagick");
  needsProgram("xmessage", "x11-utils");

  it("aren't offered without a screen", async () => {
    expect((await (await start([])).end).request.tools).not.toContain("CaptureScreenshot");
  });

  it("show the model a window that it found", async () => {
    const screen = spawn("Xvfb", ["-displayfd", "1", "-noreset", "-screen", "0", "640x480x24"]);
    // Xvfb picks a free display and writes its number to the given descriptor, here standard
    // output. Waiting for that also waits until the screen is ready. An output of "7" and a line
    // break becomes ":7".
    const DISPLAY = `:${String(await once(screen.stdout, "data")).trim()}`;
    const shown = spawn("xmessage", ["-display", DISPLAY, "-title", "Kettle", "-geometry", "200x100", "Hot"]);
    // The host needs the display in its environment from the start, so the shared testbed won't
    // do. This one has no listener that answers questions, hence the mode that asks none.
    const own = await openTestbed({ env: () => ({ DISPLAY, WAYLAND_DISPLAY: "" }) });
    onTestFinished(async () => {
      for (const program of [shown, screen]) program.kill();
      await own.close();
    });
    const run = async (...steps: Step[]) => (await start(steps, PermissionMode.EverythingYes, own)).end;
    // The window takes a moment to appear after its program has started, so the search is repeated
    // until it's listed.
    await expect.poll(async () => (await run(["DiscoverScreenshotTargets"])).results[0]).toContain("Kettle");
    const { results, request } = await run(
      ["DiscoverScreenshotTargets"],
      ["CaptureScreenshot", ([found]) => ({ target: JSON.parse(found).windows[1].id })],
      ["CaptureScreenshot"],
      ["CaptureScreenshot", { target: "-write" }],
    );
    expect(results[1]).toContain('the window "Kettle"');
    expect(results[3]).toContain("is no target");
    // Two pictures for three captures: the one of the window and the one without a target. The
    // refused capture adds none.
    expect(request.messages.flatMap(({ media }) => media)).toEqual(["image/jpeg", "image/jpeg"]);
  });
});
