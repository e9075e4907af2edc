// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import type { ExtractedDocument, Skill } from "../../../../contract";
import { useSkillsStore } from "../../../extensions";
import { attachmentToContentBlocks } from "./attachmentBlocks";
import { extractedAttachmentText } from "./extractedText";
import type { AttachmentInput } from "./types";

/**
 * The media folder of the chat with the id "1", which the tests below use.
 */
const media = ".vantre/chats/chat-1/media";
const note = ' note="This is a copy. To change the user\'s own file, find it or ask where it is."';
/**
 * Leaves `hasTools` at its default, so these tests cover models that can open files by path.
 */
const blocks = (attachment: AttachmentInput, mediaCapabilities = {}) =>
  attachmentToContentBlocks(attachment, "/p", "1", { mediaCapabilities });
const docx = "application/vnd.openxmlformats-officedocument.wordprocessingml.document";

// The store is shared by all tests, and the last one replaces its skills, so each test starts from
// this list again.
beforeEach(() =>
  useSkillsStore.setState({
    skills: ["docx-manipulation", "pdf-extraction"].map((name) => ({ name, enabled: true }) as Skill),
  }),
);

it("points the model to a document, and to the skill that reads it", async () => {
  // There is no `fileSize`, so the tag says 0. The original path differs from the copy's, so it
  // appears as `source-path`.
  const [block] = await blocks({ name: "r.docx", media_type: docx, mediaRef: "r", path: "/home/r.docx" });
  expect(block).toEqual({
    type: "text",
    text: `<attached_file name="r.docx" path="${media}/r"${note} source-path="/home/r.docx" size="0" />\n[r.docx: load the \`docx-manipulation\` skill if you need to parse it rather than read it as text.]`,
  });
  // With no text, path, stored copy or data, no form fits and the call rejects.
  await expect(blocks({ name: "r", media_type: "text/plain" })).rejects.toThrow(
    "No media source for attachment: r",
  );
});

it("sends a video only to models that may take it", async () => {
  const video = { name: "v", fileType: "video/mp4", dataUrl: "data:video/mp4;base64,AA" };
  expect(await blocks(video)).toEqual([
    { type: "video", name: "v", source: { type: "base64", media_type: "video/mp4", data: "AA" } },
  ]);
  // Only an explicit `false` holds the video back: with the empty capabilities above, it was sent.
  expect(await blocks(video, { supportsVideo: false })).toEqual([]);
});

it("tells where an attached picture lies, so that it can be put into a document", async () => {
  // The tag must come before the picture, because the list is compared in order.
  expect(await blocks({ name: "logo.png", media_type: "image/png", mediaRef: "a-logo.png" })).toMatchObject([
    { type: "text", text: expect.stringContaining(`path="${media}/a-logo.png"`) },
    { type: "image", source: { mediaRef: "a-logo.png" } },
  ]);
});

/**
 * The values differ so that mistakes show: 50 characters of text against a file size of 900, one
 * image without an index, one in an unsupported format, and one whose index 7 isn't its place in
 * the list.
 */
const extracted: ExtractedDocument = {
  originalKind: "pdf",
  textRef: "t.txt",
  rawMediaRef: "r.pdf",
  textChars: 50,
  pageCount: 2,
  warnings: ["Page 2 is a scan."],
  imageRefs: [
    { mediaRef: "a.png", mime: "image/png", source: "page-2" },
    { mediaRef: "b.tif", mime: "image/tiff" },
    { mediaRef: "c.jpg", mime: "image/jpg", index: 7 },
  ],
};

// Each row gives the PDF support, the file that the tag should name, its size, and words expected
// in the closing note.
it.each([
  [
    false,
    "t.txt",
    50,
    "the path above is a flattened text copy with no form field values or table structure.",
  ],
  [true, "r.pdf", 900, "for form field values or table structure, load the `pdf-extraction` skill"],
])(
  "tells of a document's text and pictures (a model that reads PDF itself: %s)",
  (supportsNativePdf, path, size, losses) => {
    // The names rely on the order of the returned list: tag, page hint, omitted images, warnings,
    // skill.
    const [tag, pages, omitted, warning, skill] = extractedAttachmentText(
      { name: "r[1].pdf", fileSize: 900, extracted },
      { chatId: "1", supportsNativePdf, supportsImage: true },
    );
    // The tag keeps the brackets of the name. The first image gets number 1 from its place, the
    // third keeps its 7, and image/jpg is written as image/jpeg.
    expect(tag).toBe(
      `<attached_file name="r[1].pdf" path="${media}/${path}"${note} size="${size}">\n2 embedded images (Read a path below to view it):\n  [image:1] ${media}/a.png (image/png) — page 2\n  [image:7] ${media}/c.jpg (image/jpeg)\n</attached_file>`,
    );
    // In the notes, each bracket of "r[1].pdf" has become a space, since the notes themselves
    // stand in brackets.
    expect(pages).toMatch(/^\[r 1 \.pdf: 2 pages\. Read it with pages="N"/);
    expect(omitted).toBe(
      "[Note for r 1 .pdf: an embedded image in an unsupported format (image/tiff) was omitted.]",
    );
    expect(warning).toBe("[Note for r 1 .pdf: Page 2 is a scan.]");
    expect(skill).toContain(losses);
  },
);

it("puts a short text into the message, with the place of the file itself", async () => {
  const notes = { name: "a.txt", fileType: "text/plain", mediaRef: "a", textContent: "Tea" };
  const letter = { ...extracted, originalKind: "docx" as const, rawMediaRef: "r.docx", imageRefs: [] };
  // The first call gives one block and the second gives two. The letter isn't a PDF, so it has no
  // page hint, and its inline text leaves no need for a skill note.
  expect(
    (await blocks(notes)).concat(await blocks({ name: "r.docx", textContent: "Dear", extracted: letter })),
  ).toMatchObject([
    { text: `<attached_file name="a.txt" path="${media}/a"${note}>\nTea\n</attached_file>` },
    { text: `<attached_file name="r.docx" path="${media}/r.docx"${note}>\nDear\n</attached_file>` },
    { text: "[Note for r.docx: Page 2 is a scan.]" },
  ]);
});

it("names no skill that the model can't load", async () => {
  // The PDF skill is listed but turned off, and the one for .docx is missing, so both ways of
  // lacking a skill are covered.
  useSkillsStore.setState({ skills: [{ name: "pdf-extraction", enabled: false } as Skill] });
  const reader = { chatId: "1", supportsNativePdf: false, supportsImage: true };
  const last = extractedAttachmentText({ name: "r.pdf", extracted }, reader).at(-1);
  // The note still has to name the document itself, so that the model can open it by other means.
  expect(last).toContain(`${media}/r.pdf`);
  expect(
    JSON.stringify([last, await blocks({ name: "r.docx", media_type: docx, mediaRef: "r" })]),
  ).not.toContain("skill");
});
