/*
 * Checks what `searchHistory` finds and what it withholds, depending on which chat's agent is
 * reading. Three chats contain the same word, each followed by its own id, so the ids in the
 * result tell which chats were searched. The model settings are real files in a temporary folder,
 * while records and messages come from a stub.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { projectIn } from "../../storage/knownProjects";
import { type HistoryPlaces, searchHistory } from "./searchHistory";

it("finds words in any order, but tells other models nothing that was said to a model on this machine", async () => {
  const project = await mkdtemp(join(tmpdir(), "history-"));
  onTestFinished(() => rm(project, { recursive: true, maxRetries: 10 }));
  const chatIds = ["local", "localAgent", "cloud"];
  for (const chatId of chatIds) {
    await mkdir(join(project, chatId, "records"), { recursive: true });
    const isLocal = chatId === "local";
    await writeFile(join(project, chatId, "records/model-config.json"), JSON.stringify({ isLocal }));
  }
  // The settings of `localAgent` say that its model isn't local. It's withheld only because its
  // parent is `local`.
  const record = (id: string) => ({
    id,
    title: id,
    updatedAt: 1,
    ...(id === "localAgent" && { parentSessionId: "local", sessionType: "headless" }),
  });
  const chats = {
    folder: (_project: string, chatId: string) => ({ path: join(project, chatId) }),
    records: async () => chatIds.map(record),
    record: async (_project: string, chatId: string) => record(chatId),
    history: async (_project: string, chatId: string) => ({
      activeBranchPath: ["m"],
      messages: [
        { id: "m", isUser: true, messageData: { variants: { original: { text: `swordfish ${chatId}` } } } },
      ],
    }),
  } as unknown as HistoryPlaces["chats"];
  const search = (reader: string | undefined, chatId?: string, query = "swordfish") =>
    searchHistory(
      { query, chatId, scope: "all" },
      { chats, project: projectIn(project), projects: [], ...(reader && { reader }) },
    );
  const found = async (reader?: string) =>
    [...(await search(reader)).matchAll(/swordfish (\w+)/g)].map(([, chatId]) => chatId);

  // A search without a reader is treated like one by a chat whose model isn't local.
  expect([await found("cloud"), await found(), await found("local")]).toEqual([
    ["cloud"],
    ["cloud"],
    chatIds,
  ]);
  expect(await search("cloud", "local")).toMatch(/stays on this machine/);
  // Case and order don't matter: the phrase `cloud swordfish` doesn't occur, so the passage is
  // taken around the first of the two words.
  expect(await search("cloud", undefined, "Cloud swordfish")).toMatch("swordfish cloud");
  // One missing word is enough to rule a message out.
  expect(await search("cloud", undefined, "swordfish rain")).toBe("Nothing was found.");
});
