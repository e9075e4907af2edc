/*
 * Gives an agent one tool that lists windows and one that takes a picture, using the camera that
 * fits the platform. The two share the map `titles`: listing fills it, and capturing accepts only
 * window ids found in it, so a window must be listed before it can be captured. The whole screen
 * needs no listing. A picture passes through a temporary folder into memory, where its size is
 * checked before it becomes the result.
 */
import { mkdtemp, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { hostText } from "../../contract";
import { pictureResult } from "../agent/tools/pictureResult";
import { type Tool, ToolError } from "../agent/tools/tool";
import type { ToolSource } from "../agent/tools/toolTable";
import { removeTemporary } from "../storage/removeTemporary";
import type { Camera } from "./camera";
import { linuxCamera } from "./linuxCamera";
import { macCamera } from "./macCamera";
import { windowsCamera } from "./windowsCamera";

/**
 * Stands for the whole screen in the list and in `target`. Cameras don't know this id; they get no
 * window id instead.
 */
const WHOLE_SCREEN = "screen";
/** The largest picture in bytes. Providers refuse pictures with more than 5 MB in base64. */
const LARGEST = 3.7 * 2 ** 20;

function findCamera(): Camera | null {
  if (process.platform === "darwin") return macCamera;
  return process.platform === "win32" ? windowsCamera : linuxCamera(process.env);
}

/**
 * Returns the tools for screenshots. Only the agent that the user talks to gets them, not the agents that it starts.
 */
export function screenTools(): ToolSource {
  // Kept between calls, because `titles` lives as long as the tools. With new tools each time, the
  // ids just listed would be unknown to CaptureScreenshot.
  let tools: Tool[] = [];
  const make = (camera: Camera | null) => {
    // Each window's title, by id. The question for the user's consent shows the title.
    const titles = new Map<string, string>();
    return camera ? [discoverTargets(camera, titles), captureScreenshot(camera, titles)] : [];
  };
  return ({ agent }) => {
    // Searches again until there is a program for screenshots, so that nobody has to restart Vantre after installing
    // one.
    if (tools.length === 0) tools = make(findCamera());
    return agent ? [] : tools;
  };
}

const discoverTargets = (camera: Camera, titles: Map<string, string>): Tool => ({
  name: "DiscoverScreenshotTargets",
  description: "Lists the windows on the user's screen, with the ids that CaptureScreenshot takes.",
  parameters: { type: "object", properties: {} },
  prepare: () => ({
    consent: { type: "screenshot", description: hostText("listWindows") },
    run: async () => {
      const windows = await camera.windows();
      // Ids are added but not removed, so one from an earlier listing is still accepted. A later
      // listing updates its title.
      for (const { id, title } of windows) titles.set(id, title);
      return {
        raw: JSON.stringify({ windows: [{ id: WHOLE_SCREEN, title: "The whole screen" }, ...windows] }),
      };
    },
  }),
});

const captureScreenshot = (camera: Camera, titles: Map<string, string>): Tool => ({
  name: "CaptureScreenshot",
  description:
    "Takes a picture of the user's screen or of one window. For a web page, use BrowserScreenshot.",
  parameters: {
    type: "object",
    properties: {
      target: {
        type: "string",
        description: "An id from DiscoverScreenshotTargets; the whole screen without one",
      },
    },
  },
  prepare: ({ target = WHOLE_SCREEN }, context) => {
    const windowId = target === WHOLE_SCREEN ? undefined : target;
    // Checked while preparing, so the user isn't asked about a window whose title can't be shown.
    if (windowId !== undefined && !titles.has(windowId))
      throw new ToolError(`"${target}" is no target. Call DiscoverScreenshotTargets first.`);
    // Undefined only for the whole screen. The checks below compare with `undefined`, so a window
    // with an empty title still counts as a window.
    const title = windowId && titles.get(windowId);
    const what = title === undefined ? "the whole screen" : `the window "${title}"`;
    const description =
      title === undefined ? hostText("pictureOfScreen") : hostText("pictureOfWindow", { title });
    return {
      subject: title,
      consent: { type: "screenshot", description },
      run: async () => {
        const picture = await capture(camera, windowId);
        // The limit is 3,879,731 bytes. Base64 makes four characters of three bytes, so that gives
        // about 5.17 million, just under 5 MB counted as 5 * 2 ** 20.
        if (picture.length > LARGEST)
          throw new ToolError("The picture is too large to show. Take one of a single window.");
        return pictureResult(picture, `A picture of ${what}.`, context);
      },
    };
  },
});

async function capture(camera: Camera, windowId?: string): Promise<Buffer> {
  // Each picture gets a new folder, so captures at the same time don't overwrite each other
  // despite the fixed file name.
  const folder = await mkdtemp(join(tmpdir(), "vantre-screen-"));
  try {
    const file = join(folder, "screen.jpg");
    await camera.capture(file, windowId);
    // Without `await`, the folder would be removed while the file is still being read.
    return await readFile(file);
  } finally {
    await removeTemporary(folder);
  }
}
