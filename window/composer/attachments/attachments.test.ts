// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { setConnection } from "../../bridge/connected";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { isHostThere } from "../../bridge/hostProof";
import { withKnownType } from "../../catalogue";
import { chatStore, promptInputStore } from "../../chat";
import { getComposerState } from "../chatInput/composerStore";
import { keepAttachment } from "./attachmentList";
import { ingestAttachmentFile } from "./ingestAttachmentFile";
import type { IngestionContext } from "./ingestionContext";
import { moveLargeTextToAttachment } from "./moveLargeTextToAttachment";
import { attachFileWithPendingChip } from "./pendingUploads";
import { toAttachmentPayload } from "./toAttachmentPayload";

// The host counts as there in each test, except for a single call after a test queues `false` with
// `mockResolvedValueOnce`.
vi.mock("../../bridge/hostProof", () => ({ isHostThere: vi.fn(async () => true) }));

const MIB = 1_048_576;
/**
 * Stands for the host's answer to a save. The reference is derived from the name, so a test can
 * predict it: "a.png" gives "ref-a.png". The size is 1 whatever file was sent.
 */
const saved = (name: string, fileType: string) => ({ name, fileType, fileSize: 1, mediaRef: `ref-${name}` });
let host: ReturnType<typeof createFakeTransport>;
let context: IngestionContext;
let told: string[];

// The order matters: the bridge must be on `window` before the context reads
// `window.hostAPI.media`. The context keeps that object, so a test that wants another way of
// saving replaces `context.media`.
beforeEach(() => {
  host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  host.answer(
    "media:saveBuffer",
    (_project: string, _chat: string, _bytes: Uint8Array, name: string, type: string) => saved(name, type),
  );
  told = [];
  context = {
    currentPath: "/p",
    activeChatId: "chat",
    // Collects the errors in the order in which the user would see them. The list is new for each
    // test, so a test can compare it as a whole.
    setUploadError: (text) => told.push(text),
    media: window.hostAPI.media,
  };
});

/** A file of this size without its bytes, and none of text. */
const sized = (name: string, type: string, size: number): File =>
  Object.defineProperty(new File(["\0"], name, { type }), "size", { value: size });

// The extension .ts also belongs to MPEG transport streams, hence the video type for a source
// file. A name that isn't known leaves the given type as it was.
it("knows a source file by its name where the system's type says nothing", () => {
  const typeOf = (name: string, type: string) => withKnownType(new File([""], name, { type })).type;
  expect(typeOf("a.ts", "video/mp2t")).toBe("text/x-typescript");
  expect(typeOf("a.csv", "text/csv")).toBe("text/csv");
  expect(typeOf("a.bin", "application/x-thing")).toBe("application/x-thing");
});

// The first two have types that say nothing usable, so their contents decide: valid UTF-8 without
// a NUL makes them plain text, even with an "é". The bytes of "run" are valid UTF-8 too, but the
// NUL at their end gives it away. It's refused, so there is no attachment and no type.
it.each([
  ["Dockerfile", "", "FROM node # é", "text/plain"],
  ["App.vue", "application/x-vue", "<template/>", "text/plain"],
  ["run", "", "\x7fELF\0", undefined],
])("takes %s as what it holds", async (name, type, content, kept) => {
  const attachment = await ingestAttachmentFile(new File([content], name, { type }), context);
  expect(attachment?.fileType).toBe(kept);
});

// The contents of these files are a single NUL, so none of them can pass as text. The picture is
// one byte above the limit.
it.each([
  ["clip.mov", "video/quicktime", 1, "clip.mov: QuickTime"],
  ["run.exe", "application/x-msdownload", 1, "run.exe is not supported"],
  ["big.png", "image/png", 64 * MIB + 1, "big.png exceeds the 64 MB limit."],
])("refuses %s and tells why", async (name, type, size, text) => {
  expect(await ingestAttachmentFile(sized(name, type, size), context)).toBeNull();
  expect(told).toEqual([expect.stringContaining(text)]);
  // The refusal comes before the file is stored, so no copy is left in the chat's folder.
  expect(host.sent.filter(([channel]) => channel === "media:saveBuffer")).toEqual([]);
});

// Three attempts with the same file: one that works although the host gives no sign of itself, one
// that the server answers with an error, and one without a connection.
it("streams a large file, however busy the host is, and says so when it can't be kept", async () => {
  const fetch = vi.fn(async (..._request: [string, { body: Blob }]) =>
    Response.json(saved("a.png", "image/png")),
  );
  vi.stubGlobal("fetch", fetch);
  // Exactly the limit, which still passes because only a larger size is refused. It's also far
  // above the size from which `saveMedia` hands over the file itself and not its bytes.
  const file = sized("a.png", "image/png", 64 * MIB);
  vi.mocked(isHostThere).mockResolvedValueOnce(false);
  expect(await ingestAttachmentFile(file, context)).toMatchObject({ mediaRef: "ref-a.png" });
  // The very same object is the body, so the file was not read into memory first.
  expect(fetch.mock.calls[0][1].body).toBe(file);
  fetch.mockResolvedValue(new Response(null, { status: 500 }));
  expect(await ingestAttachmentFile(file, context)).toBeNull();
  // Now the connection is lost as well. This attempt fails before a request is made, which is why
  // `fetch` has only two calls below.
  vi.mocked(isHostThere).mockResolvedValueOnce(false);
  setConnection("lost");
  expect(await ingestAttachmentFile(file, context)).toBeNull();
  // The connection's state outlives the test, so it's set back for those that follow.
  setConnection("connected");
  expect(fetch).toHaveBeenCalledTimes(2);
  expect(told).toEqual(Array(2).fill("Failed to save a.png. Try again."));
  vi.unstubAllGlobals();
});

it("attaches no damaged document, but one that is too large to be looked into", async () => {
  // This code has no text of its own in `PROBLEMS`, so the host's message reaches the user
  // unchanged.
  host.answer("attachment:extract", () => ({ ok: false, code: "DAMAGED", message: "a.pdf is damaged." }));
  expect(await ingestAttachmentFile(sized("a.pdf", "application/pdf", 20), context)).toBeNull();
  expect(told).toEqual(["a.pdf is damaged."]);
  // Answers the save directly, since a file of this size would otherwise be streamed with `fetch`.
  context.media = {
    ...window.hostAPI.media,
    saveBuffer: async (_p, _c, _b, name, type) => saved(name, type),
  };
  // One byte above the extraction limit. The host would still call any document damaged, so the
  // success shows that it wasn't asked.
  const large = await ingestAttachmentFile(sized("b.pdf", "application/pdf", 25 * MIB + 1), context);
  expect(large).toMatchObject({ mediaRef: "ref-b.pdf", extractionSkipped: true });
});

it("makes a file of a text that is too long for a prompt, and keeps the text when that fails", async () => {
  // The limit counts characters and not bytes: without its first character the text has exactly
  // 50,000 and stays in the prompt, though it takes 100,000 bytes in UTF-8.
  const text = "é".repeat(50_001);
  expect(await moveLargeTextToAttachment(text.slice(1), context)).toEqual({ text: text.slice(1) });
  const moved = await moveLargeTextToAttachment(text, context, 7);
  expect(moved).toMatchObject({
    text: expect.stringMatching(/^\[Large input/),
    attachment: { name: "pasted-7.txt" },
  });
  // An entry of `sent` holds the channel, the project, the chat and then the bytes.
  const [, , , bytes] = host.sent.find(([channel]) => channel === "media:saveBuffer") ?? [];
  expect(new TextDecoder().decode(bytes as Uint8Array)).toBe(text);
  host.answer("media:saveBuffer", () => Promise.reject(new Error("full")));
  expect(await moveLargeTextToAttachment(text, context)).toEqual({ text });
});

it("has a file that is attached again once, and another one of its name and size beside it", async () => {
  chatStore.setState({ getSessionProject: () => "/p" });
  // The keys serve as media references. All three files have the same name and size, so only the
  // comparison of their contents can tell "other" from the rest.
  const contents: Record<string, string> = { first: "a", again: "a", other: "b" };
  host.answer(
    "media:isSame",
    (_project: string, _chat: string, one: string, two: string) => contents[one] === contents[two],
  );
  for (const mediaRef of Object.keys(contents))
    await keepAttachment("chat", { ...saved("a.txt", "text/plain"), path: "", mediaRef });
  const { attachments } = promptInputStore.getState().getInput("chat");
  // The later copy takes the place of the earlier one, so "again" is left and "first" is gone.
  expect(attachments.map(({ mediaRef }) => mediaRef)).toEqual(["again", "other"]);
});

it("keeps files in the order in which they were picked, however long each takes", async () => {
  chatStore.setState({ getSessionProject: () => "/p" });
  const ready: Record<string, () => void> = {};
  host.answer(
    "media:saveBuffer",
    (_project: string, _chat: string, _bytes: Uint8Array, name: string, type: string) =>
      new Promise((resolve, reject) => {
        // Each save waits until the test calls its function, and the one for b.txt then fails.
        ready[name] = () => (name === "b.txt" ? reject(new Error("full")) : resolve(saved(name, type)));
      }),
  );
  const names = ["a.txt", "b.txt", "c.txt"];
  // The chat has an id of its own because `beforeEach` doesn't empty the store of prompt inputs.
  const uploads = names.map((name) => attachFileWithPendingChip("ordered", new File([name], name)));
  // All three saves must have begun before one is finished. This also shows that the uploads don't
  // wait for each other, only for their turn to be added.
  await vi.waitFor(() => expect(Object.keys(ready)).toHaveLength(3));
  // Finishes c, b and a in that order. `reverse` changes `names` itself, so the expected order is
  // written out below.
  for (const name of names.reverse()) ready[name]();
  await Promise.all(uploads);
  const { attachments } = promptInputStore.getState().getInput("ordered");
  expect(attachments.map(({ name }) => name)).toEqual(["a.txt", "c.txt"]);
});

it("refuses the picture that is one too many when it's attached", async () => {
  chatStore.setState({ getSessionProject: () => "/p" });
  const attach = (name: string, type: string) =>
    keepAttachment("pictures", { ...saved(name, type), path: `/${name}` });
  for (let count = 1; count <= 20; count++) expect(await attach(`${count}.png`, "image/png")).toBe(true);
  expect(await attach("21.png", "image/png")).toBe(false);
  expect(getComposerState("pictures").error).toMatch(/^Too many images \(21\)/);
  // The same picture again replaces its earlier entry, so the count stays at 20 and it's accepted.
  expect(await attach("20.png", "image/png")).toBe(true);
  expect(await attach("notes.txt", "text/plain")).toBe(true);
  // 20 pictures and the text file, which doesn't count towards the limit for pictures.
  expect(promptInputStore.getState().getInput("pictures").attachments).toHaveLength(21);
});

it("names the project's file only as long as it exists", async () => {
  const attachment = { ...saved("a.json", "application/json"), path: "/p/a.json", projectRelPath: "a.json" };
  // The file exists at the first call and is gone at the second.
  const changed = vi.fn().mockReturnValueOnce(1).mockReturnValueOnce(null);
  host.answer("get-file-last-modified", changed);
  expect(await toAttachmentPayload(attachment)).toMatchObject(attachment);
  const sent = await toAttachmentPayload(attachment);
  expect([sent.mediaRef, sent.path, sent.projectRelPath]).toEqual(["ref-a.json", "", undefined]);
});
