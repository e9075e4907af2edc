/*
 * Measures reading, changing and listing chats on real hosts, with one chat of about 10 MB and
 * 5,000 small ones in the same project. The chats are written straight through the storage classes
 * first, as that needs no window or agent. Then one host is measured in steady use, fresh hosts
 * are measured right after their start, and a last one must do without the index. That order
 * matters, since the last step deletes the index that the step before it reads.
 */
import { randomUUID } from "node:crypto";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import type { ValueChange } from "../contract/valueChange";
import { OpenChats } from "../host/chats/openChats";
import { projectIn } from "../host/storage/knownProjects";
import { createSeals, openSeals, type Seals } from "../host/storage/seals";
import { connectClient, type SocketClient } from "../tests/support/socketClient";
import { makeConversation } from "../tests/support/storedChats";
import { makeFolder, startVantre } from "../tests/support/vantre";
import { type Figure, median, timeOf } from "./figure";
import { longestHold, watchLoop } from "./loopHold";

const MESSAGES = 2000;
const BYTES = 10_000_000;
const CHATS = 5000;
const STARTS = 5;

/** What a long chat and a long list of chats cost: asked of a real host, over its socket. */
export async function chats(): Promise<Figure[]> {
  const [project, data, otherData] = await Promise.all([1, 2, 3].map(() => makeFolder("bench-")));
  const used = await startVantre(data.path, [], watchLoop);
  try {
    await writeLongChat(project.path);
    // These seals come from otherData, the data folder of the hosts that afterStart and
    // withoutIndex start, so those hosts and the writer of the chats share them.
    await writeManyChats(project.path, await openSeals(otherData.path));
    const client = await connectClient(used.address);
    // A first read outside the figures, so that inUse measures a chat the host has already been
    // asked for. The hold up to here is read and dropped as well.
    await client.request("history:read", project.path, "long");
    await longestHold(used);
    const figures = await inUse(client, project.path);
    // Must follow inUse, whose requests it judges together.
    figures.push(ms("longest hold of the host's loop by these", await longestHold(used), 20));
    figures.push(...(await afterStart(client, project.path, otherData.path)));
    return [...figures, await withoutIndex(project.path, otherData.path)];
  } finally {
    await used.stop();
    await Promise.all([project, data, otherData].map((folder) => folder.remove()));
  }
}

async function afterStart(busy: SocketClient, project: string, dataDir: string): Promise<Figure[]> {
  const runs: { list: number; chat: number; held: number }[] = [];
  for (let start = 0; start < STARTS; start++) {
    const vantre = await startVantre(dataDir, [], watchLoop);
    const client = await connectClient(vantre.address);
    // The first large answers cost this process more than the host: it must get its memory anew.
    for (let read = 0; read < 3; read++) await busy.request("history:read", project, "long");
    await longestHold(vantre);
    // The properties are evaluated in this order, so the list comes first on a fresh host, and the
    // hold is read after both requests.
    runs.push({
      list: await timeOf(() => client.request("chat:get-chat-page", project, { offset: 0, limit: 20 })),
      chat: await timeOf(() => client.request("history:read", project, "long")),
      held: await longestHold(vantre),
    });
    await vantre.stop();
  }
  // Reading and parsing the index is the bare minimum for a list, and the limit follows from it:
  // 30 ms here allow 60 ms. The check of the line skips the empty piece after the last newline, on
  // which JSON.parse would throw.
  const bare = await timeOf(async () =>
    (await readFile(indexOf(project), "utf8")).split("\n").map((line) => line && JSON.parse(line)),
  );
  return [
    ms(
      `the first of 5,000 chats after a start (only to parse their index: ${bare.toFixed(0)} ms)`,
      median(runs.map(({ list }) => list)),
      2 * bare,
    ),
    ms("the chat of 10 MB after a start", median(runs.map(({ chat }) => chat)), 250),
    ms("longest hold of the host's loop by both", median(runs.map(({ held }) => held)), 20),
  ];
}

async function withoutIndex(project: string, dataDir: string): Promise<Figure> {
  // Deleted before the start, so that this host never finds an index and the request for a page
  // has to do without one.
  await rm(indexOf(project));
  const vantre = await startVantre(dataDir, [], watchLoop);
  const client = await connectClient(vantre.address);
  await longestHold(vantre);
  await client.request("chat:get-chat-page", project, { offset: 0, limit: 20 });
  const held = await longestHold(vantre);
  await vantre.stop();
  return ms("longest hold while a lost index is made again", held, 20);
}

const indexOf = (project: string) => join(project, ".vantre", "chats", "index.jsonl");

const ms = (what: string, value: number, limit: number): Figure => ({ what, value, limit, unit: "ms" });

async function inUse(client: SocketClient, project: string): Promise<Figure[]> {
  const reads: number[] = [];
  const commits: number[] = [];
  const lists: number[] = [];
  // The commits below count on from this revision.
  let { revision } = await client.request("history:read", project, "long");
  for (let round = 0; round < 40; round++) {
    reads.push(await timeOf(() => client.request("history:read", project, "long")));
    lists.push(await timeOf(() => client.request("chat:get-chat-page", project, { offset: 20, limit: 20 })));
    // A reply starts with eight pieces, at 0 to 7. Round 0 therefore inserts at 8, round 1 at 9,
    // and each commit adds to the end of the last message.
    const change = grownReply(round);
    // Sends the current revision and then raises it: from 7, the rounds send 7, 8, 9. This holds
    // as long as nobody else commits to the chat and each commit counts as one revision.
    commits.push(await timeOf(() => client.request("history:commit", project, "long", change, revision++)));
  }
  return [
    ms("the chat of 10 MB in use", median(reads), 60),
    ms("a streamed commit to it", median(commits), 25),
    ms("a page of 5,000 chats in use", median(lists), 30),
  ];
}

/** What a window sends when the last reply has got another piece of text. */
const grownReply = (round: number): ValueChange => ({
  fields: {
    messages: {
      items: [
        [
          MESSAGES - 1,
          {
            fields: {
              messageData: {
                fields: {
                  responseContent: {
                    splice: {
                      at: 8 + round,
                      removed: 0,
                      inserted: [{ type: "raw_text", content: text(500) }],
                    },
                  },
                },
              },
            },
          },
        ],
      ],
    },
  },
});

/**
 * Each call makes a new instance, which shares no memory with an earlier one. Without an argument
 * it also gets seals of its own; writeManyChats passes the same ones to both of its instances.
 */
const openChats = (seals = createSeals()) =>
  new OpenChats({ profile: "default", newChatMode: () => 4, seals, reportDamage: console.error });

async function writeLongChat(folder: string): Promise<void> {
  const project = projectIn(folder);
  const chats = openChats();
  const { messages, activeBranchPath } = longConversation();
  await chats.writeHistory(project, "long", messages, activeBranchPath);
  // Flushes and then polls until the history is no longer busy, so that no writing of the long
  // chat runs on into the measurements.
  await chats.withHistory(project, "long", async (history) => {
    await history.flush();
    while (history.isBusy) await new Promise((resolve) => setTimeout(resolve, 10));
  });
}

async function writeManyChats(folder: string, seals: Seals): Promise<void> {
  const project = projectIn(folder);
  const chats = openChats(seals);
  for (let number = 0; number < CHATS; number++)
    await chats.create(project, { id: randomUUID(), title: `Chat ${number}` });
  // The index goes, and a new instance, which knows nothing of the chats created above, makes it
  // again from the folders.
  await rm(indexOf(folder));
  // With an index there, the folders are read behind the list; that would still go on during the measuring.
  await (await openChats(seals).of(project)).reconcile();
}

const WORDS = "the agent reads a file and then it writes some code for the project we work on ".split(" ");
/**
 * Adds whole words until the length is reached, so the text can be a little longer than asked: 500
 * gives 500 to 507 characters, as the longest word takes 8 with its space.
 */
const text = (length: number): string => {
  let words = "";
  while (words.length < length) words += `${WORDS[Math.floor(Math.random() * WORDS.length)]} `;
  return words;
};

/** Questions and answers with tool results, which are stored twice, as the window stores them. */
function longConversation() {
  // Half of the messages are replies, so each gets 10,000,000 / 1000 = 10,000 bytes. Its four
  // tools have outputs of about 1000 characters, stored twice, and some 333 of text each: 4 * 2333
  // is about 9,300, and names, ids and times add to that.
  const perReply = BYTES / (MESSAGES / 2);
  return makeConversation(MESSAGES, {
    question: () => text(100),
    answer: () => Array.from({ length: 4 }, () => tool(text(perReply / 10))).flat(),
  });
}

function tool(output: string): unknown[] {
  const toolCallId = randomUUID();
  // This object is spread into the stored payload and also set as its result, so the output
  // appears twice in the JSON.
  const payload = { name: "Read", toolCallId, args: { file_path: "src/main.ts" }, raw: output };
  const content = {
    eventType: "result",
    toolName: "Read",
    toolCallId,
    payload: { ...payload, result: payload },
    timestamp: new Date(),
    evicted: false,
  };
  // Two pieces for each tool, so four tools make the eight pieces that grownReply counts on when
  // it inserts at 8. Another number here or in longConversation must change that too.
  return [
    { type: "raw_text", content: text(output.length / 3) },
    { type: "tool_event", content },
  ];
}
