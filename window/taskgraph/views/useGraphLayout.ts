import { useEffect, useState } from "react";
import type { DagTask } from "../../../contract";
import type { GraphLayout } from "./layoutTaskGraph";

/** The last layout, so that a graph which is opened again appears at once. */
let last: { shape: string; layout: GraphLayout } | undefined;

/**
 * The positions of the tasks' boxes. A worker computes them, because fifty tasks would block the window for several
 * frames. It runs only when tasks or dependencies change; until it's done, the previous layout is used.
 */
export function useGraphLayout(tasks: readonly DagTask[]): GraphLayout | "failed" | undefined {
  const places = new Map(tasks.map(({ id }, index) => [id, index]));
  const shape = JSON.stringify(
    tasks.map(({ dependencies }) => dependencies.flatMap((id) => places.get(id) ?? [])),
  );
  const [layout, setLayout] = useState<GraphLayout | "failed" | undefined>(
    last?.shape === shape ? last.layout : undefined,
  );
  useEffect(() => {
    if (last?.shape === shape) return setLayout(last.layout);
    const worker = new Worker(new URL("./layoutWorker.ts", import.meta.url), { type: "module" });
    worker.onmessage = ({ data }: MessageEvent<GraphLayout>) => {
      last = { shape, layout: data };
      setLayout(data);
      worker.terminate();
    };
    worker.onerror = () => setLayout("failed");
    worker.postMessage(JSON.parse(shape));
    return () => worker.terminate();
  }, [shape]);
  return layout;
}
