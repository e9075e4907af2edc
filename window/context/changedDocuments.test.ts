// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { createFakeTransport } from "../bridge/fakeTransport";
import { promptInputStore } from "../chat";
import { describeChangedDocuments } from "./changedDocuments";
import { openFakeHost } from "./testing/openFakeHost";
import { chatOf, used } from "./testing/replies";

it("tells the studio's assistant of documents that were changed after its last work", async () => {
  const host = createFakeTransport();
  openFakeHost(host);
  const document = (name: string, changedAt: number) => ({
    name,
    path: `/p/${name}`,
    updatedAt: 1,
    changedAt,
  });
  // Each entry tests one rule against a last work at 2000. "Old.docx" is earlier, "Letter.docx"
  // falls on the same moment and isn't later, and "photo.jpg" is late enough but `fromChats` isn't
  // read.
  host.answer("studio:list-context", () => ({
    documents: [document("Old.docx", 900)],
    inFolders: [document("Party/Songs.docx", 3000)],
    fromChats: [document("photo.jpg", 3000)],
    madeHere: [document("Budget.xlsx", 3000), document("Letter.docx", 2000)],
  }));
  const reply = [used("make", "Bash", {}, { timestamp: new Date(2000) })];
  const chat = chatOf("Make them", reply);
  // The reply's own time counts too, so it is set below the event's 2000, and the event decides.
  for (const message of chat) message.timestamp = new Date(1000);
  const tell = () => describeChangedDocuments("chat", "/p", chat);
  promptInputStore.getState().settleIn("chat", "studio");
  expect(await tell()).toContain(`you don't see: "Party/Songs.docx", "Budget.xlsx". Read`);
  // The first message alone contains no reply, so there is no last work to compare with.
  expect(await describeChangedDocuments("chat", "/p", chat.slice(0, 1))).toBe("");
});
