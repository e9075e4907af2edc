// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { createBridge } from "../../../bridge";
import { createFakeTransport } from "../../../bridge/fakeTransport";
import { ContextPanel } from "./ContextPanel";

it("lists the project's own documents before those in subfolders, and one click shows as many as it says", async () => {
  const entry = (name: string, updatedAt: number) => ({ name, path: `/p/${name}`, updatedAt });
  const own = ["Marks.xlsx", "Parents.csv"].map((name) => entry(name, 1));
  // These are dated 100 down to 63 and the project's own documents 1, so sorting by date would put
  // these first and fail the test.
  const inFolders = Array.from({ length: 38 }, (_none, i) => entry(`Essays/${i}.txt`, 100 - i));
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // The answer has to be registered before the render, because the panel asks for its listing as
  // it mounts.
  host.answer("studio:list-context", () => ({ documents: own, inFolders, fromChats: [], madeHere: [] }));
  render(<ContextPanel path="/p" chatsState="" />);
  const shown = () => screen.getAllByTitle(/^\/p\//).map(({ title }) => title);
  const all = [...own, ...inFolders].map(({ path }) => path);
  // 2 own and 38 in folders make 40 rows. 5 are shown at first, which leaves 35, fewer than the 50
  // that one click may add.
  const more = await screen.findByText("Show 35 more");
  expect(shown()).toEqual(all.slice(0, 5));
  fireEvent.click(more);
  expect(shown()).toEqual(all);
});
