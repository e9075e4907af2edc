import { writeSync } from "node:fs";
import type { Socket } from "node:net";
import type { IPty } from "@lydell/node-pty";

const TRY_AGAIN_MS = 5;

/**
 * Returns a function that passes on what the user types or pastes. `pty.write` goes on after the terminal has closed. By
 * then the terminal's file number can belong to another file, and the rest of the paste would be written into that.
 */
export function createTyping(pty: IPty): (text: string) => void {
  if (process.platform === "win32") return (text) => pty.write(text);
  const { fd, _socket: socket } = pty as IPty & { fd: number; _socket: Socket };
  let waiting = Buffer.alloc(0);
  const pass = () => {
    if (socket.destroyed) return;
    try {
      waiting = waiting.subarray(writeSync(fd, waiting));
    } catch (error) {
      // Any other error means that the program has just ended.
      if ((error as NodeJS.ErrnoException).code !== "EAGAIN") return;
    }
    if (waiting.length) setTimeout(pass, TRY_AGAIN_MS);
  };
  return (text) => {
    const isPassing = waiting.length > 0;
    waiting = Buffer.concat([waiting, Buffer.from(text)]);
    if (!isPassing) pass();
  };
}
