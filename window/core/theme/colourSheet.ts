import { darkThemeCss, lightThemeCss } from "./themeColors";

/** Gives the document the colours of both themes; its "data-theme" attribute chooses. */
if (typeof document !== "undefined") {
  const style = document.createElement("style");
  style.textContent = `${darkThemeCss}\n${lightThemeCss}`;
  document.head.append(style);
}
