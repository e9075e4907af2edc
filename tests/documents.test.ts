/*
 * Follows documents that a chat makes, from a loose chat into a project and on into a folder the
 * user sorts them into, and checks each time that a click still opens them. The model's replies
 * are queued with nextRound before the message is sent. Office files go to the system's opener,
 * whose place a script in the data folder takes, while Markdown and app packages open in the
 * window. Both tests share one window, so the second needs the project and the chat that the first
 * leaves behind.
 */
import { existsSync } from "node:fs";
import { mkdir, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { writePackage } from "./support/appPackages";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

let testbed: Testbed;
let browser: Browser;
let page: Page;
let root: string;

beforeAll(async () => {
  // The data folder comes first in PATH, so the scripts written below are found before the
  // system's own xdg-open or open.
  const env = (dataDir: string) => ({ PATH: `${dataDir}:${process.env.PATH}` });
  [testbed, browser] = await Promise.all([openTestbed({ opensProject: true, env }), launchBrowser()]);
  // Each call overwrites the file called opened, so it tells the last path only.
  for (const opener of ["xdg-open", "open"])
    await writeFile(join(testbed.dataDir, opener), `#!/bin/sh\necho "$1" >"${testbed.dataDir}/opened"\n`, {
      mode: 0o755,
    });
  root = await testbed.client.request("studio:get-root");
  // The window lists the projects when it enters the studio, and hears of no later one.
  await testbed.client.request("studio:create-project", "School trip", "");
  await addPracticeModel(testbed.client);
  page = await openWindow(browser, testbed.vantre.address);
  await page.getByTestId("side-panel-button-vantre").click();
  await page.getByRole("menuitemradio", { name: "Vantre Studio" }).click();
});
afterAll(async () => {
  await browser.close();
  await testbed.close();
});

const soon = <Value>(read: () => Value) => expect.poll(read, { timeout: 30_000 });
const click = (text: string) => page.getByText(text, { exact: true }).first().click();
const openedBySystem = async () =>
  (await readFile(join(testbed.dataDir, "opened"), "utf8").catch(() => "")).trim();

it("opens what a chat made with one click each, also after the chat moves into a project and the user moves the files", async () => {
  const project = join(root, "School trip");
  const packed = await writePackage(testbed.dataDir, { id: "packing", name: "Packing list" });
  const made = ".vantre/artifacts";
  const letter = "Letter to the parents.docx";
  await page.getByRole("navigation", { name: "Studio navigation" }).getByText("New chat").click();
  // Rounds are used in the order queued: this command, the Markdown file, then the closing text.
  // Here tee writes the letter while its output goes to Costs.xlsx, so both get the same few
  // bytes.
  testbed.provider.nextRound({
    call: "Bash",
    input: {
      command: `mkdir -p ${made}/.temp && echo >${made}/.temp/costs.py && cp '${packed}' '${made}/Packing list.vtr' && printf 'PK\\0' | tee '${made}/${letter}' >${made}/Costs.xlsx`,
      description: "Make the documents",
    },
  });
  testbed.provider.nextRound({
    call: "Write",
    input: { file_path: `${made}/Day by day.md`, content: "# Monday\n\nThe zoo", what: "", why: "" },
  });
  // Names the documents in different ways: an encoded link, a bare name in code, a link in angle
  // brackets because of the space, and a full path in code.
  testbed.provider.nextRound(
    `Here are [the letter](${made}/${encodeURIComponent(letter)}), \`Costs.xlsx\` and [the list](<${made}/Packing list.vtr>). Begin with \`${made}/Day by day.md\`.`,
  );
  await page.getByRole("textbox", { name: "Message", exact: true }).fill("Plan a trip to the zoo");
  await page.keyboard.press("Enter");
  await page.getByText("Here are").waitFor();
  // Only looks for the suggestion and empties the field again, so no message is sent.
  const seeOffered = async (typed: string, name: string) => {
    await page.getByRole("textbox", { name: "Message", exact: true }).fill(typed);
    await page.getByRole("option", { name }).waitFor();
    await page.getByRole("textbox", { name: "Message", exact: true }).fill("");
  };
  await seeOffered("@cos", "Costs.xlsx");

  // Takes the folder in which the files must now be found, the label expected on the install
  // button and the name the spreadsheet now bears. It ends by returning to the chat, where the
  // next run starts.
  const openAll = async (folder: string, install: string, costs: string) => {
    await click("the letter");
    await soon(openedBySystem).toBe(join(folder, letter));
    // The name becomes a link once the window has found the file.
    await page.locator("code[role=button]", { hasText: costs }).click();
    await soon(openedBySystem).toBe(join(folder, costs));
    for (const card of [
      page.getByText("Day by day.md", { exact: true }),
      page.locator("code[role=button]"),
    ]) {
      await card.filter({ hasText: "Day by day.md" }).first().click();
      await page.getByText("The zoo", { exact: true }).waitFor();
      await page.getByTestId("studio-close-viewer").click();
    }
    await click("the list");
    await page.getByTestId("install-confirm").getByText(install).click();
    await page.frameLocator("iframe:not([hidden])").getByText("Hello").waitFor();
    await page.getByTestId("studio-chat-row").getByText("Plan a trip").click();
  };
  await openAll(join(root, ".loose", made), "Install", "Costs.xlsx");
  // The project has such a file already, which stays what it is.
  await mkdir(join(project, made), { recursive: true });
  await writeFile(join(project, made, "Costs.xlsx"), "of last year");
  await mkdir(join(project, "7a"));
  await writeFile(join(project, "7a/Ada.docx"), "");
  // Excel keeps it there while the document is open.
  await writeFile(join(project, made, "~$Costs.xlsx"), "Ada");

  await click("School trip");
  await page.getByText("No chats").waitFor();
  const row = page.getByTestId("studio-chat-row").first();
  await row.hover();
  await row.getByRole("button", { name: "More" }).click();
  await page.getByTestId("studio-menu-item-move").click();
  await page.getByTestId("studio-move-panel").getByRole("button").click();
  await page.getByRole("button", { name: letter }).waitFor();
  await page.getByRole("button", { name: "7a/Ada.docx" }).waitFor();
  expect(await page.getByRole("button", { name: "~$Costs.xlsx" }).count()).toBe(0);
  await row.getByText("Plan a trip").click();
  await soon(() => page.getByTestId("studio-header-project").innerText()).toBe("School trip");
  // The moved spreadsheet finds its name taken and becomes Costs (2).xlsx, and the old reply has
  // to show and open it by the new name. The app was installed in the first round, hence
  // Reinstall.
  await openAll(join(project, made), "Reinstall", "Costs (2).xlsx");
  // A move and not a copy: the letter is gone from the loose folder. The script in .temp comes
  // along, though no link in the reply leads to it.
  expect(existsSync(join(root, ".loose", made, letter))).toBe(false);
  expect(existsSync(join(project, made, ".temp/costs.py"))).toBe(true);

  await page.getByTestId("studio-header-project").click();
  await page.getByRole("button", { name: letter }).click();
  await soon(openedBySystem).toBe(join(project, made, letter));

  // The user sorts the documents in the system's file manager.
  const sorted = join(project, "7a/Trip");
  // The renaming happens outside Vantre, so no request tells it where the files went.
  await mkdir(sorted);
  for (const name of [letter, "Costs (2).xlsx", "Day by day.md", "Packing list.vtr"])
    await rename(join(project, made, name), join(sorted, name));
  await row.getByText("Plan a trip").click();
  // The window takes a moment to learn of that. Until then, the names aren't links.
  await seeOffered("@day", "7a/Trip/Day by day.md");
  await openAll(sorted, "Reinstall", "Costs (2).xlsx");
  // Leaves the project's page open, where the next test begins.
  await page.getByTestId("studio-header-project").click();
});

it("puts a dropped file where the user looks: among the project's documents, or into the chat", async () => {
  const drop = async (place: string, name: string) => {
    // A DataTransfer with files can't be sent from the test's process, so it is built in the page
    // and passed on as a handle.
    const dataTransfer = await page.evaluateHandle((name) => {
      const transfer = new DataTransfer();
      transfer.items.add(new File(["Ada"], name, { type: "text/plain" }));
      return transfer;
    }, name);
    await page.dispatchEvent(place, "drop", { dataTransfer });
  };
  await drop("[data-testid=studio-project-page] h1", "Class list.txt");
  await page.getByRole("button", { name: "Class list.txt" }).waitFor();
  expect(await readFile(join(root, "School trip/Class list.txt"), "utf8")).toBe("Ada");
  await page.getByTestId("studio-chat-row").first().click();
  await page.getByText("Here are").waitFor();
  // A file dropped on the project's page goes into the project's folder and mustn't turn up in the
  // chat.
  expect(await page.getByText("Class list.txt").count()).toBe(0);
  await drop("[data-testid=studio-chat-header]", "Menu.txt");
  await page.getByText("Menu.txt").waitFor();
});
