/*
 * Puts files into the chat input of a real browser page and checks what reaches a scripted model.
 * The browser and a folder of sample files are made once and shared, while each test opens its own
 * testbed and page and closes them even when it fails. The first test runs once per protocol and
 * follows accepted, refused and pasted files into the request. The second switches the workflow
 * mode, checks that whole texts are sent, and then has the model try to overwrite the stored copy.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { PDFDocument } from "@napi-rs/canvas";
import { strToU8, zipSync } from "fflate";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { HEIC, takePhoto } from "./support/pictures";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed } from "./support/testbed";
import { launchBrowser, makeFolder, openWindow } from "./support/vantre";

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let folder: Awaited<ReturnType<typeof makeFolder>>;
const at = (name: string) => join(folder.path, name);

/** Long enough that not all of its pages are drawn. */
function longPdf(): Uint8Array {
  const document = new PDFDocument();
  // Each page carries its own number, so a test can tell whether the text of the last one, "The
  // words of page 40", got through.
  for (let number = 1; number <= 40; number++) {
    const page = document.beginPage(200, 200);
    page.fillText(`The words of page ${number}`, 10, 90);
    document.endPage();
  }
  return document.close();
}

const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
const box = `<w:txbxContent><w:p>${run("A box")}</w:p></w:txbxContent>`;
/**
 * The two parts are tied by the id 1: the reference in the document points to the footnote in the
 * other part. The text expected of them is "The contract ends in March.[^1]", then "A box", then
 * "[^1]: Of 2027.", so both the box nested in a run and the note have to be found.
 */
const WORD = {
  "word/document.xml": `<w:document xmlns:w="w"><w:p>${run("The contract ends in March.")}<w:r><w:footnoteReference w:id="1"/>${box}</w:r></w:p></w:document>`,
  "word/footnotes.xml": `<w:footnotes xmlns:w="w"><w:footnote w:id="1"><w:p>${run("Of 2027.")}</w:p></w:footnote></w:footnotes>`,
};

beforeAll(async () => {
  [browser, folder] = await Promise.all([launchBrowser(), makeFolder()]);
  const [jpeg, avif, png] = await Promise.all([
    takePhoto("jpeg"),
    takePhoto("avif", 300, 200),
    takePhoto("png"),
  ]);
  // Holds both kinds of input: files that have to be brought to the model, and ones that have to
  // be refused. "cut off.png" starts like a proper picture but ends halfway, so its beginning
  // alone can't show that it is broken.
  const files: Record<string, string | Uint8Array> = {
    "photo.jpg": jpeg,
    "photo.heic": HEIC,
    "photo.avif": avif,
    "cut off.png": png.subarray(0, png.length / 2),
    "drawing.svg": '<svg xmlns="http://www.w3.org/2000/svg"><text>A drawing</text></svg>',
    "long.pdf": longPdf(),
    "contract.docx": zipSync(
      Object.fromEntries(Object.entries(WORD).map(([name, xml]) => [name, strToU8(xml)])),
    ),
    "layers.tif": "II*\0",
    "old.ppt": "slides",
    Dockerfile: "FROM node",
    program: "\x7fELF\0",
  };
  for (const [name, content] of Object.entries(files)) await writeFile(at(name), content);
});
afterAll(async () => {
  // Either variable is still unset if the setup failed, and the teardown shouldn't add an error of
  // its own.
  await browser?.close();
  await folder?.remove();
});

const attach = (page: Page, ...names: string[]) =>
  page.locator("input[type=file]").first().setInputFiles(names.map(at));
/**
 * Takes the names from the labels of the buttons that remove a file, and sorts them because files
 * may become ready in any order.
 */
const attached = (page: Page) =>
  page
    .getByRole("button", { name: "Remove:" })
    .evaluateAll((buttons) => buttons.map((button) => button.ariaLabel?.replace("Remove: ", "")).sort());

/**
 * The event goes to the focused element, so the chat input has to be clicked first. The function
 * runs inside the page and can't see this module's variables, which is why the values are handed
 * over as an argument.
 */
const paste = (page: Page, text: string, name: string, type: string) =>
  page.evaluate(
    ([text, name, type]) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData("text/plain", text);
      clipboardData.items.add(new File(["pasted"], name, { type }));
      document.activeElement?.dispatchEvent(
        new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
      );
    },
    [text, name, type],
  );

it.each([
  ["anthropic-messages", "1"],
  ["openai-responses", "2"],
  ["google", "03"],
  ["openai-chat-completions", "practice"],
])(
  "brings all that it accepts to a model that speaks %s, and refuses the rest at once",
  async (protocol, id) => {
    const { client, project, provider, vantre, close } = await openTestbed({ opensProject: true });
    // The practice model has to be added with its settings; the other providers just need a key
    // under their id.
    if (id === "practice") await addPracticeModel(client);
    else await client.request("store:setApiKey", id, "key");
    const page = await openWindow(browser, vantre.address);
    try {
      await page.getByTestId("chat-input").click();
      await attach(page, "cut off.png", "layers.tif", "old.ppt", "program");
      // Each is shown for some seconds only.
      const told = new Set<string>();
      await vi.waitFor(async () => {
        // The set gathers texts over all attempts, so the four notices needn't be on the screen
        // together.
        for (const text of await page.getByRole("alert").allInnerTexts()) told.add(text);
        for (const start of ["cut off.png can't", "layers.tif is of a kind", "old.ppt", "program"])
          expect([...told].join()).toContain(start);
      });
      expect(await attached(page)).toEqual([]);

      provider.nextRound("I see all of it.");
      const documents = ["drawing.svg", "long.pdf", "contract.docx", "Dockerfile"];
      await attach(page, "photo.jpg", "photo.heic", "photo.avif", ...documents);
      // A spreadsheet adds a picture to its cells, and a file manager the path to a file.
      await paste(page, "Day\tSum\nMonday\t12", "image.png", "image/png");
      // The two pastes must end in opposite ways. From the spreadsheet the cells are kept and the
      // picture is dropped; from the file manager the file is kept and its path is dropped. The
      // checks on `media` and on "/home/ada" below depend on this.
      await paste(page, "/home/ada/notes.txt", "notes.txt", "text/plain");
      // It goes out as soon as the last file is ready.
      await page.keyboard.press("Enter");
      await page.getByText("I see all of it.").waitFor();
      // Requests without tools are passed over, so that the one examined is the chat's own turn.
      const request = provider.requests.find(({ tools }) => tools.length > 0);
      const asked = request?.messages.filter(({ role }) => role === "user") ?? [];
      expect(request?.protocol).toBe(protocol);
      // HEIC and AVIF have to arrive as JPEG as well. Exactly three entries also means that the
      // spreadsheet's picture wasn't sent.
      expect(asked.flatMap(({ media }) => media)).toEqual(["image/jpeg", "image/jpeg", "image/jpeg"]);
      const text = asked.map((message) => message.text).join("\n");
      expect(text).toContain("Day\tSum\nMonday\t12");
      expect(text).not.toMatch(/left out|\/home\/ada/);
      // Finds the path in the tag that names the file, and reads it relative to the project.
      // Latin-1 turns each byte into one character, so binary files can be matched by how they
      // begin. If no tag has the name, `path` is undefined and `join` throws, which fails the
      // test.
      const read = async (name: string) => {
        const [, path] = new RegExp(`<attached_file name="${name}" path="([^"]+)"`).exec(text) ?? [];
        return readFile(join(project.path, path), "latin1");
      };
      expect(await read("notes.txt")).toBe("pasted");
      // A .docx is a ZIP archive, and those begin with "PK": the stored copy is the document
      // itself, not the text drawn from it.
      expect(await read("contract.docx")).toMatch(/^PK/);
      // Short texts can be read at once.
      for (const short of [
        "pasted",
        "FROM node",
        "A drawing",
        "The contract ends in March.[^1]\nA box\n\n[^1]: Of 2027.",
      ])
        expect(text).toContain(short);
      expect(await read("long.pdf")).toMatch(/^%PDF|The words of page 40/);
      expect(provider.problems()).toEqual([]);
    } finally {
      await page.close();
      await close();
    }
  },
);

it('sends whole files in "Manual" mode, and never changes the copy of one', async () => {
  const { client, project, provider, vantre, close } = await openTestbed({ opensProject: true });
  await addPracticeModel(client);
  const page = await openWindow(browser, vantre.address);
  const inProject = (name: string) => join(project.path, name);
  try {
    // These lie inside the project, where a mention with @ can find them. The minutes stay outside
    // and have to be attached.
    for (const name of ["contract.docx", "photo.jpg"])
      await writeFile(inProject(`My ${name}`), await readFile(at(name)));
    await writeFile(inProject("My program"), "\x7fELF\0");
    const minutes = "Ärger & Minutes 1.md";
    // 1000 lines of 24 characters come before the final sentence. Finding "The last one." in a
    // request therefore shows that the text wasn't cut after its beginning.
    await writeFile(at(minutes), `${"A long line of minutes.\n".repeat(1000)}The last one.`);

    await page.getByTestId("chat-input").click();
    await attach(page, minutes);
    await vi.waitFor(async () => expect(await attached(page)).toHaveLength(1));
    // The label names the mode in force. One click leaves Agentic for Manual, which is the label
    // looked for further down.
    await page.getByLabel("Workflow mode: Agentic").click();
    for (const name of ["My contract", "My photo", "My program"]) {
      await page.keyboard.type(`@${name}`);
      // Enter also sends the message, so it must wait until there is an option for it to pick.
      await page.getByRole("option", { name }).first().waitFor();
      await page.keyboard.press("Enter");
    }
    await page.keyboard.press("Enter");
    await page.getByText("Failed to read My program.").waitFor();
    await page.keyboard.type("And then?");
    // The question is typed while the first answer may still be running, but sent only once the
    // button to stop it has gone.
    await page.getByTestId("stop-button").waitFor({ state: "detached" });
    await page.keyboard.press("Enter");
    // Throwing makes `waitFor` try again until some request ends with a message that has these
    // words. The whole conversation is returned, so callers can look at earlier turns too.
    const asked = (words: string) =>
      vi.waitFor(() => {
        const found = provider.requests.find(({ messages }) => messages.at(-1)?.text.includes(words));
        if (!found) throw new Error(`Nobody asked "${words}".`);
        return found.messages;
      });
    const [first] = await asked("@{file:My photo.jpg}");
    expect(first.text).toContain("The contract ends in March.");
    expect(first.media).toEqual(["image/jpeg"]);
    // The follow-up has to carry the whole file again through its history, not just the new
    // question.
    for (const messages of [[first], await asked("And then?")])
      expect(messages.map(({ text }) => text).join()).toContain("The last one.");

    await page.getByTestId("stop-button").waitFor({ state: "detached" });
    await page.getByLabel("Workflow mode: Manual").click();
    const { fromChats } = await client.request("studio:list-context", project.path);
    expect(fromChats.map(({ name }) => name)).toEqual([minutes]);
    const write = { call: "Write", input: { file_path: fromChats[0].path, content: "Done" } };
    // The same write is tried twice in a row, so a mere repetition mustn't get through either. The
    // third answer ends the turn and gives the test something to wait for.
    provider.nextRound(write);
    provider.nextRound(write);
    provider.nextRound("Where is it?");
    await page.keyboard.type("Tick it off");
    await page.keyboard.press("Enter");
    await page.getByText("Where is it?").waitFor();
    expect(await readFile(fromChats[0].path, "utf8")).toContain("The last one.");
    expect(JSON.stringify(provider.requests)).toContain("is a copy of what the user attached");
  } finally {
    await page.close();
    await close();
  }
});
