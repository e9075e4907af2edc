import { type ComponentType, type FunctionComponent, useEffect, useState } from "react";

export type LazyView<Props> = FunctionComponent<Props> & {
  /** Loads the view's code before its first use. */
  load(): Promise<unknown>;
};

/**
 * A view whose code is loaded when it's first drawn: `lazyView(async () => (await import("./Graph")).Graph)`.
 * React's own `lazy` delays a loaded view by up to 300 ms, and a failed import would crash the window.
 */
export function lazyView<Props extends object>(
  fetchView: () => Promise<ComponentType<Props>>,
): LazyView<Props> {
  let Loaded: ComponentType<Props> | undefined;
  const load = async () => {
    Loaded ??= await fetchView();
  };

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when its module loads
  function View(props: Props) {
    const [state, setState] = useState({ Shown: Loaded });
    const Shown = Loaded ?? state.Shown;
    useEffect(() => {
      if (Shown) return;
      load().then(
        () => setState({ Shown: Loaded }),
        // The window has already told the user about the error.
        () => {},
      );
    }, [Shown]);
    return Shown ? <Shown {...props} /> : null;
  }
  return Object.assign(View, { load });
}
