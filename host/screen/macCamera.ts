/*
 * Lists windows through `osascript`, which prints the value of the script's last expression as
 * JSON, and takes pictures with `screencapture`.
 */
import { type Camera, runProgram } from "./camera";

/**
 * Layer 0 holds ordinary windows, so the menu bar and the Dock are left out.
 */
const LIST_WINDOWS = `
ObjC.import("CoreGraphics");
const onScreen = $.CGWindowListCopyWindowInfo($.kCGWindowListOptionOnScreenOnly, 0);
JSON.stringify(ObjC.deepUnwrap(ObjC.castRefToObject(onScreen))
  .filter((window) => window.kCGWindowLayer === 0)
  .map((window) => ({
    id: String(window.kCGWindowNumber),
    title: [window.kCGWindowOwnerName, window.kCGWindowName].filter(Boolean).join(": "),
  })));`;

export const macCamera: Camera = {
  windows: async () =>
    JSON.parse(await runProgram("/usr/bin/osascript", ["-l", "JavaScript", "-e", LIST_WINDOWS])),
  // `-x` mutes the shutter sound, and `-o` leaves out the window's shadow.
  capture: (file, windowId) =>
    runProgram("/usr/sbin/screencapture", [
      "-x",
      "-t",
      "jpg",
      ...(windowId ? ["-o", `-l${windowId}`] : []),
      file,
    ]),
};
