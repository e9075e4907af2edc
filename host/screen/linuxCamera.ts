/*
 * Builds a camera from a screenshot program that is installed, chosen from one table for Wayland
 * or another for X. The table tells which arguments the program needs and whether it can take
 * single windows. Windows are listed only if it can and `xwininfo` is there too.
 */
import { basename } from "node:path";
import { findProgram } from "../system/findProgram";
import { type Camera, runProgram, type ScreenWindow } from "./camera";

interface Program {
  args(file: string, windowId?: string): string[];
  takesWindows?: boolean;
}

const OF_DESKTOPS: Record<string, Program> = {
  "gnome-screenshot": { args: (file) => ["--file", file] },
  spectacle: { args: (file) => ["--background", "--nonotify", "--fullscreen", "--output", file] },
};
const FOR_WAYLAND: Record<string, Program> = {
  ...OF_DESKTOPS,
  grim: { args: (file) => ["-t", "jpeg", file] },
};
const FOR_X: Record<string, Program> = {
  import: {
    // The ">" shrinks only larger pictures: 3840x2160 becomes 2560x1440, and 1920x1080 stays.
    args: (file, id = "root") => ["-silent", "-window", id, "-resize", "2560x2560>", "-quality", "80", file],
    takesWindows: true,
  },
  maim: { args: (file, id) => [...(id ? ["--window", id] : []), file], takesWindows: true },
  scrot: { args: (file) => [file] },
  ...OF_DESKTOPS,
};

export function linuxCamera(env: NodeJS.ProcessEnv): Camera | null {
  // Wayland is tested first, because its sessions often set `DISPLAY` as well, for X programs.
  const known = env.WAYLAND_DISPLAY ? FOR_WAYLAND : env.DISPLAY ? FOR_X : {};
  const path = findProgram(Object.keys(known), env);
  if (!path) return null;
  const { args, takesWindows } = known[basename(path)];
  const lister = takesWindows && findProgram(["xwininfo"], env);
  return {
    windows: async () => (lister ? listWindows(lister) : []),
    capture: (file, windowId) => runProgram(path, args(file, windowId)),
  };
}

/**
 * Lists the visible windows of all programs. `xwininfo` also finds minimized and invisible ones, which are left out.
 */
async function listWindows(xwininfo: string): Promise<ScreenWindow[]> {
  const tree = await runProgram(xwininfo, ["-root", "-tree"]);
  // A line such as `0x3a00007 "Notes": ("notes" "Notes") 800x600+0+0` gives the id, the title and
  // the size. Windows without a name don't match.
  const named = [...tree.matchAll(/^\s+(0x[\da-f]+) "(.*)": \(".*"\)\s+(\d+)x(\d+)/gm)].filter(
    ([, , , width, height]) => Number(width) >= 50 && Number(height) >= 50,
  );
  const shown: ScreenWindow[] = [];
  for (const [, id, title] of named) {
    // A window may have closed since the listing. It's then left out, instead of failing the whole
    // list.
    const facts = await runProgram(xwininfo, ["-id", id]).catch(() => "");
    if (facts.includes("IsViewable")) shown.push({ id, title });
  }
  return shown;
}
