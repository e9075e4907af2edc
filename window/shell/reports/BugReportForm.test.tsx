// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { TabProvider } from "../../chat";
import "../../i18n";
import { useErrorReportStore } from "../../transcript";
import { BugReportModal } from "./BugReportModal";

afterEach(cleanup);

test("a report that is closed before it's sent keeps its text for the next time, until it's cancelled", async () => {
  // The bridge has to be on the window before the components render, as they may call the host.
  Object.assign(
    window,
    createBridge(createFakeTransport(), { isDictationWindow: false, isExecutorWindow: false }),
  );
  render(
    <TabProvider currentPath="/notes">
      <BugReportModal projectPath="/notes" />
    </TabProvider>,
  );
  // Opens the report through its store and waits for the text field. The field is looked up anew
  // each time, since closing removes the dialog.
  const open = async () => {
    await useErrorReportStore.getState().open();
    return (await screen.findByRole("textbox")) as HTMLTextAreaElement;
  };
  const field = await open();
  fireEvent.change(field, { target: { value: "When I press" } });
  // Escape goes through the dialog's cancel handler, which stashes the text. The button named
  // "Cancel" discards it instead, although both close the dialog.
  fireEvent.keyDown(field, { key: "Escape" });
  expect(screen.queryByRole("dialog")).toBeNull();
  expect((await open()).value).toBe("When I press");
  fireEvent.click(screen.getByRole("button", { name: "Cancel" }));
  expect((await open()).value).toBe("");
});
