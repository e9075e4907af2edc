/*
 * Runs listContext on real temporary folders, and checks how it groups files and which times it
 * reports. Each test registers the removal of its folder before writing into it, so a failed
 * expectation leaves nothing behind.
 */
import { mkdir, utimes, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { makeFolder } from "../../tests/support/vantre";
import { listContext } from "./listContext";

it("tells documents in subfolders from those directly in the project's folder", async () => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const files = [
    "Letter.docx",
    "Party/Songs.docx",
    "Party/Food/Cake.md",
    "Party/Earlier versions/Songs.docx",
    "node_modules/docx/README.md",
    ".vantre/artifacts/Party/Budget.xlsx",
    ".vantre/chats/chat-1/media/12345678-1234-Photo.jpg",
    ".vantre/chats/chat-1/media/12345678-1234-Plan.pdf",
    ".vantre/chats/chat-1/media/12345678-1234-Plan.pdf-page-1.jpg",
  ];
  for (const file of files) {
    await mkdir(dirname(join(folder.path, file)), { recursive: true });
    await writeFile(join(folder.path, file), "");
  }
  const listing = await listContext(folder.path, join(folder.path, ".vantre/chats"));
  // Sorted by name, since the listing's own order, newest first, depends on how quickly the files
  // were written.
  const namesIn = (group: "documents" | "inFolders" | "fromChats" | "madeHere") =>
    listing[group]?.map(({ name }) => name).sort();
  expect(namesIn("documents")).toEqual(["Letter.docx"]);
  expect(namesIn("inFolders")).toEqual(["Party/Food/Cake.md", "Party/Songs.docx"]);
  // "12345678-1234-" is cut from the names, and the page picture is dropped because "-page-1.jpg"
  // follows ".pdf".
  expect(namesIn("fromChats")).toEqual(["Photo.jpg", "Plan.pdf"]);
  expect(namesIn("madeHere")).toEqual(["Budget.xlsx"]);
});

it("sees that an older file has been put there, as by dragging an earlier version back", async () => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const before = Date.now() - 1000;
  await writeFile(join(folder.path, "Letter.docx"), "");
  // utimes takes seconds, so 1 becomes an updatedAt of 1000 ms. The file's birth time stays
  // recent, and changedAt is the later of both.
  await utimes(join(folder.path, "Letter.docx"), 1, 1);
  const [letter] = (await listContext(folder.path, join(folder.path, ".vantre/chats"))).documents;
  expect(letter.updatedAt).toBe(1000);
  expect(letter.changedAt).toBeGreaterThan(before);
});
