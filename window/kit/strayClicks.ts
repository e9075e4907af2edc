import { isText } from "../keyboard";

const CONTROLS = "button, a, summary, [role=button], [role=menuitem], [role=option], [role=tab]";

/** Where a second click would decide on something that the user hasn't read, do a thing twice, or take it back. */
const SINGLE = "[data-asks], [data-single-click]";

/** What fast clicks may close or remove one after the other, since one too many does little harm. */
const SERIAL = "[data-serial-clicks]";

/** What a control shows: its text or icon, and whether it's expanded. A click can change that. */
const lookOf = (control: Element): string =>
  `${control.getAttribute("aria-expanded")} ${control.textContent || control.innerHTML}`;

/** the control that the first of several fast clicks has hit, and its look then; undefined if it hit none */
let first: { control: Element; look: string } | undefined;

/**
 * Fast clicks at one place mean what the first of them has hit. The others are ignored if something else is under the
 * pointer by then: "Push" in the place of "Commit", the area around a new dialog, or the same button of a list's next
 * row, unless it has `data-serial-clicks`. In a question, and in an element with `data-single-click`, they're always
 * ignored.
 */
export function ignoreStrayClicks(): void {
  // `mousedown` too, since a second press would select text on the page that the first click has opened.
  for (const type of ["mousedown", "click", "dblclick"] as const)
    window.addEventListener(
      type,
      (event) => {
        const { detail: count, target } = event;
        // A click by keyboard has the count 0.
        if (count === 0 || !(target instanceof Element)) return;
        const control = target.closest(CONTROLS);
        const look = control ? lookOf(control) : undefined;
        if (count === 1) first = control ? { control, look: lookOf(control) } : undefined;
        // A control that handles double clicks knows what its own first click has changed.
        const isOwn = type === "dblclick" && control === first?.control;
        const hasChanged = first !== undefined && first.look !== look && !isOwn;
        const isOther = first !== undefined && first.control !== control && !target.closest(SERIAL);
        // A double click may select a word of a question.
        const isSingle = type === "click" && (isOther || target.closest(SINGLE));
        if (count === 1 || isText(target) || !(hasChanged || isSingle)) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      true,
    );
}
