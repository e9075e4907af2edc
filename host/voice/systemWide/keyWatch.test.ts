import { expect, it } from "vitest";
import { createKeyWatch } from "./keyWatch";

/** "+X" presses a key and "-X" releases it. */
function play(shortcut: string, keys: string, isRecording = false): string {
  const told: string[] = [];
  const watch = createKeyWatch((news) =>
    told.push("tokens" in news ? `${news.type}:${news.tokens.join("+")}` : news.type),
  );
  watch.setShortcut(shortcut);
  watch.setRecording(isRecording);
  for (const key of keys.split(" ")) watch[key[0] === "+" ? "press" : "release"](key.slice(1));
  return told.join(" ");
}

it.each([
  ["Ctrl+Win", "+Win +Ctrl -Win -Ctrl", "start stop"],
  ["Ctrl+Win", "+Ctrl +Win -Win +Win -Ctrl", "start stop start stop"],
  ["Ctrl+Cmd", "+Ctrl +Win", "start"],
  ["F9", "+F9 +F9 +F9 -F9", "start stop"],
  ["Ctrl+Win", "+Ctrl +Win +D -D +Win -Win -Ctrl", "start discard"],
  ["Ctrl+Win", "+Shift +Ctrl +Win -Win", ""],
  ["Ctrl+Win", "+P -P +Ctrl +C -C -Ctrl", ""],
])("with the shortcut %s, %s tells %j", (shortcut, keys, told) => expect(play(shortcut, keys)).toBe(told));

it.each([
  ["+F9 +Ctrl -F9 -Ctrl", "progress:F9 progress:Ctrl+F9 recorded:Ctrl+F9"],
  ["+A -A -Enter", ""],
  ["+Alt +Escape -Alt", "progress:Alt cancelled"],
])("while recording, %s tells %j and starts no hold", (keys, told) =>
  expect(play("F9", keys, true)).toBe(told),
);
