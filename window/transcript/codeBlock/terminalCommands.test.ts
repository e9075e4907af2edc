/*
 * Checks how a block of shell text is split into the commands to run, with prompts stripped,
 * heredocs and open quotes kept whole, and line ends set by platform.
 */
import { expect, it } from "vitest";
import { splitTerminalCommands } from "./terminalCommands";

const HEREDOC = "cat > a.py <<'EOF'\n# a comment\n\nif x:\n    y()\nEOF";
/**
 * The quote after -c is still open when its line ends, so the block stays one command.
 */
const QUOTED = '# don\'t\npython -c "\nfor i in x:\n    print(i)\n"';

it.each([
  ["cd a\n  ls\n\n# then\nnpm test # now\n\n", ["cd a\nls", "npm test # now"]],
  ["\n\n", []],
  [HEREDOC, [HEREDOC]],
  [QUOTED, [QUOTED]],
  ["cat <<< x\n\nls", ["cat <<< x", "ls"]],
  ["# test\n$ npm test\nit doesn't work\n\n$ ls \\\n  -a\n$ git log", ["npm test\nls \\\n-a\ngit log"]],
  ["$ cat > a <<EOF\n  b\nEOF", ["cat > a <<EOF\n  b\nEOF"]],
  ["echo a > b\n$ c", ["echo a > b\n$ c"]],
])("runs %j", (code, commands) => expect(splitTerminalCommands(code, "linux")).toEqual(commands));

it("ends lines as the platform does", () => {
  expect(splitTerminalCommands("a\nb", "win32")).toEqual(["a\r\nb"]);
});
