/*
 * Tests the tool made from an MCP server's listing, with a server that gives a fixed answer. The
 * tests follow a call through its stages: how the schema is shown to the model, how arguments are
 * checked in `prepare`, and how the answer's pictures are kept and shown after `run`.
 */
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { createCanvas } from "@napi-rs/canvas";
import { expect, it } from "vitest";
import { makeFolder } from "../../../tests/support/vantre";
import type { ToolContext } from "../../agent/tools/tool";
import { preparePicture } from "../../files/media/preparePicture";
import type { Threads } from "../../threads/threads";
import { serverTool, type ToolServer } from "./serverTool";

const rules = { isOff: () => false };
/**
 * Prepares the picture directly, in the test's own thread, whatever task is named.
 */
const threads = { run: (_task: string, bytes: Buffer) => preparePicture(bytes) } as unknown as Threads;
const toolOf = (answer: unknown, inputSchema?: unknown) => {
  const server = { name: "s", id: "s", call: async () => answer, mask: (text: string) => text };
  return serverTool(server as ToolServer, { name: "t", inputSchema }, rules, threads);
};

it("shows a page's long picture in pieces that every model takes, and keeps the whole as a file", async () => {
  const folder = await makeFolder();
  const context = { paths: { outputFile: (name: string) => join(folder.path, "out", name) } } as ToolContext;
  const page = createCanvas(300, 6000).encodeSync("png");
  // The first picture claims to be a JPEG and carries a `data:` prefix, yet must be saved as a
  // `.png` with exactly the original bytes. The second can't be decoded, and must leave a note
  // without spoiling the rest. The bare string must come through as text.
  const content = [
    { type: "image", mimeType: "image/jpeg", data: `data:image/png;base64,${page.toString("base64")}` },
    { type: "image", mimeType: "image/png", data: "no picture" },
    "plain words",
  ];
  const { raw, forModel } = await (await toolOf({ content }).prepare({}, context)).run();
  const [, file] =
    /^\[Picture: (.*\.png)\]\n\[A picture that is unreadable\]\nplain words$/.exec(String(raw)) ?? [];
  expect(await readFile(file)).toEqual(page);
  expect(forModel?.length).toBeGreaterThan(2);

  await rm(join(folder.path, "out"), { recursive: true });
  // A plain file now stands where the folder `out` was, so writing a picture into it fails.
  await writeFile(join(folder.path, "out"), "");
  const unkept = await (await toolOf({ content }).prepare({}, context)).run();
  expect(unkept.raw).toMatch(/^\[A picture that can't be kept: /);
  // The model still gets as many parts as before: failing to keep the file doesn't take the
  // picture from it.
  expect(unkept.forModel).toHaveLength(forModel?.length ?? 0);
  await folder.remove();
});

it("refuses a call that its server would refuse, before anybody is asked", () => {
  const tool = toolOf(null, {
    type: "object",
    properties: {
      path: { type: "string" },
      depth: { type: ["integer", "null"] },
      sort: { enum: ["a", "b"] },
      scale: { default: 1 },
    },
    required: ["path", "scale"],
    additionalProperties: false,
  });
  const context = {} as ToolContext;
  // In order: `path` is missing, has the wrong type, `dir` isn't in the closed schema, `"2"` is
  // neither an integer nor null, and `"c"` isn't in the enum. An empty `path` counts as given, and
  // `scale` may be absent although required, since it has a default.
  const wrong = [{}, { path: 1 }, { path: "", dir: "" }, { path: "", depth: "2" }, { path: "", sort: "c" }];
  for (const input of wrong) expect(() => tool.prepare(input, context)).toThrow("Write the call again");
  // `depth: null` passes through the second of its two types. The call gets as far as the question
  // of consent.
  expect(tool.prepare({ path: "x", depth: null, sort: "a" }, context)).toHaveProperty("consent");
});

it("tells of every argument in a schema that no provider refuses", () => {
  const { description, parameters } = toolOf(null, {
    type: "object",
    properties: {
      list: { type: "array" },
      any: true,
      deep: { type: "object", properties: { rows: { type: ["array", "null"], items: { type: "array" } } } },
      "due date": { type: "string" },
      pattern: { type: "string", description: "A day", pattern: "^\\d{4}$", maxLength: 2000 },
    },
    required: ["list", "due date"],
    $defs: { row: { type: "array" } },
  });
  // Arrays without `items` get an empty one, also when nested or in `$defs`, and `true` becomes
  // `{}`. `pattern` and `maxLength` move into the description. `due date`, whose name has a space,
  // leaves both `properties` and `required`.
  expect(parameters).toEqual({
    type: "object",
    properties: {
      list: { type: "array", items: {} },
      any: {},
      deep: {
        type: "object",
        properties: { rows: { type: ["array", "null"], items: { type: "array", items: {} } } },
      },
      pattern: { type: "string", description: "A day (pattern: ^\\d{4}$, maxLength: 2000)" },
    },
    required: ["list"],
    $defs: { row: { type: "array", items: {} } },
  });
  // The dropped argument must still be named in the tool's description, or the model couldn't know
  // that it exists.
  expect(description).toContain('"due date"');
});
