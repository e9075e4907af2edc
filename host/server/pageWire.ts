import type { WebSocket } from "ws";
import type { PageSocket } from "../windows/windows";

/**
 * A message to a window of Vantre is called a frame. A large frame is sent in pieces of this size. If it were sent as a
 * whole, the host could do nothing else while the frame is copied.
 */
const PIECE_BYTES = 1024 * 1024;

/**
 * Sends frames one after the other to the page that a window has loaded. Between the pieces of a large frame, the host
 * can do other work.
 */
export function pageWire(socket: Pick<WebSocket, "send" | "close">): PageSocket {
  /**
   * What is still to be done, in this order. Each step sends a piece or closes the socket. It returns how many bytes it
   * has sent.
   */
  const steps: (() => number)[] = [];
  let isPausing = false;

  function goOn(): void {
    let sent = 0;
    while (steps.length > 0 && sent < PIECE_BYTES) sent += (steps.shift() as () => number)();
    isPausing = steps.length > 0;
    if (isPausing) setImmediate(goOn);
  }

  return {
    send(frame) {
      const pieces = frame.flatMap(inPieces);
      for (const [index, piece] of pieces.entries())
        steps.push(() => {
          socket.send(piece, { fin: index === pieces.length - 1 });
          return piece.length;
        });
      if (!isPausing) goOn();
    },
    close(code, reason) {
      steps.push(() => {
        socket.close(code, reason);
        return 0;
      });
      if (!isPausing) goOn();
    },
  };
}

const inPieces = (part: Uint8Array): Uint8Array[] =>
  Array.from({ length: Math.ceil(part.length / PIECE_BYTES) }, (_, index) =>
    part.subarray(index * PIECE_BYTES, (index + 1) * PIECE_BYTES),
  );
