/**
 * A browser checks the content of the scripts that a page imports, but neither that of a worker's first script nor
 * that of a style sheet, which can tell others by its pictures what stands in the window's fields. While the host is
 * gone none is asked for, and what needs it fails as if it couldn't be loaded.
 */
export function guardLoads(isHostGone: () => boolean): void {
  const nothing = URL.createObjectURL(new Blob(["throw new Error('The host is gone.')"]));
  const Original = window.Worker;
  window.Worker = class extends Original {
    constructor(address: string | URL, options?: WorkerOptions) {
      super(isHostGone() ? nothing : address, options);
    }
  };

  const { head } = document;
  const append = head.appendChild.bind(head);
  // This is how the built scripts load the style sheets of a part that is opened later.
  head.appendChild = <Item extends Node>(item: Item): Item => {
    if (!isHostGone() || !(item instanceof HTMLLinkElement && item.rel === "stylesheet")) return append(item);
    setTimeout(() => item.dispatchEvent(new Event("error")));
    return item;
  };
}
