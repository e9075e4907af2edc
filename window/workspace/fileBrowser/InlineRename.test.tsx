// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { NAME_PROBLEMS } from "../../../contract";
import { InlineRename } from "./InlineRename";

test("changes a name's capitals where the system finds the same entry by both names", async () => {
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
  rename("other.txt");
  await screen.findByRole("alert");
  rename("Todo.txt");
  await vi.waitFor(() =>
    expect(invoke).toHaveBeenCalledWith(
      "renameNode",
      "C:\\notes\\TODO.txt",
      expect.stringMatching(/Todo\.txt$/),
    ),
  );
});
