import { type HostFrame, unpackFrame, type WindowFrame } from "../../contract/wire";
import type { Caller, FindHandler } from "../channels";

/**
 * Returns a function that gets each message ("frame") from a window of Vantre as bytes. It calls the handler of the
 * frame's channel. If the frame is a request, it sends the handler's result back with `answer`. It throws if the bytes
 * can't be read as a frame.
 */
export function createDispatch(
  find: FindHandler,
  answer: (to: Caller, frame: HostFrame) => void,
  reportFailure: (channel: string, error: unknown) => void,
): (caller: Caller, bytes: Uint8Array) => void {
  return (caller, bytes) => {
    const frame = unpackFrame<WindowFrame>(bytes);
    if (typeof frame?.channel !== "string" || !Array.isArray(frame.args))
      throw new Error("The window sent something that isn't a frame.");
    if (frame.kind === "message") {
      try {
        const result = find("messages", frame.channel)?.(caller, ...frame.args);
        if (result instanceof Promise) result.catch((error) => reportFailure(frame.channel, error));
      } catch (error) {
        reportFailure(frame.channel, error);
      }
      return;
    }
    const { id, channel, args } = frame;
    const fail = (error: unknown) => answer(caller, { kind: "failure", id, error: String(error) });
    const handler = find("requests", channel);
    if (!handler) return fail(new Error(`No handler registered for '${channel}'`));
    try {
      const result = handler(caller, ...args);
      if (result instanceof Promise)
        result.then((value) => answer(caller, { kind: "answer", id, value }), fail).catch(fail);
      else answer(caller, { kind: "answer", id, value: result });
    } catch (error) {
      fail(error);
    }
  };
}
