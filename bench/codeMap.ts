import { execFile } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import type { Browser, Page } from "playwright-core";
import type { CodeMapStatus } from "../contract";
import { QUIET_MS } from "../host/codeMap/ProjectMap";
import { typescript } from "../host/codeMap/sources/languages/typescript";
import { asksForNames, folderNames, writeSources } from "../tests/support/codeMaps";
import { postgresProgram, startPostgres } from "../tests/support/databaseServers";
import { addPracticeModel } from "../tests/support/practiceModel";
import { openTestbed, type Testbed } from "../tests/support/testbed";
import { launchUsersBrowser, openWindow } from "../tests/support/vantre";
import { type Figure, timeOf } from "./figure";
import { longestHold, watchLoop } from "./loopHold";

const FILES_IN_FOLDER = 40;
const pathOf = (at: number) =>
  `part${Math.floor(at / 1000)}/room${Math.floor(at / FILES_IN_FOLDER)}/file${at}`;

function sources(count: number, functions: number): Record<string, string> {
  const textOf = (at: number) => {
    const used = [1, 2, 7, 90].map((step) => (at + step) % count);
    const body = (nth: number) =>
      `export function run${at}_${nth}(items: string[], limit = 3): number {\n  const kept = items.filter((item) => item.length > limit);\n  if (kept.length === 0) return 0;\n  return run${used[nth % 4]}_0(kept, limit + 1);\n}\n`;
    const imports = used.map((other) => `import { run${other}_0 } from "../../${pathOf(other)}";\n`);
    return [...imports, ...Array.from({ length: functions }, (_, nth) => body(nth))].join("");
  };
  return Object.fromEntries(Array.from({ length: count }, (_, at) => [`${pathOf(at)}.ts`, textOf(at)]));
}

async function inWindow(
  browser: Browser,
  files: Record<string, string>,
  measure: (bed: Testbed, page: Page) => Promise<Figure[]>,
) {
  const bed = await openTestbed({ opensProject: true, env: () => watchLoop });
  try {
    writeSources(bed.project.path, files);
    bed.provider.whenever(asksForNames, folderNames);
    await addPracticeModel(bed.client);
    const page = await openWindow(browser, bed.vantre.address);
    return await measure(bed, page).finally(() => page.close());
  } finally {
    await bed.close();
  }
}

/** Building, updating and drilling into a map, and connecting to a large database. */
export async function codeMap(): Promise<Figure[]> {
  const browser = await launchUsersBrowser();
  const files = sources(2000, 11);
  try {
    return [
      ...(await inWindow(browser, files, (bed) => measureBuild(bed, files))),
      ...(await inWindow(browser, sources(20_000, 1), measureDrilling)),
      ...(await inWindow(browser, {}, measureTables)),
    ];
  } finally {
    await browser.close();
  }
}

async function measureBuild(
  { client, project, vantre }: Testbed,
  files: Record<string, string>,
): Promise<Figure[]> {
  const { readerOf } = await import("../host/codeMap/sources/readSources");
  const bare = await timeOf(async () => {
    const { parser, query } = await readerOf(typescript);
    for (const path of Object.keys(files)) {
      const tree = parser.parse(readFileSync(join(project.path, path), "utf8"));
      if (tree) query.matches(tree.rootNode);
      tree?.delete();
    }
  });
  const done = (kind: string) =>
    new Promise<CodeMapStatus>((resolve) =>
      client.on(
        "code-map:status-changed",
        (status) => status.build?.state === "done" && status.build.kind === kind && resolve(status),
      ),
    );
  await longestHold(vantre);
  const first = await timeOf(() =>
    Promise.all([done("full"), client.request("code-map:status", { projectPath: project.path })]),
  );
  const held = await longestHold(vantre);
  writeSources(project.path, { [`${pathOf(0)}.ts`]: "export function run0_0() {}" });
  const update = (await timeOf(() => done("update"))) - QUIET_MS;
  return [
    {
      what: "first build of 2,000 files, beside twice their bare parsing",
      value: first,
      limit: 2 * bare,
      unit: "ms",
    },
    { what: "longest hold of the host's loop meanwhile", value: held, limit: 20, unit: "ms" },
    {
      what: "one saved file until the map is fresh, without the quiet time",
      value: update,
      limit: first / 10,
      unit: "ms",
    },
  ];
}

/** From an event on one element until the frame after another has come, by the page's own clock. */
const timeInPage = (page: Page, selector: string, event: string, awaited: string) =>
  page.evaluate(
    async ([selector, event, awaited]) => {
      const start = performance.now();
      document
        .querySelector(selector)
        ?.dispatchEvent(new MouseEvent(event, { bubbles: true, cancelable: true }));
      do await new Promise(requestAnimationFrame);
      while (!document.querySelector(awaited));
      return performance.now() - start;
    },
    [selector, event, awaited],
  );

async function measureDrilling(_bed: Testbed, page: Page): Promise<Figure[]> {
  const node = (id: string) => `[data-node="${id}"]`;
  await page.getByTestId("side-panel-button-graph").click();
  await page.locator(node("area:part0")).waitFor({ timeout: 300_000 });
  const times = [
    await timeInPage(page, node("area:part0"), "dblclick", node("area:part0/room0")),
    await timeInPage(page, node("area:part0/room0"), "dblclick", node(`file:${pathOf(0)}.ts`)),
  ];
  return [
    { what: "drilling in on a map of 20,000 files", value: Math.max(...times), limit: 150, unit: "ms" },
  ];
}

async function measureTables(_bed: Testbed, page: Page): Promise<Figure[]> {
  const server = await startPostgres();
  try {
    await server.sql(`alter user admin password 'bench'; do $$ begin for n in 1..1000 loop
      execute format('create table t%s (id int primary key, name text not null, made date)', n); end loop; end $$`);
    const address = `postgres://admin:bench@127.0.0.1:${server.port}/postgres`;
    const dump = await timeOf(() =>
      promisify(execFile)(postgresProgram("pg_dump"), ["--schema-only", address], { maxBuffer: 1e8 }),
    );
    await page.getByText("Agentic", { exact: true }).click();
    await page.getByTestId("side-panel-button-database").click();
    const fields = {
      Username: "admin",
      Password: "bench",
      Host: "127.0.0.1",
      Port: `${server.port}`,
      Database: "postgres",
    };
    for (const [label, value] of Object.entries(fields)) await page.getByLabel(`${label}:`).fill(value);
    await page.getByLabel("SSL:").selectOption("disable");
    const value = await timeInPage(
      page,
      ".side-panel-content-wrapper button[type=submit]",
      "click",
      "[data-testid=db-tables] input",
    );
    return [
      { what: "connecting to 1,000 tables, beside pg_dump and 200 ms", value, limit: dump + 200, unit: "ms" },
    ];
  } finally {
    await server.stop();
  }
}
