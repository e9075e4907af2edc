import type { Theme } from "../../../contract";
import { useGlobalStore } from "../global/store";
import { darkThemeCss, lightThemeCss } from "./themeColors";

const show = (theme: Theme): void => {
  document.documentElement.dataset.theme = theme;
};

/** Gives the document its colours and keeps them, and the window's frame, at the chosen theme. */
function followTheme(): void {
  const style = document.createElement("style");
  style.textContent = `${darkThemeCss}\n${lightThemeCss}`;
  document.head.append(style);
  show(useGlobalStore.getState().theme);
  useGlobalStore.subscribe(
    ({ theme }) => theme,
    (theme) => {
      show(theme);
      window.hostAPI?.setNativeTheme(theme).catch(() => {});
    },
  );
}

if (typeof document !== "undefined") followTheme();
