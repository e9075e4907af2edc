import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import { PermissionMode } from "../contract";
import { runAgent } from "./support/agentRun";
import { openTestbed, type Testbed } from "./support/testbed";

// Files that are merely read, and would take the whole program with them.

let testbed: Testbed;
beforeAll(async () => {
  testbed = await openTestbed();
});
afterAll(() => testbed?.close());

/** Only its head. */
function bmp(width: number, height: number): Uint8Array {
  const head = Buffer.alloc(1000);
  head.write("BM");
  for (const [value, place] of [
    [head.length, 2],
    [54, 10],
    [40, 14],
    [width, 18],
    [height, 22],
    [1, 26],
    [24, 28],
  ])
    head.writeInt32LE(value, place);
  return head;
}

it.each([
  [30_000, 30_000],
  [30_000, -30_000],
  [2_000_000_000, 2],
])("refuses a picture that claims %i × %i pixels", async (width, height) => {
  const { client, project } = testbed;
  const saving = client.request(
    "media:saveBuffer",
    project.path,
    "chat",
    bmp(width, height),
    "a.bmp",
    "image/bmp",
  );
  expect(await saving).toBe("too large");
});

const relations = (target: string) =>
  `<Relationships><Relationship Id="r1" Target="${target}"/></Relationships>`;
const word = (length: number) => "x".repeat(length);
const DOCUMENTS: [name: string, parts: Record<string, string>][] = [
  [
    "a workbook that shows one long text in many cells of many sheets",
    {
      "xl/workbook.xml": `<workbook xmlns:r="r"><sheets>${'<sheet name="A" r:id="r1"/>'.repeat(60)}</sheets></workbook>`,
      "xl/_rels/workbook.xml.rels": relations("sheet.xml"),
      "xl/sharedStrings.xml": `<sst><si><t>${word(10_000_000)}</t></si></sst>`,
      "xl/sheet.xml": `<worksheet><row>${'<c t="s"><v>0</v></c>'.repeat(40)}</row></worksheet>`,
    },
  ],
  [
    "a workbook with a cell far to the right in each row",
    {
      "xl/workbook.xml": `<workbook xmlns:r="r"><sheets><sheet name="A" r:id="r1"/></sheets></workbook>`,
      "xl/_rels/workbook.xml.rels": relations("sheet.xml"),
      "xl/sheet.xml": `<worksheet>${'<row><c r="ZZZ1"><v>1</v></c></row>'.repeat(300_000)}</worksheet>`,
    },
  ],
  [
    "a presentation that shows one slide many times",
    {
      "ppt/presentation.xml": `<p:p xmlns:p="p" xmlns:r="r">${'<p:sldId r:id="r1"/>'.repeat(900)}</p:p>`,
      "ppt/_rels/presentation.xml.rels": relations("slide.xml"),
      "ppt/slide.xml": `<p:sld xmlns:p="p"><p:sp><p:p><p:t>${word(9_000_000)}</p:t></p:p></p:sp></p:sld>`,
    },
  ],
];

it.each(DOCUMENTS)("reads the beginning of %s, and says so", async (_name, parts) => {
  const { client, project, provider } = testbed;
  const extension = "ppt/slide.xml" in parts ? "pptx" : "xlsx";
  const file = join(project.path, `a.${extension}`);
  await writeFile(
    file,
    zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)]))),
  );
  const read = await client.request("attachment:extract", {
    sourcePath: file,
    ext: extension,
    fileName: "a",
  });
  expect(read).toMatchObject({
    ok: true,
    textChars: 10_000_000,
    warnings: ["Only the first 10000000 characters were read."],
  });
  provider.next({ call: "Read", input: { file_path: file } });
  provider.next("Done.");
  const run = await runAgent(client, "Go", {
    projectDir: project.path,
    chatId: "reads",
    permissionMode: PermissionMode.AskBeforeEdits,
  });
  expect(await run.end()).toMatchObject({ done: true });
  expect(JSON.stringify(provider.requests.at(-1)?.messages)).toContain("Cut here");
});
