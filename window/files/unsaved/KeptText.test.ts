import { expect, it, vi } from "vitest";
import { KeptText } from "./KeptText";

it("sends a large text in parts that end between characters", async () => {
  const content = `${"a".repeat(99_999)}😀${"b".repeat(150_000)}😀`;
  const parts: Buffer[] = [];
  const invoke = async (channel: string, _project: string, _path: string, ...rest: unknown[]) => {
    const isLast = channel === "unsaved-text:keep";
    parts.push(Buffer.from(isLast ? (rest[0] as { content: string }).content : (rest[1] as string)));
  };
  vi.stubGlobal("window", { hostAPI: { ipc: { invoke } } });
  const kept = new Promise((tell) => {
    new KeptText("/p", "/p/a", { read: () => null, tell }).put({ content, modifiedAt: 1 });
  });
  expect(await kept).toBe("host");
  expect(Buffer.concat(parts).toString()).toBe(content);
  expect(parts.length).toBeGreaterThan(2);
  vi.unstubAllGlobals();
});
