/*
 * Checks how a shell command is cut into the words shown to the user, when these words hide a part
 * of it, and how invisible characters are written out.
 */
import { expect, it } from "vitest";
import { showHidden } from "../../kit";
import { hidesPartOfCommand, tokenizeCommandForPermission } from "./commandTokens";

it.each([
  ["git commit -m 'two words'", ["git", "commit", "-m", "two words"]],
  ['a\\ b "c\\"d" "open end', ["a b", 'c"d', "open end"]],
  ["cat \"C:\\a b\\$x\" 'C:\\c'", ["cat", "C:\\a b$x", "C:\\c"]],
  [
    "gh issue create --title a b c --body d e",
    ["gh", "issue", "create", "--title", "a b c", "--body", "d e"],
  ],
  ["gh issue create -t --title", ["gh", "issue", "create", "-t", "--title"]],
  ["cat <<< word", ["cat", "<<<", "word"]],
])("shows the words of %s", (command, tokens) => {
  expect(tokenizeCommandForPermission(command)).toEqual({ tokens });
});

// The 9 characters are `hello`, a line break and the closing `EOF`; the line break after the
// opening marker isn't counted.
it("tells what a command writes", () => {
  expect(tokenizeCommandForPermission("cat > notes.md <<'EOF'\nhello\nEOF")).toEqual({
    tokens: ["cat", ">", "notes.md"],
    summary: "Write to: notes.md (9 chars)",
  });
});

// In the second command line breaks became blanks, so the words no longer equal the command.
it.each([
  ["ls -la", false],
  ["cat > a <<'EOF'\nrm -rf x $(y)\nEOF\n", true],
  ["ls\nrm -rf y", true],
  ["rm '*'", true],
  ["bash -c 'first a harmless part and then rm -rf y'", true],
])("shows all of %j: %s", (command, isNeeded) => {
  expect(hidesPartOfCommand(command, tokenizeCommandForPermission(command).tokens)).toBe(isNeeded);
});

// Line breaks, tabs and joined emoji stay as they are.
it.each([
  ["ls \u202egpj.sh", "ls \\u{202e}gpj.sh"],
  ["a\rb \u001b[2K", "a\\u{d}b \\u{1b}[2K"],
  ["one\r\n\ttwo 👩‍💻 ❤️ شما", "one\r\n\ttwo 👩‍💻 ❤️ شما"],
])("writes out what can't be seen in %j", (text, shown) => {
  expect(showHidden(text)).toBe(shown);
});
