import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { SweBenchInstance } from "../../../contract";
import { hostFetch } from "../../network/hostFetch";
import { rename } from "../../storage/rename";
import { isPlainName } from "../polyglot/exercises";
import { readList } from "./readList";

/** A task of the benchmark SWE-bench. Vantre's windows get only `listed`; the task's solution isn't stored at all. */
export interface Instance {
  listed: SweBenchInstance;
  image: string;
  /** the issue's text, with the requirements and the interface that the hidden tests need */
  statement: string;
  /** the command that adds the hidden tests to the checkout */
  testSetup: string;
  testFiles: string[];
}

const ROWS = process.env.VANTRE_SWE_BENCH_ROWS || "https://datasets-server.huggingface.co/rows";
const PAGE = 100;

function toInstance(row: Record<string, unknown>): Instance {
  const text = (column: string) => (typeof row[column] === "string" ? row[column] : "");
  const section = (title: string, column: string) => text(column) && `\n\n${title}:\n${text(column)}`;
  const image =
    text("docker_image") || (text("dockerhub_tag") && `jefzda/sweap-images:${text("dockerhub_tag")}`);
  return {
    image,
    statement:
      text("problem_statement") + section("Requirements", "requirements") + section("Interface", "interface"),
    testSetup: text("before_repo_set_cmd").trim().split("\n").at(-1) ?? "",
    testFiles: readList(row.selected_test_files_to_run),
    listed: {
      instance_id: text("instance_id"),
      repo: text("repo"),
      language: text("repo_language") || undefined,
      issue_specificities: readList(row.issue_specificity),
      issue_categories: readList(row.issue_categories),
      problem_statement: text("problem_statement"),
      base_commit: text("base_commit"),
      fail_to_pass: readList(row.fail_to_pass),
      pass_to_pass: readList(row.pass_to_pass),
      // The image's name becomes an argument of Docker, so it mustn't look like an option.
      imageAvailable: /^\w[\w./:@-]*$/.test(image),
    },
  };
}

async function fetchPages(): Promise<Instance[][]> {
  const pages: Instance[][] = [];
  for (let offset = 0, total = 1; offset < total; ) {
    const query = `dataset=ScaleAI%2FSWE-bench_Pro&config=default&split=test&offset=${offset}&length=${PAGE}`;
    const response = await hostFetch(`${ROWS}?${query}`, { signal: AbortSignal.timeout(120_000) });
    if (!response.ok) throw new Error(`The data set's server answered ${response.status}.`);
    const page = (await response.json()) as {
      rows?: { row: Record<string, unknown>; truncated_cells?: string[] }[];
      num_rows_total: number;
    };
    if (!page.rows?.length) throw new Error("The data set's server sent no instances.");
    // The server cuts off very long fields. An instance that lost some of its tests would be too easy, so it's left
    // out. A cut-off patch does no harm, since patches aren't used.
    const whole = page.rows.filter(({ truncated_cells = [] }) =>
      truncated_cells.every((name) => /patch$/.test(name)),
    );
    pages.push(
      whole.map(({ row }) => toInstance(row)).filter(({ listed }) => isPlainName(listed.instance_id)),
    );
    offset += page.rows.length;
    total = page.num_rows_total;
  }
  return pages;
}

/** The list of all instances. It's stored in pages, so that reading it never blocks the host for long. */
export function createCatalogue(folder: string) {
  let known: Promise<Instance[]> | undefined;
  let refreshing: Promise<Instance[]> | undefined;

  async function download(): Promise<Instance[]> {
    const pages = await fetchPages();
    const next = `${folder}.next`;
    await rm(next, { recursive: true, force: true });
    await mkdir(next, { recursive: true });
    for (const [index, page] of pages.entries())
      await writeFile(join(next, `${index}.json`), JSON.stringify(page));
    await rm(folder, { recursive: true, force: true });
    await rename(next, folder);
    known = Promise.resolve(pages.flat());
    return known;
  }

  async function readStored(): Promise<Instance[]> {
    const instances: Instance[] = [];
    for (const index of (await readdir(folder)).keys())
      instances.push(...JSON.parse(await readFile(join(folder, `${index}.json`), "utf8")));
    return instances;
  }

  function refresh(): Promise<Instance[]> {
    refreshing ??= download().finally(() => {
      refreshing = undefined;
    });
    return refreshing;
  }

  function all(): Promise<Instance[]> {
    known ??= readStored().catch(() => {
      known = undefined;
      return refresh();
    });
    return known;
  }

  return {
    list: async () => (await all()).map(({ listed }) => listed),
    refresh: async () => (await refresh()).map(({ listed }) => listed),
    values: async (of: (instance: SweBenchInstance) => string | string[] | undefined) =>
      [...new Set((await all()).flatMap(({ listed }) => of(listed) || []))].sort(),
    async get(id: string): Promise<Instance> {
      const found = (await all()).find(({ listed }) => listed.instance_id === id);
      if (!found?.listed.imageAvailable) throw new Error(`There is no instance ${id} with an image.`);
      return found;
    },
  };
}
