// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { NAME_PROBLEMS } from "../../../contract";
import { useFileBrowserStore } from "../../files";
import { InlineRename } from "./InlineRename";

// Each test looks for a single text field, and would find two if the previous one were still
// rendered.
afterEach(cleanup);

test("changes a name's capitals where the system finds the same entry by both names", async () => {
  // This host reports each name as taken, as a file system that ignores capitals does for the
  // entry's own name. Its other calls succeed.
  const invoke = vi.fn(async (channel: string, ..._paths: string[]) =>
    channel === "validateNodeName" ? NAME_PROBLEMS.fileExists : true,
  );
  Object.assign(window, { hostAPI: { ipc: { invoke } } });
  render(
    <InlineRename
      node={{ name: "TODO.txt", path: "C:\\notes\\TODO.txt", is_directory: false, children: [] }}
    />,
  );
  const field = screen.getByRole("textbox");
  const rename = (name: string) => {
    fireEvent.change(field, { target: { value: name } });
    fireEvent.keyDown(field, { key: "Enter" });
  };
  // A really different name must still be refused. The alert shows that the host's answer counts
  // here.
  rename("other.txt");
  await screen.findByRole("alert");
  // This differs from the present name only in its capitals, so the rename must go ahead although
  // the host gives the same answer.
  rename("Todo.txt");
  await vi.waitFor(() =>
    expect(invoke).toHaveBeenCalledWith(
      "renameNode",
      "C:\\notes\\TODO.txt",
      expect.stringMatching(/Todo\.txt$/),
    ),
  );
});

test("closes the field without renaming when the name is unchanged", async () => {
  // A file's unsaved text moves along with a rename, and would be lost with one to the same path.
  const renamed = vi.fn();
  window.addEventListener("file-renamed", renamed);
  Object.assign(window, { hostAPI: { ipc: { invoke: async () => true } } });
  const node = { name: "a.txt", path: "/p/a.txt", is_directory: false, children: [] };
  // Set beforehand, so that null further down proves that the field was closed.
  useFileBrowserStore.setState({ editingNode: node });
  render(<InlineRename node={node} />);
  fireEvent.keyDown(screen.getByRole("textbox"), { key: "Enter" });
  // The wait has to come first: the missing event means something only after the submission has
  // ended.
  await vi.waitFor(() => expect(useFileBrowserStore.getState().editingNode).toBeNull());
  expect(renamed).not.toHaveBeenCalled();
});

test.each([
  ["notes.old.md", false, "notes.old"],
  [".gitignore", false, ".gitignore"],
  ["version-1.2", true, "version-1.2"],
])("selects what the user is likely to replace of %s", (name, is_directory, selected) => {
  render(<InlineRename node={{ name, path: `/p/${name}`, is_directory, children: [] }} />);
  const { value, selectionStart, selectionEnd } = screen.getByRole<HTMLInputElement>("textbox");
  // For "notes.old.md" the selection runs from 0 to 9, up to the last dot. A name that only begins
  // with a dot, and a folder's name, are selected as a whole.
  expect(value.slice(selectionStart ?? 0, selectionEnd ?? 0)).toBe(selected);
});
