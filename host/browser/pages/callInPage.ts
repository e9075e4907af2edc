import type { Protocol } from "devtools-protocol";
import type { Session } from "../../chromium/protocol";

export const thrownText = ({ exception, text }: Protocol.Runtime.ExceptionDetails): string =>
  exception?.description ?? (exception?.value === undefined ? text : String(exception.value));

function valueOrThrow<Value>({ result, exceptionDetails }: Protocol.Runtime.EvaluateResponse): Value {
  if (exceptionDetails) throw new Error(thrownText(exceptionDetails));
  return result.value;
}

/**
 * Runs `work` in the web page and returns its result. Only the source text of `work` is sent to the page, so `work`
 * can't use imports or anything else from outside itself.
 */
export async function callInPage<Args extends unknown[], Result>(
  session: Session,
  work: (...args: Args) => Result,
  ...args: Args
): Promise<Awaited<Result>> {
  const expression = `(${work})(...${JSON.stringify(args)})`;
  return valueOrThrow<Awaited<Result>>(
    await session.send("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true }),
  );
}

/**
 * Like `callInPage`, but `work` gets a JavaScript object of the page as its first argument. `objectId` is the browser's
 * id for that object, and can't be used again afterwards.
 */
export async function callWithObject<Args extends unknown[], Result>(
  session: Session,
  objectId: string | undefined,
  work: (object: never, ...args: Args) => Result,
  ...args: Args
): Promise<Awaited<Result>> {
  try {
    return valueOrThrow<Awaited<Result>>(
      await session.send("Runtime.callFunctionOn", {
        objectId,
        functionDeclaration: String(work),
        arguments: [{ objectId }, ...args.map((value) => ({ value }))],
        awaitPromise: true,
        returnByValue: true,
      }),
    );
  } finally {
    if (objectId) void session.send("Runtime.releaseObject", { objectId }).catch(() => {});
  }
}
