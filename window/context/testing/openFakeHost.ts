import { createBridge, type Transport } from "../../bridge";
import { connectContext } from "../needs";

connectContext.some({
  editOutcome: () => undefined,
  prepareLocalEngine: () => {},
});

/** The simulated connection to the host that `createFakeTransport` creates. */
interface Answering extends Transport {
  sent: unknown[][];
  answer(channel: string, handler: (...args: never[]) => unknown): void;
}

/** Installs a simulated host that accepts every model request. The test adds the other answers that it needs. */
export function openFakeHost<Host extends Answering>(host: Host) {
  for (const channel of ["llm:request", "llm:abort"]) host.answer(channel, () => undefined);
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  return {
    ...host,
    /** the arguments of each call on a channel */
    callsOf: (channel: string) => host.sent.filter(([name]) => name === channel).map(([, ...args]) => args),
  };
}
