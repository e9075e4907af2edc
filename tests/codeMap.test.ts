/*
 * Takes one project's code map from its first build through failures, a stop, a crash, reading,
 * changes and a damaged store, with a scripted model that names the areas. The tests share one
 * testbed and rely on their order, since the names and files left by one are the start of the
 * next. Naming requests get good names unless `answer` holds something else, which is how a test
 * brings about a failure or a hang; a later step sets it back to null. Progress is polled from the
 * status, and the count of naming requests shows what a step cost.
 */
import { readdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, onTestFinished } from "vitest";
import type { CodeMapProjection } from "../contract";
import { practicePreset } from "./support/agentRun";
import { callTools } from "./support/callTools";
import { asksForNames, folderNames, writeSources } from "./support/codeMaps";
import { addPracticeModel } from "./support/practiceModel";
import type { Part } from "./support/provider";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

// One project's map through its life; each test goes on from the last.

let testbed: Testbed;
/** in place of good names */
let answer: Part[] | null = null;

/**
 * Sources by path: `area("shop")` gives shop/f0.ts to shop/f2.ts.
 */
const area = (folder: string, count = 3) =>
  Object.fromEntries(Array.from({ length: count }, (_, at) => [`${folder}/f${at}.ts`, ""]));
const status = () => testbed.client.request("code-map:status", {});
/**
 * Matches only the fields that are given, so each test names just those it cares about. The caller
 * must await it, or the test goes on before the build is that far.
 */
const reaches = (wanted: object) => expect.poll(status, { timeout: 60_000 }).toMatchObject(wanted);
const level = (focusId: string | null = null) =>
  testbed.client.request("code-map:project", { focusId }) as Promise<CodeMapProjection>;
/**
 * Sorted, so that the checks don't depend on the order of the nodes.
 */
const labels = async () => (await level()).nodes.map(({ node }) => node.label).sort();
const asked = () => testbed.provider.requests.filter(asksForNames).length;
const preset = { ...practicePreset, apiKey: "practice-key", input_cpm: 1e6, output_cpm: 1e6 };
/**
 * Null stands for having no model. Each restart in these tests is followed by this call, which
 * sets the project and the model again.
 */
async function open(helper: typeof preset | null = preset): Promise<void> {
  await testbed.client.request("set-project-dir", testbed.project.path);
  await testbed.client.request("on-merge-model-update", helper);
}

beforeAll(async () => {
  testbed = await openTestbed({ opensProject: true });
  // Makes 4 files in shop and 71 in store, counts that later tests rely on. The one link between
  // the areas is buy.ts, which imports and calls `save`.
  writeSources(testbed.project.path, {
    ...area("shop"),
    ...area("store", 70),
    "shop/buy.ts": 'import { save } from "../store/save";\nexport function buy() {\n  save();\n}',
    "store/save.ts": "export function save() {\n  return 'secret content';\n}",
  });
  // `answer` is read at each request, so assigning it later changes the replies without
  // registering anything again.
  testbed.provider.whenever(asksForNames, (request) => answer ?? folderNames(request));
  await addPracticeModel(testbed.client);
});
afterAll(() => testbed.close());

it("begins when it's looked at, and says when there is no model", async () => {
  await open(null);
  // Opening the project alone stores no map. The first status request, made by the poll below, is
  // what begins the build.
  expect(await readdir(testbed.dataDir)).not.toContain("code-maps");
  // Without a model the build still finishes, only with `curated` false.
  await reaches({ health: "ready", curated: false, curationReason: "no_provider", build: { state: "done" } });
  await open();
});

it.each<[Part, string]>([
  [{ refuse: 401 }, "auth"],
  ["I'd rather not.", "other"],
])("fails in a way that can go on after %j", async (part, kind) => {
  answer = [part];
  await testbed.client.request("code-map:rebuild", {});
  // A refused key and a reply without names both leave the build failed yet resumable, told apart
  // by their kind.
  await reaches({ curated: false, curationFailure: { kind }, build: { state: "failed", resumable: true } });
});

it("stops, resumes, and goes on by itself after a crash", async () => {
  // The model never answers, which holds the build in the naming phase long enough to check it
  // from outside.
  answer = [{ silence: true }];
  await testbed.client.request("code-map:resume", {});
  await reaches({ build: { phase: "curating", state: "building" } });
  expect(await testbed.client.request("code-map:rebuild", {})).toEqual({
    started: false,
    code: "ALREADY_BUILDING",
  });
  expect(await testbed.client.request("code-map:stop", {})).toEqual({ stopped: true });
  expect((await status())?.build).toMatchObject({ state: "paused", pauseReason: "user" });
  await testbed.client.request("code-map:resume", {});
  await reaches({ build: { phase: "curating", state: "building" } });
  // Killed in the midst of naming. After this nobody asks for a resume; opening the project and
  // polling the status must be enough.
  await testbed.restart("SIGKILL");
  answer = null;
  await open();
  await reaches({ curated: true, curationReason: null, unnamedComponents: 0, build: { state: "done" } });
  expect(await labels()).toEqual(["The shop", "The store"]);
  // The weight of 2 is the import and the call from buy.ts to save.ts, joined into one edge
  // between the areas.
  expect((await level()).edges).toEqual([
    { source: "area:shop", target: "area:store", kind: "uses", weight: 2 },
  ]);
  // The text is in the body of `save`, so this shows that no request so far carried it.
  expect(JSON.stringify(testbed.provider.requests)).not.toContain("secret content");
});

it("pages through a large area, and finds a file on its page", async () => {
  // Store has 71 files and 21 are hidden behind this node, which leaves 50 on the first page.
  // Asking for a file among the 21 must open the page that holds it, not the area's first one.
  const rest = (await level("area:store")).nodes.find(({ hiddenCount }) => hiddenCount);
  expect(rest?.hiddenCount).toBe(21);
  expect(await level("file:store/save.ts")).toMatchObject({
    focusId: rest?.node.id,
    selectedNodeId: "file:store/save.ts",
  });
  // An id that doesn't exist leads back to the top level instead of failing.
  expect((await level("area:gone")).focusId).toBeNull();
  const [hit] = await testbed.client.request("code-map:search", { query: "SAVE" });
  expect(hit.definition).toEqual({ name: "save", line: 1 });
  // A path that leads out of the project gets a plain refusal, not a thrown error.
  expect(await testbed.client.request("code-map:describe-node", { nodeId: "file:../x.ts" })).toEqual({
    ok: false,
    text: "",
  });
});

it("reads components, their files and their edges", async () => {
  const { client } = testbed;
  const shop = { componentId: "area:shop" };
  const constellation = await client.request("code-map:constellation", {});
  expect(constellation.nodes.map(({ id }) => id)).toEqual(["area:shop", "area:store"]);
  expect(constellation.edges.map(({ kind }) => kind).sort()).toEqual(["calls", "imports"]);
  expect(await client.request("code-map:component-files", shop)).toHaveLength(4);
  // No edges, since the only import in shop leads out of it.
  expect((await client.request("code-map:component-graph", shop)).edges).toEqual([]);
  expect((await client.request("code-map:export", {})).edges).toContainEqual({
    source: "file:shop/buy.ts",
    target: "file:store/save.ts",
    kind: "calls",
    weight: 1,
  });
});

it("doesn't call a rebuild done whose answers name nothing", async () => {
  answer = ["I'd rather not."];
  // Changes the code first, so that there is something to ask the model about; the next test shows
  // that the same code costs no request.
  writeSources(testbed.project.path, { "shop/f0.ts": "export function pay() {}" });
  await testbed.client.request("code-map:rebuild", {});
  // The map keeps its earlier names and stays curated although the new build failed.
  await reaches({ curated: true, curationFailure: { kind: "other" }, build: { state: "failed" } });
  expect(await labels()).toEqual(["The shop", "The store"]);
  answer = null;
  await testbed.client.request("code-map:resume", {});
  await reaches({ freshness: { stale: false }, build: { state: "done" } });
});

it("pays nothing for a rebuild of the same code", async () => {
  const [before, calls] = [await status(), asked()];
  await testbed.client.request("code-map:rebuild", {});
  await reaches({ builtAtIso: before?.builtAtIso, build: { state: "done" } });
  expect(asked()).toBe(calls);
});

it("tells the model who calls what Grep found, where that is switched on", async () => {
  const grep = async (enableGraphAugmentation: boolean) => {
    const { requests } = await callTools(testbed, [["Grep", { pattern: "secret" }]], {
      modelPreset: { ...practicePreset, enableGraphAugmentation },
    });
    // The first request makes the model call Grep, so the second is the one that carries the
    // tool's result.
    return requests[1].messages.flatMap(({ results }) => results)[0].text;
  };
  expect(await grep(true)).toContain("save (store/save.ts:1)\n  called by: buy (shop/buy.ts:3)");
  expect(await grep(false)).not.toContain("called by");
});

it("follows changes, and names new areas only within the daily limit", async () => {
  writeSources(testbed.project.path, { "shop/f1.ts": "// changed", ...area("mail") });
  await reaches({ freshness: { stale: true } });
  // Only shop counts as changed: mail is new, and the list must match in length too.
  await expect
    .poll(() => testbed.client.request("code-map:changed-components", {}))
    .toMatchObject([{ id: "area:shop" }]);
  await expect.poll(labels, { timeout: 60_000 }).toContain("The mail");
  // Counted once mail has its name. From here on the number must stay the same until the resume.
  const calls = asked();
  await reaches({ freshness: { stale: false }, build: { state: "done" } });
  await testbed.restart();
  writeSources(testbed.project.path, area("tax"));
  await open();
  // The restart doesn't renew the limit: tax waits for a name, no request is made, and the area
  // shows its folder's name meanwhile. A resume by hand then names it all the same.
  await reaches({ freshness: { pendingComponents: 1 }, build: { state: "paused", pauseReason: "budget" } });
  expect([asked(), await labels()]).toEqual([calls, expect.arrayContaining(["tax"])]);
  await testbed.client.request("code-map:resume", {});
  await expect.poll(labels).toContain("The tax");
});

it("is drawn, drilled into and described in the window", async () => {
  const browser = await launchBrowser();
  // Registered right after the launch, so the browser is closed even when a later step fails.
  onTestFinished(() => browser.close());
  const page = await openWindow(browser, testbed.vantre.address);
  const map = page.getByTestId("code-map");
  const node = (name: string) => map.locator(`[data-node][aria-label="${name}"] circle`).last();
  // The answer contains markup, which must turn up in the window as literal text and not as bold
  // type.
  testbed.provider.whenever(({ system }) => system.startsWith("Say in one"), ["It <b>buys</b>."]);
  await page.getByTestId("side-panel-button-graph").click();
  await node("The shop").click();
  await map.getByText("All about {shop}.").waitFor();
  await page.keyboard.press("Enter");
  await node("buy.ts").click();
  await map.getByText("It <b>buys</b>.").waitFor();
  await map.getByRole("radio", { name: "Data flow" }).click();
  await map.getByText("calls", { exact: true }).waitFor();
  // Waits until all 4 files of shop have a kept place. A place read earlier could still shift and
  // spoil the comparison with the drag.
  await expect
    .poll(async () => (await level("area:shop")).nodes.filter(({ isPinned }) => isPinned).length)
    .toBe(4);
  // Asks the host, not the screen, so the drag counts only once its result has been stored.
  const placeOf = async () => (await level("area:shop")).nodes.find(({ node }) => node.label === "buy.ts")?.x;
  const settled = (await placeOf()) ?? 0;
  await node("buy.ts").hover();
  await page.mouse.down();
  await page.mouse.move(100, 300, { steps: 3 });
  await page.mouse.up();
  await expect.poll(placeOf).toBeLessThan(settled - 100);
  await map.getByRole("button", { name: "Up" }).click();
  // The level that this leaves shows the store too.
  await node("buy.ts").waitFor({ state: "detached" });
  await node("The store").dblclick();
  await node("+21 more").waitFor();
});

it("names with the chosen model, and never with the helper in its place", async () => {
  const { client, provider, project } = testbed;
  // The two models differ only in name and price, so the price decides which of them may name.
  const models = [1, 50].map((price) => ({ id: `m${price}`, name: `m${price}`, output_cpm: price }));
  await open();
  await client.request("store:set", "customProviders", [
    { id: "practice", name: "Practice", apiEndpoint: preset.apiEndpoint, models },
  ]);
  const rebuildWith = async (model_id: string) => {
    await client.request("store:set", "preferences", {
      codeMapNamingModel: { provider_id: "practice", model_id },
    });
    // Polled because a build that is still running refuses another with ALREADY_BUILDING.
    await expect.poll(() => client.request("code-map:rebuild", {})).toEqual({ started: true });
    await reaches({ build: { state: "done" } });
    return (await status())?.namingSkipped?.helper?.reason;
  };
  const calls = asked();
  writeSources(project.path, area("post"));
  // The elements are evaluated from left to right, so the count is taken after both rebuilds. It's
  // unchanged although `open` set a helper that could have named the new area.
  expect([await rebuildWith("m50"), await rebuildWith("gone"), asked()]).toEqual([
    "not_eligible",
    "model_not_found",
    calls,
  ]);
  expect(await rebuildWith("m1")).toBeUndefined();
  expect(provider.requests.findLast(asksForNames)?.model).toBe("m1");
});

it("builds anew from a damaged store", async () => {
  await testbed.restart();
  const maps = join(testbed.dataDir, "code-maps");
  // The files are cut off in mid-JSON after the restart but before the project is opened, so the
  // map has to cope with them when it's first looked at.
  for (const file of await readdir(maps, { recursive: true }))
    if (file.endsWith(".json")) await writeFile(join(maps, file), '{"form');
  await open();
  await expect.poll(async () => (await status())?.curated, { timeout: 60_000 }).toBe(true);
});
