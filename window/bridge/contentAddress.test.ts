/*
 * Checks how addresses of local files are turned into URLs on the content server, and which
 * addresses stay unchanged.
 */
import { expect, it } from "vitest";
import { contentAddress, setContentServer } from "./contentAddress";

// An encoded "%20" isn't encoded twice. "100%.html" can't be decoded, so it's taken literally and
// becomes "100%25.html".
it.each([
  [
    "vantre-media:///home/me/a%20b/.vantre/chats/chat-1/media/x.png",
    "/home/me/a%20b/.vantre/chats/chat-1/media/x.png",
  ],
  ["vantre-file://local/home/me/a b#1/100%.html", "/home/me/a%20b%231/100%25.html"],
  ["VANTRE-FILE://LOCAL/C:\\work\\a.html", "/C%3A/work/a.html"],
  ["file:///home/me/a%3Fb.svg", "/home/me/a%3Fb.svg"],
])("shows %s from the host's other origin", (url, path) => {
  setContentServer("http://content/key");
  expect(contentAddress(url)).toBe(`http://content/key${path}`);
});

it("leaves other addresses alone and names the project of a path that needs one", () => {
  setContentServer("http://content/key");
  for (const url of ["https://example.com/file:///x", "data:image/png;base64,AA", "vantre-file://other/x"])
    expect(contentAddress(url)).toBe(url);
  expect(contentAddress("vantre-file://local/docs/a.html", "/my project")).toBe(
    "http://content/key/docs/a.html?project=%2Fmy%20project",
  );
});
