// @vitest-environment happy-dom
import { render } from "@testing-library/react";
import { expect, it, onTestFinished } from "vitest";
import type { PermissionInfo } from "../../../contract";
import { useGlobalStore } from "../../core";
import { WholeAct } from "./WholeAct";

it("says in the studio what a command does, and shows the whole command once below", () => {
  useGlobalStore.setState({ workspaceMode: "studio" });
  // The store is shared, so the mode has to be put back even if the test fails.
  onTestFinished(() => useGlobalStore.setState({ workspaceMode: "code" }));
  // A `length` of 1 with no chosen lengths in `scope` makes the covered part "mv …".
  const programs = [{ words: ["mv", "a b.txt", "Poems"], length: 1 }];
  const info = { type: "bash", fullCommand: 'mv "a b.txt" Poems', programs } as PermissionInfo;
  const args = { command: 'mv "a b.txt" Poems', description: "Sort the poems" };
  const scope = { setLengths: () => {} };
  const { container } = render(<WholeAct info={info} args={args} scope={scope} />);
  // The pattern is anchored at both ends, so a second copy of the command or the description, for
  // example from `CallArguments`, would fail the test.
  expect(container.textContent).toMatch(
    /^Sort the poems\s*Run\s*mv "a b.txt" Poems"Always Allow" covers: mv …$/,
  );
});
