import "./colourSheet";
import type { Theme } from "../../../contract";
import { useGlobalStore } from "../global/store";

const show = (theme: Theme): void => {
  document.documentElement.dataset.theme = theme;
};

/** Shows the document and the window's frame in the chosen theme. */
if (typeof document !== "undefined") {
  show(useGlobalStore.getState().theme);
  useGlobalStore.subscribe(
    ({ theme }) => theme,
    (theme) => {
      show(theme);
      window.hostAPI?.setNativeTheme(theme).catch(() => {});
    },
  );
}
