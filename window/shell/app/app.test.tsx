// @vitest-environment happy-dom
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { chatStore } from "../../chat";
import { getProjectStoreState, ProjectProvider } from "../../core";
import { useNotificationQueueStore } from "../../notices";
import "../../i18n";
import { useSettingsModalStore } from "../../settings";
import { SwitchProjectConfirmModal } from "../dialogs/SwitchProjectConfirmModal";
import { useProjectSwitch } from "./projectSwitch";
import { useFileAssociation } from "./useFileAssociation";
import { useFileDrop } from "./useFileDrop";
import { useHostMenu } from "./useHostMenu";

/**
 * Stands in for AppRoot with just the three hooks under test and the dialog that asks before a
 * project is left.
 */
function Window() {
  useFileAssociation();
  useFileDrop();
  useHostMenu();
  return <SwitchProjectConfirmModal />;
}

let host: ReturnType<typeof createFakeTransport>;
let raised: [name: string, detail: unknown][];
/**
 * The listener notes name and detail in order of arrival. It is one shared function because
 * removeEventListener needs the same reference that was added.
 */
const record = (event: Event) => void raised.push([event.type, (event as CustomEvent).detail]);
const EVENTS = ["vantre-show-monaco-editor", "vantre-attach-file", "close-current-tab", "close-settings"];

beforeEach(() => {
  vi.useFakeTimers();
  host = createFakeTransport();
  // Puts the bridge's members on the window before anything renders; the hooks and the tests then
  // talk to the fake host.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // The store belongs to its module and outlives a test, so messages of an earlier one would show
  // up here.
  useNotificationQueueStore.setState({ _transientErrors: [] });
  raised = [];
  for (const name of EVENTS) window.addEventListener(name, record);
});
afterEach(() => {
  // Unmounts while the timers are still fake, so that timers cleared on unmount are the ones that
  // were set.
  cleanup();
  for (const name of EVENTS) window.removeEventListener(name, record);
  vi.useRealTimers();
});

const open = (projectPath: string | null) =>
  render(
    <ProjectProvider projectPath={projectPath}>
      <Window />
    </ProjectProvider>,
  );
const projectPath = () => getProjectStoreState()?.currentProjectPath;
const leave = () => act(() => useProjectSwitch.getState().request());
const press = (testId: string) => act(() => screen.getByTestId(testId).click());

test("a project is left at once, unless a reply or unsaved text would be lost", () => {
  open("/notes");
  for (const id of ["a", "b"]) chatStore.getState().beginTurn(id);
  // This chat is generating but has no turnToken, so chatsAtWork leaves it out and the dialog
  // speaks of 2 tabs, not 3.
  chatStore.getState().updateChatState({ isGenerating: true }, "of another window");
  // Reports one unsaved file, which request then counts through window.hostAPI.
  window.dispatchEvent(
    new CustomEvent("monaco-unsaved-changes", { detail: { filePath: "/notes/a", hasUnsavedChanges: true } }),
  );
  leave();
  expect(screen.getByTestId("switch-project-body").textContent).toBe(
    "2 tabs are still generating responses. Switching project now closes them and those replies are lost. " +
      "One file has unsaved changes. Switching project now closes it and those edits are lost.",
  );
  press("switch-project-cancel");
  expect([projectPath(), screen.queryByTestId("switch-project-modal")]).toEqual(["/notes", null]);
  // request does nothing while atRisk is set, so the dialog can open again only because cancelling
  // has reset it.
  leave();
  press("switch-project-confirm");
  expect(projectPath()).toBeNull();

  // Removes both reasons for asking. With both counts at 0, request calls leave directly and no
  // button has to be pressed.
  for (const id of ["a", "b"]) chatStore.getState().updateChatState({ isGenerating: false }, id);
  window.hostAPI.unsavedFiles.clear();
  act(() => getProjectStoreState()?.setCurrentPath("/notes"));
  leave();
  expect(projectPath()).toBeNull();
});

test("a file named at the start waits for a project; of several, the last one is shown", () => {
  open(null);
  const name = (filePath: string) => act(() => host.emit("file-association-open", { filePath }));
  name("/a.txt");
  name("/b.txt");
  act(() => getProjectStoreState()?.setCurrentPath("/notes"));
  // Lets the timers run that hold back the waiting file. "/b.txt" has replaced "/a.txt" by then,
  // so one event is raised for both.
  act(() => void vi.advanceTimersByTime(500));
  // With a project open the file is shown without the clock moving on.
  name("/c.txt");
  expect(raised).toEqual([
    ["vantre-show-monaco-editor", { filePath: "/b.txt" }],
    ["vantre-show-monaco-editor", { filePath: "/c.txt" }],
  ]);
});

/**
 * Drops files named "0", "1" and so on, and returns them for comparison. The Event constructor
 * takes no dataTransfer, so it is assigned afterwards.
 */
function drop(count: number) {
  const files = Array.from({ length: count }, (_, index) => new File([], String(index)));
  document.dispatchEvent(Object.assign(new Event("drop"), { dataTransfer: { files } }));
  return files;
}

test("dropped files are attached in their order, but not more than fifty", () => {
  open("/notes");
  // One more than the limit. The whole drop is refused, not cut to the first fifty, as the empty
  // list of events below shows.
  drop(51);
  expect(useNotificationQueueStore.getState().getTransientErrors()).toMatchObject([
    { message: "Cannot open 51 files at once. Maximum is 50 files." },
  ]);
  expect(raised).toEqual([]);
  // drop(2) runs before raised is read, because the argument of expect is evaluated before that of
  // toEqual.
  expect(drop(2)).toEqual(raised.map(([, detail]) => (detail as { file: File }).file));
});

test("text can still be dragged into a field, but a link elsewhere doesn't replace the page", () => {
  open("/notes");
  const field = document.body.appendChild(document.createElement("textarea"));
  const isPrevented = (target: Element, types: string[]) =>
    ["dragover", "drop"].map((type) => {
      // It must bubble to reach listeners above the target, and be cancelable, or defaultPrevented
      // would stay false whatever they do.
      const event = new Event(type, { bubbles: true, cancelable: true });
      target.dispatchEvent(Object.assign(event, { dataTransfer: { files: [], types } }));
      return event.defaultPrevented;
    });
  expect(isPrevented(field, ["text/plain"])).toEqual([false, false]);
  // Files are taken over even above a text field, unlike plain text.
  expect(isPrevented(field, ["Files"])).toEqual([true, true]);
  expect(isPrevented(document.body, ["text/uri-list"])).toEqual([true, true]);
  // cleanup removes only what render has mounted, so this field has to go by hand.
  field.remove();
});

test("files dropped while no project is open are refused with a message", () => {
  open(null);
  // A single file is well below the limit, so the refusal comes from the lack of a project alone.
  drop(1);
  expect(useNotificationQueueStore.getState().getTransientErrors()).toMatchObject([
    { message: "No active chat session" },
  ]);
});

test("the key that closes a tab closes the settings while they are open", () => {
  open("/notes");
  host.emit("close-current-tab");
  useSettingsModalStore.getState().setOpen(true);
  host.emit("close-current-tab");
  // The same host event leads to a different window event each time, and the open settings get
  // theirs instead of the tab, not in addition.
  expect(raised.map(([name]) => name)).toEqual(["close-current-tab", "close-settings"]);
});
