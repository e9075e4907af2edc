// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, renderHook, screen, within } from "@testing-library/react";
import type { ComponentProps } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ProjectBranches, Routine, RoutineRun, RoutineTrigger, StudioProject } from "../../contract";
import { createBridge } from "../bridge";
import { createFakeTransport } from "../bridge/fakeTransport";
import { ProjectProvider } from "../core";
import { LastRunResult } from "./detail/LastRunResult";
import { RoutineDetail } from "./detail/RoutineDetail";
import { RoutineRunChat } from "./detail/RoutineRunChat";
import { useWatchedChat } from "./detail/useWatchedChat";
import { RoutineEditor } from "./editor/RoutineEditor";
import { DraftBox } from "./list/DraftBox";
import { RoutineListView } from "./list/RoutineListView";
import { connectRoutines } from "./needs";
import { useRoutinesStore } from "./stores/routinesStore";
import { isRoutineUnread, unseenFailures, useRoutineUnreadStore } from "./stores/unreadStore";

/**
 * Each test gets a new host, so answers set up in one don't reach the next. The stores are
 * module-level objects and aren't reset here, so a test has to set the store values it depends on.
 */
let host: ReturnType<typeof createFakeTransport>;
/** the folders of archived projects */
let archived: string[] = [];
// Only the needs that these tests reach are supplied. Both functions read `archived` when they are
// called, so a test just fills the variable before it renders.
connectRoutines.some({
  studioProjectName: (path) => (archived.includes(path) ? "Old times" : undefined),
  useStudioProjects: () => archived.map((path) => ({ path, archivedAt: 1 }) as StudioProject),
});

// The store looks up `window.routinesAPI` at each call, so replacing the bridge here is enough to
// point it to the new host.
beforeEach(() => {
  host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
});

// Fake timers left on would stall the `findBy` queries of the tests that follow, so real ones are
// restored even after tests that never changed them.
afterEach(() => {
  cleanup();
  archived = [];
  vi.useRealTimers();
});

/**
 * Gives a promise that the test settles by hand, which fixes the order in which answers arrive.
 * The first `resolve` only satisfies the type checker: the Promise constructor calls its function
 * at once, so the real one is in place before the return.
 */
function later<Value>() {
  let resolve: (value: Value) => void = () => {};
  const promise = new Promise<Value>((given) => {
    resolve = given;
  });
  return { promise, resolve };
}

// Plays out a race in which `a` is asked first and answered last. If the call for `a` has request
// number 1, the one for `b` has 2; when the answer for `a` arrives, its number is no longer the
// latest and the store drops it.
test("the runs of a routine that was left never show under the next one", async () => {
  const slow = later<{ runs: RoutineRun[] }>();
  host.answer("routines:listRuns", (id) => (id === "a" ? slow.promise : { runs: [] }));
  const first = useRoutinesStore.getState().loadRuns("a");
  await useRoutinesStore.getState().loadRuns("b");
  slow.resolve({ runs: [{ id: "of a" } as RoutineRun] });
  // The first call has to finish before the check, or the check would pass simply because the late
  // answer hadn't been handled yet.
  await first;
  expect(useRoutinesStore.getState()).toMatchObject({ runs: [], runsRoutineId: "b" });
});

test("at first only what ended after the last look is unread, and a look wins over a late count", async () => {
  host.answer("routines:countRunsSince", () => ({ count: 1 }));
  // With the last look at 7, what ended at 5 is read and what ended at 9 is unread. The failure at
  // 8 is also later than the look, although the newest run of `after` is the one at 9.
  host.answer("routines:runDigest", () => ({
    digest: { before: 5, after: 9 },
    lastFailed: { before: 5, after: 8 },
  }));
  const store = useRoutineUnreadStore;
  store.setState({ lastSeenRunAt: 7 });
  const refreshed = store.getState().refresh();
  // The look happens while the count of 1 is still on its way. Awaiting `refreshed` first would
  // remove the overlap that this test is about.
  store.getState().markViewed();
  await refreshed;
  expect(store.getState().unread).toBe(0);
  expect(["before", "after"].filter((id) => isRoutineUnread(store.getState(), id))).toEqual(["after"]);
  // A look at the list doesn't show why a run failed, and neither does a later run that succeeded.
  expect(unseenFailures(store.getState())).toEqual(["after"]);
  // This is what the routine's own page calls when it's shown, as opposed to the list, which only
  // calls `markViewed`.
  store.getState().markRoutineViewed("after");
  expect(unseenFailures(store.getState())).toEqual([]);
});

/**
 * Opens an editor for a new routine unless `props`, spread last, says otherwise. `leave` unmounts
 * it without pressing a button, as happens when the user moves to another view.
 */
function openEditor(props: Partial<ComponentProps<typeof RoutineEditor>>) {
  const onClose = vi.fn();
  const { unmount } = render(
    <ProjectProvider projectPath={null}>
      <RoutineEditor existing={null} onClose={onClose} onSaved={() => {}} {...props} />
    </ProjectProvider>,
  );
  return { onClose, leave: unmount };
}
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));

test("a new routine gets its worktree even if it's saved before the branches are known", async () => {
  const branches = later<ProjectBranches>();
  const create = vi.fn(() => ({ id: "r" }));
  host.answer("routines:listBranches", () => branches.promise);
  host.answer("routines:create", create);
  openEditor({ prefill: { name: "Digest", targetProject: "/app", useWorktree: true } });
  press("Create routine");
  // The branches arrive only now, after the press. The wish for a worktree must survive the time
  // in which the editor doesn't know them, and the late answer must not cause a second save.
  await act(async () => branches.resolve({ branches: ["main"], current: "main" }));
  expect(create).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ useWorktree: true }));
});

test("a stored routine keeps its worktree while Git can't read the project, and its zone in the preview", async () => {
  const routine = { id: "r", name: "Digest", target_project: "/app", use_worktree: 1 } as Routine;
  const update = vi.fn(() => routine);
  const preview = vi.fn(() => []);
  // The store's fallback for branches that can't be read is an empty list, which says nothing
  // about the routine itself. Its stored `use_worktree: 1` must therefore still be sent as true.
  host.answer("routines:listBranches", () => ({ error: "Git is busy" }));
  host.answer("routines:previewRuns", preview);
  host.answer("routines:update", update);
  const triggers = [
    { kind: "daily", params_json: '{"time":"07:30"}', tz: "Pacific/Chatham" } as RoutineTrigger,
  ];
  // Awaiting an async `act` lets the host's answers settle, so the press happens after the failed
  // read of the branches, unlike in the test before.
  await act(async () => openEditor({ existing: { routine, triggers } }));
  await act(async () => press("Save changes"));
  expect(update).toHaveBeenCalledExactlyOnceWith("r", expect.objectContaining({ useWorktree: true }));
  // The stored time 07:30 becomes minute 30 and hour 7, hence `30 7 * * *`. The unusual zone makes
  // sure that the trigger's own zone is passed on and not, by coincidence, that of the machine.
  expect(preview).toHaveBeenCalledWith(
    expect.objectContaining({ cron: "30 7 * * *", tz: "Pacific/Chatham" }),
  );
});

test("what was typed into the editor outlasts a look elsewhere, until it's cancelled", () => {
  // A function and not an element, because each `openEditor` mounts a new input and an element
  // found earlier would be detached.
  const nameField = () => screen.getByLabelText<HTMLInputElement>("Name");
  const first = openEditor({});
  fireEvent.change(nameField(), { target: { value: "Half a na" } });
  first.leave();
  const second = openEditor({});
  expect(nameField().value).toBe("Half a na");
  press("Cancel");
  expect(second.onClose).toHaveBeenCalledOnce();
  second.leave();

  // Here the text comes from a prefill and nothing is typed. "Back" must keep it for the next
  // editor just like typed text, and "Cancel" must leave the editor after that one empty.
  const drafted = openEditor({ prefill: { name: "Drafted by a model", isBegun: true } });
  press("Back");
  drafted.leave();
  const resumed = openEditor({});
  expect(nameField().value).toBe("Drafted by a model");
  press("Cancel");
  resumed.leave();
  openEditor({});
  expect(nameField().value).toBe("");
});

test("a late draft opens only if the user isn't writing in the editor, and its sentence stays", async () => {
  const onNew = vi.fn();
  const { setView } = useRoutinesStore.getState();
  const { unmount } = render(<DraftBox onNew={onNew} />);
  fireEvent.change(screen.getByRole("textbox"), { target: { value: "Summarize the news each morning" } });
  press("Draft with AI");
  // The view changes before the draft's answer has been handled, as if the user had opened the
  // editor in the meantime. Calling `onNew` then would replace what is being written.
  setView({ kind: "editor" });
  // An empty async `act` gives the pending answer time to arrive; without it the next check would
  // pass too early.
  await act(async () => {});
  expect(onNew).not.toHaveBeenCalled();
  setView({ kind: "list" });
  // Unmounting discards the component's state, so the second press can only succeed if the
  // sentence was kept outside it. Nothing is typed again.
  unmount();
  render(<DraftBox onNew={onNew} />);
  await act(async () => press("Draft with AI"));
  expect(onNew).toHaveBeenCalledOnce();
});

test("a routine's page says whether it works in the user's own checkout", async () => {
  host.answer("routines:listRuns", () => ({ runs: [] }));
  // The routine names no branch, which the page words as "Current branch"; `use_worktree: 1`
  // accounts for the second half of the expected line.
  const routine = { id: "w", name: "Digest", instructions: "", use_worktree: 1 } as Routine;
  await act(async () =>
    render(
      <ProjectProvider projectPath={null}>
        <RoutineDetail routine={routine} triggers={[]} onBack={() => {}} onEdit={() => {}} />
      </ProjectProvider>,
    ),
  );
  expect(screen.getByText("Current branch · Run in an isolated worktree")).toBeTruthy();
});

test("a routine without further runs is done once its last run has ended, and stays in sight", async () => {
  const routines = [..."abcdefg"].map((id) => ({ id, name: id, instructions: "", enabled: 1 }) as Routine);
  // All seven routines share this trigger, which is `once` and already disabled, so no further run
  // is due for them.
  const triggers = [{ kind: "once", enabled: 0 } as RoutineTrigger];
  host.answer("routines:list", () => ({ routines }));
  host.answer("routines:get", (id) => ({ routine: routines.find((routine) => routine.id === id), triggers }));
  // The same answer is given for each request, and only `routine_id` ties the run to `a`. So `a`
  // still counts as active while its last run is in progress, and `b`, with the same trigger but
  // no run, is done.
  host.answer("routines:listRuns", () => ({ runs: [{ routine_id: "a", status: "running" }] }));
  render(<RoutineListView onNew={() => {}} onOpenDetail={() => {}} />);
  // The status pill has the role `img` and carries its text in `aria-label`, so the status is read
  // here as a screen reader would announce it.
  const statusOf = async (name: string) =>
    within(await screen.findByRole("group", { name }))
      .getByRole("img")
      .getAttribute("aria-label");
  expect([await statusOf("a"), await statusOf("b")]).toEqual(["Active", "Done"]);
});

test("a routine rests while its project is archived, and is shown with the project's name", async () => {
  const routine = {
    id: "r",
    name: "Digest",
    instructions: "",
    enabled: 1,
    target_project: "/old",
  } as Routine;
  // The trigger is enabled and due in 9,000 seconds, two and a half hours. There is a next run
  // that could be shown, so its absence from the card must come from the archived project.
  const triggers = [{ kind: "daily", enabled: 1, next_due_at: Date.now() + 9e6 } as RoutineTrigger];
  archived = ["/old"];
  host.answer("routines:list", () => ({ routines: [routine] }));
  host.answer("routines:get", () => ({ routine, triggers }));
  render(<RoutineListView onNew={() => {}} onOpenDetail={() => {}} />);
  const card = within(await screen.findByRole("group", { name: "Digest" }));
  // Waiting for the trigger's text ensures that the details have loaded. Before that, the absence
  // of "Next" would prove nothing.
  await card.findByText(/^Daily at/);
  expect(card.getByRole("img", { name: "Paused" })).toBeTruthy();
  expect(card.queryByText(/Next/)).toBeNull();
  expect(card.getByText("Old times")).toBeTruthy();
});

test("one failed read doesn't hide a live transcript for good", async () => {
  vi.useFakeTimers();
  vi.spyOn(window.hostAPI, "chatGetChatMessages")
    .mockRejectedValueOnce(new Error("Busy"))
    .mockResolvedValue([]);
  const { result } = renderHook(() => useWatchedChat("/app", "chat", true));
  // Advancing by 0 ms lets the first, rejected read settle without reaching the next one.
  await act(() => vi.advanceTimersByTimeAsync(0));
  expect(result.current).toEqual({ error: "Busy" });
  // After two seconds the chat has been read again, and the empty but successful answer replaces
  // the error.
  await act(() => vi.advanceTimersByTimeAsync(2000));
  expect(result.current).toEqual({ isEmpty: true });
});

test("a run whose chat is gone isn't said to have produced nothing, and can't be opened", async () => {
  // The read succeeds but finds no messages, although the run has a `chat_session_id`. Both views
  // have to take this as a missing transcript and not as a run without output.
  vi.spyOn(window.hostAPI, "chatGetChatMessages").mockResolvedValue([]);
  const run = { id: "run", status: "done", chat_session_id: "chat" } as RoutineRun;
  render(<LastRunResult run={run} projectPath="/gone" cache={new Map()} />);
  expect(await screen.findByText("Output unavailable")).toBeTruthy();
  render(
    <ProjectProvider projectPath={null}>
      <RoutineRunChat run={run} chatId="chat" projectPath="/gone" onClose={() => {}} />
    </ProjectProvider>,
  );
  await screen.findByText(/^This run's transcript is no longer available/);
  expect(screen.getByTestId<HTMLButtonElement>("routine-run-viewer-open-in-project").disabled).toBe(true);
});
