import { mkdir, mkdtemp, readdir, readFile, realpath, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import type { OpenChats } from "../chats/openChats";
import { copyWorks } from "./chatWorks";

it("has a moved script write its own document, and not the project's one of the same name", async () => {
  const root = await realpath(await mkdtemp(join(tmpdir(), "works-")));
  onTestFinished(() => rm(root, { recursive: true, force: true }));
  const [loose, club] = ["loose", "club"].map((name) => join(root, name));
  const made = (folder: string, name = "") => join(folder, ".vantre", "artifacts", name);
  for (const folder of [loose, club]) {
    await mkdir(made(folder, ".temp"), { recursive: true });
    await writeFile(made(folder, "Costs.xlsx"), folder);
  }
  const script = (folder: string, table: string) =>
    [
      `save(".vantre/artifacts/${table}")`,
      `save(r"${made(folder, table)}")`,
      `cd(${JSON.stringify(made(folder))})`,
    ].join("\n");
  await writeFile(made(loose, ".temp/costs.py"), script(loose, "Costs.xlsx"));
  const binary = Buffer.from("\xffCosts.xlsx", "latin1");
  await writeFile(made(loose, ".temp/logo.png"), binary);

  const reply = { type: "text", content: "Costs.xlsx, made by costs.py with logo.png" };
  const chats = {
    history: async () => ({ messages: [{ isUser: false, messageData: { responseContent: [reply] } }] }),
    projectFolder: ({ folder }: { folder: string }) => join(folder, ".vantre", "chats"),
  } as unknown as OpenChats;
  const move = { from: { id: "1", folder: loose }, to: { id: "2", folder: club }, chatIds: ["chat"] };
  const works = await copyWorks(chats, move, true);

  expect(works.rename("Costs.xlsx")).toBe("Costs (2).xlsx");
  expect(await readFile(made(club, ".temp/costs.py"), "utf8")).toBe(script(club, "Costs (2).xlsx"));
  expect(await readFile(made(club, ".temp/logo.png"))).toEqual(binary);
  await works.undo();
  expect(await readdir(made(club))).toEqual([".temp", "Costs.xlsx"]);
});
