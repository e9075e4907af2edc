import { isText } from "../keyboard";
import { nameOf } from "./keepFocus";

const CONTROLS = "button, a, summary, [role=button], [role=menuitem], [role=option], [role=tab]";

/** the name of the control that was clicked last; undefined if there was none */
let clicked: string | null | undefined;

/**
 * Ignores the second click of a double click if the first has put another control under the pointer, for example "Push"
 * in the place of "Commit". In a question it's always ignored, since the next question can have the same buttons.
 */
export function ignoreStrayClicks(): void {
  window.addEventListener(
    "click",
    (event) => {
      const { detail: count, target } = event;
      // A click by keyboard has the count 0.
      if (count === 0 || !(target instanceof Element)) return;
      const control = target.closest(CONTROLS);
      const name = control ? nameOf(control) : undefined;
      const isElsewhere = clicked !== undefined && clicked !== name;
      const isStray = count > 1 && !isText(target) && (isElsewhere || target.closest("[data-asks]") !== null);
      clicked = isStray ? undefined : name;
      if (!isStray) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
