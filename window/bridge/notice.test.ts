// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { createHostNotices } from "./notice";

test("one press takes away all that the host had to say", async () => {
  const tell = createHostNotices();
  const shown = () => [...document.querySelectorAll("[role=status] span")].map((note) => note.textContent);
  await tell({ text: "A link was removed." });
  await tell({ text: "These files couldn't be saved: a.txt", about: "quit" });
  await tell({ text: "A link was removed." });
  // The repeated text is its own key, so the second telling deletes the first entry and adds it at
  // the end, after the one about quitting.
  expect(shown()).toEqual(["These files couldn't be saved: a.txt\n\nA link was removed."]);
  // Without text, the call only deletes the entry stored under "quit".
  await tell({ text: "", about: "quit" });
  expect(shown()).toEqual(["A link was removed."]);
  const press = (name: string) =>
    [...document.querySelectorAll("button")].find(({ textContent }) => textContent === name)?.click();
  press("OK");
  await tell({ text: "Another one was." });
  expect(shown()).toEqual(["Another one was."]);

  const show = vi.fn();
  Object.assign(window, { hostAPI: { revealItemInFolder: show } });
  await tell({ text: "Your version is kept.", file: "/letter.docx" });
  await tell({ text: "Another one." });
  // The newest message has no file, so the button uses the path from the message before it.
  press("Show");
  expect(show).toHaveBeenCalledWith("/letter.docx");
});
