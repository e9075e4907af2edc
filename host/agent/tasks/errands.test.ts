/*
 * Checks that chats which models start share one set of limits and one stop with the user's
 * message that led to them. The turns are real, with stubs for the windows, and each test joins
 * chats, writes messages to them and then counts or stops.
 */
import { expect, it } from "vitest";
import { WENT_ON_ALONE } from "../../../contract";
import { OpenTurns } from "../../turns/openTurns";
import type { Actor } from "../actor";
import { createErrands } from "./errands";

const page = { pageId: "page" } as never;

const PROJECT = { id: "/", folder: "/" };

function open() {
  const turns = new OpenTurns({ broadcast: () => {}, send: () => {} } as never);
  const stopped: string[] = [];
  turns.onStop((chatId) => stopped.push(chatId));
  // A turn that still runs is released first, so a test can write to the same chat again and
  // again.
  const write = async (chatId: string, token: string) => {
    const running = turns.running(chatId);
    if (running) turns.release(chatId, running.token);
    await turns.reserve(PROJECT, { chatId, token, prompt: "Go", sentByUser: true }, page);
  };
  return { turns, stopped, write, errands: createErrands(turns) };
}
const actor = (chatId: string, parentChatId?: string) =>
  ({ chatId, ...(parentChatId && { agent: { name: "a", parentChatId } }) }) as Actor;

it("counts what a message leads to together, over the chats that models start", async () => {
  const { errands, write } = open();
  await write("user", "1");
  errands.join("user", "second");
  await write("second", "2");
  // The first message after a join counts as the model's, even though write marks each one as sent
  // by the user.
  expect([errands.isFromModel("user"), errands.isFromModel("second")]).toEqual([false, true]);
  // 25 rounds over two chats make 50 agents, which uses up the shared limit, so the next one
  // throws.
  for (let agent = 0; agent < 25; agent++)
    for (const chat of ["user", "second"]) errands.count(chat, "agents");
  expect(() => errands.count("second", "agents")).toThrow("at most 50 agents");

  // 500 rounds with two requests each make 1000, counted together for a joined chat and for an
  // agent of the user's chat.
  for (let request = 0; request < 500; request++) {
    errands.countRequest(actor("second"));
    errands.countRequest(actor("agent", "user"));
  }
  expect(() => errands.countRequest(actor("agent", "second"))).toThrow(WENT_ON_ALONE);
  // At the same total, a request of the user's own chat still goes through.
  errands.countRequest(actor("user"));

  // With another message the user takes the chat over, so its agents are no longer counted with
  // the 50 from before.
  await write("second", "3");
  expect(errands.isFromModel("second")).toBe(false);
  errands.count("second", "agents");
});

it("ends all of it with one stop, but not what the user has taken up since", async () => {
  const { errands, turns, stopped, write } = open();
  await write("user", "1");
  // The chats form a tree: "user" leads to three chats, and "second" leads on to "fourth".
  for (const chat of ["second", "third", "own"]) errands.join("user", chat);
  errands.join("second", "fourth");
  for (const [index, chat] of ["second", "own"].entries()) await write(chat, `first-${index}`);
  errands.isFromModel("own");
  await write("own", "again");
  errands.isFromModel("own");
  // The stop starts at the outermost chat and must reach up to "user" and across to "third", which
  // never had a turn. Only "own" is spared, because of its second message.
  await turns.stop("fourth", { keepBackgroundTasks: false });
  expect(stopped.sort()).toEqual(["fourth", "second", "third", "user"]);
  expect(() => errands.countRequest(actor("third"))).toThrow(WENT_ON_ALONE);
});
