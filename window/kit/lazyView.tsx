import { type ComponentType, type FunctionComponent, useEffect, useState } from "react";
import { showNotice } from "../bridge";
import { i18n } from "../i18n";
import { LogCategory, logger } from "../logger";

export type LazyView<Props> = FunctionComponent<Props> & {
  /** Fetches the view's code ahead of its first use. */
  load(): Promise<unknown>;
};

let removeNotice = () => {};

/** One note for all views that are missing: after an update of the program in place, most of them are. */
function tellOfMissing(error: unknown): void {
  logger.error(LogCategory.RENDERER, "A part of the window couldn't be loaded: {}", String(error));
  removeNotice();
  removeNotice = showNotice({
    text: i18n.t("common:connection.partMissing"),
    action: {
      label: i18n.t("common:assertion.reload"),
      run: () => void window.hostAPI.restartApp().catch(() => {}),
    },
  });
}

/**
 * A view whose code is fetched when it's first drawn: `lazyView(async () => (await import("./Graph")).Graph)`.
 * React's own `lazy` holds a loaded view back for up to 300 ms, and a failed fetch would take the window down.
 */
export function lazyView<Props extends object>(
  fetchView: () => Promise<ComponentType<Props>>,
): LazyView<Props> {
  let Loaded: ComponentType<Props> | undefined;
  const load = async () => {
    Loaded ??= await fetchView();
  };

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, as its module loads
  function View(props: Props) {
    const [state, setState] = useState({ Shown: Loaded });
    const Shown = Loaded ?? state.Shown;
    useEffect(() => {
      if (Shown) return;
      load().then(() => setState({ Shown: Loaded }), tellOfMissing);
    }, [Shown]);
    return Shown ? <Shown {...props} /> : null;
  }
  return Object.assign(View, { load });
}
