import { isText } from "../keyboard";

const CONTROLS = "button, a, summary, [role=button], [role=menuitem], [role=option], [role=tab]";

/** Where a second click would decide on something that the user hasn't read, do a thing twice, or take it back. */
const SINGLE = "[data-asks], [data-single-click]";

/**
 * What a control shows: its text or icon, and whether it's expanded. Its accessible name doesn't count, since it can
 * differ for each of several attachments that a user removes with fast clicks.
 */
const lookOf = (control: Element): string =>
  `${control.getAttribute("aria-expanded")} ${control.textContent || control.innerHTML}`;

/** the look of the control that the first of several fast clicks has hit; undefined if it hit none */
let first: string | undefined;

function lookUnder(target: Element): string | undefined {
  const control = target.closest(CONTROLS);
  return control ? lookOf(control) : undefined;
}

const hasChanged = (target: Element): boolean => first !== undefined && first !== lookUnder(target);

/**
 * Fast clicks at one place mean what the first of them has hit. The others are ignored if something else is under the
 * pointer by then, for example "Push" in the place of "Commit", or the area around a new dialog. In a question, and in
 * an element with `data-single-click`, they're always ignored.
 */
export function ignoreStrayClicks(): void {
  window.addEventListener(
    "click",
    (event) => {
      const { detail: count, target } = event;
      // A click by keyboard has the count 0.
      if (count === 0 || !(target instanceof Element)) return;
      if (count === 1) first = lookUnder(target);
      else if (!isText(target) && (hasChanged(target) || target.closest(SINGLE))) {
        event.preventDefault();
        event.stopImmediatePropagation();
      }
    },
    true,
  );
  // The second press would select the text of a page that the first click has opened.
  window.addEventListener(
    "mousedown",
    (event) => {
      const { detail: count, target } = event;
      if (count > 1 && target instanceof Element && !isText(target) && hasChanged(target))
        event.preventDefault();
    },
    true,
  );
}
